/*
 * Runs watchNotifications on a fake clock against a stubbed server and, in the last test, a fake
 * socket. Each test sets what the server lists, lets time pass and reads the mark in
 * states.notificationsShowNew. The answers are read from variables at each request, so a test can
 * change them between two polls. Where a test stubs the server anew, only the latest stub answers.
 */
import type { mastodon } from "masto";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { clientApi } from "../api/clients.ts";
import { getNewestAccount } from "../api/newestAccounts.ts";
import { describeRequests, stubServer } from "../api/testServer.ts";
import { states } from "../state/states.ts";
import { createAccount } from "../storage/testStorage.ts";
import { passTime } from "../util/testClock.ts";
import { TestSocket } from "./testSocket.ts";
import { watchNotifications } from "./watchNotifications.ts";

const filter = { id: "1", title: "Spoilers", context: ["notifications"], filter_action: "hide" };
/**
 * Written as the server sends it, with the matched filter attached to the post; isHidden goes by
 * that.
 */
const hiddenPost = { id: "21", content: "He dies", account: { id: "b" }, filtered: [{ filter }] };
let notifications: object[];
let lastReadId: string | undefined;
let requests: ReturnType<typeof stubServer>;
let stop = () => {};

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example", { lastAccessedAt: Date.now() })]);
  notifications = [];
  lastReadId = undefined;
  requests = stubServer(({ url }) => {
    if (url.pathname.endsWith("/markers")) return { notifications: { last_read_id: lastReadId } };
    return notifications;
  });
  // Anything newer than 5 counts as unseen. Only states is reset here: noticedRequest and
  // newestHeard belong to the module and carry over from test to test.
  states.notificationsLast = { id: "5" };
  states.notificationsShowNew = false;
});
afterEach(() => {
  // Comes first, while the clock whose timers it clears is still in place.
  stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it("asks nothing before the notifications have been seen once", async () => {
  states.notificationsLast = null;
  stop = watchNotifications();
  // Without a last seen id checkNotifications doesn't ask, so even two poll intervals leave no
  // request.
  await passTime(50_000);
  expect(requests).toEqual([]);
});

// The newest is 6 each time. Only a marker at 6 clears it; one at 5, or none, leaves it new.
it.each([
  ["6", false],
  ["5", true],
  [undefined, true],
])("at the start goes by what the user has read elsewhere: up to %s", async (read, isNew) => {
  notifications = [{ id: "6", type: "mention" }];
  lastReadId = read;
  stop = watchNotifications();
  await passTime(10);
  expect(states.notificationsShowNew).toBe(isNew);
});

it("asks every 20 seconds where nothing is streamed, also when the first check has failed", async () => {
  stubServer(() => Response.json({}, { status: 500 }));
  stop = watchNotifications();
  await passTime(10);
  // Counting starts afresh after the failed check, so the first poll is the only request here. The
  // second poll makes two, and after stop it stays at two.
  requests = stubServer(() => notifications);
  await passTime(20_000);
  expect(describeRequests(requests)).toEqual(["GET a.example/api/v1/notifications?limit=1&since_id=5"]);
  notifications = [{ id: "6", type: "mention" }];
  await passTime(20_000);
  expect(states.notificationsShowNew).toBe(true);
  stop();
  await passTime(60_000);
  expect(requests).toHaveLength(2);
});

it("calls nothing new that the user has looked at while the answer was on its way", async () => {
  stop = watchNotifications();
  await passTime(10);
  let answer = (_: object[]) => {};
  stubServer(
    () =>
      new Promise<object[]>((resolve) => {
        // Holds the poll's answer back until the test gives it.
        answer = resolve;
      }),
  );
  await passTime(20_000);
  // The last seen id goes from 5 to 6 during the request, so isOutdated makes the check drop its
  // answer.
  states.notificationsLast = { id: "6", askedAtMs: Date.now() };
  answer([{ id: "6", type: "mention" }]);
  await passTime(10);
  expect(states.notificationsShowNew).toBe(false);
});

it("marks a follow request once: the page of notifications doesn't list it", async () => {
  notifications = [{ id: "9", type: "follow_request" }];
  stop = watchNotifications();
  await passTime(10);
  expect(states.notificationsShowNew).toBe(true);
  states.notificationsShowNew = false;
  // Two polls find 9 again, which equals noticedRequest, and leave the mark alone. Only 10 sets
  // it.
  await passTime(40_000);
  expect(states.notificationsShowNew).toBe(false);
  notifications = [{ id: "10", type: "follow_request" }];
  await passTime(20_000);
  expect(states.notificationsShowNew).toBe(true);
});

it("what the user's filters hide in the list is no news, and hides none that came before it", async () => {
  notifications = [{ id: "9", type: "mention", status: hiddenPost }];
  stop = watchNotifications();
  await passTime(20_010);
  expect(states.notificationsShowNew).toBe(false);
  // The stub ignores the limit, so the first answer still begins with the hidden 9. That makes
  // fetchNewest look back, where it finds 8.
  notifications.push({ id: "8", type: "mention", status: { ...hiddenPost, filtered: [] } });
  await passTime(20_000);
  expect(states.notificationsShowNew).toBe(true);
});

it("listens to the stream, and asks once that has ended", async () => {
  vi.stubGlobal("WebSocket", TestSocket);
  await clientApi().client.startStreaming("wss://stream.example");
  stop = watchNotifications();
  // Just short of the 3000 ms that run waits before it subscribes.
  await passTime(2900);
  expect(TestSocket.opened).toEqual([]);
  await passTime(2000);
  const [socket] = TestSocket.opened;
  socket?.accept();
  await passTime(10);
  expect(socket?.url).toBe("wss://stream.example/api/v1/streaming");
  expect(socket?.protocols).toEqual(["token-1-a.example"]);
  expect(socket?.sent).toEqual(['{"type":"subscribe","stream":"user:notification"}']);

  // A hidden post is skipped before anything is noted, so 6 doesn't become newestHeard.
  socket?.say("notification", { id: "6", type: "mention", status: hiddenPost });
  await passTime(10);
  expect(states.notificationsShowNew).toBe(false);

  const author = { id: "b", acct: "ann", note: "", followers_count: 1, display_name: "Ann of the lamps" };
  const status = { id: "20", content: "Hi", account: author };
  // One event sets the mark, saves the post under its server and id, and refreshes what is known
  // of its author.
  socket?.say("notification", { id: "7", type: "mention", status });
  await passTime(10);
  expect(states.notificationsShowNew).toBe(true);
  expect(states.statuses["a.example/20"]?.content).toBe("Hi");
  const known = { id: "b", displayName: "Ann" } as mastodon.v1.Account;
  expect(getNewestAccount(known, "a.example").displayName).toBe("Ann of the lamps");

  // A list that was asked for before it came lacks it; one that lacks it long after shows that it was taken back.
  for (const [askedAtMs, isNew] of [
    [Date.now() - 100, true],
    [Date.now() + 20_000, false],
  ] as const) {
    // Notification 7 was heard a moment ago and is newer than 6. Asked 100 ms ago, the list is
    // within LAG_MS and the mark stays. Asked 20 s ahead, less 5 s, is still later than the
    // hearing, so it goes.
    states.notificationsLast = { id: "6", askedAtMs };
    await passTime(10);
    expect(states.notificationsShowNew).toBe(isNew);
  }

  // Empties the same array that the stub goes on filling.
  requests.length = 0;
  socket?.close();
  await passTime(45_000);
  // One from the timer that follow set for the time until the stream is open, then polls at 20 and
  // 40 seconds. The ended subscription is still held, so poll doesn't follow the stream again.
  expect(requests).toHaveLength(3);
  expect(TestSocket.opened).toHaveLength(1);
  // Whoever asks for the stream next gets a new one.
  clientApi().streaming?.user.subscribe();
  await passTime(2000);
  expect(TestSocket.opened).toHaveLength(2);
});
