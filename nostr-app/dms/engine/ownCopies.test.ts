import { afterEach, expect, test, vi } from "vitest";
import { createMessageRecord } from "./messageRecords.ts";
import { createOwnCopies } from "./ownCopies.ts";

afterEach(() => void vi.useRealTimers());

test("relays that never take the writer's own copy are tried a few times, not every minute until the night", async () => {
  vi.useFakeTimers();
  const rumor = { id: "a", pubkey: "me", created_at: 1, kind: 14, tags: [], content: "Soup?" };
  const wrapped = { recipientGiftWraps: [], selfGiftWraps: [], madeAtMs: Date.now() };
  const message = { ...createMessageRecord(rumor, "me", "bo"), wrapped };
  const publish = vi.fn(async () => false);
  const forgetWrapped = vi.fn(async () => {});
  const copies = createOwnCopies({
    client: { signer: undefined },
    database: { getDmMessageById: async () => message },
    state: { account: "me", run: null },
    retryAfterMs: 60_000,
    forgetWrapped,
    publish,
  });
  copies.resume([message]);
  await vi.advanceTimersByTimeAsync(24 * 3_600_000);
  expect(publish.mock.calls.length).toBeGreaterThan(3);
  expect(publish.mock.calls.length).toBeLessThan(15);
  expect(forgetWrapped).toHaveBeenCalledWith("a");
});
