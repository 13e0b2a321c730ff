import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import type { AxeResults, RunOptions } from "axe-core";
import { expect, test } from "vitest";
import { createDirectId } from "../../practice/bluesky/services/chat/store.ts";
import { openClient } from "../../tools/flow.ts";
import { getNetwork } from "./network.ts";
import { findPost } from "./posts.ts";

declare const axe: { run(options: RunOptions): Promise<AxeResults> };

const axeSource = await readFile(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

/** Arabic or Hebrew typed here would end with its full stop at the wrong side. */
const ONE_WAY_FIELDS =
  ":is(input[type=search], input[type=text], input:not([type]), textarea):not([dir], [inputmode=url])";

const RULES: RunOptions = {
  runOnly: ["wcag2a", "wcag2aa", "wcag21a", "wcag21aa", "wcag22aa"],
  rules: {
    // A badge's number stands in front of the word that it counts, and a card is named by its title alone.
    "label-content-name-mismatch": { enabled: false },
    // Bars that stay in place cover a part of what scrolls below them.
    "target-size": { enabled: false },
  },
};

test.each([
  { width: 390, colorScheme: "light" },
  { width: 1280, colorScheme: "dark" },
] as const)("nothing stands in anybody's way at $width px, $colorScheme", async (look) => {
  const { width, colorScheme } = look;
  const page = await openClient({ account: "marta", viewport: { width, height: 844 }, colorScheme });
  const [marta = "", jonas = ""] = ["marta.test", "jonas.test"].map(
    (name) => getNetwork().accounts.find(({ handle }) => handle === name)?.did,
  );
  const screens = [
    ["/", ".feed-item"],
    [await findPost("ferry", "We know, Jonas."), ".large-post"],
    ["/profile/reem.test", ".feed-item"],
    ["/notifications", ".notification"],
    ["/search", "input"],
    ["/messages", "container-link"],
    [`/messages/${createDirectId(marta, jonas)}`, ".received .message-bubble a"],
    ["/lists", "container-link"],
    ["/settings", "main a"],
    ["/settings/appearance", "main button"],
    ["/settings/muted-words", "main button"],
    ["/settings/notifications", "toggle-switch"],
    ["/settings/advanced", "main button"],
  ] as const;
  await page.locator(".feed-item").first().waitFor();
  await page.evaluate(axeSource);
  const found: string[] = [];
  for (const [path, content] of screens) {
    await page.evaluate((to) => window.router.go(to), path);
    await page.locator(`.page-visible ${content}`).first().waitFor();
    const { violations } = await page.evaluate((options) => axe.run(options), RULES);
    for (const { id, impact, nodes } of violations) {
      if (impact !== "serious" && impact !== "critical") continue;
      found.push(...nodes.map(({ html }) => `${path} ${id}: ${html}`));
    }
    const oneWay = page.locator(ONE_WAY_FIELDS);
    const fields = await oneWay.evaluateAll((elements) => elements.map(({ outerHTML }) => outerHTML));
    found.push(...fields.map((html) => `${path} one way: ${html}`));
  }
  expect(found).toEqual([]);
});

test("the keyboard's way up leads to nothing that the header covers", async () => {
  const page = await openClient({ account: "marta" });
  await page.locator(".page-visible .feed-item").nth(6).waitFor();
  await page.evaluate(() => {
    const items = document.querySelectorAll(".page-visible .feed-item");
    const getButtons = (position: number) =>
      [...(items[position]?.querySelectorAll("button") ?? [])].filter((button) => button.checkVisibility());
    const last = getButtons(4).at(-1);
    const first = getButtons(5)[0];
    window.scrollBy({ top: (last?.getBoundingClientRect().top ?? 0) - 5, behavior: "instant" });
    first?.focus({ preventScroll: true });
  });
  const isCovered = () =>
    page.evaluate(() => {
      const { left, top } = document.activeElement?.getBoundingClientRect() ?? { left: 0, top: 0 };
      return document.elementFromPoint(left + 5, top + 5)?.closest(".header") !== null;
    });
  for (let step = 0; step < 10; step++) {
    await page.keyboard.press("Shift+Tab");
    expect(await isCovered()).toBe(false);
  }
});
