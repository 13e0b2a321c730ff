/*
 * Drives the wait for a popup's answer through its endings: an answer, a closed window and a
 * timeout, and also the failure to open one. Frames stand in for windows, messages are dispatched
 * by hand and the clock is faked, so nothing waits in real time. After the waits no timer may be
 * left.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { awaitPopupMessage, openPopup } from "./popups.ts";

/** The test browser opens no windows; a frame sends messages like one. */
function openWindow() {
  // Taking the frame out of the page turns its window's closed to true, which is what the wait
  // polls.
  const frame = document.createElement("iframe");
  document.body.append(frame);
  onTestFinished(() => frame.remove());
  if (!frame.contentWindow) throw new Error("No window");
  return { popup: frame.contentWindow, close: () => frame.remove() };
}

const extract = (message: unknown) => (typeof message === "string" ? message : undefined);

function say(source: Window, data: unknown, origin = location.origin) {
  window.dispatchEvent(new MessageEvent("message", { source, origin, data }));
}

// The clock must be faked before a wait begins, or its timers would be real ones.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("only the page that was opened is heard", async () => {
  const { popup } = openWindow();
  const closePopup = vi.spyOn(popup, "close");
  const waiting = awaitPopupMessage(popup, location.origin, extract);
  say(window, "another window");
  say(popup, "another page", "https://evil.example");
  say(popup, { no: "text" });
  // Each of the three messages fails one check only: source, origin, then content.
  expect(closePopup).not.toHaveBeenCalled();
  say(popup, "the answer");
  expect(await waiting).toBe("the answer");
  expect(closePopup).toHaveBeenCalledOnce();
  expect(vi.getTimerCount()).toBe(0);
});

test("a closed window ends the wait, and so do five minutes", async () => {
  const [closed, silent] = [openWindow(), openWindow()];
  // The catch is attached at once, so a rejection while the clock advances is never unhandled.
  const messages = [closed, silent].map(({ popup }) =>
    awaitPopupMessage(popup, location.origin, extract).catch((error: Error) => error.message),
  );
  closed.close();
  // Closing is noticed at the next check, and checks are 300 ms apart.
  vi.advanceTimersByTime(300);
  expect(await messages[0]).toBe("Popup was closed");
  vi.advanceTimersByTime(300_000);
  expect(await messages[1]).toBe("Timed out waiting for the popup");
  expect(vi.getTimerCount()).toBe(0);
});

test("a blocked window is told", () => {
  vi.spyOn(window, "open").mockReturnValue(null);
  expect(() => openPopup("https://central.example/", "Login")).toThrow("Popup was blocked");
});
