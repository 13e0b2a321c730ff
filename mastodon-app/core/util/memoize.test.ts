import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { memoize, memoizeAsync } from "./memoize.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it("runs once for arguments with the same content, until the result is too old", () => {
  const work = vi.fn((options: { tags: string[]; since: Date }) => options.tags.join());
  const memoized = memoize(work, { expires: 60_000 });
  const ask = () => memoized({ tags: ["a", "b"], since: new Date(5) });
  expect([ask(), ask()]).toEqual(["a,b", "a,b"]);
  expect(work).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(61_000);
  ask();
  expect(work).toHaveBeenCalledTimes(2);
  memoized.cache.clear();
  ask();
  expect(work).toHaveBeenCalledTimes(3);
});

it("keeps thirty results", () => {
  const work = vi.fn((number: number) => number);
  const memoized = memoize(work);
  for (let number = 0; number <= 30; number++) memoized(number);
  memoized(30);
  expect(work).toHaveBeenCalledTimes(31);
  memoized(0);
  expect(work).toHaveBeenCalledTimes(32);
});

it("never takes one client for another, however alike they look", () => {
  // Like the clients of the REST kit: every property exists, none is its own.
  const createClient = (): object =>
    new Proxy({}, { get: (_, name) => (name === "constructor" ? undefined : vi.fn()) });
  const [first, second] = [createClient(), createClient()];
  const memoized = memoize(({ client }: { client: object }) => [client]);
  expect(memoized({ client: first })[0]).toBe(first);
  expect(memoized({ client: second })[0]).toBe(second);
});

it("shares a request that is under way, and forgets one that failed", async () => {
  const answers = [Promise.reject(new Error("offline")), Promise.resolve("here")];
  const work = vi.fn(async () => answers.shift());
  const memoized = memoizeAsync(work);
  const asked = Promise.allSettled([memoized(), memoized()]);
  expect(work).toHaveBeenCalledTimes(1);
  expect((await asked).map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  expect(await memoized()).toBe("here");
  expect(await memoized()).toBe("here");
  expect(work).toHaveBeenCalledTimes(2);
});
