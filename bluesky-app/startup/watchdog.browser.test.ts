import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { armWatchdog } from "./watchdog.ts";

let root: HTMLElement;

beforeEach(() => {
  vi.useFakeTimers();
  root = document.createElement("div");
  root.id = "app-root";
  document.body.append(root);
  armWatchdog();
});

afterEach(() => {
  vi.useRealTimers();
  root.remove();
});

const isLoadingShown = () => root.querySelector("[role=status]") !== null;
const isErrorShown = () => root.textContent?.includes("There was an error loading the app.");

test("a slow start shows that it loads after a second, and an error after ten", () => {
  vi.advanceTimersByTime(999);
  expect(root.childNodes).toHaveLength(0);
  vi.advanceTimersByTime(1);
  expect(isLoadingShown()).toBe(true);
  vi.advanceTimersByTime(9000);
  expect(isErrorShown()).toBe(true);
  expect(hasErrored).toBe(false);
});

test.for([500, 3000])(
  "a client that is mounted after %i ms stays, however long its first page takes",
  (delayMs) => {
    vi.advanceTimersByTime(delayMs);
    root.replaceChildren("the client");
    vi.advanceTimersByTime(20_000);
    expect(root.textContent).toBe("the client");
  },
);

test("nobody waits for a page that was drawn before it is asked for", () => {
  vi.advanceTimersByTime(20_000);
  root.replaceChildren();
  Object.defineProperty(document, "prerendering", { value: true, configurable: true });
  armWatchdog();
  vi.advanceTimersByTime(20_000);
  expect(root.childNodes).toHaveLength(0);
  Reflect.deleteProperty(document, "prerendering");
  document.dispatchEvent(new Event("prerenderingchange"));
  vi.advanceTimersByTime(1000);
  expect(isLoadingShown()).toBe(true);
});

test("a quick start never shows a spinner, and a failed one keeps its error", () => {
  hasErrored = true;
  showErrorState();
  vi.advanceTimersByTime(20_000);
  expect(isLoadingShown()).toBe(false);
  expect(isErrorShown()).toBe(true);
});
