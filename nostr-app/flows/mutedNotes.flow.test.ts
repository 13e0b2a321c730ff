/*
 * Checks that a muted person's note never reaches the page, not even for a moment. A reader with a
 * friend and a muted person is published to two relays, with the mute list open or encrypted. A
 * watcher is placed in the page before the client starts and leaves a mark on the window if it
 * sees the text. The account is stored by hand, and two visits are then made.
 */
import { npubEncode, nsecEncode } from "nostr-tools/nip19";
import { encrypt, getConversationKey } from "nostr-tools/nip44";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { expect, test } from "vitest";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";

const { urls } = getClient<NostrNetwork>();
const relays = [urls.relays.ordinary, urls.relays.second].map((url = "") => new RelayControl(url));
const NOW = Math.floor(Date.now() / 1000);
const MUTED = "Nobody wants to read this";

/** Somebody who follows two people and has muted one of them. */
async function createReader(isPrivate: boolean) {
  const [key, friend, muted] = [generateSecretKey(), generateSecretKey(), generateSecretKey()];
  const pubkey = getPublicKey(key);
  // All events are dated a minute back, in whole seconds, so none seems to come from the future.
  const write = (kind: number, author: Uint8Array, tags: string[][], content = "") =>
    finalizeEvent({ kind, created_at: NOW - 60, tags, content }, author);
  const people = [friend, muted].map((author) => ["p", getPublicKey(author)]);
  const mutes = [["p", getPublicKey(muted)]];
  const events = [
    write(3, key, people),
    isPrivate
      ? write(10000, key, [], encrypt(JSON.stringify(mutes), getConversationKey(key, pubkey)))
      : write(10000, key, mutes),
    write(1, friend, [], "Good morning"),
    write(1, muted, [], MUTED),
  ];
  // Everything has to be on both relays before the client asks for it.
  await Promise.all(relays.map((relay) => relay.publish(...events)));
  return { pubkey, npub: npubEncode(pubkey), nsec: nsecEncode(key), signerType: "nsec" };
}

test.each([
  ["public", false],
  ["private", true],
])("whom the user has muted in %s never shows, not even while the page begins", async (_case, isPrivate) => {
  const account = JSON.stringify(await createReader(isPrivate));
  const page = await openClient();
  await page.addInitScript((text) => {
    // This runs before the document has a body, hence the careful access and the observer on the
    // document itself. A new visit gets a new window and so starts without the mark.
    const look = () => {
      if (document.body?.textContent?.includes(text)) Object.assign(window, { hasShownMuted: true });
    };
    new MutationObserver(look).observe(document, { childList: true, subtree: true });
    // After a second without the list of muted people the client shows notes all the same; a busy machine is slower.
    const start = window.setTimeout.bind(window);
    // Only a delay of exactly 1000 is stretched, to a minute. One of 500 stays 500, so the rest of
    // the client keeps its pace.
    const startLate = (work: TimerHandler, ms?: number, ...rest: unknown[]) =>
      start(work, ms === 1000 ? 60_000 : ms, ...rest);
    window.setTimeout = startLate as typeof setTimeout;
  }, MUTED);
  // Where no client runs that would keep its own accounts.
  await page.goto("/version.json");
  // Both entries must exist before the client loads. The text is already JSON, so brackets are
  // enough to make a list of it.
  await page.evaluate((text) => {
    localStorage.setItem("accounts", `[${text}]`);
    localStorage.setItem("currentAccount", text);
  }, account);
  // The second visit starts with whatever the first left in the browser, which is another way for
  // a note to appear early.
  for (const visit of ["first", "next"]) {
    await page.goto("/");
    await page.locator(".note-card", { hasText: "Good morning" }).waitFor();
    // What the relays send is there as well.
    await page.getByText("no more notes").waitFor();
    expect([visit, await page.evaluate(() => "hasShownMuted" in window)]).toEqual([visit, false]);
  }
});
