import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  dismissSignerPendingIndicator,
  isSignerPending,
  listenSignerPending,
  withSignerTimeout,
} from "./signerRequests.ts";

/** An answer that the test gives when it wants to. */
function createAnswer() {
  let resolve = (_text: string): void => {};
  const promise = new Promise<string>((give) => {
    resolve = give;
  });
  return { promise, resolve };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("the notice comes after a second, and goes with the last answer or after half a minute", async () => {
  const changes: boolean[] = [];
  const stop = listenSignerPending(() => changes.push(isSignerPending()));
  const first = createAnswer();
  const quick = withSignerTimeout(Promise.resolve("quick"));
  expect(await quick).toBe("quick");

  const answered = withSignerTimeout(first.promise);
  const unanswered = withSignerTimeout(new Promise(() => {})).catch((error: Error) => error.message);
  await vi.advanceTimersByTimeAsync(999);
  expect(changes).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  first.resolve("signed");
  expect(await answered).toBe("signed");
  expect(changes).toEqual([true]);
  await vi.advanceTimersByTimeAsync(29_000);
  expect(await unanswered).toBe("Signer did not respond in time");
  expect(changes).toEqual([true, false]);
  stop();
});

test("once dismissed it stays away until all requests have ended", async () => {
  const [first, second] = [createAnswer(), createAnswer()];
  const requests = [withSignerTimeout(first.promise), withSignerTimeout(second.promise)];
  await vi.advanceTimersByTimeAsync(1000);
  dismissSignerPendingIndicator();
  first.resolve("");
  await requests[0];
  const third = withSignerTimeout(Promise.resolve());
  await vi.advanceTimersByTimeAsync(5000);
  expect(isSignerPending()).toBe(false);
  second.resolve("");
  await Promise.all([...requests, third]);

  const later = createAnswer();
  const next = withSignerTimeout(later.promise);
  await vi.advanceTimersByTimeAsync(1000);
  expect(isSignerPending()).toBe(true);
  later.resolve("");
  await next;
  expect(isSignerPending()).toBe(false);
});
