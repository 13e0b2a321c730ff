/*
 * Each flow here publishes signed events to the ordinary practice relay, opens them in a browser
 * and checks what the reader gets: poll votes, zaps paid from outside, keyboard focus, a long
 * article and badly formed notes. Publishing comes before opening, since the page address is made
 * from the id of the signed event. The zap flows hand the open payment window to a helper that
 * settles its invoice, then wait for the zap to appear under the note.
 */
import { neventEncode, npubEncode } from "nostr-tools/nip19";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { createKey, finalizeEvent, getPublicKey } from "../../practice/nostr/signing.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { getPerson } from "./accountSamples.ts";
import { payElsewhere } from "./payElsewhere.ts";

const getRelayUrl = () => getClient<NostrNetwork>().urls.relays.ordinary ?? "";

/** Says something new as somebody of the practice network. */
async function publish(
  name: string,
  kind: number,
  content: string,
  tags: string[][] = [],
  created_at = Math.floor(Date.now() / 1000),
) {
  // Keys are made from names. The flow with odd notes calls createKey a second time to find the
  // profile page, so the same name has to give the same key.
  const event = finalizeEvent({ kind, content, tags, created_at }, createKey(name));
  await new RelayControl(getRelayUrl()).publish(event);
  return event;
}

/**
 * The address carries the relay along with the id, so the client is told where the note can be
 * found.
 */
const toNote = ({ id }: { id: string }) => `/notes/${neventEncode({ id, relays: [getRelayUrl()] })}`;
const openNote = (note: { id: string }) => openClient({ account: "juno", path: toNote(note) });

test("a vote counts at once, and is still there after a reload", async () => {
  // The label serves as the id of the option too, which is why the response below can name
  // "Kettle" directly.
  const options = ["Gate", "Kettle"].map((label) => ["option", label, label]);
  const poll = await publish("kiri", 1068, "Where does the bench go?", [
    ["relay", getRelayUrl()],
    ...options,
  ]);
  // This vote is stored before the page opens, so the count starts at 1 and the reader's own vote
  // makes it 2.
  await publish("edda", 1018, "", [
    ["e", poll.id],
    ["response", "Kettle"],
  ]);
  const page = await openNote(poll);
  const waitForCount = (count: number) => page.getByText(`${count} votes`).waitFor();
  await waitForCount(1);
  await page.getByRole("button", { name: "Gate" }).click();
  await page.getByRole("button", { name: "Vote", exact: true }).click();
  await waitForCount(2);
  // With "commit" the reload returns as soon as the response arrives; the wait for the count does
  // the rest.
  await page.reload({ waitUntil: "commit" });
  await waitForCount(2);
  expect(await page.getByRole("button", { name: "Gate" }).isDisabled()).toBe(true);
});

test("a zap that is paid with another wallet shows under the note, once", async () => {
  const page = await openNote(await publish("edda", 1, "The window is open."));
  const button = page.locator(".zap-button").first();
  await expect.poll(() => button.isEnabled()).toBe(true);
  await button.click();
  await page.getByRole("button", { name: "2.1k", exact: true }).click();
  await page.getByLabel("Comment").fill("For the window");
  await page.getByRole("button", { name: "Zap 2100 sats" }).click();
  await payElsewhere(page);
  const zap = page.locator(".zap-chip", { hasText: "For the window" });
  await zap.waitFor();
  await page.reload({ waitUntil: "commit" });
  await zap.waitFor();
  // After the reload the chip can no longer come from the memory of the page, and it must still be
  // a single one.
  expect(await zap.count()).toBe(1);
});

test("an invoice that the connected wallet refuses is paid by another one, which finds its code on the screen", async () => {
  const page = await openClient({ account: "ferry", path: "/settings/wallet" });
  await page.getByText("Connect wallet via NWC").click();
  await page.getByText("NWC", { exact: true }).click();
  await page.locator("bc-modal input").fill(getPerson("ferry").walletUrl ?? "");
  await page.locator("bc-modal").getByText("Connect", { exact: true }).click();
  // Being in the document is enough here; the button need not be visible.
  await page.getByRole("button", { name: "Disconnect Wallet" }).waitFor({ state: "attached" });

  await page.goto(toNote(await publish("edda", 1, "The shutter is open.")));
  await page.locator(".zap-button:enabled").first().click();
  await page.getByLabel("Comment").fill("For the shutter");
  await page.getByRole("button", { name: "Zap 21 sats" }).click();
  // The code appears after the zap was sent with the wallet connected, so this wait marks the
  // change to paying by other means.
  await page.getByText("Scan to Pay").waitFor();
  await payElsewhere(page);
  await page.locator(".zap-chip", { hasText: "For the shutter" }).waitFor();
});

