/*
 * Opens the notifications screen in a real browser with a mocked request and a mocked notification
 * service, then checks what is asked for, what is drawn and when things are marked as read. The
 * mocks and the unread count are shared by all tests and set anew before each one. Since requests,
 * drawing and marking run on their own time, the tests wait for a visible result before the next
 * step. Several hold an answer back, or hide and show the screen again, to fix an order of events.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Signal } from "../../core/signals.ts";
import type { Profile } from "../../core/wire.ts";
import { createRefusal } from "../../dataLayer/requests/fixture.ts";
import { comeBackAfter, frames, makeAccount, makeDataLayer } from "../../ui/testKit.ts";
import { openScreen, type ShownScreen } from "../shared/screenTestKit.ts";
import { notificationsView } from "./notifications.view.ts";

/**
 * With an empty record a follow has no createdAt and so never counts as following back. Follows
 * from different names therefore share one row.
 */
const follow = (name: string) => ({
  uri: `at://did:plc:${name}/app.bsky.graph.follow/1`,
  cid: "cid",
  author: makeAccount(name),
  reason: "follow",
  record: {},
  isRead: false,
  indexedAt: "2026-01-01T00:00:00.000Z",
});
const $numNotifications = new Signal.State(0);
/**
 * Marking sets the count to zero, so a test can wait for 0 to know that the first load has been
 * counted as seen.
 */
const markNotificationsAsRead = vi.fn(async (_seenAt: string) => $numNotifications.set(0));
const getNotifications = vi.fn();
let screen: ShownScreen;

async function open(): Promise<ShownScreen> {
  screen = await openScreen(notificationsView, {
    api: { getNotifications },
    context: { notificationService: { $numNotifications, markNotificationsAsRead } },
  });
  return screen;
}
/**
 * One word for the tab and the cursor after it. A first page is asked for with an empty cursor and
 * reads "all ", with the space at its end; the second reads "all next".
 */
const pagesAsked = () =>
  getNotifications.mock.calls.map(([{ cursor, reasons }]) => `${reasons ? "mentions" : "all"} ${cursor}`);
const settle = () => vi.waitFor(() => expect(screen.root.querySelector(".notification")).not.toBeNull());

// Clearing forgets the calls only, so the two-page answer is set again in case the test before
// replaced it.
beforeEach(() => {
  vi.clearAllMocks();
  $numNotifications.set(3);
  getNotifications.mockImplementation(async ({ cursor }) =>
    cursor ? { notifications: [follow("b")] } : { notifications: [follow("a")], cursor: "next" },
  );
});
// A sheet is looked for in the whole document, so one left open would be found by a later test.
afterEach(() => {
  screen.hide();
  document.body.replaceChildren();
});

it("counts everything as seen with the first page, but not what comes while the reader goes on", async () => {
  // The promise runs its callback at once, so release already holds the real function when it is
  // called below.
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  getNotifications.mockImplementation(async ({ cursor }) => {
    if (!cursor) return { notifications: [follow("a")], cursor: "next" };
    await released;
    return { notifications: [follow("b")] };
  });
  await open();
  await vi.waitFor(() => expect(pagesAsked()).toEqual(["all ", "all next"]));
  expect(markNotificationsAsRead).toHaveBeenCalledTimes(1);
  // The added height makes room to scroll. At 500 the reader is beyond the 200 pixels within which
  // a new count loads the list, so the 1 set next must still be there at the end.
  screen.root.style.height = "5000px";
  window.scrollTo(0, 500);
  $numNotifications.set(1);
  release();
  await vi.waitFor(() => expect(screen.root.textContent).toContain("No more notifications"));
  expect(markNotificationsAsRead).toHaveBeenCalledTimes(1);
  expect($numNotifications.get()).toBe(1);
});

