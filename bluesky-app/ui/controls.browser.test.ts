/*
 * Tries out the small custom elements in a browser with the real style sheets: tab bar, switch,
 * animated button, side navigation and sprite icon. Several tests check that an element reports
 * what was pressed but changes its look only when its attribute or property is set from outside.
 * Others watch side effects on the page, such as scrolling and the scroll lock.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../styles/base.css";
import "../styles/buttons.css";
import "../styles/feed.css";
import "../styles/layout.css";
import { scrollLocks } from "../core/page/scrollLocks.ts";
import { AnimatedSidebar } from "../views/layout/animated-sidebar.ts";
import { AppIcon } from "./controls/app-icon.ts";
import { TabBar } from "./controls/tab-bar.ts";
import { ToggleSwitch } from "./controls/toggle-switch.ts";
import { AnimatedButton } from "./posts/animated-button.ts";
import { frames } from "./testKit.ts";

// A wide window is the starting point; tests of narrow screens set their own size.
beforeEach(() => page.viewport(1280, 800));
afterEach(() => {
  // Fake timers left on would stall later tests that wait for a timeout.
  vi.useRealTimers();
  document.body.replaceChildren();
  window.scrollTo(0, 0);
});

test("a tab bar shows its active tab without moving the page", async () => {
  await page.viewport(390, 500);
  const bar = new TabBar();
  // Twelve tabs are meant to be wider than the 390 px window, so the last one has to be scrolled
  // into the bar.
  bar.tabs = Array.from({ length: 12 }, (_, number) => ({ value: String(number), label: `Tab ${number}` }));
  bar.setAttribute("active-tab", "11");
  const above = document.createElement("div");
  // Puts the bar below the 500 px window, where bringing the tab into view carelessly would scroll
  // the page too.
  above.style.height = "1500px";
  document.body.append(above, bar);
  await frames(3);
  const isInBar = (tab: Element | null) => {
    // The fallback values make a missing tab count as outside the bar.
    const { left = -1, right = 0 } = tab?.getBoundingClientRect() ?? {};
    // One pixel of slack for fractions of a pixel.
    return left >= bar.getBoundingClientRect().left && right <= bar.getBoundingClientRect().right + 1;
  };
  expect(isInBar(bar.querySelector(".active"))).toBe(true);
  expect(window.scrollY).toBe(0);

  const onClick = vi.fn();
  bar.addEventListener("tab-click", (event) => onClick((event as CustomEvent).detail));
  bar.querySelectorAll("button")[0]?.click();
  bar.querySelector<HTMLElement>(".active")?.click();
  expect(onClick.mock.calls).toEqual([["0"], ["11"]]);
  // The click on tab 0 was reported, yet tab 11 stays active until the attribute changes.
  expect(bar.querySelector(".active")?.textContent).toBe("Tab 11");
  bar.setAttribute("active-tab", "0");
  await vi.waitFor(() => expect(isInBar(bar.querySelector(".active"))).toBe(true));
});

test("a switch asks for the other state, shows it only when told to, and keeps the page still", async () => {
  const toggle = new ToggleSwitch();
  const onChange = vi.fn();
  document.body.addEventListener("change", (event) => onChange((event as CustomEvent).detail), {
    once: false,
  });
  toggle.checked = true;
  document.body.append(toggle);
  // Makes the page tall enough for the space key to scroll it, if the switch let the key through.
  document.body.style.height = "3000px";
  const track = toggle.querySelector<HTMLElement>('[role="switch"]')!;
  await userEvent.tab();
  expect(document.activeElement).toBe(track);
  await userEvent.keyboard(" ");
  await userEvent.keyboard("{Enter}");
  track.click();
  // All three ask for false, since the switch stays on between them.
  expect(onChange.mock.calls).toEqual([[{ checked: false }], [{ checked: false }], [{ checked: false }]]);
  expect([window.scrollY, track.ariaChecked]).toEqual([0, "true"]);
  toggle.checked = false;
  expect(track.ariaChecked).toBe("false");
  toggle.disabled = true;
  track.click();
  // The count is still 3, so the press on the disabled switch reported nothing.
  expect([onChange.mock.calls.length, track.tabIndex]).toEqual([3, -1]);
  document.body.style.height = "";
});

test.each([
  ["right after a press", 900, true],
  ["long after a press", 1500, false],
  ["without a press", null, false],
])("a button that becomes active %s", async (_when, waitMs, hasRipple) => {
  // Only timeouts are faked; animation frames still run by themselves.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const button = new AnimatedButton();
  document.body.append(button);
  const inner = button.querySelector("button")!;
  if (waitMs !== null) {
    inner.click();
    vi.advanceTimersByTime(waitMs);
  }
  button.toggleAttribute("is-active", true);
  await frames();
  // A change 900 ms after the press still gets the ripple; after 1500 ms, or with no press, it
  // does not.
  expect([...inner.classList]).toEqual(["animated-button", "active", ...(hasRipple ? ["animating"] : [])]);
  vi.advanceTimersByTime(600);
  // The ripple class has gone after 600 ms, while the active state stays.
  expect([...inner.classList]).toEqual(["animated-button", "active"]);
});

test("the side navigation is a drawer on narrow screens only", async () => {
  // Makes the body the element that is locked, so its position shows whether the lock is held.
  scrollLocks.setContainerProvider(() => document.body);
  const sidebar = new AnimatedSidebar();
  sidebar.append("Home");
  document.body.append(sidebar);
  sidebar.open();
  // At 1280 px open() has no effect.
  expect(sidebar.isOpen).toBe(false);
  await page.viewport(700, 800);
  sidebar.open();
  expect([sidebar.isOpen, document.body.style.position]).toEqual([true, "fixed"]);
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect([sidebar.isOpen, document.body.style.position]).toEqual([false, ""]));
  sidebar.open();
  // Widening the window while the drawer is open must close it and release the lock, or the page
  // would stay fixed.
  await page.viewport(900, 800);
  await vi.waitFor(() => expect(sidebar.isOpen).toBe(false));
  expect(document.body.style.position).toBe("");
});

test("an icon of the sprite follows its name", () => {
  const icon = new AppIcon();
  document.body.append(icon);
  expect(icon.childElementCount).toBe(0);
  icon.setAttribute("icon", "link-line");
  expect(icon.querySelector("use")?.getAttribute("href")).toBe("/img/icons.svg#link-line");
});
