/*
 * Opens the main screens in four languages and checks that no interface text is cut off, that
 * nothing scrolls sideways, and that the reading direction is right. For each screen `expectWhole`
 * waits for language and letters, takes a picture, and then measures in the page with
 * `findCutTexts`. The message catalogue serves twice: as the list of texts to look for, and to
 * find translated buttons and fields. One page is used throughout, at phone size until the menu is
 * measured at desktop size.
 */
import { resolve } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import type { MessageCatalogue } from "../i18n/catalogues.ts";
import { catalogueLoaders, type UiLanguage } from "../i18n/uiLanguages.ts";
import { findLayoutFaults } from "../shell/kitPage/findLayoutFaults.ts";
import { getPerson } from "./accountSamples.ts";
import { loadLetters } from "./letters.ts";

const { urls } = getClient<NostrNetwork>();
const PHONE = { width: 390, height: 844 };
const DESKTOP = { width: 1280, height: 900 };

const pictures = resolve(import.meta.dirname, "../../test-results/languages");

/** What people would read only in part: interface texts that reach past a box which clips them, or past the window. */
async function findCutTexts(page: Page, catalogue: MessageCatalogue): Promise<string[]> {
  // All of this runs in the page, which is why the texts are handed over as an argument.
  return page.evaluate((texts) => {
    // A text node counts when it equals a message exactly, so what people have written is left out
    // unless it happens to be the same.
    const known = new Set(texts);
    const TOLERANCE_PX = 1;
    const cut = new Set<string>();
    const pen = document.createElement("canvas").getContext("2d");

    function isCut(text: Text): boolean {
      // A range measures the letters themselves. The element's own box could be narrower than the
      // text that flows out of it.
      const range = document.createRange();
      range.selectNodeContents(text);
      const { left, right, top, bottom, width } = range.getBoundingClientRect();
      const parent = text.parentElement;
      // Words for screen readers alone are clipped to a dot on purpose.
      if (!parent?.checkVisibility({ visibilityProperty: true }) || width === 0) return false;
      // Walks outwards from the text, as any box around it may be the one that clips it.
      for (let box: Element | null = parent; box && box !== document.body; box = box.parentElement) {
        const { overflowX, overflowY, position } = getComputedStyle(box);
        const frame = box.getBoundingClientRect();
        // Has to come before the checks for clipping, which would report such a text as cut.
        if (overflowX !== "visible" && frame.width <= 1) return false;
        // What scrolls can be reached.
        const clipsX = overflowX === "hidden" || overflowX === "clip";
        const clipsY = overflowY === "hidden" || overflowY === "clip";
        // With a right edge at 390, a text that ends at 391 still passes and one that ends at
        // 391.5 is cut.
        if (clipsX && (left < frame.left - TOLERANCE_PX || right > frame.right + TOLERANCE_PX)) return true;
        if (clipsY && (top < frame.top - TOLERANCE_PX || bottom > frame.bottom + TOLERANCE_PX)) return true;
        // Past a scrolling box the position says nothing, as it changes with scrolling; a fixed
        // box is placed by the window. The clipping in the other direction has been checked by
        // then.
        if (overflowX === "auto" || overflowX === "scroll" || position === "fixed") return false;
      }
      // Just the sides count here: what lies below the window is reached by scrolling.
      return left < -TOLERANCE_PX || right > innerWidth + TOLERANCE_PX;
    }

    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      if (node instanceof Text && known.has(node.data) && isCut(node)) cut.add(node.data);
    }
    // A placeholder is no text node, so the walk above misses it. Its width is measured with a
    // canvas in the field's own font.
    for (const field of document.querySelectorAll("input")) {
      if (!pen || !field.placeholder || !field.checkVisibility()) continue;
      const style = getComputedStyle(field);
      pen.font = style.font;
      // `clientWidth` includes the padding: 200 with 12 on each side leaves 176, so a placeholder
      // of 177 passes and one of 178 is cut.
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
])(
  "the main screens in %s fit a phone, the menu a desktop, and both read %s",
  async (language, direction) => {
    const catalogue = (await catalogueLoaders[language]?.()) ?? {};
    const page = await openClient({
      account: "juno",
      viewport: PHONE,
      context: { locale: language, hasTouch: true },
    });

    async function expectWhole(screen: string): Promise<void> {
      // Measuring before the language has been applied would test the wrong texts.
      await page.locator(`html[lang=${language}][dir=${direction}]`).waitFor();
      await loadLetters(page);
      await page.screenshot({ path: resolve(pictures, `${language}-${screen}.png`) });
      const widths = await page.evaluate(() => {
        const { scrollWidth, clientWidth } = document.documentElement;
        return { scrollWidth, clientWidth };
      });
      const cutTexts = await findCutTexts(page, catalogue);
      // A soft check lets the remaining screens be tested, too. The screen's name is part of the
      // compared object so that a failure tells where it was.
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
    // Finding the field by its translated placeholder shows that the catalogue is in use before
    // anything is measured.
    await page
      .getByPlaceholder(catalogue["People, keywords, or relays"] ?? "")
      .first()
      .waitFor();
    await expectWhole("search");
    // Nobody has given this device the key of the account's messages yet.
    await page.goto(`/dms/${getPerson("edda").pubkey}`);
    await page.getByRole("button", { name: catalogue["Sync encryption key"] ?? "" }).waitFor();
    await expectWhole("message-key");
    const box = ".dm-out-of-sync > section";
    expect.soft(await page.evaluate(findLayoutFaults, { cards: box, groups: box })).toEqual([]);
    await page.goto("/settings");
    await page
      .getByText(catalogue.Appearance ?? "", { exact: true })
      .first()
      .waitFor();
    await expectWhole("settings");
    // The sidebar is waited for after the resize, because the page rearranges itself without a
    // reload.
    await page.setViewportSize(DESKTOP);
    await page.locator(".sidebar-item").first().waitFor();
    await expectWhole("menu");
  },
);
