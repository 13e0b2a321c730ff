import { mkdir, writeFile } from "node:fs/promises";
import { resolve } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { findLayoutFaults } from "../shell/kitPage/findLayoutFaults.ts";
import { loadLetters } from "./letters.ts";

const pictures = resolve(import.meta.dirname, "../../test-results/noteKinds");
const FEEDS = ["Words", "Media", "Things", "Answers", "Hostile"];
const WIDTHS = [390, 820, 1280];

/** Chooses when media load before anything of the client runs, and notes what goes wrong from then on. */
async function prepare(width: number, mediaPolicy: "always" | "never") {
  const page = await openClient({ account: "juno", path: "/version.json", viewport: { width, height: 900 } });
  await page.evaluate((value) => localStorage.setItem("mediaAutoLoadPolicy", value), mediaPolicy);
  const errors: string[] = [];
  page.on("pageerror", ({ message }) => errors.push(message));
  page.on("dialog", async (dialog) => {
    errors.push(`A script of a note has run: ${dialog.message()}`);
    await dialog.dismiss();
  });
  return { page, errors };
}

/** Opens a feed of the page that has every kind of note, and reads it to the end. */
async function read(page: Page, feed: string): Promise<void> {
  await page.goto(`/kit/notes?${feed}`, { waitUntil: "commit" });
  await page.locator(".note-kit").first().waitFor();
  await page.evaluate(async () => {
    for (const note of document.querySelectorAll(".note-kit > *")) {
      note.scrollIntoView();
      await new Promise(requestAnimationFrame);
    }
  });
}

/** The whole feed, however long it is, with the heights that pictures have in a window of ordinary size. */
async function takePicture(page: Page, name: string): Promise<void> {
  const box = await page.evaluate(() => {
    const notes = [...document.querySelectorAll(".note-kit")].map((group) => group.getBoundingClientRect());
    const height = notes.reduce((sum, group) => sum + group.height, 0);
    const { style } = document.documentElement;
    style.setProperty("--vh", `${height + 200}px`, "important");
    // The browser takes the window's width away for a moment, and each letter would get a line of its own.
    style.minWidth = `${innerWidth}px`;
    scrollTo(0, 0);
    const { x = 0, y = 0, width = 0 } = document.querySelector(".note-kit")?.getBoundingClientRect() ?? {};
    return { x, y, width, height: Math.min(height, 16_000) };
  });
  const devTools = await page.context().newCDPSession(page);
  const clip = { ...box, scale: 1 };
  const { data } = await devTools.send("Page.captureScreenshot", { captureBeyondViewport: true, clip });
  await mkdir(pictures, { recursive: true });
  await writeFile(resolve(pictures, `${name}.png`), Buffer.from(data, "base64"));
}

test.each(WIDTHS.flatMap((width) => FEEDS.map((feed) => [feed, width] as const)))(
  "%s at %i px: each note keeps to its place, whatever is in it",
  async (feed, width) => {
    const { page, errors } = await prepare(width, "always");
    await read(page, feed);
    await loadLetters(page);
    await page.addStyleTag({ content: ".bottom-bar { display: none }" });
    // What a long note hides loads when somebody opens it.
    const shown = ":is(.collapsible:not([data-cut]), .note-kit-full)";
    await expect.poll(() => page.locator(`${shown} img[data-pending]`).count()).toBe(0);
    const faults = await page.evaluate(findLayoutFaults, {
      cards: ".note-kit > *",
      groups: ".note-kit, .note-kit :not(svg, svg *)",
    });
    expect.soft(faults).toEqual([]);
    expect.soft(await page.locator(".event-failure").count()).toBe(0);
    const hiddenNames = await page
      .locator(".note-author-name")
      .evaluateAll((names) => names.filter(({ clientWidth }) => clientWidth === 0).length);
    expect.soft(hiddenNames).toBe(0);
    for (const colorScheme of ["light", "dark"] as const) {
      await page.emulateMedia({ colorScheme });
      await page.locator(`html.${colorScheme}`).waitFor();
      await takePicture(page, `${feed}-${width}-${colorScheme}`);
    }
    expect(errors).toEqual([]);
  },
);

test("nothing in a note is fetched before the user wants it", async () => {
  const { settings } = getClient<NostrNetwork>();
  const { page } = await prepare(390, "never");
  const requests: string[] = [];
  page.on("request", (request) => {
    const url = request.url();
    const isForeign = [settings.youtubeEmbedOrigin, settings.linkPreviewProxyUrl].some((origin) =>
      url.startsWith(origin),
    );
    if (isForeign || url.includes("?in=note") || request.resourceType() === "media") requests.push(url);
  });
  for (const feed of [...FEEDS.slice(1), "Words"]) await read(page, feed);
  expect(requests).toEqual([]);
  await page.getByRole("button", { name: "Show media" }).first().click();
  await expect.poll(() => requests.length).toBe(1);
});
