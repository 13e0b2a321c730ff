import { expect, test, vi } from "vitest";
import { withTabLock } from "./tabLock.ts";

const takenAway = () => new DOMException("The request was aborted", "AbortError");

test("after Back in Safari work goes on without its lock, and what waited for one queues up again", async () => {
  const request = vi.fn(async (_name: string, _options: unknown, work: () => Promise<string>) => work());
  vi.stubGlobal("navigator", { locks: { request } });
  request.mockImplementationOnce(async (_name, _options, work) => {
    void work();
    throw takenAway();
  });
  const work = vi.fn(async () => "done");
  expect(await withTabLock("a", work)).toBe("done");
  request.mockRejectedValueOnce(takenAway());
  expect(await withTabLock("a", work)).toBe("done");
  expect([work.mock.calls.length, request.mock.calls.length]).toEqual([2, 3]);
});
