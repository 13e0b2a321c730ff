import { expect, onTestFinished, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { useFeedRequests } from "./useFeedRequests.ts";

test("a late answer for the former account reaches nobody, and a failed question is asked again", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const answers = new Map<string, { resolve: (value: string) => void; reject: (error: Error) => void }>();
  const load = (owner: string) =>
    new Promise<string>((resolve, reject) => answers.set(owner, { resolve, reject }));
  const { result, rerender } = await renderHook(
    ({ owner }: { owner?: string } = {}) => useFeedRequests({ owner: owner ?? null, version: 0, load }),
    { initialProps: { owner: "ann" } },
  );
  await rerender({ owner: "ben" });
  answers.get("ben")?.reject(new Error("offline"));
  answers.get("ann")?.resolve("Ann's feed");
  answers.delete("ben");
  await vi.waitFor(() => {
    window.dispatchEvent(new Event("online"));
    expect(answers.has("ben")).toBe(true);
  });
  expect(result.current.found).toBeUndefined();
  answers.get("ben")?.resolve("Ben's feed");
  await vi.waitFor(() => expect(result.current.found).toBe("Ben's feed"));
  await rerender({ owner: "ann" });
  expect(result.current.found).toBeUndefined();
});

test("who waits for long is told, and can have it asked again at once", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const load = vi.fn(() => new Promise<string>(() => {}));
  const { result, act } = await renderHook(() => useFeedRequests({ owner: "ann", version: 0, load }));
  await act(() => vi.advanceTimersByTime(14_000));
  expect(result.current.isLate).toBe(false);
  await act(() => vi.advanceTimersByTime(1000));
  expect(result.current.isLate).toBe(true);
  load.mockResolvedValue("Ann's feed");
  await act(() => result.current.retry());
  expect(result.current).toMatchObject({ found: "Ann's feed", isLate: false });
});
