/*
 * Tests the copy of the home page that is kept in `localStorage` under "lastScreen" and shown in
 * `#last-screen` until the client has started and takes over in `#root`. `openHome` makes new
 * people, logs one in and waits until the copy exists; `openAgain` then opens a second tab with
 * that copy and holds the client's code back until `start` is called. In between, a test can look
 * at the copy, press it or change it. Both tabs share one browser context and therefore one
 * storage.
 */
import { npubEncode, nsecEncode } from "nostr-tools/nip19";
import { finalizeEvent, generateSecretKey, getPublicKey, type NostrEvent } from "nostr-tools/pure";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, type OpenOptions, openClient } from "../../tools/flow.ts";

const { urls, clientUrl } = getClient<NostrNetwork>();
const relayUrls = [urls.relays.ordinary, urls.relays.second, urls.relays.third].map((url = "") => url);
const controls = relayUrls.map((url) => new RelayControl(url));

const PHONE: OpenOptions = {
  viewport: { width: 390, height: 844 },
  context: { hasTouch: true, isMobile: true },
};
const getNow = () => Math.floor(Date.now() / 1000);

/** Somebody new, so that nothing here depends on what others write. */
function createPerson() {
  const key = generateSecretKey();
  const pubkey = getPublicKey(key);
  const account = { pubkey, npub: npubEncode(pubkey), nsec: nsecEncode(key), signerType: "nsec" };
  // Goes to all three relays, so it doesn't matter which of them the client asks first.
  const publish = async (kind: number, content: string, tags: string[][] = []): Promise<NostrEvent> => {
    const event = finalizeEvent({ kind, content, tags, created_at: getNow() }, key);
    await Promise.all(controls.map((each) => each.publish(event)));
    return event;
  };
  return { pubkey, account, publish };
}

/**
 * Without an entry the answer is false. An empty text is part of any entry, so `hasKept(page, "")`
 * asks whether there is one at all.
 */
const hasKept = (page: Page, text: string) =>
  page.evaluate((wanted) => localStorage.getItem("lastScreen")?.includes(wanted) ?? false, text);

/** Leaves the page for a moment, as for another tab. */
const leave = (page: Page) =>
  page.evaluate(() => {
    // Puts a property on the document itself, in front of the inherited one. Deleting it
    // afterwards brings the real value back, which needs `configurable`. Listeners run during the
    // dispatch and so see `hidden` as true.
    Object.defineProperty(document, "hidden", { value: true, configurable: true });
    document.dispatchEvent(new Event("visibilitychange"));
    Reflect.deleteProperty(document, "hidden");
  });

async function expectKept(page: Page, text: string): Promise<void> {
  // Leaves again on each try, since the text may not be on the page yet the first time.
  await expect.poll(() => leave(page).then(() => hasKept(page, text))).toBe(true);
}

/**
 * The same note can stand in the copy and in the running client, so the two are looked up
 * separately.
 */
const getCard = (page: Page, text: string) => page.locator("#root .note-card", { hasText: text });
const getLast = (page: Page, text: string) => page.locator("#last-screen .note-card", { hasText: text });

/** The home page of somebody who reads two others, once it is kept for the next start. */
async function openHome({ context, ...options }: OpenOptions = {}) {
  // Each gets a profile (kind 0) and a relay list (10002). The reader also follows the two others
  // (3) and has an empty mute list (10000).
  const [reader, ann, ben] = [createPerson(), createPerson(), createPerson()];
  const relayTags = relayUrls.map((url) => ["r", url]);
  for (const [person, name] of [
    [reader, "Reader"],
    [ann, "Ann"],
    [ben, "Ben"],
  ] as const) {
    await person.publish(0, JSON.stringify({ name }));
    await person.publish(10002, "", relayTags);
  }
  await reader.publish(
    3,
    "",
    [ann, ben].map(({ pubkey }) => ["p", pubkey]),
  );
  await reader.publish(10000, "");
  const note = await ann.publish(1, "The lantern is lit.");
  await ben.publish(1, "Who has the long ladder?");
  const localStorage = [
    { name: "accounts", value: JSON.stringify([reader.account]) },
    { name: "currentAccount", value: JSON.stringify(reader.account) },
  ];
  // Puts the login into the storage before the client loads for the first time, so it starts with
  // the reader logged in.
  const storageState = { cookies: [], origins: [{ origin: clientUrl, localStorage }] };
  const page = await openClient({ ...options, context: { storageState, ...context } });
  await getCard(page, "The lantern").waitFor();
  await expectKept(page, "The lantern");
  return { page, reader, ann, ben, note };
}

