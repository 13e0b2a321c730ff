/*
 * Drives the two unread counters against fake servers. In both suites a poll helper sets the
 * server's answer, runs one fetch and returns what the service then shows. The services remember
 * earlier polls and what was read here, so the order of the steps within a test matters, and a new
 * service is made before each test. Time is faked, which lets retries and expiry pass at once.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { ChatNotificationService } from "./chatNotificationService.ts";
import { NotificationService } from "./notificationService.ts";

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe("NotificationService", () => {
  // Not reset between tests: a test sets what it needs, mostly through poll.
  const server = { count: 0, topUri: null as string | null };
  const api = {
    getNumNotifications: vi.fn(async () => server.count),
    getNotifications: vi.fn(
      async (_page: { limit?: number }) =>
        ({ notifications: server.topUri ? [{ uri: server.topUri }] : [] }) as never,
    ),
    markNotificationsAsRead: vi.fn(async (_seenAt: string) => {}),
  };
  let service: NotificationService;
  const count = () => service.$numNotifications.get();

  /** What the server says at the next poll. */
  async function poll(serverCount: number, topUri: string | null) {
    Object.assign(server, { count: serverCount, topUri });
    const polled = service.fetchNumNotifications();
    // Gives the fetch time for further tries at confirming a rise before it is awaited; under the
    // faked clock their pauses wouldn't end by themselves.
    await vi.advanceTimersByTimeAsync(2000);
    await polled;
    return count();
  }
  beforeEach(() => {
    vi.clearAllMocks();
    service = new NotificationService(api);
  });

  test("the count rises only with something new on top of the list, and falls at once", async () => {
    // The server counts 2 but its list is empty, so nothing confirms the rise. Later 5 with the
    // same "a" on top stays at 2, until "b" confirms it.
    expect(await poll(2, null)).toBe(0);
    expect(await poll(2, "a")).toBe(2);
    expect(await poll(5, "a")).toBe(2);
    expect(await poll(5, "b")).toBe(5);
    expect(await poll(3, "b")).toBe(3);
  });

  test("a muted account's answer doesn't keep the others' from being counted", async () => {
    const newest = [{ uri: "muted", isMuted: true }, { uri: "a" }];
    // Cuts to the limit before dropping the muted entry, so a request for a single notification
    // would come back empty and the rise would go unconfirmed.
    api.getNotifications.mockImplementationOnce(
      async ({ limit }) =>
        ({ notifications: newest.slice(0, limit).filter(({ isMuted }) => !isMuted) }) as never,
    );
    expect(await poll(2, null)).toBe(2);
  });

  test("a rise is confirmed in a later try, also after one that failed", async () => {
    api.getNotifications.mockRejectedValueOnce(new Error("offline"));
    expect(await poll(1, "a")).toBe(1);
    expect(api.getNotifications).toHaveBeenCalledTimes(2);
  });

  test("a count from before the user read everything does not come back", async () => {
    let answer = (_count: number) => {};
    // Holds the count back, so that the poll begins before the marking and gets its answer after
    // it.
    api.getNumNotifications.mockReturnValueOnce(
      new Promise((resolve) => {
        answer = resolve;
      }),
    );
    server.topUri = "a";
    const polled = service.fetchNumNotifications();
    await service.markNotificationsAsRead("now");
    answer(4);
    await polled;
    expect(count()).toBe(0);
    // The dropped answer must leave nothing behind that keeps a later notification from being
    // counted.
    expect(await poll(1, "a")).toBe(1);
  });

  test("marking as read shows none at once, and what the server never learnt of shows again", async () => {
    await poll(3, "a");
    api.markNotificationsAsRead.mockRejectedValue(new Error("offline"));
    // Not awaited yet: the marking is retried over time, and the count must be 0 before the server
    // has answered.
    const marked = service.markNotificationsAsRead("then");
    expect(count()).toBe(0);
    await vi.advanceTimersByTimeAsync(4000);
    // The server still says 3, but while the tries go on the count stays at 0. After the fifth
    // failure the next poll shows 3 again.
    expect(await poll(3, "a")).toBe(0);
    await marked;
    expect(api.markNotificationsAsRead.mock.calls).toEqual(Array(5).fill(["then"]));
    expect(await poll(3, "a")).toBe(3);
    // Clearing the mocks forgets their calls but not a set answer, so the failure is taken back
    // here.
    api.markNotificationsAsRead.mockResolvedValue();
  });
});

describe("ChatNotificationService", () => {
  let answer: { unreadAcceptedConvos?: number; unreadRequestConvos?: number };
  let service: ChatNotificationService;
  const poll = async (accepted: number, requests = 0) => {
    answer = { unreadAcceptedConvos: accepted, unreadRequestConvos: requests };
    await service.fetchNumNotifications();
    return [service.$numNotifications.get(), service.$numUnreadRequestConvos.get()];
  };
  beforeEach(() => {
    service = new ChatNotificationService({ getChatUnreadCounts: async () => answer as never });
  });

  test("a conversation read here counts as read once, until the server has noticed", async () => {
    expect(await poll(2, 1)).toEqual([3, 1]);
    // Marking "a" twice lowers the count once, and "b" lowers both: 3 and 1 become 1 and 0. The
    // next total of 2 is one lower, which confirms "a", the oldest, and leaves 2 - 1 = 1. The
    // total of 1 then confirms "b", and 1 - 0 = 1.
    service.markNotificationsAsReadForConvo("a");
    service.markNotificationsAsReadForConvo("a");
    service.markNotificationsAsReadForConvo("b", { isRequest: true });
    expect([service.$numNotifications.get(), service.$numUnreadRequestConvos.get()]).toEqual([1, 0]);
    expect(await poll(2, 0)).toEqual([1, 0]);
    expect(await poll(1, 0)).toEqual([1, 0]);
  });

  test("a conversation read before the first answer does not hide a later message", async () => {
    service.markNotificationsAsReadForConvo("a");
    expect(await poll(0)).toEqual([0, 0]);
    // The total never fell for "a", so only its age can remove it. After more than 30 s it is
    // forgotten; otherwise the new message would show as 1 - 1 = 0.
    await vi.advanceTimersByTimeAsync(40_000);
    expect(await poll(1)).toEqual([1, 0]);
  });

  test("a message that was counted while it was being read goes at once, not with the next poll", async () => {
    answer = { unreadAcceptedConvos: 1 };
    service.poller.start();
    // Moves no time but lets the poller's first fetch finish. After recount the same step
    // suffices, which shows that it didn't wait for the next interval.
    await vi.advanceTimersByTimeAsync(0);
    expect(service.$numNotifications.get()).toBe(1);
    answer = {};
    service.recount();
    await vi.advanceTimersByTimeAsync(0);
    expect(service.$numNotifications.get()).toBe(0);
    service.poller.stop();
  });
});
