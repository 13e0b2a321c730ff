import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { findLayoutFaults } from "../shell/kitPage/findLayoutFaults.ts";
import { loadLetters } from "./letters.ts";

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
    await new Promise(requestAnimationFrame);
    for (const note of document.querySelectorAll(".note-kit > *")) {
      const { top, bottom } = note.getBoundingClientRect();
      // In sight together with one before it.
      if (top >= 0 && bottom <= innerHeight) continue;
      note.scrollIntoView();
      await new Promise(requestAnimationFrame);
    }
  });
}

async function checkAtWidth(feed: string, width: number): Promise<void> {
  const { page, errors } = await prepare(width, "always");
  await read(page, feed);
  await loadLetters(page);
  // What a long note hides loads when somebody opens it.
  const pending = page.locator(":is(.collapsible:not([data-cut]), .note-kit-full) img[data-pending]");
  // A picture can be drawn only after its place was passed; then it waits for the reader to come back.
  const readPending = (images: Element[]) => {
    images[0]?.scrollIntoView({ block: "center" });
    return images.length;
  };
  await expect.poll(() => pending.evaluateAll(readPending)).toBe(0);
  const faults = await page.evaluate(findLayoutFaults, {
    cards: ".note-kit > *",
    groups: ".note-kit, .note-kit :not(svg, svg *)",
  });
  const failureCount = await page.locator(".event-failure").count();
  const hiddenNames = await page
    .locator(".note-author-name")
    .evaluateAll((names) => names.filter(({ clientWidth }) => clientWidth === 0).length);
  await page.emulateMedia({ colorScheme: "dark" });
  await page.locator("html.dark").waitFor();
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect
    .soft({ faults, failureCount, hiddenNames, errors }, `${width} px`)
    .toEqual({ faults: [], failureCount: 0, hiddenNames: 0, errors: [] });
}

test.each(FEEDS)("%s: each note keeps to its place, whatever is in it, on every width", async (feed) => {
  await Promise.all(WIDTHS.map((width) => checkAtWidth(feed, width)));
});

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
