import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { threadService } from "../../services/singletons.ts";
import { useThreadSubscription } from "./useThreadSubscription.ts";

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

test("replies that could not be loaded are asked for again, and only what was opened is closed", async () => {
  const subscribe = vi.spyOn(threadService, "subscribe").mockRejectedValueOnce(new Error("Offline"));
  subscribe.mockResolvedValue();
  const unsubscribe = vi.spyOn(threadService, "unsubscribe").mockResolvedValue();
  const { result, unmount } = await renderHook(() => useThreadSubscription("https://a.example"));
  await vi.waitFor(() => expect(result.current.state).toBe("error"));
  window.dispatchEvent(new Event("online"));
  await vi.waitFor(() => expect(result.current.state).toBe("default"));
  expect(unsubscribe).not.toHaveBeenCalled();
  await unmount();
  expect(subscribe).toHaveBeenCalledTimes(2);
  expect(unsubscribe).toHaveBeenCalledOnce();
});
