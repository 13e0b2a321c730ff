import { expect, onTestFinished, test, vi } from "vitest";

const NOW = Date.UTC(2024, 2, 5, 12);
const [MINUTE, HOUR, DAY] = [60, 3600, 86_400];

vi.useFakeTimers({ now: NOW });
const { differenceInDays, differenceInHours, differenceInMinutes, displayRelativeTime, formatFullTimestamp } =
  await import("./time.ts");
const ago = (seconds: number) => new Date(NOW - seconds * 1000).toISOString();

test.each([
  [59, "59s"],
  [MINUTE, "1m"],
  [7 * HOUR + 50 * MINUTE, "7h"],
  [29 * DAY, "29d"],
  [30 * DAY, "1mo"],
  [364 * DAY, "12mo"],
  [365 * DAY, "1y"],
  [0.5, "1m"],
  [-HOUR, "1m"],
])("%j seconds ago reads %j", (seconds, text) => {
  expect(displayRelativeTime(ago(seconds))).toBe(text);
});

test("a time that can't be read, and one read later on the same page", () => {
  expect(displayRelativeTime("yesterday")).toBe("1m");
  vi.setSystemTime(NOW + 5 * HOUR * 1000);
  expect(displayRelativeTime(ago(MINUTE))).toBe("1m");
});

test("differences", () => {
  expect([differenceInMinutes(ago(0), ago(119)), differenceInMinutes(ago(119), ago(0))]).toEqual([1, 1]);
  expect([differenceInHours(ago(0), ago(HOUR + 1)), differenceInHours(ago(HOUR + 1), ago(0))]).toEqual([
    2, -1,
  ]);
  expect(differenceInDays(ago(0), ago(DAY))).toBe(1);
});

test("whoever travels with an open page reads times of the place where they are", () => {
  onTestFinished(() => void vi.unstubAllEnvs());
  const readIn = (zone: string) => {
    vi.stubEnv("TZ", zone);
    return formatFullTimestamp(NOW).replace(/\s/gu, " ");
  };
  expect(["America/New_York", "Asia/Tokyo"].map(readIn)).toEqual([
    "March 5, 2024 at 7:00 AM",
    "March 5, 2024 at 9:00 PM",
  ]);
});

test("on a device whose clock is a day slow, what is written bears the right time, and ages fit", async () => {
  vi.setSystemTime(NOW - DAY * 1000);
  vi.resetModules();
  const time = await import("./time.ts");
  const { setClockBy } = await import("./serverClock.ts");
  setClockBy(new Response(null, { headers: { Date: new Date(NOW).toUTCString() } }));
  expect(time.getCurrentTimestamp()).toBe(ago(0));
  expect([ago(5), ago(7 * HOUR)].map(time.displayRelativeTime)).toEqual(["5s", "7h"]);
});
