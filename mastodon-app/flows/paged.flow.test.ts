import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";

test("the paged home timeline moves on when asked, and a reload finds its place and what was liked since", async () => {
  const page = await openClient({ account: "ilse", path: "/#/_following2", hostName: "paged.localhost" });
  const posts = page.locator("#following2-page .timeline-item");
  await posts.first().waitFor();
  const count = await posts.count();
  await page.locator('[data-pagination-trigger="next"]').click();
  await expect.poll(() => posts.count()).toBeGreaterThan(count);

  // Other flows write here too: the post is found by its address, and it has no picture that a press would open.
  const hrefs = await posts.evaluateAll((links) =>
    links
      .filter((link) => link.matches("a") && !link.querySelector(".media-container, .card"))
      .map((link) => link.getAttribute("href")),
  );
  const last = page.locator(`#following2-page .timeline-item[href="${hrefs.at(-3)}"]`);
  await last.scrollIntoViewIfNeeded();
  await last.click({ position: { x: 20, y: 8 } });
  const heart = page.locator(".hero .favourite-button");
  const wasLiked = (await heart.getAttribute("aria-pressed")) === "true";
  const answer = page.waitForResponse(/\/(un)?favourite$/);
  await heart.click();
  await answer;
  await page.keyboard.press("Escape");
  await page.locator(".status-deck").waitFor({ state: "detached" });
  await page.waitForTimeout(800);
  const getTop = async () => (await last.boundingBox())?.y ?? 0;
  const before = await getTop();
  await page.reload();
  await last.waitFor();
  // The line above a post that says what it answers may be there before or not.
  await expect.poll(async () => Math.abs((await getTop()) - before)).toBeLessThan(60);
  await expect.poll(() => last.locator(".status-badge .favourite").count()).toBe(wasLiked ? 0 : 1);
});
