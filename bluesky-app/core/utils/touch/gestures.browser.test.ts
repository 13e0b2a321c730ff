import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { enableLongPress, enableReorder, pinScrollPosition } from "../../utils.ts";

let box: HTMLElement;

beforeEach(() => {
  vi.useFakeTimers();
  box = document.createElement("div");
  document.body.append(box);
});
afterEach(() => {
  vi.useRealTimers();
  box.remove();
  window.scrollTo(0, 0);
});

function touch(type: string, target: Element, x = 0, y = 0): void {
  const touches = type === "touchend" ? [] : [new Touch({ identifier: 1, target, clientX: x, clientY: y })];
  target.dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }));
}
const mouse = (type: string, target: Element, init: MouseEventInit = {}) =>
  target.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, ...init }));

describe("long press", () => {
  const log: string[] = [];
  let button: HTMLElement;

  beforeEach(() => {
    log.length = 0;
    box.innerHTML = "<button>Account</button><p>elsewhere</p>";
    button = box.querySelector("button") ?? box;
    enableLongPress(button);
    enableLongPress(button);
    button.addEventListener("long-press", () => log.push("long press"));
    box.addEventListener("click", () => log.push("click"));
  });

  test("a held touch fires once, and the click that it leaves behind reaches nobody", () => {
    touch("touchstart", button);
    touch("touchmove", button, 10, -10);
    vi.advanceTimersByTime(500);
    touch("touchend", button);
    button.click();
    expect(log).toEqual(["long press"]);
    button.click();
    expect(log).toEqual(["long press", "click"]);
  });

  test.each<[string, () => void]>([
    ["moves 11 px", () => touch("touchmove", button, 0, 11)],
    ["ends", () => touch("touchend", button)],
  ])("a touch that %s before its time fires nothing", (_, interrupt) => {
    touch("touchstart", button);
    vi.advanceTimersByTime(499);
    interrupt();
    vi.advanceTimersByTime(1000);
    button.click();
    expect(log).toEqual(["click"]);
  });

  test.each<[string, () => void]>([
    ["released elsewhere", () => mouse("mouseup", document.body)],
    ["turned into the drag of a link", () => mouse("dragstart", button)],
  ])("a mouse press %s fires nothing", (_, end) => {
    mouse("mousedown", button);
    vi.advanceTimersByTime(200);
    end();
    vi.advanceTimersByTime(1000);
    mouse("mousedown", button, { button: 2 });
    vi.advanceTimersByTime(1000);
    expect(log).toEqual([]);
  });

  test("released over the sheet that it opened, it leaves the next click alone", () => {
    const sheet = document.createElement("dialog");
    box.append(sheet);
    button.addEventListener("long-press", () => sheet.showModal());
    mouse("mousedown", button);
    vi.advanceTimersByTime(500);
    mouse("mouseup", sheet);
    vi.advanceTimersByTime(500);
    sheet.click();
    expect(log).toEqual(["long press", "click"]);
  });
});

describe("reorder", () => {
  const MOUSE_ID = 1;
  const onReorder = vi.fn((items: HTMLElement[]) => items.map(({ id }) => id).join(""));
  let controls: { cleanup: () => void };

  const enable = () => enableReorder(box, { itemSelector: ".item", handleSelector: ".handle", onReorder });
  const point = (type: string, clientY: number, selector = "#b .handle") =>
    (box.querySelector(selector) ?? box).dispatchEvent(
      new PointerEvent(type, { pointerId: MOUSE_ID, clientY, bubbles: true, cancelable: true }),
    );
  const displaced = () =>
    [...box.querySelectorAll<HTMLElement>(".item")].filter(
      ({ style, classList }) => style.transform !== "" || classList.length > 1,
    ).length;

  beforeEach(() => {
    onReorder.mockClear();
    const item = (id: string) =>
      `<div class="item" id="${id}" style="height: 40px"><i class="handle">=</i></div>`;
    box.innerHTML = `${["a", "b", "c", "d"].map(item).join("")}<section>${item("nested")}</section>`;
    controls = enable();
  });
  afterEach(() => controls.cleanup());

  test.each([
    ["below the middle of the fourth", 81, "acdb"],
    ["above the middle of the first", -41, "bacd"],
    ["between its neighbours", 39, undefined],
  ])("the second, dropped %s", (_, distance, order) => {
    point("pointerdown", 50);
    point("pointermove", 50 + distance);
    expect(displaced()).toBe(4);
    point("pointerup", 50 + distance);
    expect([displaced(), onReorder.mock.results[0]?.value]).toEqual([0, order]);
  });

  test("a cancelled drag, and one cut short by a new drawing, change nothing", () => {
    for (const interrupt of [() => point("pointercancel", 200), () => controls.cleanup(), () => enable()]) {
      point("pointerdown", 50);
      point("pointermove", 200);
      interrupt();
      expect(displaced()).toBe(0);
      controls = enable();
    }
    point("pointerdown", 50, "#nested .handle");
    point("pointerdown", 50, "#b");
    expect(displaced()).toBe(0);
    expect(onReorder).not.toHaveBeenCalled();
  });

  test("the click after a drop is swallowed; one after the list was drawn again is not", () => {
    const clicked = vi.fn();
    box.addEventListener("click", clicked);
    const drop = () => {
      point("pointerdown", 50);
      point("pointermove", 200);
      point("pointerup", 200);
    };
    drop();
    box.click();
    expect(clicked).not.toHaveBeenCalled();
    drop();
    controls = enable();
    box.click();
    expect(clicked).toHaveBeenCalledOnce();
    box.removeEventListener("click", clicked);
  });
});

describe("pinning the scroll position", () => {
  const frame = () => vi.advanceTimersByTime(16);

  beforeEach(() => {
    box.innerHTML = `<div style="height: 3000px"></div>`;
  });

  test("follows its target while content grows, for a second", () => {
    let target = 100;
    pinScrollPosition({ targetY: () => target });
    expect(window.scrollY).toBe(100);
    target = 400;
    frame();
    expect(window.scrollY).toBe(400);
    vi.advanceTimersByTime(1000);
    target = 700;
    frame();
    expect([window.scrollY, vi.getTimerCount()]).toEqual([400, 0]);
  });

  test.each<[string, () => unknown]>([
    ["the wheel", () => window.dispatchEvent(new Event("wheel"))],
    ["a key", () => window.dispatchEvent(new Event("keydown"))],
    ["another page", () => window.dispatchEvent(new Event("page-transition"))],
  ])("%s ends it", (_, interrupt) => {
    pinScrollPosition({ targetY: 100 });
    interrupt();
    window.scrollTo(0, 500);
    frame();
    expect([window.scrollY, vi.getTimerCount()]).toEqual([500, 0]);
  });

  test("ends without a target, and when its owner says that the user has scrolled up", () => {
    const scroller = document.createElement("div");
    scroller.style.cssText = "height: 100px; overflow: auto";
    scroller.innerHTML = `<div style="height: 1000px"></div>`;
    box.append(scroller);
    const stop = pinScrollPosition({
      scroller,
      targetY: 5000,
      shouldStop: (currentY, lastPinnedY) => lastPinnedY !== undefined && currentY < lastPinnedY - 1,
    });
    expect(scroller.scrollTop).toBe(900);
    scroller.scrollTop = 300;
    frame();
    expect([scroller.scrollTop, vi.getTimerCount()]).toEqual([300, 0]);
    stop();
    pinScrollPosition({ scroller, targetY: () => null });
    expect([scroller.scrollTop, vi.getTimerCount()]).toEqual([300, 0]);
  });
});
