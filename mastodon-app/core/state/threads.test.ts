/*
 * Lets threads be walked upwards from their last post and checks the numbers left in
 * `states.statusThreadNumber`. Time is faked, because the walk pauses before each fetch: a test
 * that leads to fetches must move the clock before it awaits the walk, or it would wait forever.
 * The maps are emptied after each test, while the counter of servers goes on.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { describeRequests, stubServer } from "../api/testServer.ts";
import { clearEntries } from "./entries.ts";
import { states } from "./states.ts";
import { saveStatus } from "./statuses.ts";
import { createStatus, createThread } from "./testStatuses.ts";
import { threadifyStatus, threadifyStatusQueued } from "./threads.ts";

let instance: string;
let tests = 0;

beforeEach(() => {
  vi.useFakeTimers();
  // What was fetched once isn't fetched again.
  instance = `server${++tests}.example`;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  clearEntries(states.statuses);
  clearEntries(states.statusThreadNumber);
});

/** Serves the posts of a thread, of which the last is known already. */
function serveThread(length: number) {
  const thread = createThread(length);
  // Post "4" is at index 3, as ids count from 1. An unknown id gets an answer without members.
  const requests = stubServer(({ url }) => {
    const { id, inReplyToId, inReplyToAccountId, account } =
      thread[Number(url.pathname.split("/").at(-1)) - 1] ?? {};
    return { id, account, in_reply_to_id: inReplyToId, in_reply_to_account_id: inReplyToAccountId };
  });
  return { last: thread.at(-1) ?? createStatus("0"), requests };
}

const numbers = () =>
  Object.fromEntries(
    Object.entries(states.statusThreadNumber).map(([key, number]) => [key.split("/")[1], number]),
  );

it("numbers a thread of one author from its top, fetching what is missing with growing pauses", async () => {
  const { last, requests } = serveThread(5);
  const done = threadifyStatus(last, instance);
  // The pauses are 500, 1000, 1500 and 2000 ms, so requests go out at 500, 1500, 3000 and 5000.
  await vi.advanceTimersByTimeAsync(2999);
  expect(requests).toHaveLength(2);
  await vi.advanceTimersByTimeAsync(2001);
  await done;
  expect(numbers()).toEqual({ 1: 1, 2: 2, 3: 3, 4: 4, 5: 5 });
});

it("gives two answers to the same post the same place: each is the next one after it", async () => {
  const author = { inReplyToId: "1", inReplyToAccountId: "a" };
  // With the parent stored, the walks need no fetch and no clock.
  saveStatus(createStatus("1"), instance, { sync: true, skipThreading: true, skipUnfurling: true });
  for (const id of ["2", "3"]) await threadifyStatus(createStatus(id, author), instance);
  expect(numbers()).toEqual({ 1: 1, 2: 2, 3: 2 });
});

it("leaves a longer thread alone after four fetches", async () => {
  // Six posts need five fetches. The fifth is refused before it is sent, and the posts found so
  // far stay without numbers.
  const { last, requests } = serveThread(6);
  const done = threadifyStatus(last, instance);
  await vi.advanceTimersByTimeAsync(10_000);
  await done;
  expect(requests).toHaveLength(4);
  expect(numbers()).toEqual({});
});

it("ends on posts that answer each other in a circle", async () => {
  const circle = ["1", "2"].map((id) =>
    createStatus(id, { inReplyToId: id === "1" ? "2" : "1", inReplyToAccountId: "a" }),
  );
  // Stored posts don't count as fetches, so the limit on those wouldn't end this walk. It goes 3,
  // 1, 2 and stops on meeting 1 again.
  for (const post of circle)
    saveStatus(post, instance, { sync: true, skipThreading: true, skipUnfurling: true });
  await threadifyStatus(createStatus("3", { inReplyToId: "1", inReplyToAccountId: "a" }), instance);
  expect(numbers()).toEqual({});
});

it("walks one thread after the other, and none while the server wants to be left alone", async () => {
  // Two posts, because the first one answers somebody else and wouldn't be queued.
  const { last } = serveThread(2);
  const answers = [() => Response.json({}, { status: 429, headers: { "Retry-After": "60" } })];
  const requests = stubServer(() => answers.shift()?.());
  for (const parent of ["7", "8", "9"]) threadifyStatusQueued({ ...last, inReplyToId: parent }, instance);
  await vi.advanceTimersByTimeAsync(50_000);
  expect(requests).toHaveLength(1);
  // The walk to 7 has failed but counts as done, so 8 and 9 follow once the minute is over.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(describeRequests(requests)).toEqual(
    ["7", "8", "9"].map((id) => `GET ${instance}/api/v1/statuses/${id}`),
  );
});
