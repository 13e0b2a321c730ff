import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { dirname, resolve } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import type { MessageCatalogue } from "../i18n/catalogues.ts";
import { catalogueLoaders, type UiLanguage } from "../i18n/uiLanguages.ts";

const { urls } = getClient<NostrNetwork>();
const PHONE = { width: 390, height: 844 };
const FONTS = ["noto-sans", "noto-sans-arabic", "noto-sans-jp", "noto-sans-thai"];
const FONT_NAMES = ["Noto Sans", "Noto Sans Arabic", "Noto Sans JP", "Noto Sans Thai"];
const WEIGHTS = [400, 600];

const pictures = resolve(import.meta.dirname, "../../test-results/languages");
const { resolve: findModule } = createRequire(import.meta.url);

/** The machine may have no letters but Latin ones, and boxes are as wide as nothing that people read. */
async function loadLetters(page: Page): Promise<void> {
  const folders = new Map(FONTS.map((name) => [name, dirname(findModule(`@fontsource/${name}/400.css`))]));
  await page.context().route("**/test-letters/**", async (route) => {
    const [name = "", file = ""] = new URL(route.request().url()).pathname.split("/").slice(-2);
    const folder = folders.get(name);
    if (!folder) return route.abort();
    await route.fulfill({ path: resolve(folder, "files", file), contentType: "font/woff2" });
  });
  const sheets = await Promise.all(
    [...folders].flatMap(([name, folder]) =>
      WEIGHTS.map(async (weight) => {
        const css = await readFile(resolve(folder, `${weight}.css`), "utf8");
        return css.replaceAll("./files/", `/test-letters/${name}/`);
      }),
    ),
  );
  const family = FONT_NAMES.map((name) => `"${name}"`).join();
  await page.addStyleTag({
    content: `${sheets.join("\n")}\n:root { --sans: ${family}, sans-serif !important; }`,
  });
  await page.evaluate(() => document.fonts.ready);
}

/** What people would read only in part: interface texts that reach past a box which clips them, or past the window. */
async function findCutTexts(page: Page, catalogue: MessageCatalogue): Promise<string[]> {
  return page.evaluate((texts) => {
    const known = new Set(texts);
    const TOLERANCE_PX = 1;
    const cut = new Set<string>();
    const pen = document.createElement("canvas").getContext("2d");

    function isCut(text: Text): boolean {
      const range = document.createRange();
      range.selectNodeContents(text);
      const { left, right, top, bottom, width } = range.getBoundingClientRect();
      const parent = text.parentElement;
      // Words for screen readers alone are clipped to a dot on purpose.
      if (!parent?.checkVisibility({ visibilityProperty: true }) || width === 0) return false;
      for (let box: Element | null = parent; box && box !== document.body; box = box.parentElement) {
        const { overflowX, overflowY, position } = getComputedStyle(box);
        const frame = box.getBoundingClientRect();
        if (overflowX !== "visible" && frame.width <= 1) return false;
        // What scrolls can be reached.
        const clipsX = overflowX === "hidden" || overflowX === "clip";
        const clipsY = overflowY === "hidden" || overflowY === "clip";
        if (clipsX && (left < frame.left - TOLERANCE_PX || right > frame.right + TOLERANCE_PX)) return true;
        if (clipsY && (top < frame.top - TOLERANCE_PX || bottom > frame.bottom + TOLERANCE_PX)) return true;
        if (overflowX === "auto" || overflowX === "scroll" || position === "fixed") return false;
      }
      return left < -TOLERANCE_PX || right > innerWidth + TOLERANCE_PX;
    }

    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      if (node instanceof Text && known.has(node.data) && isCut(node)) cut.add(node.data);
    }
    for (const field of document.querySelectorAll("input")) {
      if (!pen || !field.placeholder || !field.checkVisibility()) continue;
      const style = getComputedStyle(field);
      pen.font = style.font;
      const room =
        field.clientWidth - Number.parseFloat(style.paddingLeft) - Number.parseFloat(style.paddingRight);
      if (pen.measureText(field.placeholder).width > room + TOLERANCE_PX) cut.add(field.placeholder);
    }
    return [...cut];
  }, Object.values(catalogue));
}

test.each<[UiLanguage, "ltr" | "rtl"]>([
  ["de", "ltr"],
  ["ar", "rtl"],
  ["ja", "ltr"],
  ["th", "ltr"],
])("the main screens in %s fit a phone, and read %s", async (language, direction) => {
  const catalogue = (await catalogueLoaders[language]?.()) ?? {};
  const page = await openClient({
    account: "juno",
    viewport: PHONE,
    context: { locale: language, hasTouch: true },
  });

  async function expectWhole(screen: string): Promise<void> {
    await page.locator(`html[lang=${language}][dir=${direction}]`).waitFor();
    await loadLetters(page);
    await page.screenshot({ path: resolve(pictures, `${language}-${screen}.png`) });
    const widths = await page.evaluate(() => {
      const { scrollWidth, clientWidth } = document.documentElement;
      return { scrollWidth, clientWidth };
    });
    const cutTexts = await findCutTexts(page, catalogue);
    expect.soft({ screen, cutTexts, scrollsSideways: widths.scrollWidth > widths.clientWidth }).toEqual({
      screen,
      cutTexts: [],
      scrollsSideways: false,
    });
  }

  await page.locator(".note-card").first().waitFor();
  await expectWhole("home");
  await page.goto(`/notes/${urls.events.weathervane}`);
  await page.locator(".content-plain:visible").first().waitFor();
  await expectWhole("note");
  await page.goto("/search");
  await page
    .getByPlaceholder(catalogue["People, keywords, or relays"] ?? "")
    .first()
    .waitFor();
  await expectWhole("search");
  await page.goto("/settings");
  await page
    .getByText(catalogue.Appearance ?? "", { exact: true })
    .first()
    .waitFor();
  await expectWhole("settings");
});
