/*
 * Opens and leaves each screen 50 times and checks that the listeners on the window and the
 * document, together with the repeating timers, don't grow in number with the visits.
 * countWhatRuns() replaces the functions that start and stop them, so it has to run before the
 * first screen opens. Each visit waits a frame, hides the screen and notes how many are left.
 * afterEach() puts the real functions back and empties the page.
 */
import { afterEach, expect, it, vi } from "vitest";
import { Signal } from "../core/signals.ts";
import { makePost } from "../dataLayer/requests/fixture.ts";
import { frames, makeAccount } from "../ui/testKit.ts";
import type { Screen } from "../viewContext.ts";
import { feedsView } from "./feeds/feeds.view.ts";
import { homeView } from "./home/home.view.ts";
import { notificationsView } from "./notifications/notifications.view.ts";
import { postThreadView } from "./postThread/postThread.view.ts";
import { profileView } from "./profile/profile.view.ts";
import { searchView } from "./search/search.view.ts";
import { openScreen } from "./shared/screenTestKit.ts";

const VISITS = 50;
const post = makePost("a/1");
/**
 * Fixed answers, so one visit is like the next and a difference in the count comes from the
 * screens.
 */
const api = {
  getFollowingFeed: async () => ({ feed: [{ post }], cursor: null }),
  getNotifications: async () => ({ notifications: [] }),
  getPostThread: async () => ({ $type: "app.bsky.feed.defs#threadViewPost", post, replies: [] }),
  getPostThreadOther: async () => [],
  getPosts: async () => [],
  getProfile: async () => makeAccount("a"),
  getAuthorFeed: async () => ({ feed: [{ post }], cursor: null }),
  getConvoAvailability: async () => ({ canChat: false }),
};

/** Listeners of the window and the document, and repeating timers: what outlives a page element. */
function countWhatRuns(): () => number {
  // Holds listener functions and timer numbers side by side; only its size matters.
  const running = new Set<unknown>();
  for (const target of [window, document]) {
    // Bound before the spies are set, since the replacements call these to do the real work.
    // Looked up later, they would be the spies themselves and call each other without end.
    const add = target.addEventListener.bind(target);
    const remove = target.removeEventListener.bind(target);
    vi.spyOn(target, "addEventListener").mockImplementation(
      (type: string, listener: unknown, options?: unknown) => {
        running.add(listener);
        // A listener can also be removed by aborting its signal, which never passes through
        // removeEventListener. Without this it would count as left behind. Where options is a
        // boolean or missing, there is no signal and nothing is added.
        (options as AddEventListenerOptions | undefined)?.signal?.addEventListener("abort", () =>
          running.delete(listener),
        );
        add(type, listener as EventListener, options as AddEventListenerOptions);
      },
    );
    vi.spyOn(target, "removeEventListener").mockImplementation((type: string, listener: unknown) => {
      running.delete(listener);
      remove(type, listener as EventListener);
    });
  }
  // Single timeouts aren't counted, as they end by themselves; an interval runs until somebody
  // clears it.
  const start = window.setInterval.bind(window);
  const stop = window.clearInterval.bind(window);
  vi.spyOn(window, "setInterval").mockImplementation(((...args: Parameters<typeof start>) => {
    const timer = start(...args);
    running.add(timer);
    return timer;
  }) as typeof setInterval);
  vi.spyOn(window, "clearInterval").mockImplementation((timer) => {
    running.delete(timer);
    stop(timer);
  });
  return () => running.size;
}
afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

it.each<[string, Screen]>([
  ["home", homeView],
  ["thread", postThreadView],
  ["notifications", notificationsView],
  ["profile", profileView],
  ["search", searchView],
  ["feeds", feedsView],
])("%s leaves nothing running behind, however often it is opened", async (_name, screen) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const countRunning = countWhatRuns();
  const $count = new Signal.State(0);
  const notificationService = { $numNotifications: $count, markNotificationsAsRead: async () => {} };
  // One entry for each visit. The last is held against counts[1], after the second visit, because
  // the first ones also start what the page keeps. With 50 visits it has to stay less than 5 above
  // that; a single listener left at each visit would add 48.
  const counts: number[] = [];
  for (let visit = 0; visit < VISITS; visit++) {
    // All screens get the same parameters and services, whether they use them or not, so one body
    // serves every row of the table.
    const { hide, root } = await openScreen(screen, {
      api,
      params: { handleOrDid: "a.example" },
      context: { notificationService, identityResolver: { resolveHandle: async () => "did:plc:a" } },
    });
    await frames(1);
    hide();
    // Counted right after hide(), so a screen has to stop its listeners and timers at once, not
    // some frames later.
    counts.push(countRunning());
    if (visit < VISITS - 1) continue;
    // No effect draws any more either.
    const changes = new MutationObserver(() => {});
    await frames(3);
    changes.observe(root, { childList: true, subtree: true });
    await frames(3);
    expect(changes.takeRecords()).toEqual([]);
  }
  // What the page keeps for good may come late; what stays behind at each visit adds up.
  expect(counts.at(-1)).toBeLessThan((counts[1] ?? 0) + VISITS / 10);
});