test("the keyboard gets from a zap into the payment, stays there, and goes on where it was", async () => {
  const page = await openNote(await publish("edda", 1, "The gate is open."));
  const button = page.locator(".zap-button").first();
  await expect.poll(() => button.isEnabled()).toBe(true);
  await button.press("Enter");
  await page.getByRole("button", { name: "Zap 21 sats" }).press("Enter");
  const payment = page.getByRole("dialog", { name: "Wallet" });
  // The selector matches when the dialog itself or anything inside it has the focus.
  const holdsFocus = () => payment.evaluate((dialog) => dialog.matches(":focus-within"));
  await expect.poll(holdsFocus).toBe(true);
  // Two steps back and three forward try both directions and end one step past the start. Checking
  // after each key catches a focus that leaves and comes back.
  for (const key of ["Shift+Tab", "Shift+Tab", "Tab", "Tab", "Tab"]) {
    await page.keyboard.press(key);
    expect(await holdsFocus()).toBe(true);
  }
  await page.keyboard.press("Escape");
  await payment.waitFor({ state: "detached" });
  // Focus may return a moment after the dialog is gone, hence the poll. It has to be the very
  // button that opened the zap.
  await expect.poll(() => button.evaluate((element) => element === document.activeElement)).toBe(true);
});

test("a long article is drawn as its author formed it", async () => {
  // The entity in the heading must be read as a plain "&", and the text of 2000 words makes 10,000
  // characters.
  const article = await publish("edda", 30023, `# Day &amp; night\n\n${"word ".repeat(2000)}`, [
    ["d", "long"],
  ]);
  const page = await openNote(article);
  await page.getByRole("heading", { name: "Day & night", exact: true }).waitFor();
});

/**
 * Twelve names in three forms give 36 tags: without a value, with an empty one, and with
 * separators that have nothing between them.
 */
const EMPTY_TAGS = ["a", "e", "p", "r", "i", "d", "t", "imeta", "emoji", "title", "image", "relay"].flatMap(
  (name) => [[name], [name, ""], [name, "::"]],
);
/**
 * The order matters: each note is dated one second before the previous one. With 16 entries, the
 * ordinary note is the oldest, at 1,599,999,985, and stands below the odd ones in a feed that puts
 * the newest first. Fixed dates also give the same ids in a later run, so the ordinary note is not
 * doubled and the final count of 1 holds.
 */
const ODD_NOTES: [kind: number, content: string, tags?: string[][]][] = [
  [1, "[".repeat(200_000)],
  [1, `\`\`\`\n${">".repeat(10_000)}`],
  [1, "#a ".repeat(60_000)],
  [1222, "javascript:alert(1)"],
  [20, "", Array.from({ length: 2000 }, () => ["imeta", "url https://nowhere.localhost:1/a.png"])],
  ...[1, 6, 20, 21, 1068, 1111, 1222, 9802, 30023, 34235].map((kind): [number, string, string[][]] => [
    kind,
    "Half of it is missing",
    EMPTY_TAGS,
  ]),
  [1, "An ordinary note"],
];

test("whoever writes odd notes can still be read to the end", async () => {
  // Old ones, so that they stand at the top of nobody's feed.
  for (const [index, [kind, content, tags]] of ODD_NOTES.entries())
    await publish("odd", kind, content, tags, 1_600_000_000 - index);
  const page = await openClient({ path: `/users/${npubEncode(getPublicKey(createKey("odd")))}` });
  const ordinary = page.getByText("An ordinary note", { exact: true });
  await page.getByRole("article").first().waitFor();
  // Wheel events go to what lies under the pointer, so it is placed over the page first.
  await page.mouse.move(600, 500);
  await expect
    .poll(async () => {
      // The poll does the reading: each try scrolls 2000 pixels further and then looks for the
      // last note. If an odd note stops the feed, the count stays 0 until the poll times out.
      await page.mouse.wheel(0, 2000);
      return ordinary.count();
    })
    .toBe(1);
});
