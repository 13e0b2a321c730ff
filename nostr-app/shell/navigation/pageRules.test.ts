import { expect, test } from "vitest";
import { createPageRules, isCurrentPage, type PagesOnView, type Step } from "./pageRules.ts";

const rules = createPageRules((url, index) => (url.startsWith("/page") ? `${url} at ${index}` : undefined));

interface Entry {
  state: unknown;
  url: string;
  /** Some browsers pass over an entry on their way back when what followed it was not asked for by a press. */
  isPassedOver?: boolean;
}

/** A tab: its history, and the client that runs in it. Going somewhere is reported once the client has done its part. */
class Tab {
  entries: Entry[];
  current = 0;
  overlayCount = 0;
  hasLeft = false;
  view: PagesOnView<string>;
  #waiting: number[] = [];
  #isPressed = false;

  constructor(address: string) {
    this.entries = [{ state: null, url: address }];
    this.view = this.#load(true);
  }

  #load(isFresh: boolean): PagesOnView<string> {
    this.overlayCount = 0;
    return this.#apply(
      rules.start({ address: this.address, state: this.entries[this.current]?.state, isFresh }),
    );
  }

  #apply({ view, commands }: Step<string>): PagesOnView<string> {
    this.view = view;
    for (const command of commands) {
      if (command.type === "go") {
        this.#waiting.push(command.delta);
        continue;
      }
      if (command.type === "push") {
        const left = this.entries[this.current];
        if (left) left.isPassedOver = !this.#isPressed;
        this.entries.length = ++this.current;
      }
      this.entries[this.current] = {
        ...this.entries[this.current],
        state: structuredClone(command.state),
        url: command.url,
      };
    }
    return view;
  }

  get address(): string {
    return this.entries[this.current]?.url ?? "";
  }

  #travel(delta: number): void {
    const target = this.current + delta;
    if (target < 0 && delta === -1) this.hasLeft = true;
    if (!this.entries[target] || delta === 0) return;
    this.current = target;
    const event = { state: this.entries[target].state, address: this.address };
    const closeOverlay = () => this.overlayCount > 0 && this.overlayCount-- > 0;
    this.#apply(rules.followHistory(this.view, event, closeOverlay));
    this.#guardOverlay();
  }

  #guardOverlay(): void {
    if (this.overlayCount > 0) this.#apply(rules.guardStart(this.view, this.address));
  }

  /** The client hears of every press first, then does what it was for. */
  #press(act: () => void): void {
    this.#isPressed = true;
    this.#apply(rules.guardStart(this.view, this.address));
    act();
    this.#isPressed = false;
  }

  /** The browser's own button. */
  goBack(): void {
    let target = this.current - 1;
    while (this.entries[target]?.isPassedOver) target--;
    if (target < 0) this.hasLeft = true;
    else this.go(target - this.current);
  }

  /** All at once, before the client can answer the first. */
  go(...deltas: number[]): void {
    this.#waiting.push(...deltas);
    for (let delta = this.#waiting.shift(); delta !== undefined; delta = this.#waiting.shift())
      this.#travel(delta);
  }

  open(...urls: string[]): void {
    this.#press(() => {
      for (const url of urls) {
        if (!isCurrentPage(this.view.stack, url)) this.#apply(rules.push(this.view, url));
      }
    });
  }

  closePage(count = -1): void {
    this.#apply(rules.pop(this.view, count));
    this.go();
  }

  /** Presses so quick that the browser has not gone back yet. It drops a step when it is asked for the next. */
  closePagesAtOnce(presses: number): void {
    for (let press = 0; press < presses; press++) this.#apply(rules.pop(this.view));
    this.#waiting.splice(0, this.#waiting.length - 1);
    this.go();
  }

  tapHome(): void {
    this.#press(() => this.#apply(rules.closeAll(this.view)));
  }

  openOverlay(): void {
    this.#press(() => {
      this.overlayCount++;
      this.#guardOverlay();
    });
  }

  reload(): void {
    this.#load(false);
  }

  get top(): string | undefined {
    return this.view.stack.at(-1)?.url;
  }

  countBacksUntilLeft(): number {
    let count = 0;
    for (; !this.hasLeft; count++) this.goBack();
    return count;
  }
}

test("Back from a page opened over another primary page shows that one again", () => {
  const tab = new Tab("/?page=search");
  tab.open("/page/note");
  tab.goBack();
  expect(tab.top).toBeUndefined();
  expect(tab.address).toBe("/?page=search");
});

test("after a reload, and after Home, Back goes through the pages in their order", () => {
  const tab = new Tab("/");
  tab.open("/page/a", "/page/b", "/page/c");
  tab.reload();
  tab.goBack();
  expect(tab.top).toBe("/page/b");
  tab.tapHome();
  const seen = [0, 0].map(() => {
    tab.goBack();
    return tab.top;
  });
  expect(seen).toEqual(["/page/a", undefined]);
});

test("a page that closes after a reload shows the one below it, and the lowest one shows none", () => {
  const tab = new Tab("/");
  tab.open("/page/a", "/page/b");
  const seen = [0, 0].map(() => {
    tab.reload();
    tab.closePage();
    return tab.top;
  });
  expect(seen).toEqual(["/page/a", undefined]);
});

