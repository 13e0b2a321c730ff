/*
 * Reads feeds from relays that each test sets up for itself, and controls those relays from
 * outside while the page is open: they publish late notes, ask for a login or refuse connections.
 * Notes are signed here with a throwaway key and dated backwards from one fixed moment, so their
 * order is known beforehand. Two tests start from `openRelayFeed`; the two about logins open the
 * page of a relay by its address.
 */
import type { EventTemplate } from "nostr-tools/core";
import { decode } from "nostr-tools/nip19";
import { finalizeEvent, generateSecretKey } from "nostr-tools/pure";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { getPerson } from "./accountSamples.ts";

const { urls } = getClient<NostrNetwork>();
/**
 * Taken once, so all dates in a run are relative to the same second. It also goes into the relays'
 * host names and keeps runs apart.
 */
const NOW = Math.floor(Date.now() / 1000);
const key = generateSecretKey();

const createNote = (content: string, created_at: number) =>
  finalizeEvent({ kind: 1, created_at, content, tags: [] }, key);

let feedCount = 0;

/** The home page with the feed of a relay of its own, which has the given number of notes. */
async function openRelayFeed(name: string, noteCount: number) {
  // Another one for a second try, too.
  feedCount += 1;
  // Only the first part of the host name changes, for example to "//arrivals-1700000000-1.", so
  // the feed begins without notes from other tests.
  const url = (urls.relays.ordinary ?? "").replace("//harbour.", `//${name}-${NOW}-${feedCount}.`);
  const relay = new RelayControl(url);
  // The length grows with the index and starts again after 40: note 39 has "More. " 39 times, note
  // 40 not at all. The cards therefore differ in height, which makes keeping one's place harder.
  const texts = Array.from(
    { length: noteCount },
    (_, index) => `Note ${index}. ${"More. ".repeat(index % 40)}`,
  );
  // Note 0 is one minute old and note 259 is 260 minutes old. Anything dated less than 60 seconds
  // before `NOW` is thus newer than all of them.
  await relay.publish(...texts.map((text, index) => createNote(text, NOW - 60 * (index + 1))));
  const page = await openClient({ account: "juno" });
  // The chosen feed is stored per account, and the reload makes the client start with it.
  const choices = JSON.stringify({ [getPerson("juno").pubkey]: { feedType: "relay", id: url } });
  await page.evaluate((text) => localStorage.setItem("accountFeedInfoMap", text), choices);
  await page.reload();
  // Matches a part of the text, hence the full stop in "Note 0." and "Note 259.": without it,
  // "Note 1" would also find "Note 10".
  const getCard = (text: string) => page.locator(".note-card", { hasText: text });
  await getCard("Note 0.").waitFor();
  return { page, relay, getCard };
}

/** The first note below the tabs, and how far down it stands. */
const findPlace = (page: Page) =>
  page.evaluate(() => {
    // A card that begins higher up is passed over, even if its lower part can be seen.
    const isInView = (card: Element) => card.getBoundingClientRect().top > 150;
    const card = [...document.querySelectorAll(".note-card")].find(isInView);
    return { text: card?.querySelector(".content")?.textContent, top: card?.getBoundingClientRect().top };
  });

async function scrollBy(page: Page, distance: number): Promise<void> {
  await page.evaluate(async (top) => {
    window.scrollBy(0, top);
    // The page hears of it with the next frame.
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
  }, distance);
}

test("new notes join at the top, and wait while somebody reads further down", async () => {
  const { page, relay, getCard } = await openRelayFeed("arrivals", 60);
  await relay.publish(createNote("At the top", NOW - 9));
  await getCard("At the top").waitFor();

  // What belongs to a note stays open, however many come.
  await getCard("At the top").getByRole("button", { name: "Options" }).click();
  await relay.publish(createNote("Meanwhile", NOW - 8));
  const waiting = page.locator("button", { hasText: "Show 1 new note" });
  await waiting.waitFor();
  await page.keyboard.press("Escape");
  await waiting.click();
  await getCard("Meanwhile").waitFor();

  // Goes down 3500 pixels in steps, with time for the page to react after each.
  for (let step = 0; step < 5; step++) await scrollBy(page, 700);
  const place = await findPlace(page);
  await relay.publish(createNote("One more", NOW - 7), createNote("And another", NOW - 6));
  const button = page.getByRole("button", { name: "Show 2 new notes" });
  await button.waitFor();
  // The same note at the same height: the two waiting notes have pushed nothing down.
  expect(await findPlace(page)).toEqual(place);

  await getCard(place.text ?? "").click();
  await page.locator(".note-page-note").waitFor();
  await page.goBack();
  // Coming back from a note has to restore the place to the pixel. It is polled, since the feed is
  // drawn again first.
  await expect.poll(() => findPlace(page)).toEqual(place);

  await button.click();
  await expect.poll(() => getCard("And another").isVisible()).toBe(true);
  // Showing the waiting notes also leads back to the top, where they stand.
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBe(0);
});

