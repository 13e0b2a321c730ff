import "../styles/layout.css";
import { afterEach, beforeEach, describe, expect, type MockInstance, test, vi } from "vitest";
import { EventEmitter } from "./eventEmitter.ts";
import {
  bindPageTitle,
  bindToPage,
  Layout,
  onPageHide,
  onPageShow,
  pageEffect,
  type RouteParams,
  Router,
} from "./router.ts";
import { Signal } from "./signals.ts";
import { Poller, pinScrollPosition, raf, wait } from "./utils.ts";

/** Holds a screen back until the test lets it go on or fail; `reached` says that it stands there. */
class Gate {
  open = () => {};
  fail: (error: Error) => void = () => {};
  #reach = () => {};
  readonly reached = new Promise<void>((resolve) => {
    this.#reach = resolve;
  });
  readonly #opened = new Promise<void>((resolve, reject) => {
    this.open = resolve;
    this.fail = reject;
  });

  pass(): Promise<void> {
    this.#reach();
    return this.#opened;
  }
}
function close(gates: Map<string, Gate>, name: string): Gate {
  const gate = new Gate();
  gates.set(name, gate);
  return gate;
}

const startAddress = window.location.href;
const appTitle = document.title;
const root = document.createElement("div");
document.body.append(root);

const log: string[] = [];
const $tick = new Signal.State(0);
const source = new EventEmitter();
/** Screens and view getters of these names wait for their gate. */
const renderGates = new Map<string, Gate>();
const getterGates = new Map<string, Gate>();

async function screen({ root, params }: { root: HTMLElement; params: RouteParams }): Promise<void> {
  const name = params.name ?? "";
  root.innerHTML = `<h1>${name}</h1><input><div style="height: 5000px"></div>`;
  root.id = name;
  onPageShow(root, ({ action, scrollY }) => log.push(`${name} ${action} ${scrollY}`));
  onPageHide(root, () => log.push(`${name} left`));
  pageEffect(root, () => void log.push(`${name} draws ${$tick.get()}`));
  bindToPage(root, source, "news", () => log.push(`${name} hears`));
  bindPageTitle(root, () => (name === "untitled" ? "" : name));
  await renderGates.get(name)?.pass();
}

class TestLayout extends Layout {
  override mount(container: HTMLElement): void {
    this.slot = document.createElement("main");
    container.append(this.slot);
  }
}

// One for all tests, since a router listens to the window for as long as the page lives.
const router = new Router();
const getScreen = async () => {
  await getterGates.get(window.location.pathname.split("/").at(-1) ?? "")?.pass();
  return screen;
};
router.addRoute("/page/inbox", () => () => {});
router.addRoute("/page/:name", getScreen);
router.addRoute("/always/:name", getScreen, { scrollRestore: "always" });
router.addRoute("/manual/:name", getScreen, { scrollRestore: "manual" });
router.addRoute("/bare/:name", getScreen, { layout: false });
router.addRedirects({ "/old/:name": ({ name }) => `/page/${name}` });
router.setLayout(new TestLayout());
router.renderRoute(({ view, params, container }) => view?.({ root: container, params } as never));
router.mount(root);

const visible = () =>
  [...root.querySelectorAll<HTMLElement>(".page")]
    .filter((page) => page.checkVisibility())
    .map(({ id }) => id);
const nextShow = () =>
  new Promise<void>((resolve) => {
    root.addEventListener("page-show", () => resolve(), { capture: true, once: true });
  });
async function stepBack(): Promise<void> {
  const shown = nextShow();
  window.history.back();
  await shown;
}
/** Without what earlier tests left on the screen. */
async function startAt(path: string): Promise<void> {
  await router.go(path);
  log.length = 0;
}
const since = (): string[] => log.splice(0);

afterEach(() => {
  renderGates.clear();
  getterGates.clear();
  vi.restoreAllMocks();
});
afterEach(() => window.history.replaceState(null, "", startAddress));

