/*
 * Drives the client's toasts and those of plugins on a faked clock, in a real browser layout. A
 * toast slides in after two frames and its time counts from then, so tests step two frames before
 * they measure. Plugin toasts stand under a key of plugin and toast id, with rules of their own
 * for replacing, pausing and holding.
 */
import "../../styles/toasts.css";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import {
  hidePluginToast,
  hidePluginToasts,
  holdPluginToasts,
  showPluginToast,
} from "../../plugins/drawing/pluginToasts.ts";
import { showToast } from "./toasts.ts";

const FRAME_MS = 16;
/**
 * Async, so that promises between two frames settle and can ask for the next one.
 */
const frames = (count: number) => vi.advanceTimersByTimeAsync(count * FRAME_MS);
const shown = () =>
  [...document.querySelectorAll(".toast.active")].map((toast) =>
    (toast.querySelector(".plugin-frame") ?? toast).textContent?.trim(),
  );

beforeEach(async () => {
  await page.viewport(1200, 800);
  vi.useFakeTimers();
});
afterEach(async () => {
  // Outlasts the timed toasts of a few seconds and a plugin's pause of about 5 s, so that neither
  // reaches into the next test.
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  for (const toast of document.querySelectorAll(".toast")) toast.remove();
});

test("a toast slides in, stays 3 s and leaves nothing behind", async () => {
  const { element } = showToast("<b>Saved</b>");
  expect(shown()).toEqual([]);
  await frames(2);
  // The tags come back as text: the message is not read as HTML.
  expect(shown()).toEqual(["<b>Saved</b>"]);
  expect(element.matches(":popover-open.default")).toBe(true);
  expect(element.querySelector(".toast-icon .circle-check-icon")).not.toBeNull();
  await vi.advanceTimersByTimeAsync(2999);
  expect(shown()).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(shown()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(element.isConnected).toBe(false);
});

test("a long reason can be read to its end", async () => {
  showToast("x".repeat(100), { style: "error" });
  await frames(2);
  // 100 characters get 6 s instead of 3: 5900 ms here and 100 below.
  await vi.advanceTimersByTimeAsync(5900);
  expect(shown()).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(100);
  expect(shown()).toEqual([]);
});

test("in a page without frames it waits until somebody can see it", async () => {
  const waiting: FrameRequestCallback[] = [];
  // Collects the frame callbacks instead of running them, as in a page that is not being drawn.
  const frame = vi.spyOn(window, "requestAnimationFrame").mockImplementation((run) => waiting.push(run));
  showToast("Failed to send", { style: "error" });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(shown()).toEqual([]);
  // Two rounds, one for each frame that the toast waits for. `splice(0)` empties the list first,
  // so a callback asked for meanwhile falls to the next round.
  for (let count = 0; count < 2; count++) {
    for (const run of waiting.splice(0)) run(0);
    await vi.advanceTimersByTimeAsync(0);
  }
  frame.mockRestore();
  // All 3 s are still to come: the 10 s before it was shown don't count.
  await vi.advanceTimersByTimeAsync(2999);
  expect(shown()).toEqual(["Failed to send"]);
  await vi.advanceTimersByTimeAsync(1);
  expect(shown()).toEqual([]);
});

test("the newest stands at the edge, and its place closes up", async () => {
  const older = showToast("older", { timeout: 0 });
  await frames(2);
  const newer = showToast("newer", { timeout: 0 });
  await frames(2);
  const offsets = () =>
    [newer, older].map((toast) => toast.element.style.getPropertyValue("--toast-stack-offset"));
  // The older one moves by the newer one's height and a gap of 8 px.
  expect(offsets()).toEqual(["0px", `${newer.element.offsetHeight + 8}px`]);
  newer.dismiss();
  expect(offsets()[1]).toBe("0px");
  older.dismiss();
});

test("one that stays until it is dismissed goes at a press", async () => {
  const { element } = showToast("Your account is deactivated.", { timeout: 0 });
  await frames(2);
  element.click();
  expect(shown()).toEqual([]);
});

test("dismissed before its time, it is never shown", async () => {
  const { dismiss, element } = showToast("never");
  // The two frames have not passed yet, so the dismissal also has to stop the coming slide in.
  dismiss();
  await frames(2);
  expect(shown()).toEqual([]);
  expect(element.isConnected).toBe(false);
});

test("a press on one that covers a dialog's buttons doesn't reach them, and it outlives the dialog", async () => {
  const dialog = document.createElement("dialog");
  dialog.append(document.createElement("button"));
  document.body.append(dialog);
  // A modal dialog makes the rest of the page inert, and `elementFromPoint` passes over inert
  // elements. Finding the toast shows that it takes the press itself.
  dialog.showModal();
  const { element } = showToast("Could not load image");
  await frames(2);
  const findPressed = () => {
    // Brings the slide to its end, so that the point lies on the toast's final place.
    for (const animation of element.getAnimations()) animation.finish();
    const { left, top } = element.getBoundingClientRect();
    return document.elementFromPoint(left + 10, top + 10)?.closest(".toast");
  };
  expect(findPressed()).toBe(element);
  // The `close` event comes later than the `close()` call, so the test waits for it before looking
  // again.
  const closed = new Promise((resolve) => dialog.addEventListener("close", resolve));
  dialog.close();
  await closed;
  dialog.remove();
  expect(findPressed()).toBe(element);
});

test("a swipe that ends without dismissing gives it the time that was left", async () => {
  vi.useRealTimers();
  await page.viewport(390, 800);
  vi.useFakeTimers();
  const { element } = showToast("swiped");
  // The finger's helper comes a moment after the toast.
  await frames(2);
  await import("./dragHelpers.ts");
  await vi.advanceTimersByTimeAsync(0);
  // 2 s of 3 are used up here. The 5 s under the finger don't count, so 1 s is left: 999 ms and 1
  // ms more.
  await vi.advanceTimersByTimeAsync(2000);
  const touch = (type: string, clientY: number) => {
    const touches =
      type === "touchend" ? [] : [new Touch({ identifier: 1, target: element, clientX: 9, clientY })];
    element.dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }));
  };
  touch("touchstart", 20);
  touch("touchmove", 30);
  // The toast gives way by 3 px for the finger's 10.
  expect(element.style.transform).toBe("translateY(3px)");
  await vi.advanceTimersByTimeAsync(5000);
  touch("touchend", 30);
  await vi.advanceTimersByTimeAsync(999);
  expect(shown()).toEqual(["swiped"]);
  await vi.advanceTimersByTimeAsync(1);
  expect(shown()).toEqual([]);
});

