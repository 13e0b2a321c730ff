import "@fontsource/noto-sans/400.css";
import "@fontsource/noto-sans/600.css";
import "@fontsource/noto-sans-arabic/400.css";
import "@fontsource/noto-color-emoji";
import "../../../styles/base.css";
import axe from "axe-core";
import { afterEach, beforeEach, expect, it } from "vitest";
import { cdp, page } from "vitest/browser";
import { settings } from "../../../settings.ts";
import { accountKey } from "../../state/accountKey.ts";
import { states } from "../../state/states.ts";
import { clearPage, draw } from "../testPage.tsx";
import { KitPage } from "./KitPage.tsx";
import { PEOPLE } from "./samples.ts";

const { documentElement } = document;

/** A hundred drawings come one by one. */

beforeEach(() => {
  settings.MIRELO_PARLON_INSTANCES = "proxy.example";
  for (const account of Object.values(PEOPLE)) {
    // What the cards would ask their server for
    Object.assign(states.accounts, { [accountKey(account.id, "lantern.example")]: account });
  }
  documentElement.style.setProperty("--sans", '"Noto Sans", "Noto Sans Arabic", "Noto Color Emoji"');
});

afterEach(async () => {
  clearPage();
  documentElement.removeAttribute("class");
  documentElement.removeAttribute("style");
  documentElement.removeAttribute("dir");
  await page.viewport(1280, 800);
});

/** The whole page, unscaled: the browser's window must be as large as the test's. */
async function takePicture(width: number, name: string): Promise<void> {
  const height = documentElement.scrollHeight;
  const devTools = cdp() as { send(method: string, parameters?: object): Promise<unknown> };
  await devTools.send("Emulation.setDeviceMetricsOverride", {
    width,
    height,
    deviceScaleFactor: 1,
    mobile: false,
  });
  await page.viewport(width, height);
  await page.screenshot({ path: `../../../../test-results/kit/${name}.png` });
  await devTools.send("Emulation.clearDeviceMetricsOverride");
  await page.viewport(width, 900);
}

const isShown = (element: Element) => element.checkVisibility({ visibilityProperty: true });

const describeElement = (element: Element) =>
  `${element.localName}.${element.className} "${element.textContent?.trim().slice(0, 30)}"`;

/** Elements that scroll or cut what is too wide for them. */
const holdsWidth = (element: Element) => getComputedStyle(element).overflowX !== "visible";

/** What sticks out of its sheet at the sides. */
function findOverflow(sheet: Element): string[] {
  const { left, right } = sheet.getBoundingClientRect();
  return [...sheet.querySelectorAll("*")]
    .filter((element) => {
      const box = element.getBoundingClientRect();
      if (box.width === 0 || !isShown(element) || (box.left >= left - 1 && box.right <= right + 1))
        return false;
      for (let parent = element.parentElement; parent && parent !== sheet; parent = parent.parentElement) {
        if (holdsWidth(parent)) return false;
      }
      return true;
    })
    .map(describeElement);
}

/** Neighbours of which one covers the other. What lies behind them is hidden from screen readers. */
function findOverlaps(parent: Element): string[] {
  const boxes = [...parent.children]
    .filter((child) => isShown(child) && !child.ariaHidden)
    .map((child) => ({ child, box: child.getBoundingClientRect() }));
  return boxes.flatMap(({ child, box }, position) =>
    boxes
      .slice(position + 1)
      .filter(
        ({ box: other }) =>
          box.left < other.right - 1 &&
          other.left < box.right - 1 &&
          box.top < other.bottom - 1 &&
          other.top < box.bottom - 1,
      )
      .map((other) => `${describeElement(child)} covers ${describeElement(other.child)}`),
  );
}

it.each([
  [320, "is-light", "ltr"],
  [390, "is-light", "ltr"],
  [390, "is-dark", "rtl"],
  [820, "is-light", "ltr"],
  [1280, "is-light", "ltr"],
  [1280, "is-dark", "ltr"],
])(
  "shows every element %i px wide, %s, %s: nothing sticks out, nothing covers its neighbour",
  async (width, theme, dir) => {
    await page.viewport(width, 900);
    documentElement.className = theme;
    documentElement.dir = dir;
    // The narrowest phone has the largest text.
    if (width === 320) documentElement.style.setProperty("--text-size", "20px");
    draw(<KitPage />);
    await Promise.all([document.fonts.load("600 16px 'Noto Color Emoji'", "🚢"), document.fonts.ready]);
    await expect.poll(() => document.querySelectorAll(".icon:not(:has(svg))").length).toBe(0);
    await expect.poll(() => document.querySelectorAll(".translated-content").length).toBe(1);
    const { violations } = await axe.run(document.body, { resultTypes: ["violations"] });
    expect(violations.map(({ id, nodes }) => [id, nodes.map(({ html }) => html)])).toEqual([]);
    await takePicture(width, `${width}-${theme}-${dir}`);

    const samples = [...document.querySelectorAll(".kit-sample")];
    expect(samples.length).toBeGreaterThan(10);
    expect(documentElement.scrollWidth).toBe(width);
    expect(samples.flatMap(findOverflow)).toEqual([]);
    const rows = document.querySelectorAll(
      ".kit-sample, .kit-row, .kit-board, .account-block, .collection-card, .tabs",
    );
    expect([...rows].flatMap(findOverlaps)).toEqual([]);
    const pressable = [
      ...document.querySelectorAll(
        ".btn:not(.small), .icon-btn, .tabs > *, select, .kit-sample input:not([type])",
      ),
    ];
    expect(
      pressable.filter((element) => element.getBoundingClientRect().height < 32).map(describeElement),
    ).toEqual([]);
  },
);
