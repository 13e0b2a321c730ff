import { afterEach, expect, test } from "vitest";
import { isClickOnInteractiveElement, isElementFullyInViewport, isElementInViewport } from "./viewport.ts";

afterEach(() => {
  document.body.replaceChildren();
});

test.each([
  ["text", false],
  ["label", true],
  ["inner-text", true],
  ["outside", true],
])("a press on #%s is meant for something else than the card: %s", (id, isMeantForOther) => {
  document.body.innerHTML = `
    <div id="card" role="button" data-clickable-card>
      <p id="text">Note</p>
      <button><svg id="label"></svg></button>
      <div data-clickable-card><p id="inner-text">Quote</p></div>
    </div>
    <p id="outside">Menu</p>`;
  const card = document.getElementById("card");
  const target = document.getElementById(id);
  expect(isClickOnInteractiveElement({ target, currentTarget: card })).toBe(isMeantForOther);
});

test.each([
  [10, true, true],
  [-10, true, false],
  [-60, false, false],
  [window.innerHeight, false, false],
])("an element of 50 px at %i px", (top, isSeen, isSeenWhole) => {
  const element = document.createElement("div");
  element.style.cssText = `position: fixed; top: ${top}px; left: 0; width: 50px; height: 50px`;
  document.body.append(element);
  expect([isElementInViewport(element), isElementFullyInViewport(element)]).toEqual([isSeen, isSeenWhole]);
});