/** Opens the client in another tab and holds back its code until `start`. `change` is a script that runs first. */
async function openAgain(before: Page, change = "") {
  // What comes in late makes the first tab forget it, and keep it anew.
  let kept: string | undefined;
  await expect
    .poll(async () => {
      await leave(before);
      kept = await before.evaluate(() => localStorage.lastScreen);
      return kept;
    })
    .toBeTruthy();
  const page = await before.context().newPage();
  // Runs before the page's own scripts at every load, a reload included. It writes the copy back
  // first, in case the first tab has dropped it meanwhile, and `change` then works on that.
  // `JSON.stringify` makes a valid string literal of the markup.
  await page.addInitScript(`localStorage.lastScreen = ${JSON.stringify(kept)}; ${change}`);
  // The promise's function runs at once, so `start` is already the real one when it is returned.
  let start = () => {};
  const started = new Promise<void>((resolve) => {
    start = resolve;
  });
  // Once started, later requests for this file pass without waiting.
  await page.route(/startApplication-/, (route) => started.then(() => route.continue()));
  // Waiting for a full load could block, as the code is held back on purpose. The root is likewise
  // just expected to exist, since it may still be empty.
  await page.goto("/", { waitUntil: "commit" });
  await page.locator("#root").waitFor({ state: "attached" });
  return { page, start };
}

const expectTakeover = (page: Page) => expect.poll(() => page.locator("#last-screen").count()).toBe(0);

test.each<[string, OpenOptions]>([
  ["phone", PHONE],
  ["desk", {}],
])(
  "on a %s the last notes stand there before any code has come, and stay in their places",
  async (_, options) => {
    const first = await openHome(options);
    const { page, start } = await openAgain(first.page);
    const last = getLast(page, "The lantern");
    await last.waitFor();
    // Measured before the client's code runs and compared after the takeover, so any shift or
    // change in size would show.
    const place = await last.boundingBox();
    start();
    await expectTakeover(page);
    expect(await getCard(page, "The lantern").boundingBox()).toEqual(place);
  },
);

test("the last notes don't wait for the page's styles, so that the browser draws no empty page before them", async () => {
  const { page: first } = await openHome();
  // `start` is left out: the client never takes over here, so the notes found can't be its own.
  const { page } = await openAgain(first);
  let sendStyles = () => {};
  const sent = new Promise<void>((resolve) => {
    sendStyles = resolve;
  });
  await page.route(/index-.*\.css/, (route) => sent.then(() => route.continue()));
  // Not awaited yet, because the load can't finish while the styles are held back, and they are
  // released further down.
  const reloading = page.reload();
  // Asks for presence alone; how it looks is up to the styles, which haven't come.
  await getLast(page, "The lantern").waitFor({ state: "attached" });
  sendStyles();
  await reloading;
});

/** A script that changes what is kept. */
const replaceKept = (from: string, to: string) =>
  `localStorage.lastScreen = localStorage.lastScreen.replaceAll(${JSON.stringify(from)}, ${JSON.stringify(to)})`;

test("a press on the last screen acts on the very note it was meant for, or on none", async () => {
  const { page: first, reader, ben, note } = await openHome();
  await first.evaluate(() => localStorage.setItem("quickReaction", "true"));

  async function pressLike(change?: string): Promise<void> {
    const { page, start } = await openAgain(first, change);
    // Pressed while the client's code is still held back, so the press lands on the copy and has
    // to be carried over.
    await getLast(page, "The lantern").getByTitle("Like").click();
    start();
    await expectTakeover(page);
    await getCard(page, "The lantern").waitFor();
  }
  const readLikes = async () => {
    const likes = await controls[0]?.stored({ kinds: [7], authors: [reader.pubkey] });
    return likes?.map(({ tags }) => tags.find(([name]) => name === "e")?.[1]);
  };
  await ben.publish(1, "Found it.");
  // Has the form of an event id but belongs to no note here. The copy then shows a note that the
  // client won't find again.
  const goneId = "f".repeat(64);
  await pressLike(replaceKept(note.id, goneId));
  expect(await readLikes()).toEqual([]);
  // The storage is shared, so the copy may still have the changed id; this turns it back. If it
  // already has the right one, nothing is replaced.
  await pressLike(replaceKept(goneId, note.id));
  // Exactly one like, for the right note: the first press hasn't been sent late either.
  await expect.poll(readLikes).toEqual([note.id]);
});

