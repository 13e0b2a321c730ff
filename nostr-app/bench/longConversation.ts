/// <reference types="vite/client" />
import { createHash } from "node:crypto";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { getLetterKey } from "../../practice/nostr/letters.ts";
import { type Bench, type Measure, scrollThrough } from "../../tools/bench/bench.ts";
import { createMessageRecord } from "../dms/engine/messageRecords.ts";
import { StorageKey } from "../services/constants/storageKeys.ts";
import type { DmMessage } from "../services/database/records.ts";
import { StoreName } from "../services/database/stores.ts";
import { fillStore, withLongMemory } from "./longMemory.ts";

const MESSAGE_COUNT = 50_000;
const SCROLLER = ".dm-list-scroller";
/**
 * Shared by both runs, so that they differ only in what is scrolled. The step is negative because
 * older messages lie further up.
 */
const FRAMES = { column: SCROLLER, frameCount: 400, quickShare: 0.99, step: -150 };

/** A conversation of weeks, the newest message of a minute ago. */
function writeMessages(own: string, peer: string): DmMessage[] {
  const now = Math.floor(Date.now() / 1000);
  // Message 0 is a minute old and the last one 50,000 minutes, nearly 35 days. Every third is the
  // user's own, and the length varies from no repeated sentence to six.
  return Array.from({ length: MESSAGE_COUNT }, (_, index) => {
    const [from, to] = index % 3 === 0 ? [own, peer] : [peer, own];
    const content = `Message ${index}. ${"The ladder is behind the shed. ".repeat(index % 7)}`;
    // Hashed from the account and the index and not from the message itself, which is enough to
    // give each record an id of its own.
    const id = createHash("sha256").update(`${own} ${index}`).digest("hex");
    const rumor = {
      id,
      pubkey: from,
      kind: 14,
      tags: [["p", to]],
      content,
      created_at: now - 60 * (index + 1),
    };
    return createMessageRecord(rumor, from, to);
  });
}

/** How smoothly one scrolls back through a long conversation, beside some of its messages as mere markup. */
export async function measureLongConversation(bench: Bench<NostrNetwork>): Promise<Measure[]> {
  const [own, peer] = bench.running.accounts;
  if (!own || !peer) throw new Error("A conversation needs two people");
  // The key that this account's other device uses.
  const key = Buffer.from(getLetterKey(own.name)).toString("hex");
  const storage = { [StorageKey.ENCRYPTION_KEY_PRIVKEY_MAP]: JSON.stringify({ [own.pubkey]: key }) };
  return withLongMemory(bench, storage, async (context) => {
    const page = await context.newPage();
    // The records have to be in the database before the conversation opens, since no relay is
    // given them here.
    await fillStore(page, StoreName.DM_MESSAGES, writeMessages(own.pubkey, peer.pubkey));
    await page.goto(`/dms/${peer.npub}`);
    // This is the newest message, so the conversation is drawn at its end when it shows.
    await page.getByText("Message 0.").waitFor();
    const client = await scrollThrough(page, FRAMES);
    await page.evaluate((selector) => {
      const scroller = document.querySelector(selector);
      // A deep copy has the same elements and classes but no event listeners, so nothing of the
      // client answers when it is scrolled. It holds only the messages that were in the document
      // at that moment.
      const copy = scroller?.cloneNode(true);
      if (!(copy instanceof Element)) return;
      scroller?.replaceWith(copy);
      // A copy does not take over the scroll position. It would start at the top, where scrolling
      // back has nowhere to go.
      copy.scrollTo(0, copy.scrollHeight);
    }, SCROLLER);
    const bare = await scrollThrough(page, FRAMES);
    return [{ name: `slow frames, ${MESSAGE_COUNT} messages`, client, bare, unit: "ms" }];
  });
}