it("counts nothing as seen that came after the list was asked for, or that nobody waited for", async () => {
  // Each request adds its own release, so the first and the second load can be answered at
  // different moments.
  const releases: (() => void)[] = [];
  getNotifications.mockImplementation(async () => {
    await new Promise<void>((resolve) => releases.push(resolve));
    return { notifications: [follow("a")] };
  });
  await open();
  await vi.waitFor(() => expect(releases).toHaveLength(1));
  // The frames put time between asking and answering. The time sent must be that of the asking,
  // and so lie before answeredMs; the notification's own date is older and doesn't raise it.
  await frames(3);
  const answeredMs = Date.now();
  releases[0]?.();
  await vi.waitFor(() => expect(markNotificationsAsRead).toHaveBeenCalledOnce());
  expect(Date.parse(markNotificationsAsRead.mock.calls[0]?.[0] ?? "")).toBeLessThan(answeredMs);
  screen.hide();
  screen.show("restore");
  await vi.waitFor(() => expect(releases).toHaveLength(2));
  // The reader leaves while the second load is still open. Its answer arrives, but with nobody
  // present it marks nothing, and the count of calls stays at one.
  screen.hide();
  releases[1]?.();
  await frames(3);
  expect(markNotificationsAsRead).toHaveBeenCalledOnce();
});

it("says how old notifications are by now when somebody comes back to the page", async () => {
  // A notification of this very moment first reads in seconds or minutes. The list itself doesn't
  // change afterwards, so only the passing of time can turn the text into "2d".
  getNotifications.mockResolvedValue({
    notifications: [{ ...follow("a"), indexedAt: new Date().toISOString() }],
  });
  await open();
  const readAge = () => screen.root.querySelector(".notification time")?.textContent;
  await vi.waitFor(() => expect(readAge()).toMatch(/^· \d+[sm]$/));
  comeBackAfter({ days: 2 });
  await vi.waitFor(() => expect(readAge()).toBe("· 2d"));
});

it("counts nothing as seen in a tab that nobody has looked at", async () => {
  const visibility = vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  await open();
  await settle();
  expect(markNotificationsAsRead).not.toHaveBeenCalled();
  // The real state must be back before the event is sent, or the load that the event starts would
  // find the page hidden again and only go on waiting.
  visibility.mockRestore();
  document.dispatchEvent(new Event("visibilitychange"));
  await vi.waitFor(() => expect(markNotificationsAsRead).toHaveBeenCalled());
});

it("shows at once what comes for a reader at the top, who still sees what was new before", async () => {
  // Another reason, or both would share a row.
  const before = { ...follow("before"), reason: "verified", indexedAt: "2026-01-02T00:00:00.000Z" };
  // The notification is a day newer than seenAt, so it starts out unread.
  getNotifications.mockResolvedValue({ notifications: [before], seenAt: "2026-01-01T00:00:00.000Z" });
  await open();
  await settle();
  // The first load must be over and counted, because a new count that arrives during a load starts
  // no other.
  await vi.waitFor(() => expect($numNotifications.get()).toBe(0));
  const news = { ...follow("news"), indexedAt: "2026-01-04T00:00:00.000Z" };
  // By this seenAt the older notification would now be read. It is still expected to be unread,
  // since a load for a reader who is looking keeps the marks.
  getNotifications.mockResolvedValue({ notifications: [news, before], seenAt: "2026-01-03T00:00:00.000Z" });
  // The clock stands still so that the press below comes right after the rows have moved, however
  // slowly the test runs.
  const clock = vi.spyOn(performance, "now").mockReturnValue(performance.now());
  $numNotifications.set(1);
  await vi.waitFor(() => expect(screen.root.textContent).toContain("news"));
  const rows = screen.root.querySelectorAll(".notification.unread");
  expect(rows).toHaveLength(2);
  // It was aimed at what stood there a moment ago.
  const press = new MouseEvent("click", { bubbles: true, cancelable: true, detail: 1 });
  rows[1]?.dispatchEvent(press);
  expect(press.defaultPrevented).toBe(true);
  clock.mockRestore();
  expect($numNotifications.get()).toBe(0);
});

it("leaves read what was read on another device, however far the reader goes on here", async () => {
  await open();
  // The closing message proves that the second page has come too; only the first may have marked
  // anything.
  await vi.waitFor(() => expect(screen.root.textContent).toContain("No more notifications"));
  expect(markNotificationsAsRead).toHaveBeenCalledOnce();
});