test("nothing is kept of somebody who has been muted since, nor after signing out", async () => {
  const { page } = await openHome();
  await getCard(page, "The lantern").getByRole("button", { name: "Options" }).click();
  await page.getByRole("menuitem", { name: "Mute user publicly" }).click();
  // Polled without leaving the page: muting alone has to remove the old copy. The next line
  // leaves, and makes a new one without the muted person.
  await expect.poll(() => hasKept(page, "The lantern")).toBe(false);
  await expectKept(page, "Who has the long ladder?");
  expect(await hasKept(page, "The lantern")).toBe(false);

  await page.locator(".account-button").click();
  await page.getByRole("menuitem", { name: /^Logout/ }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Logout" }).click();
  // Looks for the class of the cards, so no note of anybody may remain.
  await expect.poll(() => hasKept(page, "note-card")).toBe(false);
});

test("what the user has uncovered is covered again at the next start", async () => {
  const { page, ben } = await openHome();
  await ben.publish(1, "The ladder, unclothed.", [["content-warning", "bare wood"]]);
  await page.reload();
  const card = page.locator("#root .note-card", { has: page.locator(".hidden-note") });
  await card.waitFor();
  // The page before may have kept it, too.
  await page.evaluate(() => localStorage.removeItem("lastScreen"));
  // The copy made now has the cover. Waiting for it proves that this note gets kept at all,
  // without which the last check would say little.
  await expectKept(page, "hidden-note");
  await card.getByRole("button", { name: "Temporarily display" }).click();
  await getCard(page, "unclothed").waitFor();
  await leave(page);
  expect(await hasKept(page, "unclothed")).toBe(false);
});

// Each script changes one entry before the page's code runs. Where the copy no longer fits, it
// isn't shown (0). The last row is the counterpart: an entry that has nothing to do with it leaves
// the copy in place (1).
test.each([
  ["another account", `localStorage.currentAccount = '${JSON.stringify(createPerson().account)}'`, 0],
  [
    "a password",
    `localStorage.currentAccount = localStorage.currentAccount.replace('"nsec"', '"ncryptsec"')`,
    0,
  ],
  ["muted words", `localStorage.mutedWords = '["lantern"]'`, 0],
  ["http pictures refused", `localStorage.allowInsecureConnection = "false"`, 0],
  ["another theme", `localStorage.themeSetting = "dark"`, 0],
  ["nothing else", `localStorage.somebodyElse = "here"`, 1],
])("with %s the client begins as that wants it", async (_, change, count) => {
  const first = await openHome();
  const { page } = await openAgain(first.page, change);
  // Can be read at once, without polling: the client's code is still held back, so a missing copy
  // was not removed by the takeover.
  expect(await page.locator("#last-screen").count()).toBe(count);
});

test("nothing in it can run, whoever has written it", async () => {
  const first = await openHome();
  // Several ways for markup to run code: an event handler, a link with a space before its scheme,
  // a frame with its own document, a script inside an SVG, and an SVG link whose address has a
  // namespace.
  const bad = `<img src='x' onerror='alert(1)'><a class='bad' href=' javascript:alert(1)'>a</a><iframe srcdoc='b'></iframe>\
<svg><script>alert(1)</script><a class='bad' xlink:href='javascript:alert(1)'/></svg>`;
  const { page } = await openAgain(first.page, replaceKept("The lantern is lit.", bad));
  const last = page.locator("#last-screen");
  // Waits until the inserted markup has arrived; otherwise a count of 0 would also hold for an
  // empty copy.
  await last.locator(".bad").first().waitFor({ state: "attached" });
  // A plain `[href]` matches attributes without a namespace; `[*|href]` also finds `xlink:href`.
  expect(await last.locator("[onerror], iframe, script, .bad[href], .bad[*|href]").count()).toBe(0);
});

test("on a full device the client goes on without it", async () => {
  const { page } = await openHome();
  await page.evaluate(() => {
    localStorage.removeItem("lastScreen");
    // Starts with pieces of 4194304 characters and halves the length whenever one no longer fits,
    // down to a single character. After that there is no room for another entry.
    for (let length = 2 ** 22, index = 0; length >= 1; index++) {
      try {
        localStorage.setItem(`filling ${index}`, "x".repeat(length));
      } catch {
        length /= 2;
      }
    }
  });
  await leave(page);
  // An empty text would be found in any entry, so this means that nothing was kept.
  expect(await hasKept(page, "")).toBe(false);
  // The failed attempt to keep the screen must not have stopped the client, which still opens a
  // note.
  await getCard(page, "The lantern").click();
  await page.locator(".note-page-note").waitFor();
});
