/*
 * Tests the feed of one conversation against an array of records instead of a database. The tests
 * push into that array or change `deletedAt` to play what happens in storage meanwhile. Reads can
 * be held and let go one by one, so that a test decides which answer comes first.
 */
import { expect, test, vi } from "vitest";
import type { DmMessage } from "../../services/database/records.ts";
import { createMessageFeed, type MessageFeed } from "./messageFeed.ts";
import { ADA, BO, createMessage } from "./testMessages.ts";

/** A conversation on this device. Each page waits until it is let go. */
function createStored(records: DmMessage[]) {
  // In the order in which the held reads were made: position 0 is the first read after `hold`.
  const waiting: (() => void)[] = [];
  let isHeld = false;
  const conversation = {
    key: "",
    pubkey: BO,
    lastMessageAt: 0,
    unreadCount: 0,
    hasReplied: true,
    deleted: false,
    deletedAt: 0,
  };
  const dms = {
    getConversation: async () => conversation,
    getMessages: async (_account: string, _peer: string, { limit = 50, before = Infinity } = {}) => {
      const { deletedAt } = conversation;
      // Records have to be in ascending order of time, as a page is the last `limit` of those
      // before `before`. The record at `before` itself is left out.
      const page = records
        .filter(({ createdAt }) => createdAt > deletedAt && createdAt < before)
        .slice(-limit);
      // The page is cut before the wait, so a held read answers with what was stored when it was
      // asked.
      if (isHeld) await new Promise<void>((resolve) => waiting.push(resolve));
      return page;
    },
  };
  return {
    feed: createMessageFeed(dms, ADA, BO),
    records,
    conversation,
    hold: () => {
      isHeld = true;
    },
    // Tries again until the read is there: the feed looks for a deletion first, so a refresh
    // doesn't ask for its page at once.
    release: (position: number) =>
      vi.waitFor(() => (waiting[position] ?? expect.fail("Nobody waits for this page yet"))()),
  };
}

const listIds = (feed: MessageFeed) =>
  feed.get().pages.flatMap(({ messages }) => messages.map(({ id }) => id));
const count = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, index) => `m${from + index}`);
/** A new group every ten minutes. */
const talk = (length: number) =>
  Array.from({ length }, (_, index) => createMessage(`m${index}`, { at: 1000 + index * 600 }));

test("all is found by reading back, in its order and once", async () => {
  const { feed } = createStored(talk(130));
  await feed.readNewest();
  // The first of a page waits until it is known whether its group begins there.
  expect(listIds(feed)).toEqual(count(81, 130));
  // Reads m30 to m79 and puts the held m80 behind them; now m30 is the one that waits.
  await feed.loadOlder();
  expect(listIds(feed)).toEqual(count(31, 130));
  await feed.loadOlder();
  expect(listIds(feed)).toEqual(count(0, 130));
  expect(feed.get().hasMore).toBe(false);
});

test("a reaction that may be anybody's, or that nobody gets, doesn't show", async () => {
  const reactions = [true, false].map((verified) => ({
    ...createMessage(`by the friend: ${verified}`, { at: 2000, content: "+", reactsTo: "m0" }),
    verified,
  }));
  const unsent = createMessage("unsent", { at: 2001, content: "+", reactsTo: "m0" });
  const { feed } = createStored([
    ...talk(1),
    ...reactions,
    { ...unsent, sendState: "failed" },
    // The page was closed before it was out, and days have passed.
    { ...unsent, id: "forgotten", sendState: "sending" },
  ]);
  await feed.readNewest();
  // The unverified one is not from the account itself, so it could be anybody's.
  expect(feed.get().reactions.get("m0")).toEqual(reactions.slice(0, 1));
  feed.receiveReaction(unsent);
  feed.takeBackReaction(unsent);
  expect(feed.get().reactions.get("m0")).toEqual(reactions.slice(0, 1));
});

test("a message shows although 120 reactions came after it", async () => {
  const reactions = Array.from({ length: 120 }, (_, index) =>
    createMessage(`r${index}`, { at: 2000 + index, content: "+", reactsTo: "m0" }),
  );
  const { feed } = createStored([...talk(1), ...reactions]);
  // A page is 50 records, reactions included. The first two reads bring r70 to r119 and r20 to r69
  // but no message, so a third one follows, with m0 and the rest.
  await feed.readNewest();
  expect(listIds(feed)).toEqual(["m0"]);
  expect(feed.get().reactions.get("m0")).toHaveLength(120);
});

test("who reads further up keeps his place, and gets what is new when he comes back", async () => {
  const { feed, records } = createStored(talk(130));
  await feed.readNewest();
  await feed.loadOlder();
  feed.setAway(true);
  const fresh = createMessage("new", { at: 200_000 });
  // It has to be stored too, as the list is read anew on return and would lose a message that was
  // only received.
  records.push(fresh);
  expect(feed.receive(fresh)).toBe(false);
  // While the user is away this reads no page. It only notes that the list is stale.
  await feed.refresh();
  expect(listIds(feed)).toEqual(count(31, 130));
  expect(feed.get().pending).toEqual([fresh]);
  feed.setAway(false);
  await vi.waitFor(() => expect(listIds(feed).at(-1)).toBe("new"));
  expect(feed.get().pending).toEqual([]);
});

test("what was deleted goes at once, also for who reads further up", async () => {
  const { feed, records, conversation } = createStored(talk(130));
  await feed.readNewest();
  feed.setAway(true);
  feed.receive(createMessage("deleted, too", { at: 200_000 }));
  // Covers messages of that very second too, so the next one has to be later.
  conversation.deletedAt = 200_000;
  await feed.refresh();
  expect(feed.get()).toMatchObject({ pages: [], pending: [] });
  const fresh = createMessage("new", { at: 200_001 });
  records.push(fresh);
  // The refresh that found the deletion also ended being away, so this is appended without a call
  // of `setAway`.
  expect(feed.receive(fresh)).toBe(true);
  expect(listIds(feed)).toEqual(["new"]);
});

test("an older page that comes after a newer list leaves no hole in it", async () => {
  const { feed, records, hold, release } = createStored(talk(200));
  await feed.readNewest();
  hold();
  // Asked before the new ones are stored, so this is position 0 and has m100 to m149.
  const older = feed.loadOlder();
  records.push(
    ...Array.from({ length: 60 }, (_, index) => createMessage(`n${index}`, { at: 200_000 + index * 600 })),
  );
  const newest = feed.refresh();
  // The newer list arrives first and is counted as another list, so the older page has no place
  // any more and is dropped.
  await release(1);
  await newest;
  await release(0);
  await older;
  // The newest 50 are n10 to n59, and n10 is held back.
  expect(listIds(feed)).toEqual(Array.from({ length: 49 }, (_, index) => `n${index + 11}`));
});
