/*
 * Checks that messages and calls go to the native shell only when the page runs inside one, and
 * that missing or rejecting shell methods don't disturb the page.
 */
import { afterEach, expect, test, vi } from "vitest";
import { dispatchNativeRefreshEnded } from "../../startup/nativeRefresh.ts";
import { playHapticImpact, setStatusBarColor } from "./nativeBridge.ts";

afterEach(() => vi.unstubAllGlobals());

test("the shell learns that loading has ended, only inside the shell", () => {
  const postMessage = vi.fn<(message: unknown) => void>();
  vi.stubGlobal("webkit", { messageHandlers: { appHandler: { postMessage } } });
  // A message handler alone is not taken for a shell.
  dispatchNativeRefreshEnded();
  expect(postMessage).not.toHaveBeenCalled();
  vi.stubGlobal("nativeShell", { isNativePlatform: () => true });
  dispatchNativeRefreshEnded();
  expect(postMessage).toHaveBeenCalledExactlyOnceWith({ type: "refresh-ended" });
});

test("a shell that lacks or refuses a call never fails the page", async () => {
  vi.stubGlobal("nativeShell", {
    isNativePlatform: () => true,
    playHapticImpact: () => Promise.reject(new Error("no motor")),
  });
  playHapticImpact("light");
  setStatusBarColor("rgb(0, 0, 0)");
  dispatchNativeRefreshEnded();
  // Gives the rejection of the haptic call a turn to surface.
  await Promise.resolve();
});