it("shows in the sheet of a notification's people at once whom the reader follows", async () => {
  getNotifications.mockResolvedValue({ notifications: [follow("a"), follow("b")] });
  const createFollowRecord = async () => ({ uri: "at://did:plc:me/app.bsky.graph.follow/1" });
  // The follow goes through the same data layer that the screen reads from, so the button can
  // change without the list being loaded again.
  const dataLayer = makeDataLayer({ getNotifications, createFollowRecord });
  const handleFollow = (profile: Profile) => dataLayer.mutations.followProfile(profile);
  const interactionHandlers = { postInteractionHandler: {}, profileInteractionHandler: { handleFollow } };
  screen = await openScreen(notificationsView, { context: { dataLayer, interactionHandlers } });
  await settle();
  screen.root.querySelector<HTMLElement>(".notification-others")?.click();
  const readButtons = () =>
    [...document.querySelectorAll<HTMLElement>("dialog .profile-row-right button")].map((button) =>
      button.textContent?.trim(),
    );
  await vi.waitFor(() => expect(readButtons()).toEqual(["Follow", "Follow"]));
  // Only the first person is followed; the second button must stay as it is.
  document.querySelector<HTMLElement>("dialog .profile-row-right button")?.click();
  await vi.waitFor(() => expect(readButtons()).toEqual(["Following", "Follow"]));
});

it("keeps the unread marks when the list cannot be loaded", async () => {
  // A load that rejects never gets to the marking, and an error kept in the status stops it as
  // well.
  getNotifications.mockRejectedValue(createRefusal(500));
  await open();
  await vi.waitFor(() =>
    expect(screen.root.textContent).toContain("There was an error loading notifications."),
  );
  expect(markNotificationsAsRead).not.toHaveBeenCalled();
});

it("asks for what came meanwhile before it counts as seen, also when a load has failed in between", async () => {
  // The test keeps the data layer at hand to load through it while the screen is hidden.
  const dataLayer = makeDataLayer({ getNotifications });
  const notificationService = { $numNotifications, markNotificationsAsRead };
  screen = await openScreen(notificationsView, { context: { dataLayer, notificationService } });
  await settle();
  await vi.waitFor(() => expect($numNotifications.get()).toBe(0));
  screen.hide();
  // One failure, then a success, both while hidden: the recovery is there to be noticed when the
  // screen returns.
  getNotifications.mockRejectedValueOnce(new TypeError("Failed to fetch"));
  await expect(dataLayer.requests.loadNotifications({ reload: true })).rejects.toThrow();
  await dataLayer.requests.loadNotifications({ reload: true });
  vi.clearAllMocks();
  screen.show("restore");
  await vi.waitFor(() => expect(markNotificationsAsRead).toHaveBeenCalled());
  // The call order is counted across all mocks, so the lower number came first. Without a marking
  // the 0 makes the check fail.
  expect(getNotifications.mock.invocationCallOrder[0]).toBeLessThan(
    markNotificationsAsRead.mock.invocationCallOrder[0] ?? 0,
  );
});

it("loads again for a reader near the top, and leaves one further down alone", async () => {
  await open();
  await settle();
  screen.root.style.height = "5000px";
  // At 500 nothing is asked for and the place is kept; at 150, within the limit of 200, the first
  // page is asked for once and the page goes to the top.
  for (const [offset, requests] of [
    [500, 0],
    [150, 1],
  ] as const) {
    screen.hide();
    getNotifications.mockClear();
    window.scrollTo(0, offset);
    screen.show("restore");
    await frames();
    // Only first pages count here, since the list may ask for a further one by itself.
    expect(pagesAsked().filter((page) => page === "all ")).toHaveLength(requests);
    expect(window.scrollY).toBe(requests ? 0 : offset);
  }
});

it("loads mentions when they are first looked at, and again with everything else", async () => {
  await open();
  await settle();
  const tab = (name: string) =>
    [...screen.root.querySelectorAll<HTMLElement>("[role=tab]")].find(
      ({ textContent }) => textContent === name,
    );
  getNotifications.mockClear();
  tab("Mentions")?.click();
  await vi.waitFor(() => expect(pagesAsked()[0]).toBe("mentions "));
  await frames();
  tab("All")?.click();
  await frames();
  tab("Mentions")?.click();
  await frames();
  // The second visit finds the mentions already loaded and asks for nothing.
  expect(pagesAsked().filter((page) => page === "mentions ")).toHaveLength(1);
  screen.hide();
  getNotifications.mockClear();
  screen.show("restore");
  // With the mentions open, coming back loads both lists. The two are sorted because their order
  // doesn't matter.
  await vi.waitFor(() => expect(pagesAsked().slice(0, 2).sort()).toEqual(["all ", "mentions "]));
});
