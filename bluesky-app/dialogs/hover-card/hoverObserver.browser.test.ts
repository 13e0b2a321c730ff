/*
 * Sends made-up pointer events through a small tree of nested links and compares the order of
 * enters (+) and leaves (-) in a log. The tree is shared by the tests, the observer and the log
 * are new for each.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HoverObserver } from "./hoverObserver.ts";

const root = document.createElement("div");
root.innerHTML = `<a id="outer"><b id="plain"></b><a id="ignored"></a></a><p id="aside"></p>`;
// A link inside a link is something that only code can build.
const inner = Object.assign(document.createElement("a"), { id: "inner" });
let log: string[];
let observer: HoverObserver;

const at = (id: string): Element => root.querySelector(`#${id}`) ?? root;

beforeEach(() => {
  document.body.append(root);
  // The parser ends a link where another begins, so "ignored" has to be moved inside by code.
  at("outer").append(inner, at("ignored"));
  log = [];
  observer = new HoverObserver(root, {
    selector: "a",
    onEnter: ({ id }) => log.push(`+${id}`),
    onLeave: ({ id }) => log.push(`-${id}`),
    ignore: ({ id }) => id === "ignored",
  });
});
afterEach(() => {
  // Otherwise old observers would go on listening on the shared root.
  observer.disconnect();
  vi.restoreAllMocks();
});

const move = (id: string) => at(id).dispatchEvent(new PointerEvent("pointermove", { bubbles: true }));
const leave = (from: string, to: string) =>
  at(from).dispatchEvent(new PointerEvent("pointerout", { bubbles: true, relatedTarget: at(to) }));

test("every enter has its leave before the next enter", () => {
  // "plain" belongs to "outer", and "ignored" lies within it, so neither causes a leave.
  for (const id of ["outer", "plain", "ignored", "inner", "aside", "outer"]) move(id);
  expect(log).toEqual(["+outer", "-outer", "+inner", "-inner", "+outer"]);
  leave("outer", "plain");
  leave("outer", "aside");
  expect(log.slice(5)).toEqual(["-outer"]);
});

test("after `clear` the same element is entered anew", () => {
  move("outer");
  observer.clear();
  move("outer");
  observer.disconnect();
  move("outer");
  expect(log).toEqual(["+outer", "-outer", "+outer", "-outer"]);
});

test("a device that can't hover reports nothing", () => {
  vi.spyOn(window, "matchMedia").mockReturnValue({ matches: false } as MediaQueryList);
  move("outer");
  expect(log).toEqual([]);
});