describe("Back", () => {
  const open = (layer: HTMLDialogElement, onCancel?: (event: Event) => void) => {
    if (onCancel) layer.addEventListener("cancel", onCancel);
    document.body.append(layer);
    document.body.click();
    layer.showModal();
    return layer;
  };
  const isHeld = (level = 1) => vi.waitFor(() => expect(window.history.state.layers?.level).toBe(level));
  const back = async () => {
    const isDone = new Promise((resolve) => window.addEventListener("popstate", resolve, { once: true }));
    window.history.back();
    await isDone;
  };
  let isPressed: MockInstance<() => boolean>;
  beforeEach(() => {
    isPressed = vi.spyOn(UserActivation.prototype, "isActive", "get").mockReturnValue(true);
  });
  afterEach(() => {
    for (const layer of document.querySelectorAll("dialog")) layer.remove();
  });

  test("closes what lies over the page, the topmost first, and leaves the page only then", async () => {
    await startAt("/page/before6");
    await startAt("/page/a6");
    const sheet = open(document.createElement("dialog"));
    const question = open(document.createElement("dialog"));
    await isHeld(2);
    await back();
    expect([sheet.open, question.open]).toEqual([true, false]);
    await back();
    expect([sheet.open, visible(), since()]).toEqual([false, ["a6"], []]);
    await stepBack();
    expect(visible()).toEqual(["before6"]);
  });

  test("asks first where something could be lost", async () => {
    await startAt("/page/before7");
    await startAt("/page/a7");
    const question = document.createElement("dialog");
    const sheet = open(document.createElement("dialog"), (event) => {
      event.preventDefault();
      document.body.append(question);
      question.showModal();
    });
    await isHeld();
    // Who presses nothing but the keys for Back closes the question with every second press, and stays on the page.
    const steps: boolean[] = [];
    const { length } = window.history;
    for (let step = 0; step < 4; step++) {
      window.dispatchEvent(new KeyboardEvent("keydown", { key: "ArrowLeft", altKey: true }));
      await back();
      await isHeld();
      steps.push(question.open);
    }
    expect([steps, sheet.open, visible(), since()]).toEqual([[true, false, true, false], true, ["a7"], []]);
    expect(window.history.length).toBe(length);
  });

  test("of the client's own goes past what lies over the page", async () => {
    await startAt("/page/before12");
    await router.go("/page/a12");
    open(document.createElement("dialog"));
    open(document.createElement("dialog"));
    await isHeld(2);
    const shown = nextShow();
    router.back();
    await shown;
    expect(visible()).toEqual(["before12"]);
  });

  test.each([1, 2])(
    "after the client's own from a visit's first page, pressed %i times, leads before that",
    async (presses) => {
      await startAt("/page/before14");
      await startAt("/page/a14");
      window.history.replaceState(null, "");
      const layer = open(document.createElement("dialog"));
      await isHeld();
      layer.close();
      const shown = nextShow();
      for (let press = 0; press < presses; press++) router.back({ fallbackRoute: "/page/home14" });
      await shown;
      // A step too many would come now.
      await wait(100);
      expect(visible()).toEqual(["home14"]);
      await stepBack();
      expect(visible()).toEqual(["before14"]);
    },
  );

  test("closes what has opened by itself once its user has pressed something", async () => {
    await startAt("/page/a9");
    isPressed.mockReturnValue(false);
    const layer = open(document.createElement("dialog"));
    await raf();
    expect(window.history.state.layers).toBeUndefined();
    isPressed.mockReturnValue(true);
    layer.click();
    await isHeld();
    await back();
    expect([layer.open, visible()]).toEqual([false, ["a9"]]);
  });

  test("can be taken back, which shows what the address says", async () => {
    await startAt("/page/a13?q=gull");
    open(document.createElement("dialog"));
    await isHeld();
    await back();
    window.history.replaceState(window.history.state, "", "?q=tern");
    since();
    const shown = nextShow();
    window.history.forward();
    await shown;
    expect([window.location.search, since().at(0)]).toEqual(["?q=gull", "a13 left"]);
  });

  test("passes over the entries of several layers at once when all of them are closed", async () => {
    await startAt("/page/before11");
    await startAt("/page/a11");
    const layers = [open(document.createElement("dialog")), open(document.createElement("dialog"))];
    await isHeld(2);
    for (const layer of layers) layer.close();
    await stepBack();
    expect(visible()).toEqual(["before11"]);
  });

  test("takes one press also after layers that were closed in another way, and links in them", async () => {
    await startAt("/page/before8");
    await startAt("/page/a8");
    for (let count = 0; count < 3; count++) {
      const layer = open(document.createElement("dialog"));
      await isHeld();
      layer.close();
    }
    // Such as another search.
    window.history.replaceState(window.history.state, "", "?q=tern");
    const layer = open(document.createElement("dialog"));
    await isHeld();
    await back();
    expect([layer.open, window.location.search]).toEqual([false, "?q=tern"]);
    const linking = open(document.createElement("dialog"));
    await isHeld();
    linking.close();
    await router.go("/page/linked8");
    await stepBack();
    expect(visible()).toEqual(["a8"]);
    await stepBack();
    expect(visible()).toEqual(["before8"]);
  });

  test("leads to what was searched for last, also when a layer had been open before", async () => {
    await startAt("/page/before10");
    await startAt("/page/a10?q=gull");
    const layer = open(document.createElement("dialog"));
    await isHeld();
    layer.close();
    window.history.replaceState(window.history.state, "", "?q=tern");
    await router.go("/page/result10");
    const onResult = open(document.createElement("dialog"));
    await isHeld();
    onResult.close();
    await stepBack();
    expect([visible(), window.location.search]).toEqual([["a10"], "?q=tern"]);
    await stepBack();
    expect(visible()).toEqual(["before10"]);
  });
});

