/*
 * Checks that record keys sort in the order they were made and give back the time they hold. The
 * last timestamp lives in the module and outlasts a test, so a later test has to use a later time
 * than the one before it.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { setClockBy } from "../../core/utils/serverClock.ts";
import { generateTid, getTimestampFromRkey } from "./tid.ts";

afterEach(() => vi.useRealTimers());

test("record keys always increase, also within a millisecond and when the clock steps back", () => {
  vi.useFakeTimers({ now: 1_900_000_000_000 });
  const first = generateTid();
  const second = generateTid();
  // The clock goes back, so the third key takes the last timestamp plus one microsecond.
  vi.setSystemTime(1_800_000_000_000);
  const third = generateTid();
  expect([third, first, second].sort()).toEqual([first, second, third]);
  expect([first, second, third].map(getTimestampFromRkey)).toEqual([
    1_900_000_000_000_000, 1_900_000_000_000_001, 1_900_000_000_000_002,
  ]);
  // Thirteen characters have room for 65 bits, more than the value fills, so the first one stays
  // among the first eight of the alphabet.
  expect(first).toMatch(/^[234567ab][234567a-z]{12}$/);
});

test("record keys tell the server's time, whatever the device's clock says", () => {
  const setServerTime = (ms: number) =>
    setClockBy(new Response(null, { headers: { Date: new Date(ms).toUTCString() } }));
  // The clock offset is also module state and would otherwise reach other tests.
  onTestFinished(() => setServerTime(Date.now()));
  vi.useFakeTimers({ now: 1_900_000_000_000 });
  setServerTime(2_000_000_000_000);
  expect(getTimestampFromRkey(generateTid())).toBe(2_000_000_000_000_000);
});

// Hyphens are ignored; a wrong length or a capital letter gives null.
test.each([
  ["3jzfcijpj2z2a", 1_688_137_381_887_007],
  ["3jzf-cij-pj2z-2a", 1_688_137_381_887_007],
  ["self", null],
  ["3jzfcijpj2z2A", null],
])("the time in the record key %s is %s", (rkey, microseconds) => {
  expect(getTimestampFromRkey(rkey)).toBe(microseconds);
});
