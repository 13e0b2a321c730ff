/*
 * Checks the bit count on short byte arrays, where all zeros count in full, then mines a real
 * event at a low difficulty.
 */
import { getEventHash } from "nostr-tools/pure";
import { expect, test } from "vitest";
import { countLeadingZeroBits, minePow } from "./proofOfWork.ts";

test.each([
  [[0x80], 0],
  [[0, 0x1f], 11],
  [[0, 0, 1], 23],
  [[0, 0], 16],
])("%j begins with %i zero bits", (bytes, count) => {
  expect(countLeadingZeroBits(Uint8Array.from(bytes))).toBe(count);
});

test("the event gets an id that has taken work, and is dated when it was found", async () => {
  // The date of 5 is long past, so mining must replace it with the current second.
  const draft = { kind: 1, pubkey: "a".repeat(64), content: "hi ✓", created_at: 5, tags: [["t", "x"]] };
  const event = await minePow(draft, 8);
  expect(event).toBe(draft);
  // Eight zero bits are two hex zeros.
  expect(event.id).toMatch(/^00/);
  expect(event.id).toBe(getEventHash(event));
  expect(event.tags).toEqual([
    ["t", "x"],
    ["nonce", expect.stringMatching(/^[1-9]\d*$/), "8"],
  ]);
  expect(event.created_at).toBeGreaterThan(1e9);
});