describe("coming back", () => {
  test("lands where the reader was; going there anew starts at the top", async () => {
    await startAt("/page/feed");
    window.scrollTo(0, 1000);
    await router.go("/page/post");
    expect(window.scrollY).toBe(0);
    await stepBack();
    expect([window.scrollY, visible()]).toEqual([1000, ["feed"]]);
    expect(since()).toEqual([
      "feed left",
      "post advance 0",
      "post draws 0",
      "post left",
      "feed restore 1000",
      "feed draws 0",
    ]);
    await router.go("/page/post");
    await router.go("/page/feed");
    expect([window.scrollY, since().at(-2)]).toEqual([0, "feed advance 1000"]);
  });

  test("is up to the screen where its route says so", async () => {
    for (const [path, offset] of [
      ["/always/a", 700],
      ["/manual/m", 0],
    ] as const) {
      await startAt(path);
      window.scrollTo(0, 700);
      await router.go("/page/between");
      await router.go(path);
      expect(window.scrollY).toBe(offset);
    }
  });

  test("an entry that this client did not push is replaced by the fallback", async () => {
    await startAt("/page/first");
    window.history.replaceState(null, "");
    const entries = window.history.length;
    const shown = nextShow();
    router.back({ fallbackRoute: "/page/home" });
    await shown;
    expect([window.location.pathname, window.history.length, visible()]).toEqual([
      "/page/home",
      entries,
      ["home"],
    ]);
  });
});

describe("loads that overtake each other", () => {
  test("only the newest page is seen, and the one being read stays in its place meanwhile", async () => {
    await startAt("/page/a1");
    window.scrollTo(0, 1000);
    const gate = close(renderGates, "slow1");
    const slow = router.go("/page/slow1");
    await gate.reached;
    expect([visible(), window.scrollY]).toEqual([["a1"], 1000]);
    expect(root.querySelector("main")?.ariaBusy).toBe("true");
    await router.go("/page/c1");
    expect([visible(), root.querySelector("main")?.ariaBusy]).toEqual([["c1"], null]);
    gate.open();
    await slow;
    expect(visible()).toEqual(["c1"]);
    await stepBack();
    expect([visible(), window.scrollY]).toEqual([["slow1"], 0]);
  });

  test("a page opened again while it is still being drawn gets its effects once", async () => {
    await startAt("/page/a2");
    const gate = close(renderGates, "slow2");
    const slow = router.go("/page/slow2");
    await gate.reached;
    await stepBack();
    await router.go("/page/slow2");
    window.scrollTo(0, 300);
    gate.open();
    await slow;
    expect(window.scrollY).toBe(300);
    since();
    source.emit("news");
    expect(since()).toEqual(["slow2 hears"]);
    await router.go("/page/a2");
    since();
    source.emit("news");
    expect(since()).toEqual(["a2 hears"]);
  });

  test("a screen whose code arrives too late makes no page", async () => {
    await startAt("/page/a3");
    const gate = close(getterGates, "late3");
    const late = router.go("/page/late3");
    getterGates.delete("late3");
    await router.go("/page/c3");
    gate.open();
    await late;
    expect([visible(), root.querySelector("#late3"), document.title]).toEqual([
      ["c3"],
      null,
      `c3 — ${appTitle}`,
    ]);
    since();
    source.emit("news");
    expect(since()).toEqual(["c3 hears"]);
  });
});

