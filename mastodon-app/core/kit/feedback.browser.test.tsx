/*
 * Tries out in a real browser how the interface answers and repeats itself: toasts, the interval
 * hook and the button for another attempt. Components are drawn again in the same place to show
 * that they take up new props without starting over. Fake timers are switched on just where a test
 * has to pass time, and real ones return after each test.
 */
import "../../styles/base.css";
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { TryAgain } from "./TryAgain.tsx";
import { clearPage, draw, find } from "./testPage.tsx";
import { showToastNotice, toastKit } from "./toasts/showToastNotice.ts";
import { useInterval } from "./useInterval.ts";

afterEach(() => {
  vi.useRealTimers();
  clearPage();
});

describe("a toast", () => {
  // With the kit loaded beforehand, a toast stands in the page as soon as it is asked for, and the
  // tests can look for it at once. `void` drops the result, since Vitest would run a returned
  // function as cleanup.
  beforeAll(async () => void (await toastKit.load()));

  it("shows text as text, and does nothing when it is pressed", async () => {
    showToastNotice("<b>Post text copied</b>");
    const toast = find(".toastify");
    expect([toast.textContent, toast.getAttribute("role"), toast.matches(".shiny-pill")]).toEqual([
      "<b>Post text copied</b>",
      null,
      false,
    ]);
  });

  it("that can be pressed looks like it and gets its handle, also by key", async () => {
    const press = vi.fn();
    const handle = showToastNotice({ text: "Check it out.", onClick: press, className: undefined });
    // Focus and Enter, without a pointer: the toast has to be reachable by keyboard.
    find(".shiny-pill").focus();
    await userEvent.keyboard("{Enter}");
    expect(press).toHaveBeenCalledWith(handle);
  });

  it("waits, stays and goes as it is told; hiding one that isn't there does nothing", () => {
    vi.useFakeTimers();
    const handle = showToastNotice({ text: "Downloading GIF…", delay: 1000, duration: -1 });
    // Still within the delay, so there is nothing to hide yet. The call doesn't cancel the toast
    // either: it appears later and, with a duration of -1, is still there after ten minutes.
    handle.hideToast();
    expect(document.querySelector(".toastify")).toBeNull();
    vi.advanceTimersByTime(600_000);
    expect(find(".toastify").textContent).toBe("Downloading GIF…");
    handle.hideToast();
    vi.advanceTimersByTime(1000);
    handle.hideToast();
    expect(document.querySelector(".toastify")).toBeNull();
  });
});

describe("useInterval", () => {
  const calls: string[] = [];
  const Clock = ({
    name,
    delay,
    immediate,
  }: {
    name: string;
    delay: number | null | false;
    immediate?: boolean;
  }) => {
    useInterval(() => calls.push(name), delay, [], immediate);
    return null;
  };

  beforeEach(() => {
    calls.length = 0;
    vi.useFakeTimers();
  });

  it("calls the newest function without starting anew, and rests while it is paused", () => {
    draw(<Clock name="a" delay={1000} immediate />);
    vi.advanceTimersByTime(900);
    draw(<Clock name="b" delay={1000} immediate />);
    // 900 and 100 ms make up the one interval begun under "a", and the function called at its end
    // is "b". Had the redraw restarted it, nothing would be called yet.
    vi.advanceTimersByTime(100);
    expect(calls).toEqual(["a", "b"]);
    draw(<Clock name="c" delay={null} />);
    vi.advanceTimersByTime(5000);
    draw(<Clock name="d" delay={false} immediate />);
    draw(<Clock name="e" delay={3000} immediate />);
    // One "e", from the end of the interval: `immediate` adds no call when a paused interval goes
    // on, nor did it for "d" while paused.
    vi.advanceTimersByTime(3000);
    expect(calls).toEqual(["a", "b", "e"]);
  });
});

it("what could not be loaded is asked for at a press and when the network is back, as long as it is shown", async () => {
  const retry = vi.fn();
  draw(<TryAgain onRetry={() => retry("old")} />);
  draw(<TryAgain onRetry={() => retry("new")} />);
  dispatchEvent(new Event("online"));
  await userEvent.click(find("button"));
  draw(<p />);
  dispatchEvent(new Event("online"));
  // One call from the network and one from the press, both to the newest function. The second
  // "online" comes after the button has left the page and adds none.
  expect(retry.mock.calls).toEqual([["new"], ["new"]]);
});