test("each of several quick presses on Back closes a page", () => {
  const tab = new Tab("/");
  tab.open("/page/a", "/page/b", "/page/c", "/page/d");
  tab.closePagesAtOnce(2);
  expect(tab.top).toBe("/page/b");
  tab.closePagesAtOnce(3);
  expect(tab.top).toBeUndefined();
});

test("however many notes were opened and closed, Back leaves after the same number of presses", () => {
  const [once, often] = [1, 20].map((count) => {
    const tab = new Tab("/");
    for (let opened = 0; opened < count; opened++) {
      tab.open("/page/note");
      tab.closePage();
    }
    return tab.countBacksUntilLeft();
  });
  expect(often).toBe(once);
});

test("each press on Back shows something else, whatever was pressed before", () => {
  const pressed = new Tab("/");
  pressed.open("/nowhere");
  expect(pressed.countBacksUntilLeft()).toBe(1);
  const visited = new Tab("/");
  visited.open("/page/a");
  visited.tapHome();
  expect(visited.countBacksUntilLeft()).toBe(1);
  const begunElsewhere = new Tab("/page/a");
  begunElsewhere.tapHome();
  begunElsewhere.goBack();
  expect([begunElsewhere.top, begunElsewhere.hasLeft]).toEqual(["/page/a", false]);
});

test("a page opened after Home has Home below it, not the page from before", () => {
  const tab = new Tab("/");
  tab.open("/page/a", "/page/b");
  tab.tapHome();
  tab.open("/page/c");
  tab.goBack();
  expect(tab.top).toBeUndefined();
});

test("Back closes the dialog, then the page; a dialog on the first entry doesn't cost the client", () => {
  const tab = new Tab("/page/a");
  tab.open("/page/b");
  tab.openOverlay();
  tab.goBack();
  expect([tab.overlayCount, tab.top]).toEqual([0, "/page/b"]);
  tab.goBack();
  expect(tab.top).toBe("/page/a");
  tab.openOverlay();
  tab.goBack();
  expect([tab.overlayCount, tab.top, tab.hasLeft]).toEqual([0, "/page/a", false]);
});

test("a page that closes by itself leaves open what lies above it, which Back closes next", () => {
  const tab = new Tab("/");
  tab.open("/page/a", "/page/b");
  tab.openOverlay();
  tab.closePage();
  expect([tab.overlayCount, tab.top]).toEqual([1, "/page/a"]);
  tab.goBack();
  expect([tab.overlayCount, tab.top]).toEqual([0, "/page/a"]);
});

test("a page that went deep is made anew with its place and address, and only the newest are kept", () => {
  const tab = new Tab("/");
  for (let place = 0; place < 7; place++) tab.open(`/page/${place}?q=1`);
  expect(tab.view.stack.map(({ page }) => Boolean(page))).toEqual([
    false,
    false,
    true,
    true,
    true,
    true,
    true,
  ]);
  tab.go(-6);
  expect(tab.view.stack).toEqual([{ index: 0, url: "/page/0?q=1", page: "/page/0?q=1 at 0" }]);
});

test("an address without a page changes nothing", () => {
  const tab = new Tab("/");
  tab.open("/page/a");
  const { length } = tab.entries;
  tab.open("/nowhere");
  expect([tab.entries.length, tab.top]).toEqual([length, "/page/a"]);
});

/** Always the same numbers for the same seed, from 0 to below 1. */
function createRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

test.each(["/", "/?page=search", "/index.html", "/page/start", "/nowhere"])(
  "wherever one wanders from %s, the page on view is that of the address",
  (address) => {
    for (let seed = 1; seed <= 1500; seed++) {
      const random = createRandom(seed);
      const pick = (count: number) => Math.floor(random() * count);
      const tab = new Tab(address);
      const walk: string[] = [];
      for (let step = 0; step < 25 && !tab.hasLeft; step++) {
        const moves = {
          open: () => tab.open(`/page/${pick(4)}`),
          openTwo: () => tab.open(`/page/${pick(4)}`, `/page/${pick(4)}`),
          back: () => tab.goBack(),
          twoBacks: () => tab.go(-1, -1),
          forward: () => tab.go(1),
          jump: () => tab.go(pick(7) - 3),
          closePage: () => tab.closePage(-1 - pick(2)),
          home: () => tab.tapHome(),
          overlay: () => tab.openOverlay(),
          reload: () => tab.reload(),
        };
        const names = Object.keys(moves) as (keyof typeof moves)[];
        const name = names[pick(names.length)] ?? "open";
        // Pages under a dialog can't be pressed, but may close by themselves.
        if (tab.overlayCount > 0 && /^(open|home)/.test(name)) continue;
        const before = { overlayCount: tab.overlayCount, top: tab.top, address: tab.address };
        walk.push(name);
        moves[name]();
        if (name === "closePage") expect(tab.overlayCount, `${seed}: ${walk}`).toBe(before.overlayCount);
        if (name === "back" && before.overlayCount > 0) {
          const { top, address: shown, hasLeft } = tab;
          expect({ top, address: shown, hasLeft }, `${seed}: ${walk}`).toEqual({
            top: before.top,
            address: before.address,
            hasLeft: false,
          });
        }
        if (tab.hasLeft) break;
        const expected = tab.address.startsWith("/page") ? tab.address : undefined;
        expect(tab.top, `${seed}: ${walk}`).toBe(expected);
        expect(tab.view.stack.filter(({ page }) => page).length).toBeLessThanOrEqual(5);
      }
    }
  },
);