test("whoever first refuses a relay's login and then agrees follows what is new there", async () => {
  const url = (urls.relays.ordinary ?? "").replace("//harbour.", `//refused-${NOW}.`);
  const relay = new RelayControl(url);
  await relay.behave({ demandsAuth: true });
  await relay.publish(createNote("Before", NOW - 60));
  const { pubkey, nsec } = getPerson("juno");
  const { data: ownKey } = decode(nsec as `nsec1${string}`);
  let isRefused = true;
  const page = await openClient({ account: "juno" });
  // The function runs in the test, not in the page, so the answer can be switched from here with
  // `isRefused` while the page stays open. An error thrown here reaches the page as a rejected
  // promise.
  await page.exposeFunction("signNote", (draft: EventTemplate) => {
    if (isRefused) throw new Error("User rejected");
    return finalizeEvent(draft, ownKey);
  });
  // Stands in for a browser extension that signs. Being an init script, it is there before the
  // client's own code at each load.
  await page.addInitScript(`nostr = { getPublicKey: async () => "${pubkey}", signEvent: signNote }`);
  // Replaces the account that `openClient` logged in by the same person with an extension as
  // signer. It takes effect with the navigation below.
  await page.evaluate(
    (account) => {
      localStorage.setItem("accounts", `[${account}]`);
      localStorage.setItem("currentAccount", account);
    },
    JSON.stringify({ pubkey, signerType: "nip-07" }),
  );
  await page.goto(`/relays/${encodeURIComponent(url)}`);
  // A link has led here: the relay learns of nobody who doesn't want it.
  await page.getByRole("button", { name: "Login" }).click();
  const again = page.getByRole("button", { name: "Try loading more" });
  await again.waitFor();
  isRefused = false;
  await again.click();
  const getCard = (text: string) => page.locator(".note-card", { hasText: text });
  await getCard("Before").waitFor();
  // Finding "Before" proves that old notes are loaded; this one proves that the feed also listens
  // for new ones after the late login.
  await relay.publish(createNote("After", NOW - 9));
  await getCard("After").waitFor();
});

test("a feed is read to its end and back, and a relay that was away brings what was missed", async () => {
  const { page, relay, getCard } = await openRelayFeed("outage", 260);
  const end = page.getByText("no more notes");
  // Each try scrolls 3000 pixels further and then looks for the end, so it goes on for as long as
  // more notes are loaded.
  await expect.poll(() => scrollBy(page, 3000).then(() => end.isVisible())).toBe(true);
  await getCard("Note 259.").waitFor();
  await page.evaluate(() => window.scrollTo(0, 0));
  await getCard("Note 0.").waitFor();

  // The order matters: connections are refused before the existing ones are dropped, so the client
  // can't come back in time to receive the note as it is published. It has to ask for what it
  // missed.
  await relay.behave({ refusesConnections: true });
  await relay.drop();
  await relay.publish(createNote("While you were away", NOW - 5));
  await relay.behave({ refusesConnections: false });
  // Otherwise the client waits for half a minute.
  const tellOfNetwork = () => page.evaluate(() => void window.dispatchEvent(new Event("online")));
  // Tells the page on every try, in case one event comes too early to help.
  const isThere = () => tellOfNetwork().then(() => getCard("While you were away").isVisible());
  await expect.poll(isThere, { interval: 1000 }).toBe(true);
});

test("a visitor who closes the login window at a relay for members reads that it needs a login", async () => {
  const url = (urls.relays.ordinary ?? "").replace("//harbour.", `//closed-${NOW}.`);
  const relay = new RelayControl(url);
  await relay.behave({ demandsAuth: true });
  await relay.publish(createNote("For members", NOW - 60));
  const page = await openClient({ path: `/relays/${encodeURIComponent(url)}` });
  const loginWindow = page.getByRole("dialog");
  // The window must have appeared first, or a count of 0 would be reached before there was
  // anything to close. Escape is then repeated until it is gone.
  async function refuseLogin(): Promise<void> {
    await loginWindow.waitFor();
    await expect
      .poll(async () => {
        await page.keyboard.press("Escape");
        return loginWindow.count();
      })
      .toBe(0);
    await page.getByRole("heading", { name: "This relay needs a login" }).waitFor();
  }
  await refuseLogin();
  // Another tab asks for the login anew, and refusing it has to end in the same message.
  await page.getByRole("tab", { name: "24h Pulse" }).click();
  await refuseLogin();
  const button = page.locator(".feed-end").getByRole("button", { name: "Login" });
  await button.click();
  await loginWindow.waitFor();
});
