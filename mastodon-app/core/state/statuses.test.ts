/*
 * Saves posts through `saveStatus` and checks what then stands in the maps `states.statuses` and
 * `states.statusQuotes`. Posts go in either within the call, with `sync`, or in a microtask after
 * it. The tests share both maps, so these are emptied after each one, or a post with the same id
 * would count as known already.
 */
import type { mastodon } from "masto";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { clearEntries, subscribeEntry } from "./entries.ts";
import { states } from "./states.ts";
import { getStatus, saveStatus, statusKey, updateStatus } from "./statuses.ts";
import { createStatus } from "./testStatuses.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  clearEntries(states.statuses);
  clearEntries(states.statusQuotes);
});

/**
 * Both have to be set: with one alone `saveStatus` still starts a timer that loads further
 * modules.
 */
const quiet = { skipThreading: true, skipUnfurling: true };

it("keeps posts of two servers apart", () => {
  expect([statusKey("110", "a.example"), statusKey("110"), statusKey("", "a.example")]).toEqual([
    "a.example/110",
    "110",
    undefined,
  ]);
});

it("stores posts of one step together, or at once", async () => {
  saveStatus(createStatus("1"), "a.example", quiet);
  saveStatus(createStatus("2"), { ...quiet, sync: true });
  expect([getStatus("1", "a.example"), getStatus("2")?.id]).toEqual([undefined, "2"]);
  // The microtask that stores the batch was queued before this one, so a single turn is enough.
  await Promise.resolve();
  expect(getStatus("1", "a.example")?.id).toBe("1");
});

it("stores what a post boosts and quotes, the quote beside the boosted post", () => {
  const account = { id: "q" } as mastodon.v1.Account;
  const quote = { state: "accepted" as const, quotedStatus: createStatus("3", { account }) };
  const reblog = createStatus("2", { quote });
  saveStatus(createStatus("1", { reblog }), "a.example", { ...quiet, sync: true });
  expect(Object.keys(states.statuses)).toEqual(["a.example/1", "a.example/2", "a.example/3"]);
  // The quote is kept under post 2, which is what gets shown, and not under the boost 1 around it.
  expect({ ...states.statusQuotes }).toEqual({
    "a.example/2": [
      { id: "3", instance: "a.example", url: "/a.example/s/3", native: true, state: "accepted", account },
    ],
  });
});

// A quote without a post leaves only its state. A post sent as the quote is known by its `id`; it
// has no state, so neither state nor account is kept.
it.each([
  [
    { state: "pending" as const, quotedStatus: null },
    { state: "pending", native: true },
  ],
  // As some servers send it.
  [createStatus("9") as never, { id: "9", instance: "a.example", url: "/a.example/s/9", native: true }],
])("remembers the quote %j", (quote, entry) => {
  saveStatus(createStatus("1", { quote }), "a.example", { ...quiet, sync: true });
  expect(states.statusQuotes["a.example/1"]).toEqual([entry]);
});

it("an edit takes away what the links before it led to, and leaves a native quote", () => {
  const [native, linked] = [{ id: "8", native: true }, { id: "9" }];
  const save = (content: string) => saveStatus(createStatus("1", { content }), { ...quiet, sync: true });
  save("before");
  states.statusQuotes["1"] = [native, linked];
  save("before");
  expect(states.statusQuotes["1"]).toEqual([native, linked]);
  save("after");
  expect(states.statusQuotes["1"]).toEqual([native]);
});

it("an old copy of a boost leaves the newer post in it alone", () => {
  const sync = { ...quiet, sync: true };
  saveStatus(createStatus("1", { favourited: true }), sync);
  // Post 2 is new and gets stored; `override` then holds for the boosted post by itself, whose
  // stored copy stays.
  saveStatus(createStatus("2", { reblog: createStatus("1") }), { ...sync, override: false });
  expect(getStatus("1")?.favourited).toBe(true);
});

it("tells only the readers of a post, and only of changes", () => {
  const [first, second] = [vi.fn(), vi.fn()];
  const stop = subscribeEntry(states.statuses, "1", first);
  subscribeEntry(states.statuses, "2", second);
  const save = (post: mastodon.v1.Status, more = {}) => saveStatus(post, { ...quiet, sync: true, ...more });
  save(createStatus("1"));
  save(createStatus("1"));
  expect(first).toHaveBeenCalledTimes(1);
  updateStatus("1", undefined, { favourited: true, _pinned: true });
  save(createStatus("1", { repliesCount: 5 }), { override: false });
  expect(getStatus("1")).toMatchObject({ favourited: true, _pinned: true });
  // This copy replaces the whole post, so "favourited" goes; only `_pinned` is carried over. That
  // makes three calls: the first save, the update and this one.
  save(createStatus("1", { repliesCount: 5 }));
  expect(getStatus("1")).toEqual(createStatus("1", { repliesCount: 5, _pinned: true } as object));
  expect(first).toHaveBeenCalledTimes(3);
  stop();
  delete states.statuses["1"];
  expect(first).toHaveBeenCalledTimes(3);
  expect(second).not.toHaveBeenCalled();
});

it("hands posts to sheets as they are, so that a database can still take them", () => {
  saveStatus(createStatus("1"), { ...quiet, sync: true });
  const replyToStatus = getStatus("1") as mastodon.v1.Status;
  states.showCompose = { replyToStatus };
  expect(states.showCompose.replyToStatus).toBe(replyToStatus);
  // `structuredClone` throws on a proxy, and IndexedDB copies values in the same way.
  expect(structuredClone(getStatus("1"))).toEqual(createStatus("1"));
  // `afterEach` empties only the two maps, so this has to be put back here.
  states.showCompose = false;
});
