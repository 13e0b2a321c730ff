/*
 * Drives the whole conversation page in a real browser and reads the outcome from the DOM, the
 * services and their spies. Messages go in through importMessages or straight into the database;
 * openConversation then renders the page without an account, and logIn gives it one. The services
 * are singletons that all tests share, so the message service is torn down and the spies are
 * restored after each test, and the tests create new people instead of using a fixed account. Much
 * of the page settles late, which is why many expectations poll.
 */
import { useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { toast } from "../../providers/toast.ts";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import { createBareProfile } from "../../services/events/profile.ts";
import { clientService, indexedDbService } from "../../services/singletons.ts";
import { PrimaryPageContext } from "../../ui/navigation/PrimaryPageContext.ts";
import { CurrentIndexContext, SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { createMessageRecord } from "../engine/messageRecords.ts";
import { dmService, encryptionKeyService } from "../services.ts";
import { giftWrapService } from "../wraps/giftWrapService.ts";
import { DmConversationPage } from "./DmConversationPage.tsx";
import { BO, createMessage } from "./testMessages.ts";

afterEach(() => {
  dmService.destroy();
  vi.restoreAllMocks();
});

const nothing = () => {};
/**
 * These objects are made once, so the contexts keep the same value through every render of the
 * pages.
 */
const PRIMARY_PAGES = { current: "dms", display: false, navigate: nothing } as const;
const SECONDARY_PAGES = { push: nothing, pop: nothing };

/** Opens (1) or closes (0) a second page of the conversation over the first one. */
let turnTo: (top: number) => void = nothing;

function Pages() {
  const [top, setTop] = useState(0);
  // Hands the setter out of React, so that a test can change pages with a plain call once this has
  // rendered.
  turnTo = setTop;
  // The first page stays mounted below the second one; only the current index tells it that it is
  // covered.
  return (
    <CurrentIndexContext value={top}>
      <DmConversationPage ref={null} index={0} pubkey={BO} />
      {top > 0 && <DmConversationPage ref={null} index={1} pubkey={BO} />}
    </CurrentIndexContext>
  );
}

/**
 * The spies have to be in place before the render, since the page may ask as soon as it is
 * mounted. They make any account look ready to write, until a test gives them other answers. A
 * test may call this several times, one page after another.
 */
async function openConversation() {
  const support = { hasDmRelays: true, hasEncryptionKey: true, encryptionPubkey: BO };
  vi.spyOn(dmService, "checkDmSupport").mockResolvedValue(support);
  vi.spyOn(dmService, "subscribeRecipientEncryptionKey").mockResolvedValue({ close: nothing });
  vi.spyOn(encryptionKeyService, "hasEncryptionKey").mockReturnValue(true);
  const { page, wrapper } = createTestProviders();
  const screen = await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <PrimaryPageContext value={PRIMARY_PAGES}>
          <SecondaryPageContext value={SECONDARY_PAGES}>
            <Pages />
          </SecondaryPageContext>
        </PrimaryPageContext>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
    { wrapper },
  );
  // Also used to log in the same account again. The service is torn down before the page hears of
  // the account, so a test can see whether an open conversation goes on receiving after that.
  const logIn = (pubkey: string) => {
    dmService.destroy();
    page.logIn({ pubkey, account: { pubkey, signerType: "nsec" } });
  };
  return { ...screen, logIn };
}

test("an answer that was begun stays with its account, and a new login leaves the conversation alive", async () => {
  const [me, other] = [createPerson().pubkey, createPerson().pubkey];
  const receive = (text: string) =>
    dmService.importMessages(me, [giftWrapService.buildRumor(text, BO, me, 1000)]);
  await receive("Are you the roof?");
  const { getByText, getByRole, logIn } = await openConversation();
  logIn(me);
  await expect.element(getByText("Are you the roof?")).toBeVisible();
  // The menu is opened by keyboard: the first message takes the focus, and Enter brings up its
  // actions.
  document.querySelector<HTMLElement>("[data-message]")?.focus();
  await userEvent.keyboard("{Enter}");
  await getByRole("menuitem", { name: "Reply" }).click();
  const countQuotes = () => document.querySelectorAll(".dm-composer-reply").length;
  await expect.poll(countQuotes).toBe(1);

  // The same account again: the quote has to stay, and a message that comes after the login still
  // has to appear.
  logIn(me);
  await receive("Most days.");
  await expect.element(getByText("Most days.")).toBeVisible();
  expect(countQuotes()).toBe(1);

  // For another account the same conversation is empty, and the quote of the first one must not
  // show up in it.
  logIn(other);
  await expect.element(getByText("No messages yet. Send one!")).toBeVisible();
  expect(countQuotes()).toBe(0);
});

test("text that was not sent still answers the same message after a reload, and nothing once it is deleted", async () => {
  const me = createPerson().pubkey;
  await dmService.importMessages(me, [giftWrapService.buildRumor("Are you the roof?", BO, me, 1000)]);
  const countQuotes = () => document.querySelectorAll(".dm-composer-reply").length;
  const first = await openConversation();
  first.logIn(me);
  await expect.element(first.getByText("Are you the roof?")).toBeVisible();
  document.querySelector<HTMLElement>("[data-message]")?.focus();
  await userEvent.keyboard("{Enter}");
  await first.getByRole("menuitem", { name: "Reply" }).click();
  await expect.poll(countQuotes).toBe(1);
  await first.getByRole("textbox").click();
  await userEvent.keyboard("No");
  // Unmounting plays the part of the reload: the state of the components is gone, so what the
  // second page shows must have been kept outside them.
  await first.unmount();

  const second = await openConversation();
  second.logIn(me);
  await expect.poll(countQuotes).toBe(1);
  await second.getByRole("textbox").click();
  // Two presses delete both letters of "No", which leaves the composer empty while the quote still
  // shows.
  await userEvent.keyboard("{End}{Backspace}{Backspace}");
  await second.unmount();

  const third = await openConversation();
  third.logIn(me);
  // The composer must be there first. Before that, a count of zero would hold for a page that has
  // drawn nothing yet.
  await expect.element(third.getByRole("textbox")).toBeVisible();
  expect(countQuotes()).toBe(0);
});

test("an answer that was sent from a second page of the conversation is over on the first one, too", async () => {
  const me = createPerson().pubkey;
  await dmService.importMessages(me, [giftWrapService.buildRumor("Are you the roof?", BO, me, 1000)]);
  const sent = createMessage("answer", { at: 0 });
  // Nothing leaves the browser; the spy reports success and records what the composer passed on.
  const send = vi.spyOn(dmService, "sendMessage").mockResolvedValue(sent);
  const countQuotes = () => document.querySelectorAll(".dm-composer-reply").length;
  const { getByText, getByRole, logIn } = await openConversation();
  logIn(me);
  await expect.element(getByText("Are you the roof?")).toBeVisible();
  document.querySelector<HTMLElement>("[data-message]")?.focus();
  await userEvent.keyboard("{Enter}");
  await getByRole("menuitem", { name: "Reply" }).click();
  await getByRole("textbox").click();
  await userEvent.keyboard("Most days");
  turnTo(1);
  // One quote on each page: the second page has taken up the answer that was begun on the first.
  await expect.poll(countQuotes).toBe(2);
  // The last textbox belongs to the upper page. Nothing is typed there, so Enter sends the text
  // that came over from the first page.
  await getByRole("textbox").last().click();
  await userEvent.keyboard("{Enter}");
  // The fourth argument of sendMessage is the message that is answered.
  await expect.poll(() => send.mock.lastCall?.[3]?.content).toBe("Are you the roof?");
  // This removes the second page, so the count below speaks of the first one alone.
  turnTo(0);
  await expect.poll(countQuotes).toBe(0);
});

test("whoever hears a conversation hears who says what", async () => {
  const me = createPerson().pubkey;
  // Gives both people a name without a network; anyone but the account itself is Bo.
  vi.spyOn(clientService, "fetchProfile").mockImplementation(async (pubkey) => ({
    ...createBareProfile(pubkey),
    username: pubkey === me ? "Juno" : "Bo",
  }));
  await dmService.importMessages(me, [
    giftWrapService.buildRumor("Are you the lamp?", BO, me, 1000),
    giftWrapService.buildRumor("Are you the roof?", me, BO, 1001),
  ]);
  const { getByRole, logIn } = await openConversation();
  logIn(me);
  const readAll = () =>
    getByRole("article")
      .elements()
      .map(({ textContent }) => textContent);
  // Whole texts are compared, in order: the times 1000 and 1001 put Bo first. Polling bridges the
  // time until the names have arrived.
  await expect.poll(readAll).toEqual(["Bo: Are you the lamp?", "Juno: Are you the roof?"]);
});

test("what comes while another tab is on view counts as read only once one is back", async () => {
  const me = createPerson().pubkey;
  const { getByText, logIn } = await openConversation();
  logIn(me);
  const isActive = () => dmService.isActiveConversation(me, BO);
  await expect.poll(isActive).toBe(true);
  // What the opening has begun to mark as read is done then.
  await expect.element(getByText("No messages yet. Send one!")).toBeVisible();
  // Waits for a marking of its own, so that nothing is left to be marked when the tab is hidden.
  await dmService.markConversationAsRead(me, BO);
  // document.hidden is a getter, hence the spy on "get". Replacing its answer fires no event, so
  // the test sends visibilitychange itself.
  const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  document.dispatchEvent(new Event("visibilitychange"));
  await expect.poll(isActive).toBe(false);

  // In seconds, as the times of events are. Half a minute ahead makes the message newer than the
  // marking above.
  const later = Math.floor(Date.now() / 1000) + 30;
  await dmService.importMessages(me, [giftWrapService.buildRumor("The roof is done.", BO, me, later)]);
  await expect.element(getByText("The roof is done.")).toBeVisible();
  const countUnread = async () => (await dmService.getConversation(me, BO))?.unreadCount;
  // The message is drawn on the page, yet it counts as unread because the tab is hidden.
  expect(await countUnread()).toBe(1);
  hidden.mockReturnValue(false);
  document.dispatchEvent(new Event("visibilitychange"));
  await expect.poll(countUnread).toBe(0);
});

test("from far above, the way down ends at the newest of the messages that have come meanwhile", async () => {
  const me = createPerson().pubkey;
  // The messages lie ten minutes apart: number 0 is at 0 seconds, number 119 at 71,400.
  const write = (content: string, at: number) => giftWrapService.buildRumor(content, BO, me, at * 600);
  // The spy lets the real method run and only remembers the listener, which is called by hand
  // further down.
  const hear = vi.spyOn(dmService, "onNewMessage");
  await dmService.importMessages(
    me,
    Array.from({ length: 120 }, (_, at) => write(`Rung ${at}`, at)),
  );
  const { getByRole, getByText, logIn } = await openConversation();
  logIn(me);
  await expect.element(getByText("Rung 119")).toBeVisible();
  const scroller = getByRole("log").element();
  // A fixed height makes the list overflow whatever the size of the window, and "none" keeps a
  // flex layout from stretching or shrinking it.
  Object.assign(scroller.parentElement?.style ?? {}, { height: "400px", flex: "none" });
  const scrollUp = () => {
    // The list counts from its newest end, where scrollTop is 0, and becomes negative upwards. The
    // full height as a negative number lies beyond the oldest end, and the browser stops there.
    scroller.scrollTop = -scroller.scrollHeight;
    return scroller.textContent;
  };
  // Each poll scrolls up again, so older messages that are added on the way are reached as well.
  // "Rung 0" can't match by mistake, since "Rung 10" doesn't contain it.
  await expect.poll(scrollUp).toContain("Rung 0");
  await expect.poll(() => scroller.scrollTop).toBeLessThan(-2000);

  const added = Array.from({ length: 5 }, (_, index) => write(`Rung ${120 + index}`, 120 + index));
  await dmService.importMessages(me, added);
  // The messages are stored by now; this also reports each of the five, numbers 120 to 124, to the
  // listener that was registered last.
  for (const rumor of added) hear.mock.lastCall?.[0](createMessageRecord(rumor, BO, me));
  const down = getByRole("button", { name: "5 new messages" });
  await expect.element(down).toBeVisible();
  down.query()?.focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(getByText("Rung 124")).toBeInViewport();
});

test("a message full of films begins with a few of them", async () => {
  const me = createPerson().pubkey;
  const films = Array.from({ length: 1000 }, (_, index) => `https://films.example/${index}.mp4`);
  await dmService.importMessages(me, [giftWrapService.buildRumor(films.join("\n"), BO, me, 1000)]);
  const { getByRole, logIn } = await openConversation();
  logIn(me);
  const more = getByRole("button", { name: "Show more" });
  await expect.element(more).toBeVisible();
  // Counts the direct children that are not buttons, so "Show more" itself is left out.
  const countFilms = () => document.querySelectorAll(".dm-content > :not(button)").length;
  const first = countFilms();
  expect(first).toBeLessThanOrEqual(10);
  await more.click();
  // A press adds as many films as there were at first: 10 would become 20.
  await expect.poll(countFilms).toBe(2 * first);
});

test("who can't write yet learns why, in words that are true", async () => {
  const { getByRole, getByText, logIn } = await openConversation();
  // Nobody is logged in at this point, so the page asks for that before anything else.
  await expect.element(getByRole("button", { name: "Sign In" })).toBeVisible();

  // From here on this browser has no key. The two rounds differ only in whether the account is
  // said to have one: if not, messages have to be enabled; if so, the key is merely missing here.
  vi.mocked(encryptionKeyService.hasEncryptionKey).mockReturnValue(false);
  for (const [hasEncryptionKey, title] of [
    [false, "Enable Direct Messages"],
    [true, "Encryption key out of sync"],
  ] as const) {
    const support = { hasDmRelays: false, hasEncryptionKey, encryptionPubkey: null };
    vi.mocked(dmService.checkDmSupport).mockResolvedValue(support);
    // A new person in each round makes the page start over with the changed answer.
    logIn(createPerson().pubkey);
    await expect.element(getByText(title)).toBeVisible();
  }
});

test("who sends a message again in vain hears why", async () => {
  const me = createPerson().pubkey;
  const rumor = giftWrapService.buildRumor("A very long story", me, BO, Math.floor(Date.now() / 1000));
  // The failed state is what gives the message its "Resend" button. It is written straight into
  // the database, as a rumor carries no such state.
  const message = { ...createMessageRecord(rumor, me, BO), sendState: "failed" as const };
  await indexedDbService.putDmMessage(message);
  vi.spyOn(clientService, "fetchEncryptionKeyAnnouncementEvent").mockResolvedValue(null);
  vi.spyOn(clientService, "fetchDmRelaysEvent").mockResolvedValue(null);
  // Makes the second attempt fail with a text that the test can recognise in the toast.
  vi.spyOn(encryptionKeyService, "getEncryptionKeypair").mockImplementation(() => {
    throw new Error("Probably too large");
  });
  const tell = vi.spyOn(toast, "error");
  const { getByRole, logIn } = await openConversation();
  logIn(me);
  await getByRole("button", { name: "Resend" }).click();
  // The whole list of toasts is compared, so a second one or a text without the reason would fail,
  // too.
  await expect
    .poll(() => tell.mock.calls.map(([text]) => text))
    .toEqual(["Failed to send message: Probably too large"]);
});

test("an invoice says that its message may not be from whom it names", async () => {
  const me = createPerson().pubkey;
  const time = Math.floor(Date.now() / 1000);
  // The first invoice is verified, the second is not. The index also sets them a second apart,
  // which fixes the order of the cards.
  for (const [index, verified] of [true, false].entries()) {
    const rumor = giftWrapService.buildRumor("lnbc210n1pj48ugq", BO, me, time + index);
    await indexedDbService.putDmMessage({ ...createMessageRecord(rumor, BO, me), verified });
  }
  const { getByRole, logIn } = await openConversation();
  logIn(me);
  // Both cards have to be drawn before their texts are read, because the reading below happens
  // only once. An unverified invoice keeps its "Pay" button.
  await expect.poll(() => getByRole("button", { name: "Pay" }).elements().length).toBe(2);
  const readAll = () => [...document.querySelectorAll(".lightning-invoice")].map((card) => card.textContent);
  // The warning belongs to the second card alone; on the verified one it would be false.
  expect(readAll()).toEqual([
    expect.not.stringContaining("Sender could not be verified"),
    expect.stringContaining("Sender could not be verified"),
  ]);
});
