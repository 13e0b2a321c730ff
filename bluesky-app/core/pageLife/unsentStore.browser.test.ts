import { expect, onTestFinished, test, vi } from "vitest";
import { keepUnsent, keepUnsentFile, keepUnsentFor, readUnsentFile } from "../utils.ts";

const DAY_MS = 24 * 60 * 60 * 1000;

test("a film that was given up with its tab goes from the disk after four weeks, unless a text still names it", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const start = () => keepUnsentFor("did:ana", () => true);
  const startAfter = async ({ days }: { days: number }) => {
    vi.setSystemTime(Date.now() + days * DAY_MS);
    start();
    await vi.advanceTimersByTimeAsync(60_000);
    // One comes after the other.
    await keepUnsentFile("another");
    return readUnsentFile(path);
  };
  start();
  const path = await keepUnsentFile("film");
  expect(await startAfter({ days: 27 })).toBe("film");
  keepUnsent("thread", { path });
  expect(await startAfter({ days: 2 })).toBe("film");
  keepUnsent("thread", null);
  expect(await startAfter({ days: 0 })).toBeUndefined();
});