describe("a screen that fails", () => {
  const errorText = () => root.querySelector(".page-visible")?.textContent;

  test("says so and can be tried again; its next visit draws it anew", async () => {
    await startAt("/page/a4");
    const gate = close(renderGates, "broken4");
    const broken = router.go("/page/broken4");
    await gate.reached;
    gate.fail(new Error("offline"));
    await expect(broken).rejects.toThrow("offline");
    expect(errorText()).toBe("This page could not be loaded.Try again");
    renderGates.clear();
    await router.go("/page/c4");
    expect(root.querySelector(".page-error")).toBeNull();
    await stepBack();
    expect(visible()).toEqual(["broken4"]);
  });

  test("the button, or the link once more, loads it again", async () => {
    const press = () => root.querySelector<HTMLElement>(".page-error button")?.click();
    for (const [name, retry] of [
      ["broken5", press],
      ["broken5again", () => void router.go("/page/broken5again")],
    ] as const) {
      await startAt("/page/a5");
      const gate = close(getterGates, name);
      const broken = router.go(`/page/${name}`);
      gate.fail(new Error("no code"));
      await expect(broken).rejects.toThrow("no code");
      getterGates.clear();
      const shown = nextShow();
      retry();
      await shown;
      expect(visible()).toEqual([name]);
    }
  });

  test("that fails again tells nothing twice, and leaves the reader at its button", async () => {
    await startAt("/page/a11");
    for (const attempt of [1, 2]) {
      const gate = close(getterGates, "broken11");
      const broken = attempt === 1 ? router.go("/page/broken11") : router.redraw();
      gate.fail(new Error("offline"));
      await broken.catch(() => {});
      const button = root.querySelector<HTMLElement>("main main button");
      if (attempt === 1) button?.focus();
      expect(button).not.toBeNull();
      expect(document.activeElement).toBe(button);
    }
  });

  test("stops what already ran on it, and leaves a newer page alone", async () => {
    await startAt("/page/a6");
    const gate = close(renderGates, "broken6");
    const broken = router.go("/page/broken6");
    await gate.reached;
    await stepBack();
    await router.go("/page/broken6");
    gate.fail(new Error("offline"));
    await expect(broken).rejects.toThrow("offline");
    expect(errorText()).toContain("Try again");
    since();
    source.emit("news");
    expect(since()).toEqual([]);

    const second = close(renderGates, "broken7");
    const overtaken = router.go("/page/broken7");
    await second.reached;
    await router.go("/page/a6");
    second.fail(new Error("offline"));
    await expect(overtaken).rejects.toThrow("offline");
    expect([visible(), root.querySelector("#broken7")]).toEqual([["a6"], null]);
  });
});

test("redirects keep the query and the history entry; the first matching route wins", async () => {
  await startAt("/page/a8");
  const pushing = vi.spyOn(window.history, "pushState");
  await router.go("/old/moved?tab=top");
  expect(window.location.pathname + window.location.search).toBe("/page/moved?tab=top");
  expect(pushing).toHaveBeenCalledOnce();
  expect([router.currentPath, router.previousRoute]).toEqual(["/page/moved?tab=top", "/page/a8"]);
  expect(router.match("/page/inbox").route).toBe("/page/inbox");
  expect(["/page/x", "/nowhere", "/page/%E0%A4%A"].map((path) => router.hasRoute(path))).toEqual([
    true,
    false,
    false,
  ]);
});

test("a page that has changed its own address is shown again under the old one and on the way back", async () => {
  await startAt("/page/find?q=fog");
  window.history.replaceState(window.history.state, "", "/page/find?q=sea");
  window.scrollTo(0, 500);
  await router.go("/page/found");
  await stepBack();
  expect([window.location.search, since().at(-2)]).toEqual(["?q=sea", "find restore 500"]);
  await router.go("/page/find?q=fog");
  expect([window.location.search, since().at(-2)]).toEqual(["?q=fog", "find advance 500"]);
  await router.go("/page/find?q=fog");
  expect(since()).toEqual([]);
});

test("an address without a route shows the not-found screen; a bare page hides the layout", async () => {
  router.setNotFoundView(() => ({ root }: { root: HTMLElement }) => {
    root.id = "not-found";
    root.textContent = "Nothing here";
  });
  await router.go("/nowhere/at/all");
  expect([visible(), router.$currentRoute.get()?.route]).toEqual([["not-found"], null]);
  await router.go("/bare/login");
  expect([visible(), root.querySelector("main")?.checkVisibility()]).toEqual([["login"], false]);
  await router.go("/page/a9");
  expect(root.querySelector("main")?.checkVisibility()).toBe(true);
});

test("five pages stay; the one not seen for longest goes and is drawn anew", async () => {
  for (const name of ["e1", "e2", "e3", "e4", "e5", "e1", "e6"]) await router.go(`/page/${name}`);
  expect([...root.querySelectorAll(".page")].map(({ id }) => id)).toEqual(["e1", "e3", "e4", "e5", "e6"]);
  await router.go("/page/e2");
  expect(visible()).toEqual(["e2"]);
});