describe("toasts of plugins", () => {
  const pluginRenderer = {
    createRoot: () => ({
      render: (text: string) => {
        const element = document.createElement("div");
        // As plugins' notices come.
        element.className = "toast";
        element.innerHTML = `${text} <a href="#x">more</a>`;
        return element;
      },
    }),
  };
  const show = (element: string, toastId = 1, timeout = 0) =>
    showPluginToast({ pluginRenderer, pluginId: "notes", toastId, element, timeout });

  test("one for each key, until it is hidden", async () => {
    show("first");
    // The same plugin and id, so it replaces the first.
    show("second");
    await frames(2);
    expect(shown()).toEqual(["first more"]);
    // A toast within a toast never slides in, and nobody would see what it says.
    expect(document.querySelectorAll(".toast")).toHaveLength(1);
    hidePluginToast({ pluginId: "other", toastId: 1 });
    hidePluginToast({ pluginId: "notes", toastId: 1 });
    expect(shown()).toEqual([]);
    // Hidden by the plugin, not sent away by the user, so the key can be used again at once.
    show("third");
    await frames(2);
    expect(shown()).toEqual(["third more"]);
    hidePluginToast({ pluginId: "notes", toastId: 1 });
  });

  test("one that would stay for ever goes by the keyboard too", async () => {
    show("stays");
    await frames(2);
    const toast = document.querySelector<HTMLElement>(".toast");
    expect(toast?.role).toBe("status");
    toast?.focus();
    await userEvent.keyboard("{Escape}");
    expect(shown()).toHaveLength(0);
  });

  test("one that would stay for an hour goes by a click, but not by one on its link", async () => {
    show("stays", 1, 3_600_000);
    await frames(2);
    document.querySelector<HTMLElement>(".toast a")?.click();
    expect(shown()).toHaveLength(1);
    document.querySelector<HTMLElement>(".toast")?.click();
    expect(shown()).toHaveLength(0);
  });

  test("a plugin whose toast comes back whenever the user sends it away leaves time for something else", async () => {
    show("again");
    await frames(2);
    document.querySelector<HTMLElement>(".toast")?.click();
    show("again");
    // After the user's click the next one is held back for about 5 s: not there at 4.9 s, there at
    // 5.1 s.
    await vi.advanceTimersByTimeAsync(4900);
    expect(shown()).toEqual([]);
    await vi.advanceTimersByTimeAsync(200);
    expect(shown()).toEqual(["again more"]);
    hidePluginToasts("notes");
  });

  test("a plugin that never ceases to show toasts has ten at a time", async () => {
    // Ids 0 to 11 make twelve. Two must give way, and the newest is among the ten that are shown.
    for (let toastId = 0; toastId < 12; toastId++) show(String(toastId), toastId);
    await frames(2);
    expect(shown()).toHaveLength(10);
    expect(shown()).toContain("11 more");
    hidePluginToasts("notes");
    expect(shown()).toEqual([]);
  });

  test("none covers a question about plugins, not even one that was already on its way", async () => {
    show("early");
    const endFirst = holdPluginToasts();
    const endSecond = holdPluginToasts();
    show("late", 2);
    showToast("the client's own");
    await frames(4);
    expect(shown()).toEqual(["the client's own"]);
    endFirst();
    // Ending one hold twice counts once, so the second still keeps plugin toasts back.
    endFirst();
    await frames(1);
    expect(shown()).toHaveLength(1);
    endSecond();
    await frames(1);
    expect(shown()).toEqual(expect.arrayContaining(["early more", "late more"]));
    for (const toastId of [1, 2]) hidePluginToast({ pluginId: "notes", toastId });
  });
});
