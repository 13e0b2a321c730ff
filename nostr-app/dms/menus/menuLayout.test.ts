/*
 * Checks the placement arithmetic with plain numbers, without a DOM: the overlay around a message,
 * the menu at a pointer, and the area in which the mouse may move.
 */
import { expect, test } from "vitest";
import { isNearMenu, layOutAtPointer, layOutOverlay } from "./menuLayout.ts";

const PHONE = { width: 390, height: 800 };
const BAR = 40;
const MENU = 100;

// The tall message gets what the window leaves over: 800 - 24 for the margins, - 40 - 100 for
// reactions and menu, - 16 for two gaps, makes 620.
test.each([
  [
    "keeps its place where there is room",
    { top: 300, bottom: 340 },
    { barTop: 252, copyTop: 300, menuTop: 348 },
  ],
  ["moves down below the reactions", { top: 20, bottom: 60 }, { barTop: 12, copyTop: 60, menuTop: 108 }],
  ["moves up above the menu", { top: 760, bottom: 800 }, { barTop: 592, copyTop: 640, menuTop: 688 }],
  [
    "is cut when it is too tall",
    { top: -200, bottom: 900 },
    { copyTop: 12, copyHeight: 620, barTop: 640, menuTop: 688 },
  ],
])("a message %s", (_, place, expected) => {
  // The middle of the message, 289, lies right of the window's middle, 195, so all parts align to
  // the right at 390 - 378 = 12.
  const origin = { left: 200, right: 378, ...place };
  expect(layOutOverlay(origin, BAR, MENU, PHONE)).toMatchObject({ ...expected, side: { right: 12 } });
});

test("at the corner of the window the menu stays within", () => {
  const size = { width: 176, height: 100 };
  const { bar, menu } = layOutAtPointer({ x: 1270, y: 4 }, { width: 400, height: 44 }, size, {
    width: 1280,
    height: 800,
  });
  // Both would run over the right edge and the top: the bar stops at 1280 - 400 - 12 = 868, the
  // menu at 1280 - 176 - 12 = 1092.
  expect([bar, menu]).toEqual([
    { left: 868, top: 12 },
    { left: 1092, top: 12 },
  ]);
});

test("the mouse may go from the message to the menu, but not away", () => {
  const message = { left: 0, top: 0, right: 100, bottom: 40 };
  const menu = { left: 200, top: 0, right: 300, bottom: 100 };
  const isNear = (x: number, y: number) => isNearMenu({ x, y }, message, [menu]);
  // The first point lies in the gap between the two, within the rectangle around both. The next
  // two stand on either side of the tolerance: 300 + 12 = 312.
  expect([isNear(150, 50), isNear(312, 50), isNear(313, 50), isNear(50, 130)]).toEqual([
    true,
    true,
    false,
    false,
  ]);
});
