/*
 * Runs the request hook twice against a relay list that the test releases by hand, once for
 * somebody who isn't reading and once for somebody who is. The first moves to the new relay at
 * once, the second after `takeLatest`.
 */
import { afterEach, expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { clientService } from "../../services/singletons.ts";
import { useProfileRequests } from "./ProfileFeed.tsx";

afterEach(() => void vi.restoreAllMocks());

test("a relay list that comes late brings its notes at once, or with the next refresh to whoever reads by then", async () => {
  const OWN = "wss://own.example/";
  const createList = (...write: string[]) => ({ read: [], write, originalRelays: [] });
  const late = Promise.withResolvers<ReturnType<typeof createList>>();
  // Calls with a time limit get an empty list straight away; those without wait for `late`.
  vi.spyOn(clientService, "fetchRelayList").mockImplementation(async (_, timeLimitMs) =>
    timeLimitMs === undefined ? late.promise : createList(),
  );
  const open = (isReading: boolean) =>
    renderHook(() => useProfileRequests("a".repeat(64), null, "", () => isReading));
  const [looking, reading] = [await open(false), await open(true)];
  const namesOwn = ({ result }: typeof looking) => result.current.subRequests[0]?.urls.includes(OWN);
  // `namesOwn` is undefined while there are no requests, so polling for false also waits for the
  // early ones.
  await expect.poll(() => [looking, reading].map(namesOwn)).toEqual([false, false]);

  late.resolve(createList(OWN));
  await expect.poll(() => namesOwn(looking)).toBe(true);
  expect(namesOwn(reading)).toBe(false);
  await reading.act(() => reading.result.current.takeLatest());
  await expect.poll(() => namesOwn(reading)).toBe(true);
});