test("leaving a page takes the focus and the title along", async () => {
  await startAt("/page/form");
  root.querySelector<HTMLElement>("#form input")?.focus();
  expect(document.title).toBe(`form — ${appTitle}`);
  expect(document.querySelector('[role="status"]')?.textContent).toBe("form");
  await router.go("/page/untitled");
  expect([document.activeElement, document.title]).toEqual([document.body, appTitle]);
});

test("the way back leads a keyboard reader to where they left the page, but opens no text field", async () => {
  await startAt("/page/list");
  const link = document.createElement("button");
  root.querySelector("#list")?.append(link);
  link.focus({ preventScroll: true, focusVisible: true } as FocusOptions);
  await router.go("/page/detail");
  root.querySelector<HTMLElement>("#detail input")?.focus();
  await stepBack();
  expect([document.activeElement, window.scrollY]).toEqual([link, 0]);
  await router.go("/page/detail");
  expect(document.activeElement).toBe(document.body);
});

test("with a key held or the middle button, a block that acts as a link opens a new tab", async () => {
  await startAt("/page/a10");
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  const block = document.createElement("div");
  block.innerHTML = `<a href="#x">link</a>`;
  block.addEventListener("click", () => void router.go("/page/other"));
  root.querySelector("#a10")?.append(block);
  const press = (type: string, init: MouseEventInit, target: Element = block) =>
    target.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, ...init }));
  press("click", { ctrlKey: true });
  press("auxclick", { button: 1 });
  press("auxclick", { button: 2 });
  press("auxclick", { button: 1 }, block.querySelector("a") ?? block);
  expect(open.mock.calls).toEqual([
    ["/page/other", "_blank", "noopener"],
    ["/page/other", "_blank", "noopener"],
  ]);
  expect(visible()).toEqual(["a10"]);
});

describe("a page that was left", () => {
  const listening = new Map<EventTarget, number>();
  beforeEach(() => {
    vi.useFakeTimers();
    const { addEventListener: add, removeEventListener: remove } = EventTarget.prototype;
    const count = (target: EventTarget | undefined, change: number) => {
      const key = target ?? window;
      if (key === window || key === document) listening.set(key, (listening.get(key) ?? 0) + change);
    };
    vi.spyOn(EventTarget.prototype, "addEventListener").mockImplementation(function (
      this: EventTarget,
      ...args
    ) {
      count(this, 1);
      add.apply(this ?? window, args);
    });
    vi.spyOn(EventTarget.prototype, "removeEventListener").mockImplementation(function (
      this: EventTarget,
      ...args
    ) {
      count(this, -1);
      remove.apply(this ?? window, args);
    });
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  test("keeps no running effect, timer or listener, fifty times over", async () => {
    const $posts = new Signal.State(0);
    const draw = vi.fn();
    router.addRoute("/busy/:visit", () => ({ root }: { root: HTMLElement }) => {
      root.innerHTML = `<div style="height: 5000px"></div>`;
      const poller = new Poller(() => {}, 1000);
      pageEffect(root, () => draw($posts.get()));
      bindToPage(root, window, "resize", () => {});
      bindToPage(root, document, "keydown", () => {});
      bindToPage(root, source, "news", () => {});
      onPageShow(root, () => {
        poller.start();
        pinScrollPosition({ targetY: 500 });
      });
      onPageHide(root, () => poller.stop());
    });
    const running = () => ({
      effects: Signal.subtle.introspectSinks($posts).length,
      timers: vi.getTimerCount(),
      listeners: [listening.get(window) ?? 0, listening.get(document) ?? 0, source.__eventListeners.size],
    });
    const show = async (path: string) => {
      const shown = router.go(path);
      await vi.advanceTimersByTimeAsync(50);
      await shown;
    };
    await show("/page/inbox");
    const idle = running();
    expect(idle).toEqual({ effects: 0, timers: 0, listeners: idle.listeners });
    for (let visit = 0; visit < 50; visit++) {
      // Some visits draw the page anew, others find it where it was left.
      await show(`/busy/${visit % 7}`);
      expect(running().effects).toBe(1);
      expect(running().timers).toBeGreaterThan(0);
      await show("/page/inbox");
    }
    await vi.advanceTimersByTimeAsync(0);
    expect(running()).toEqual(idle);
    draw.mockClear();
    $posts.set(1);
    await vi.advanceTimersByTimeAsync(50);
    expect(draw).not.toHaveBeenCalled();
  });
});
