/*
 * Checks where a floating card lands, first as plain arithmetic on given sizes, then with a real
 * card whose content changes while it is open and after it has closed. Both parts use the same
 * anchor and page size, so the numbers of the table hold for the real card too.
 */
import { afterEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { frames } from "../../ui/testKit.ts";
import { type AnchoredPosition, computeAnchoredPosition, FloatingCard } from "./floating-card.ts";

afterEach(() => document.body.replaceChildren());

const ANCHOR = { left: 100, top: 500, bottom: 520 };
const PAGE = { width: 1000, height: 800 };
// With ANCHOR there are 800 - 520 - 4 - 16 = 260 pixels below and 500 - 4 - 16 = 480 above. A
// height of 400 therefore goes above, at 500 - 4 - 400 = 96. Equal room on both sides, even -20 on
// each, goes below.
test.each<[string, typeof ANCHOR, [number, number], typeof PAGE, Partial<AnchoredPosition>]>([
  ["too high for below", ANCHOR, [300, 400], PAGE, { placement: "top", x: 100, y: 96, maxHeight: 480 }],
  ["fitting below", ANCHOR, [300, 200], PAGE, { placement: "bottom", y: 524, maxHeight: 260 }],
  ["near the right edge", { ...ANCHOR, left: 900 }, [300, 200], PAGE, { x: 684 }],
  ["on a narrow screen", ANCHOR, [300, 200], { width: 320, height: 800 }, { x: 16, maxWidth: 288 }],
  [
    "too high for either side, which are alike",
    { left: 0, top: 390, bottom: 410 },
    [300, 500],
    PAGE,
    { placement: "bottom", y: 414, maxHeight: 370 },
  ],
  [
    "over an anchor at the bottom",
    { left: 0, top: 780, bottom: 799 },
    [300, 200],
    PAGE,
    { placement: "top" },
  ],
  [
    "where there is no room at all",
    { left: 0, top: 0, bottom: 100 },
    [300, 200],
    { width: 1000, height: 100 },
    { placement: "bottom", maxHeight: 0 },
  ],
])("a card %s", (_case, anchor, [width, height], viewport, expected) => {
  expect(computeAnchoredPosition(anchor, { width, height }, viewport)).toMatchObject(expected);
});

test("a card that grows while it is open moves above its anchor; a closed one stays", async () => {
  await page.viewport(1000, 800);
  const card = new FloatingCard();
  document.body.append(card);
  const fill = (height: number) => {
    // Replacing the child is what the card notices; a changed style on the same child would not
    // move it.
    card.innerHTML = `<div style="height: ${height}px"></div>`;
  };
  fill(200);
  card.open();
  await frames();
  // Without an anchor there is nothing to place it by, so it stays unseen.
  expect([card.isOpen, card.style.visibility]).toEqual([true, "hidden"]);
  card.reposition(ANCHOR);
  await frames();
  expect([card.dataset.placement, card.style.visibility]).toEqual(["bottom", "visible"]);
  fill(400);
  await frames(3);
  expect(card.dataset.placement).toBe("top");
  expect(card.getBoundingClientRect()).toMatchObject({ left: 100, top: 96, bottom: 496 });

  card.close();
  fill(100);
  await frames(3);
  // Closing ended the watch, so the smaller content leaves the old placement as it was.
  expect([card.isOpen, card.dataset.placement]).toEqual([false, "top"]);
  // The last anchor is remembered.
  card.open();
  await frames();
  expect(card.getBoundingClientRect().top).toBe(524);
});
