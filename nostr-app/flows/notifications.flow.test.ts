import { decode } from "nostr-tools/nip19";
import { finalizeEvent } from "nostr-tools/pure";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { getPerson } from "./accountSamples.ts";

const { urls } = getClient<NostrNetwork>();

/** Somebody names somebody else in a note. */
async function mention(author: string, reader: string, text: string): Promise<void> {
  const { data: key, type } = decode(getPerson(author).nsec);
  if (type !== "nsec") throw new Error("That is no private key");
  const { npub, pubkey } = getPerson(reader);
  const created_at = Math.floor(Date.now() / 1000);
  const content = `nostr:${npub} ${text}`;
  const note = finalizeEvent({ kind: 1, created_at, content, tags: [["p", pubkey]] }, key);
  await new RelayControl(urls.relays.ordinary ?? "").publish(note);
}

test("all tabs count what is new, without muted people, until one of them shows it", async () => {
  const first = await openClient({ account: "juno", path: "/?page=notifications" });
  const rows = first.locator(".notification-row[data-clickable-card]");
  await rows.nth(3).waitFor();
  await first.getByRole("button", { name: "Home", exact: true }).click();
  const second = await first.context().newPage();
  await second.goto("/");
  await expect.poll(() => second.title()).toBe("Corvane");
  await second.locator(".note-card").first().waitFor();
  // Dates are whole seconds: what comes in the one in which the first tab left its notifications counts as seen.
  await second.waitForTimeout(1000);

  // Notes of an earlier run may still be there.
  const news = `the ladder is back, ${Date.now()}`;
  await mention("grump", "juno", "nobody asked you");
  await mention("edda", "juno", news);
  await expect.poll(() => first.title()).toBe("(1) Corvane");
  await expect.poll(() => second.title()).toBe("(1) Corvane");

  await first.getByRole("button", { name: "Notifications", exact: true }).click();
  const row = rows.filter({ hasText: news });
  await row.getByRole("button", { name: "Mark as read" }).click();
  expect(await row.getByRole("button", { name: "Mark as read" }).count()).toBe(0);
  expect(await rows.filter({ hasText: "nobody asked you" }).count()).toBe(0);
  await expect.poll(() => second.title()).toBe("Corvane");

  await row.getByText(news).click();
  await first.locator(".note-page-note", { hasText: news }).waitFor();
});

test("Back from what a notification is about leaves the list where it was", async () => {
  const page = await openClient({ account: "juno", path: "/?page=notifications" });
  const someRow = page.locator(".notification-row[data-clickable-card]").nth(12);
  await someRow.waitFor();
  // Notifications that still arrive move it to another number.
  const name = await someRow.evaluate((element) =>
    element.closest("[data-entry]")?.getAttribute("data-entry"),
  );
  const row = page.locator(`[data-entry="${name}"]`);
  const readTop = () => row.evaluate((element) => element.getBoundingClientRect().top);
  // Rows above still grow while their notes arrive: what counts is where the row stands as one leaves.
  const place = await row.evaluate((element) => {
    element.scrollIntoView({ block: "center" });
    const { top } = element.getBoundingClientRect();
    element.querySelector<HTMLElement>(".notification-row")?.click();
    return top;
  });
  await page.locator(".note-page-note").waitFor();
  await page.goBack();
  await row.waitFor();
  // The heading, and what the rows above say, come back a moment later.
  await expect.poll(async () => Math.abs((await readTop()) - place)).toBeLessThan(5);
});
