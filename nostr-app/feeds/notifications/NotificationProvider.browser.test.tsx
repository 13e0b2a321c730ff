/*
 * Checks which notifications NotificationProvider counts as new, read from the number in
 * document.title. createScreen puts a fixed array in place of the timeline, and each test logs in
 * after the first render, which sets off the count. The count is asynchronous, so the title is
 * polled wherever it is about to change. Notes that the notifications point to are put into the
 * cache of clientService first.
 */
import type { NostrEvent } from "nostr-tools/core";
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { NotificationsSeenAtContext } from "../../providers/contexts/NostrContext.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { generateBech32IdFromETag } from "../../services/events/bech32Ids.ts";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { localStorageService } from "../../services/settings/localStorageService.ts";
import { clientService } from "../../services/singletons.ts";
import { PrimaryPageContext, type PrimaryPages } from "../../ui/navigation/PrimaryPageContext.ts";
import { NotificationProvider } from "./NotificationProvider.tsx";
import { notificationTimelineService } from "./service/notificationTimelineService.ts";

const [ME, ANN] = ["a".repeat(64), "b".repeat(64)] as const;

// This takes back the spies, but not what was added to the cache of clientService; the tests use
// different ids for their cached notes.
afterEach(() => void vi.restoreAllMocks());

/** Notifications of somebody who has seen all up to `seenAt`. */
function createScreen(events: NostrEvent[], seenAt: number) {
  // Starting the timeline does nothing here, so the array given is all there is to count.
  vi.spyOn(notificationTimelineService, "start").mockResolvedValue();
  vi.spyOn(notificationTimelineService, "getEvents").mockReturnValue(events);
  const { page, wrapper: Providers } = createTestProviders();
  // Gives an element instead of rendering it, so that a test can rerender with another page or
  // display while the provider keeps its state.
  const draw = (pages: Pick<PrimaryPages, "current" | "display">) => (
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <PrimaryPageContext value={{ ...pages, navigate: () => {} }}>
            <NotificationsSeenAtContext value={seenAt}>
              <NotificationProvider>{null}</NotificationProvider>
            </NotificationsSeenAtContext>
          </PrimaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>
  );
  return { page, draw };
}

test("what comes while the notifications are out of view is new, also once their page is left", async () => {
  const now = Math.floor(Date.now() / 1000);
  // A minute later than `now`, which serves as seenAt, so it counts as new. The mocked update
  // below only records its calls and moves no time, which is why the same note can become new
  // again after each visit.
  const news = createFakeEvent({ pubkey: ANN, created_at: now + 60, tags: [["p", ME]] });
  const { page, draw } = createScreen([news], now);
  const updateNotificationsSeenAt = vi.fn(async () => {});
  const screen = await render(draw({ current: "notifications", display: true }));
  page.logIn({ pubkey: ME, profileEvent: createFakeEvent({ pubkey: ME }), updateNotificationsSeenAt });
  // The visit begins with the login. No visit was told of before, so the flag is false.
  await expect.poll(() => updateNotificationsSeenAt.mock.calls).toEqual([[false]]);
  // While the page is in view nothing is counted.
  expect(document.title).not.toContain("(1)");

  // Something else lies above the page: it is still the current one, but out of view, so counting
  // starts.
  await screen.rerender(draw({ current: "notifications", display: false }));
  await expect.poll(() => document.title).toBe("(1) Corvane");
  await screen.rerender(draw({ current: "home", display: true }));
  // Read without a poll: account and seenAt are the same as before, so the number already found
  // still stands.
  expect(document.title).toBe("(1) Corvane");
  // The second call came when display went off with the page still current, hence true. Going home
  // afterwards adds no third one, because the page was out of view by then.
  expect(updateNotificationsSeenAt.mock.calls).toEqual([[false], [true]]);

  await screen.rerender(draw({ current: "notifications", display: true }));
  await expect.poll(() => document.title).toBe("Corvane");
  // A stubbed getter raises no event, so the test sends visibilitychange by hand, both for hiding
  // the tab and for bringing it back.
  const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  document.dispatchEvent(new Event("visibilitychange"));
  await expect.poll(() => document.title).toBe("(1) Corvane");
  hidden.mockRestore();
  document.dispatchEvent(new Event("visibilitychange"));
  await expect.poll(() => document.title).toBe("Corvane");
});

