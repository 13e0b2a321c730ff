import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import { getDefaultStore } from "jotai";
import type { NostrEvent } from "nostr-tools/core";
import type { ClientService } from "../client/clientService.ts";
import { getReplaceableCoordinateFromEvent } from "../events/coordinates.ts";
import { type EmojiInfo, parseEmojiSet, parseUserEmojiList } from "../events/emojis.ts";
import { BoundedMap } from "../util/boundedMap.ts";
import { LatestRun } from "../util/latestRun.ts";
import { toComparable } from "../util/typedText.ts";
import { untilOnline } from "../util/untilOnline.ts";
import { type EmojiPack, emojiCollectionsAtom } from "./emojiCollectionsAtom.ts";
import type { recentEmojiStore } from "./recentEmojiStore.ts";

const MAX_EMOJIS = 10_000;
/** After this, sets for which no relay answered are asked for again. */
const RETRY_DELAY_MS = 30_000;

export interface EmojiServiceDeps {
  fetchEmojiSetEvents: ClientService["fetchEmojiSetEvents"];
  recent: Pick<typeof recentEmojiStore, "getRecent">;
}

export type EmojiService = ReturnType<typeof createEmojiService>;

/** One name for the same emoji, in text that an editor holds. */
function getEmojiId({ shortcode, url }: EmojiInfo): string {
  return bytesToHex(sha256(utf8ToBytes(`${shortcode}:${url}`.toLowerCase())));
}

function readPack(event: NostrEvent): EmojiPack | undefined {
  const { title, emojis } = parseEmojiSet(event);
  if (emojis.length === 0) return undefined;
  const id = getReplaceableCoordinateFromEvent(event);
  return { id, title, author: event.pubkey, emojis: emojis.map((emoji) => ({ ...emoji, setAddress: id })) };
}

/** Knows the user's custom emoji: those of the list itself, and those of the sets that it names. */
export function createEmojiService({ fetchEmojiSetEvents, recent }: EmojiServiceDeps) {
  const inits = new LatestRun();
  /** By id, from the one that was not used for the longest time to the one used last. */
  let emojiMap = new BoundedMap<string, EmojiInfo>({ maxSize: MAX_EMOJIS });
  /** What drafts and open editors hold stays known, whoever is logged in. */
  const externalEmojis = new BoundedMap<string, EmojiInfo>({ maxSize: MAX_EMOJIS });

  function publish(standalone: EmojiInfo[], packs: EmojiPack[]): void {
    emojiMap = new BoundedMap({ maxSize: MAX_EMOJIS });
    for (const emoji of [standalone, ...packs.map(({ emojis }) => emojis)].flat()) {
      emojiMap.set(getEmojiId(emoji), emoji);
    }
    const store = getDefaultStore();
    const { version } = store.get(emojiCollectionsAtom);
    store.set(emojiCollectionsAtom, { standalone, packs, version: version + 1 });
  }

  /** With `isCertain` a set counts as missing only when a relay has said so. */
  async function fetchSet(coordinate: string, isCertain: boolean): Promise<NostrEvent | null> {
    const [known] = await fetchEmojiSetEvents([coordinate], false);
    if (known || !isCertain) return known ?? null;
    const [found] = await fetchEmojiSetEvents([coordinate], false, true);
    return found ?? null;
  }

  async function loadPacks(coordinates: string[], isCertain: boolean) {
    // One by one, so that a set that can't be asked for takes no other with it.
    const answers = await Promise.allSettled(coordinates.map((each) => fetchSet(each, isCertain)));
    return {
      packs: answers.flatMap((answer) =>
        answer.status === "fulfilled" && answer.value ? (readPack(answer.value) ?? []) : [],
      ),
      isComplete: answers.every((answer) => answer.status === "fulfilled" && (isCertain || answer.value)),
    };
  }

  /** Takes the user's list; what was known before holds until everything is there. */
  async function init(event: NostrEvent | null, isCertain = false): Promise<void> {
    const { emojis, emojiSetPointers } = event
      ? parseUserEmojiList(event)
      : { emojis: [], emojiSetPointers: [] };
    // The list's own need not wait for its sets when there are none that must hold meanwhile.
    if (emojiMap.size === 0 && emojis.length > 0) publish(emojis, []);
    const loaded = await inits.run(() => loadPacks([...new Set(emojiSetPointers)], isCertain));
    if (!loaded) return;
    publish(emojis, loaded.packs);
    // Whoever waits has all that can be had now.
    if (!loaded.isComplete) completeLater(event);
  }

  async function completeLater(event: NostrEvent | null): Promise<void> {
    // Without a result when another list has come meanwhile.
    const isStillWanted = await inits.run(() => untilOnline(RETRY_DELAY_MS).then(() => true));
    if (isStillWanted) await init(event, true);
  }

  return {
    init: (event: NostrEvent | null): Promise<void> => init(event),
    getEmojiId,

    getEmojiById: (id: string): EmojiInfo | undefined => emojiMap.get(id) ?? externalEmojis.get(id),

    /** Those used most on this device. Custom ones only if this user has them, and from the set that they are in here. */
    getRecentEmojis: (limit?: number): (string | EmojiInfo)[] =>
      recent
        .getRecent()
        .flatMap((emoji) => (typeof emoji === "string" ? emoji : (emojiMap.get(getEmojiId(emoji)) ?? [])))
        .slice(0, limit),

    /** By any part of their shortcode. Without a query all, those used most first. */
    async searchEmojis(query: string): Promise<EmojiInfo[]> {
      const words = toComparable(query).trim().split(/\s+/).filter(Boolean);
      if (words.length === 0) {
        const recentIds = recent
          .getRecent()
          .flatMap((emoji) => (typeof emoji === "string" ? [] : getEmojiId(emoji)));
        const ids = new Set([...recentIds, ...emojiMap.keys()]);
        const emojis = new Map(emojiMap);
        return [...ids].flatMap((id) => emojis.get(id) ?? []);
      }
      // Some people have a thousand of them, and each letter typed looks through all.
      const found = Array.from(emojiMap.values(), (emoji) => ({
        emoji,
        letters: toComparable(emoji.shortcode),
      })).filter(({ letters }) => words.every((word) => letters.includes(word)));
      const beginsSo = ({ letters }: { letters: string }) => letters.startsWith(words[0] ?? "");
      return found.toSorted((a, b) => Number(beginsSo(b)) - Number(beginsSo(a))).map(({ emoji }) => emoji);
    },

    registerExternalEmoji(emoji: EmojiInfo): void {
      const id = getEmojiId(emoji);
      if (!externalEmojis.has(id)) externalEmojis.set(id, emoji);
    },

    getStandaloneEmojis: (): EmojiInfo[] => getDefaultStore().get(emojiCollectionsAtom).standalone,
    getEmojiPacks: (): EmojiPack[] => getDefaultStore().get(emojiCollectionsAtom).packs,
  };
}
