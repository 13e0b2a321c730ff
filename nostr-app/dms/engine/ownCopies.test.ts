/*
 * Tests the retries of the writer's own copies on fake timers, so that hours pass at once and each
 * try comes at a known minute. `setUp` puts a `publish` that a predicate answers in place of the
 * relays, and `forgetWrapped` shows which copies are done with.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DmMessage } from "../../services/database/records.ts";
import { createMessageRecord } from "./messageRecords.ts";
import { createOwnCopies } from "./ownCopies.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function createMessage(id: string): DmMessage {
  const rumor = { id, pubkey: "me", created_at: 1, kind: 14, tags: [], content: "Soup?" };
  // Made at the fake present, so the wraps reach the age limit of 12 hours within the day that the
  // first test lets pass.
  const wrapped = { recipientGiftWraps: [], selfGiftWraps: [], madeAtMs: Date.now() };
  return { ...createMessageRecord(rumor, "me", "bo"), wrapped };
}

function setUp(messages: DmMessage[], isTaken: (message: DmMessage) => boolean) {
  const publish = vi.fn(async (message: DmMessage) => isTaken(message));
  const forgetWrapped = vi.fn(async () => {});
  const copies = createOwnCopies({
    client: { signer: undefined },
    database: { getDmMessageById: async (wanted) => messages.find(({ id }) => id === wanted) ?? null },
    state: { account: "me", run: null },
    retryAfterMs: 60_000,
    forgetWrapped,
    publish,
  });
  return { copies, publish, forgetWrapped };
}

test("relays that never take the writer's own copy are tried a few times, not every minute until the night", async () => {
  const message = createMessage("a");
  const { copies, publish, forgetWrapped } = setUp([message], () => false);
  copies.resume([message]);
  await vi.advanceTimersByTimeAsync(24 * 3_600_000);
  // Waits double from one minute: tries fall at minutes 0, 1, 3, 7 and so on to 511, ten in all.
  // At minute 1023 the wraps are too old and are forgotten without another try.
  expect(publish.mock.calls.length).toBeGreaterThan(3);
  expect(publish.mock.calls.length).toBeLessThan(15);
  expect(forgetWrapped).toHaveBeenCalledWith("a");
});

test("a copy that the relays never take holds up no later one", async () => {
  const messages = ["too long", "short"].map(createMessage);
  const { copies, forgetWrapped } = setUp(messages, ({ id }) => id === "short");
  copies.resume(messages.slice(0, 1));
  await vi.advanceTimersByTimeAsync(3_600_000);
  void copies.addLater("short");
  // The refused copy was last tried at minute 31 and waits for minute 63, so the short one gets
  // its turn by minute 61.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(forgetWrapped.mock.calls).toEqual([["short"]]);
});
