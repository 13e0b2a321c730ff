/*
 * Takes the subscription hook through a failed load, a retry, a covered page, the return to it and
 * the unmount, with the service's methods replaced by spies. The call counts show that the two
 * successful subscriptions are each closed once and the failed one is not.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { threadService } from "../../services/singletons.ts";
import { PageActiveContext } from "../../ui/navigation/PageActiveContext.ts";
import { useThreadSubscription } from "./useThreadSubscription.ts";

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

test("replies that could not be loaded are asked for again, and only what was opened is closed", async () => {
  let isOnView = true;
  // The first call uses up this rejection; later ones get the resolved value set below.
  const subscribe = vi.spyOn(threadService, "subscribe").mockRejectedValueOnce(new Error("Offline"));
  subscribe.mockResolvedValue();
  const unsubscribe = vi.spyOn(threadService, "unsubscribe").mockResolvedValue();
  const { result, unmount, rerender } = await renderHook(() => useThreadSubscription("https://a.example"), {
    wrapper: ({ children }) => <PageActiveContext value={isOnView}>{children}</PageActiveContext>,
  });
  await vi.waitFor(() => expect(result.current.state).toBe("error"));
  // Ends the wait for a connection early; otherwise the hook would hold its retry back for up to
  // thirty seconds.
  window.dispatchEvent(new Event("online"));
  await vi.waitFor(() => expect(result.current.state).toBe("default"));
  expect(unsubscribe).not.toHaveBeenCalled();

  // A page that others cover leaves its place at the relays to them.
  isOnView = false;
  await rerender();
  expect(unsubscribe).toHaveBeenCalledOnce();
  expect(subscribe).toHaveBeenCalledTimes(2);
  isOnView = true;
  await rerender();
  // The same thing was loaded before, so the state doesn't fall back to loading while it is
  // subscribed to again.
  expect(result.current.state).toBe("default");
  expect(subscribe).toHaveBeenCalledTimes(3);
  await unmount();
  expect(unsubscribe).toHaveBeenCalledTimes(2);
});
