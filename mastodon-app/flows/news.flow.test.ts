/*
 * Checks how new notifications are grouped, and that two tabs of one account agree on what is
 * still new. Other accounts act through actAs, and both tabs are then made to ask the server at
 * once. One tab shows the notifications page with its button for new ones, the other a bell whose
 * class says "new". What is seen in either must become old in the other, so the test goes first
 * one way and then back.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openClient } from "../../tools/flow.ts";
import { actAs } from "./actAs.ts";

/** Instead of waiting for the next question, which may be 20 seconds away: the network seems to have come back. */
const askAtOnce = (...pages: Page[]) =>
  Promise.all(pages.map((page) => page.evaluate(() => dispatchEvent(new Event("online")))));

const getBell = (page: Page) => page.locator('#home-page a[href="#/notifications"].icon-btn');
const getLine = (page: Page, text: string) =>
  page.locator("#notifications-page .notification").filter({ hasText: text });

// With juno two people do two things each, four events in one line. With lukas one person does
// two, and the client may join them with older ones, so the sentence may also speak of several
// posts.
test.each([
  ["grouped by the server", "juno", ["ilse", "oda"], /2 people boosted & liked your post/],
  [
    "grouped by the client, from an older server",
    "lukas",
    ["miller"],
    /boosted & liked (your post|\d+ of your posts)/,
  ],
])(
  "a burst of news, %s, is one line; what one tab has shown is no news in the other",
  async (_how, name, others, sentence) => {
    const page = await openClient({ account: name, path: "/#/notifications" });
    await page.locator("#notifications-page .notifications-day").first().waitFor();
    const other = await page.context().newPage();
    await other.goto("/");
    await getBell(other).waitFor();
    // Starts from a bell without news, or its later "new" would prove nothing.
    await expect.poll(() => getBell(other).getAttribute("class")).not.toContain("new");

    // The time makes the text unique, so getLine can't find the post of an earlier run.
    const text = `The ferry is late again ${Date.now()}`;
    const { id } = await actAs(name, "statuses", { status: text });
    for (const one of others) {
      await actAs(one, `statuses/${id}/favourite`);
      await actAs(one, `statuses/${id}/reblog`);
    }
    await askAtOnce(page, other);
    const button = page.getByRole("button", { name: "New notifications" });
    await button.waitFor();
    await expect.poll(() => getBell(other).getAttribute("class")).toContain("new");

    await button.click();
    // It may have begun with the first of them.
    await expect.poll(() => getLine(page, text).allTextContents()).toEqual([expect.stringMatching(sentence)]);
    await button.waitFor({ state: "detached" });
    // Nobody touched this tab: it must learn from the other that the news was read.
    await expect.poll(() => getBell(other).getAttribute("class")).not.toContain("new");

    // The other way round: the newest ones open under the bell, and the page has no news any more.
    const reply = `So is the train ${Date.now()}`;
    // Mentions the account and answers its post. The fallback only satisfies the type, since both
    // rows name somebody.
    await actAs(others[0] ?? "", "statuses", { status: `@${name} ${reply}`, in_reply_to_id: id });
    await askAtOnce(page, other);
    await expect.poll(() => getBell(other).getAttribute("class")).toContain("new");
    await getBell(other).click();
    await other.locator(".notifications-popover .notification").filter({ hasText: reply }).waitFor();
    await expect.poll(() => getBell(other).getAttribute("class")).not.toContain("new");
    // The button goes although it was not pressed, because the bell in the other tab has shown the
    // reply.
    await button.waitFor({ state: "detached" });
  },
);
