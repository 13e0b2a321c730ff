/*
 * Tests how pages are laid on top of each other, and whether the history, the address and what is
 * on view stay in agreement. A repeatable random walk covers the combinations, and further tests
 * look at scroll places, kept pages, movements, typed text and focus. The last ones take away the
 * network, scripts, the database or the relays' answers and check what the user is told. Most of
 * them go through the history with travel, which waits for the browser's event, and then poll
 * until the page has caught up.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";

const { ordinary = "", second = "" } = getClient<NostrNetwork>().urls.relays;

/** Always the same numbers for the same seed, from 0 to below 1. */
function createRandom(seed: number): () => number {
  let state = seed;
  return () => {
    // The multiplication keeps the low 32 bits and the shift makes the result unsigned, so the
    // division can't reach 1. Seed 390 gives 1663068973 first, which is about 0.387.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

/**
 * Pages underneath stay in the document but hidden, so only what is visible counts as being on
 * view.
 */
const shownAddress = (page: Page) => page.locator(".kit-address:visible");

/** The page on view is that of the address, or none lies above the primary pages. */
async function expectInStep(page: Page, walk: string[]): Promise<void> {
  await expect
    .poll(
      async () => {
        const { pathname, search } = new URL(page.url());
        // For "/kit?a" exactly one text is expected, "This page is /kit?a", and for any other path
        // none. Two visible pages therefore fail as well.
        const expected = pathname === "/kit" ? [`This page is /kit${search}`] : [];
        // Address and texts are read afresh on each attempt, because they may differ for a moment
        // while a page changes.
        return JSON.stringify(await shownAddress(page).allTextContents()) === JSON.stringify(expected);
      },
      { message: walk.join(", ") },
    )
    .toBe(true);
}

/** Ends once the client has heard of it. Where nothing lies ahead, nobody does. */
const travel = (page: Page, delta: number) =>
  page.evaluate(
    (steps) =>
      new Promise<void>((resolve) => {
        // With no entry ahead the browser sends no event, and the promise would never settle.
        if (steps > 0 && !window.navigation.canGoForward) return resolve();
        // The listener has to be there before the move. It removes itself, so a later move isn't
        // answered by an old one.
        window.addEventListener("popstate", () => resolve(), { once: true });
        history.go(steps);
      }),
    delta,
  );

test.each([
  ["phone", { width: 390, height: 844 }, "/kit"],
  ["tablet", { width: 820, height: 1180 }, "/"],
  ["desk", { width: 1280, height: 900 }, "/?page=search"],
])("wandering about on a %s, Back shows what the address says", async (_, viewport, path) => {
  const page = await openClient({ viewport, path });
  // Each size of screen gets a walk of its own that is the same on each run, so a failure can be
  // repeated.
  const random = createRandom(viewport.width);
  const walk: string[] = [path];
  for (let step = 0; step < 25; step++) {
    // The client listens a moment after its first drawing.
    await page.locator(".layout").waitFor();
    // The state is null until the client has written its own into the history entry. A move made
    // earlier would start from an entry that it doesn't know yet.
    await page.waitForFunction(() => history.state !== null);
    const isKit = (await shownAddress(page).count()) > 0;
    // Built anew at each step, since the kit page offers links and buttons that other pages lack.
    // Elsewhere the way back into the kit takes their place.
    const moves: Record<string, () => Promise<unknown>> = {
      forward: () => travel(page, 1),
      back: () => travel(page, -1),
      reload: () => page.reload(),
      ...(isKit
        ? {
            open: () =>
              page
                .locator("a:visible", { hasText: "Open" })
                .nth(Math.floor(random() * 4))
                .click(),
            // Chosen by the step and not by chance, so it uses up no random number, while the move
            // above takes a second one.
            openNext: () =>
              page
                .locator("a:visible", { hasText: "Open" })
                .nth(step % 4)
                .click(),
            close: () => page.getByRole("button", { name: "Close page" }).click(),
            home: () => page.getByRole("button", { name: "Home", exact: true }).click(),
            // Back must close the dialog and nothing else, so the address afterwards has to be the
            // one from before.
            dialog: async () => {
              const address = page.url();
              await page.getByRole("button", { name: "Dialog", exact: true }).click();
              await page.getByRole("dialog").waitFor();
              await travel(page, -1);
              await expect.poll(() => page.getByRole("dialog").count()).toBe(0);
              await expect.poll(() => page.url(), { message: "after a dialog" }).toBe(address);
            },
          }
        : { start: () => page.goto("/kit?start") }),
    };
    const names = Object.keys(moves);
    // On the phone the walk begins in the kit with eight moves: 0.387 times 8 is 3.1, and the name
    // at index 3 is "open".
    const name = names[Math.floor(random() * names.length)] ?? "reload";
    // Further back lies the empty page that every tab begins with.
    if (name === "back" && (await page.evaluate(() => history.state?.isStart === true))) continue;
    // Recorded before it is made, so the message of a failed check ends with the move that caused
    // it.
    walk.push(name);
    await moves[name]?.();
    await expectInStep(page, walk);
  }
});

/** What the page on top scrolls in: the window, where there is one column. */
const findScroller = (page: Page) =>
  page.evaluateHandle(() => {
    // The last matching area in the document belongs to the page on top. With none, the window
    // scrolls.
    const areas = document.querySelectorAll(".layout-page:not([hidden]) [data-scrolls]");
    return [...areas].at(-1) ?? document.documentElement;
  });
const getTop = async (page: Page) => (await findScroller(page)).evaluate(({ scrollTop }) => scrollTop);

test.each([
  ["phone", 390],
  ["desk with two columns", 1280],
])("on a %s Back lands where one was, to the pixel", async (_, width) => {
  const page = await openClient({ viewport: { width, height: 800 }, path: "/kit" });
  if (width > 800) await page.getByRole("button", { name: "Two-column" }).click();
  await page.getByLabel("Display name").waitFor();
  await (await findScroller(page)).evaluate((scroller) => scroller.scrollTo(0, 777));
  // The place is kept once the browser has told of it.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
  // Clicked from within the page, because Playwright's own click may scroll the link into view
  // first and so change the place under test.
  await page.locator("a:visible", { hasText: "Open a" }).evaluate((link: HTMLElement) => link.click());
  await expect.poll(() => getTop(page)).toBe(0);
  await page.getByRole("button", { name: "Dialog", exact: true }).click();
  await page.getByRole("dialog").waitFor();
  // This first step back only closes the dialog. It mustn't disturb the place kept for the page
  // below, which the second one returns to.
  await travel(page, -1);
  await expect.poll(() => page.getByRole("dialog").count()).toBe(0);
  await travel(page, -1);
  await expect.poll(() => getTop(page)).toBe(777);
});

test("of many open pages five are as they were left, the others are made anew where they stood", async () => {
  const page = await openClient({ viewport: { width: 390, height: 800 }, path: "/kit" });
  // Each kept page has the same field, so the search is narrowed to the one that can be seen.
  const field = page.getByLabel("Relay", { exact: true }).locator("visible=true");
  // No two places are alike, so a page that came back with the place of another would be noticed.
  const places = [310, 420, 530, 640, 750, 860, 970];
  for (const [index, place] of places.entries()) {
    await field.fill(`page ${index}`);
    await page.evaluate((top) => window.scrollTo(0, top), place);
    await page
      .locator("a:visible", { hasText: index % 2 === 0 ? "Open a" : "Open b" })
      .evaluate((link: HTMLElement) => link.click());
    await expect.poll(() => getTop(page)).toBe(0);
  }
  // Counts the moments when the visible page has no content. Observers are called after a batch of
  // changes and before the browser draws, so a blank page that could be seen is caught. The handle
  // keeps the counter in the page, where it goes on counting.
  const blankCount = await page.evaluateHandle(() => {
    const counted = { times: 0 };
    const findBlank = () => document.querySelector(".layout-page:not([hidden]):empty");
    new MutationObserver(() => {
      if (findBlank()) counted.times++;
    }).observe(document.body, { childList: true, subtree: true, attributes: true });
    return counted;
  });
  // Goes from index 6 down to 0. The pages 6, 5, 4 and 3 still hold their typed text, while 2, 1
  // and 0 are made anew with an empty field. The scroll place must be right for all seven.
  for (const [index, place] of [...places.entries()].reverse()) {
    await travel(page, -1);
    await expect.poll(() => getTop(page)).toBe(place);
    // Four of them, and the page that lay on top.
    expect(await field.inputValue()).toBe(index > 2 ? `page ${index}` : "");
  }
  expect(await blankCount.evaluate(({ times }) => times)).toBe(0);
});

test("a page comes in with one movement, and comes back without any", async () => {
  // Movement is asked for expressly, since a browser set to reduce it might show none to count.
  const page = await openClient({ path: "/kit", context: { reducedMotion: "no-preference" } });
  await shownAddress(page).waitFor();
  const movements = await page.evaluateHandle(() => {
    const names: string[] = [];
    // The event bubbles up from everything in the page, so only those that start on a page itself
    // are counted.
    document.addEventListener("animationstart", ({ target, animationName }) => {
      if (target instanceof Element && target.matches(".layout-page")) names.push(animationName);
    });
    return names;
  });
  const count = () => movements.evaluate((names) => names.length);
  await page.getByRole("link", { name: "Open a" }).click();
  await expect.poll(() => shownAddress(page).textContent()).toBe("This page is /kit?a");
  // The opening has to be over before counting, or a second movement could still follow.
  await expect.poll(() => page.locator(".layout-page[data-opening]").count()).toBe(0);
  expect(await count()).toBe(1);
  await travel(page, -1);
  await expect.poll(() => shownAddress(page).textContent()).toBe("This page is /kit");
  // The count still stands at one, so Back has added nothing.
  expect(await count()).toBe(1);
});

test("what was typed is there again after Back", async () => {
  const page = await openClient({ path: "/kit" });
  await page.getByLabel("Display name").fill("Edda of the roofs");
  await page.getByRole("link", { name: "Open a" }).click();
  await expect.poll(() => shownAddress(page).textContent()).toBe("This page is /kit?a");
  await travel(page, -1);
  await expect.poll(() => page.getByLabel("Display name").inputValue()).toBe("Edda of the roofs");
});

test("by keyboard one skips the menu, goes on in the page that has opened, and returns to its link", async () => {
  const page = await openClient({ path: "/kit" });
  const focused = page.locator("*:focus");
  // Reads the title first and the text where there is none, because a button with only an icon has
  // no text to go by.
  const press = async (key: string, name: string) => {
    await page.keyboard.press(key);
    await expect
      .poll(() => focused.getAttribute("title").then((title) => title ?? focused.innerText()))
      .toBe(name);
  };
  await shownAddress(page).waitFor();
  await press("Tab", "Skip to content");
  await page.keyboard.press("Enter");
  // Had the skip link not moved the focus, the next Tab would land in the menu.
  await press("Tab", "back");
  await page.getByRole("link", { name: "Open b" }).focus();
  await page.keyboard.press("Enter");
  await expect.poll(() => shownAddress(page).textContent()).toBe("This page is /kit?b");
  await press("Tab", "back");
  await travel(page, -1);
  // Back must give the focus to the link that opened the page, so that a keyboard user goes on
  // from there.
  await expect.poll(() => focused.innerText()).toBe("Open b");
});

test("a page that can't be drawn leaves the others as they are", async () => {
  const page = await openClient({ path: "/kit" });
  await page.getByLabel("Display name").fill("Edda of the roofs");
  await page.getByRole("link", { name: "Faulty page" }).click();
  await page.getByText("Oops, something went wrong.").waitFor();
  await travel(page, -1);
  // The typed text is held only by the living page, so finding it shows that the error didn't tear
  // down its neighbours.
  await expect.poll(() => page.getByLabel("Display name").inputValue()).toBe("Edda of the roofs");
});

test("a page opened without a network comes by itself once it is back", async () => {
  const page = await openClient({ path: "/kit" });
  await page.getByLabel("Display name").waitFor();
  await page.context().setOffline(true);
  await page.getByRole("button", { name: "Settings", exact: true }).click();
  // This proves that loading has failed. The button is never pressed, so what follows must come
  // from the client itself.
  await page.getByRole("alert").getByRole("button", { name: "Retry" }).waitFor();
  await page.context().setOffline(false);
  // The entry may be a link or a button, and either will do.
  await page
    .getByRole("link", { name: "General" })
    .or(page.getByRole("button", { name: "General" }))
    .waitFor();
});

test.each([
  ["its first script", /\/assets\/index.*\.js/],
  ["a part of it", /\/assets\/core/],
  ["its screens", /startApplication/],
])("when the client lacks %s, the page says so and offers another try", async (_, file) => {
  const page = await openClient();
  await page.route(file, (route) => route.abort());
  await page.reload();
  await page.getByText("Oops, something went wrong.").waitFor();
  // The file must be within reach again before the button is pressed, or the second try would fail
  // like the first.
  await page.unroute(file);
  await page.getByRole("button", { name: "Reload Page" }).click();
  await page.locator(".layout").waitFor();
});

test("with a database that never answers the page shows that it is at work, and then what was asked for", async () => {
  const page = await openClient({ path: "/kit" });
  await page.addInitScript(() => {
    // The returned object takes listeners but never sends an event, so opening neither succeeds
    // nor fails.
    Reflect.set(IDBFactory.prototype, "open", () => new EventTarget());
  });
  await page.goto("/settings");
  const readSign = () =>
    page.evaluate(() => {
      // The root matches only while nothing has been drawn in it. Until then the sign is its
      // pseudo-element, and afterwards the result is null.
      const root = document.querySelector("#root:empty");
      return root && getComputedStyle(root, "::after").visibility;
    });
  await expect.poll(readSign).toBe("visible");
  await page.getByRole("button", { name: "General" }).waitFor();
});

test("a note that no relay answers for isn't called missing", async () => {
  // The prefix gives these relays addresses of their own, so their silence doesn't reach those
  // that other tests use.
  const relays = [ordinary, second].map((url) => new RelayControl(url.replace("//", "//mute-")));
  for (const relay of relays) await relay.behave({ isSilent: true });
  const page = await openClient({ path: "/kit" });
  // Stored before the next address is loaded, because the client must start with only the silent
  // relays.
  await page.evaluate(
    (urls) => localStorage.setItem("defaultRelayUrls", urls),
    JSON.stringify(relays.map(({ url }) => url)),
  );
  // Repeating "ab" 32 times gives 64 hex digits, the length of a note's id, so the address is well
  // formed.
  await page.goto(`/notes/${"ab".repeat(32)}`);
  await page.getByText("Try again later or check your connection").waitFor();
  // Counted only after the other message has appeared, when the client has made up its mind.
  expect(await page.getByText("Note not found").count()).toBe(0);
});