test("what the list has no row for is not counted", async () => {
  const now = Math.floor(Date.now() / 1000);
  const [ownPoll, otherPoll] = ["5".repeat(64), "6".repeat(64)] as const;
  // A vote carries only the id of its poll. Whose poll that is has to be looked up, and the cache
  // answers without a relay.
  clientService.addEventToCache(createFakeEvent({ id: ownPoll, kind: 1068, pubkey: ME }));
  clientService.addEventToCache(createFakeEvent({ id: otherPoll, kind: 1068, pubkey: ANN }));
  const tell = (kind: number, content: string, ...tags: string[][]) =>
    createFakeEvent({
      pubkey: ANN,
      created_at: now + 60,
      id: crypto.randomUUID(),
      kind,
      content,
      tags: [...tags, ["p", ME]],
    });
  // The two votes differ only in whose poll they answer, and the two reactions only in their
  // content, so each pair shows what decides. Of all six, two are to be counted.
  const events = [
    tell(1018, "", ["e", ownPoll]),
    tell(1018, "", ["e", otherPoll]),
    // Nobody has paid anything.
    tell(9735, "", ["bolt11", "lnbc10u1false"]),
    tell(7, "+", ["e", ownPoll]),
    tell(7, "Buy my coins, they are the very best that you can get", ["e", ownPoll]),
    tell(6, "", ["e", ownPoll]),
  ];
  const { page, draw } = createScreen(events, now);
  await render(draw({ current: "home", display: true }));
  page.logIn({ pubkey: ME, profileEvent: createFakeEvent({ pubkey: ME }) });
  await expect.poll(() => document.title).toBe("(2) Corvane");
});

test("what the list hides as indirect is not counted", async () => {
  const now = Math.floor(Date.now() / 1000);
  const tell = (event: Partial<NostrEvent>) =>
    createFakeEvent({ pubkey: ANN, created_at: now + 60, id: crypto.randomUUID(), ...event });
  // The fifth entry of an e tag is the pubkey of the author answered, so the event itself tells
  // whether it answers the user.
  const answerTo = (author: string) =>
    tell({
      tags: [
        ["e", "1".repeat(64), "", "reply", author],
        ["p", ME],
      ],
    });
  // Has no author in its e tag, so that has to come from the note: `own` and `other` are in the
  // cache, `unknown` is not.
  const pointTo = (id: string, kind = 7) =>
    tell({
      kind,
      tags: [
        ["e", id],
        ["p", ME],
      ],
    });
  const [own, other, unknown] = ["2".repeat(64), "3".repeat(64), "4".repeat(64)] as const;
  clientService.addEventToCache(createFakeEvent({ id: own, pubkey: ME }));
  clientService.addEventToCache(createFakeEvent({ id: other, pubkey: ANN }));
  // No relay can say whose note that was.
  const { fetchEvent } = clientService;
  // Has to be the very code that the lookup builds from the tag; otherwise the mock below would
  // pass the request on to the real fetchEvent.
  const unknownCode = generateBech32IdFromETag(["e", unknown], ME);
  // The real function was taken out before the spy replaced it. Called through clientService in
  // here, the mock would call itself without end.
  vi.spyOn(clientService, "fetchEvent").mockImplementation(async (code) =>
    code === unknownCode ? undefined : fetchEvent(code),
  );
  // Two of the five remain: the answer to ME and the reaction to their own note. The rest concerns
  // ANN's notes, or a note whose author can't be found.
  const events = [answerTo(ANN), answerTo(ME), pointTo(own), pointTo(other), pointTo(unknown, 6)];
  const { page, draw } = createScreen(events, now);
  // Set before the login, because the provider reads this value when it begins a count.
  vi.spyOn(localStorageService, "getHideIndirectNotifications").mockReturnValue(true);
  await render(draw({ current: "home", display: true }));
  page.logIn({ pubkey: ME, profileEvent: createFakeEvent({ pubkey: ME }) });
  await expect.poll(() => document.title).toBe("(2) Corvane");
});
