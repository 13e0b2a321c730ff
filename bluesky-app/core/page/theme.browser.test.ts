/*
 * Runs `Theme` on the real style sheet, whose colours serve as its defaults, and checks what
 * reaches local storage, the page and the native shell. Storage and the root's inline style
 * outlive a test, so they are cleared between tests.
 */
import "../../styles/base.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { displayPreferences } from "./displayPreferences.ts";
import { getDefaultHighlightColor, getDefaultLikeColor, Theme } from "./theme.ts";

const root = document.documentElement;
const themeColor = () => document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')?.content;

// Other test files may have left something.
beforeEach(() => localStorage.clear());
afterEach(() => {
  localStorage.clear();
  root.removeAttribute("style");
  vi.unstubAllGlobals();
});

test("only what differs from the style sheet's own values is stored", () => {
  // An empty stored text counts as no choice and gives the default.
  localStorage.setItem("theme-likeColor", "");
  const theme = Theme.fromLocalStorage();
  expect([theme.$highlightColor.get(), theme.$likeColor.get()]).toEqual(["#418af7", "#df4074"]);
  // Two instances stand for two tabs. `otherTab` still holds "system", yet its save leaves the
  // stored "dark" alone, since it writes the highlight colour only.
  const otherTab = Theme.fromLocalStorage();
  theme.updateColorScheme("dark");
  otherTab.updateHighlightColor("#112233");
  expect({ ...localStorage }).toEqual({
    "theme-likeColor": "",
    "theme-highlightColorv2": "#112233",
    "theme-colorScheme": "dark",
  });
  expect(Theme.fromLocalStorage().$highlightColor.get()).toBe("#112233");
  otherTab.updateHighlightColor(getDefaultHighlightColor());
  theme.updateLikeColor(getDefaultLikeColor());
  theme.updateColorScheme("system");
  expect({ ...localStorage }).toEqual({});
});

test("a change is seen at once, also by the browser's bars and the native shell", () => {
  const setStatusBarColor = vi.fn();
  vi.stubGlobal("nativeShell", { isNativePlatform: () => true, setStatusBarColor });
  // With the element gone, `apply` has to create it.
  document.querySelector('meta[name="theme-color"]')?.remove();
  const theme = Theme.fromLocalStorage();
  theme.updateColorScheme("light");
  const light = themeColor();
  theme.updateColorScheme("dark");
  expect([light, themeColor()]).toEqual(["rgb(255, 255, 255)", "rgb(15, 18, 23)"]);
  expect(setStatusBarColor.mock.calls).toEqual([[light], [themeColor()]]);
  theme.updateLikeColor("#00ff00");
  expect(getComputedStyle(root).getPropertyValue("--like-color")).toBe("#00ff00");
});

test("hidden trends are remembered until they are shown again", () => {
  vi.useFakeTimers();
  const change = (isHidden: boolean) => {
    displayPreferences.$trendingHidden.set(isHidden);
    // Moves the faked clock on by a frame's length, so that a delayed write is done before storage
    // is read.
    vi.advanceTimersByTime(16);
    return localStorage.getItem("display-preferences");
  };
  expect([change(true), change(false)]).toEqual(['{"trendingHidden":true}', null]);
  vi.useRealTimers();
});
