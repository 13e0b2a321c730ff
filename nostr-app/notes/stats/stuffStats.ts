import type { NostrEvent } from "nostr-tools/core";
import { GenericRepost, Reaction, Repost, Zap } from "nostr-tools/kinds";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { getNoteBech32Id } from "../../services/events/bech32Ids.ts";
import { type EmojiInfo, getEmojiInfosFromEmojiTags } from "../../services/events/emojis.ts";
import { getFirstTagValue, getTagValues } from "../../services/events/tags.ts";

export interface StuffLike {
  id: string;
  /** The code of the reaction. */
  eventId: string;
  pubkey: string;
  created_at: number;
  emoji: string | EmojiInfo;
}

export interface StuffRepost {
  id: string;
  pubkey: string;
  created_at: number;
}

export interface StuffZap {
  /** The invoice that was paid. */
  pr: string;
  /** The code of the receipt; a zap that the user has just sent has none yet. */
  eventId?: string | undefined;
  pubkey: string;
  /** Who got the money, as a receipt says. */
  recipient?: string | undefined;
  /** Satoshis. */
  amount: number;
  comment?: string | undefined;
  created_at: number;
}

/**
 * What people have done with a note or a thing outside the network. Each change makes a new object, in which the lists
 * and sets can be the old ones, extended: remember what is computed from them by the object.
 */
export interface StuffStats {
  likeIdSet?: Set<string>;
  likes?: StuffLike[];
  repostPubkeySet?: Set<string>;
  reposts?: StuffRepost[];
  zapPrSet?: Set<string>;
  zaps?: StuffZap[];
  /** Seconds. Without it no relay has been asked yet. */
  updatedAt?: number;
  /** All relays were silent when they were asked last. */
  isSilent?: boolean;
  /** The date of the newest event that each question to relays has brought. */
  newestDates?: ReadonlyMap<string, number>;
}

/** An event that belongs to the statistics of something, and how it changes them. */
export interface Filing {
  stuffKey: string;
  /** Gives nothing when the event was counted already. */
  change: (stats: StuffStats) => StuffStats | undefined;
}

/** Gives nothing for a reaction without content. */
function readEmoji({ content, tags }: NostrEvent): string | EmojiInfo | undefined {
  const text = content.trim();
  if (!text.startsWith(":") || !text.endsWith(":")) return text || undefined;
  const shortcode = text.split(":")[1];
  return getEmojiInfosFromEmojiTags(tags).find((emoji) => emoji.shortcode === shortcode) ?? "+";
}

const fileLike = (event: NostrEvent) => (stats: StuffStats) => {
  const { likeIdSet = new Set(), likes = [] } = stats;
  const emoji = readEmoji(event);
  if (!emoji || likeIdSet.has(event.id)) return undefined;
  const { id, pubkey, created_at } = event;
  likeIdSet.add(id);
  likes.push({
    id,
    // Popular notes have hundreds, and hardly anybody opens one.
    get eventId() {
      return getNoteBech32Id(event);
    },
    pubkey,
    created_at,
    emoji,
  });
  return { ...stats, likeIdSet, likes };
};

/** For a reaction that was deleted. It stays known: relays may go on sending it. */
export const dropLike = (eventId: string) => (stats: StuffStats) => {
  const { likeIdSet = new Set(), likes = [] } = stats;
  likeIdSet.add(eventId);
  return { ...stats, likeIdSet, likes: likes.filter(({ id }) => id !== eventId) };
};

const fileRepost =
  ({ id, pubkey, created_at }: NostrEvent) =>
  (stats: StuffStats) => {
    const { repostPubkeySet = new Set(), reposts = [] } = stats;
    if (repostPubkeySet.has(pubkey)) return undefined;
    repostPubkeySet.add(pubkey);
    reposts.push({ id, pubkey, created_at });
    return { ...stats, repostPubkeySet, reposts };
  };

/** Each invoice is paid once, whoever tells of it. */
export const fileZap = (zap: StuffZap) => (stats: StuffStats) => {
  const { zapPrSet = new Set(), zaps = [] } = stats;
  if (zapPrSet.has(zap.pr)) return undefined;
  zapPrSet.add(zap.pr);
  zaps.push(zap);
  return { ...stats, zapPrSet, zaps };
};

/** For receipts that came before it was known who may get the money. Their invoices may also be those of true ones. */
export const dropZapsToOthers = (payees: string[]) => (stats: StuffStats) => {
  const { zapPrSet, zaps = [] } = stats;
  const kept = zaps.filter(({ recipient }) => !recipient || payees.includes(recipient));
  if (kept.length === zaps.length) return undefined;
  for (const zap of zaps) if (!kept.includes(zap)) zapPrSet?.delete(zap.pr);
  return { ...stats, zaps: kept };
};

/** Reactions and reposts; zap receipts have to be checked first. */
export function readFiling(event: NostrEvent): Filing | undefined {
  const [stuffKey, change] = readTarget(event);
  return stuffKey && change ? { stuffKey, change } : undefined;
}

function readTarget(event: NostrEvent): [string?, Filing["change"]?] {
  switch (event.kind) {
    case Reaction:
      return [getTagValues(event, "a").at(-1) ?? getTagValues(event, "e").at(-1), fileLike(event)];
    case AdditionalKind.EXTERNAL_CONTENT_REACTION:
      return [getTagValues(event, "i").at(-1), fileLike(event)];
    case Repost:
    case GenericRepost:
      return [getFirstTagValue(event, "a") ?? getFirstTagValue(event, "e"), fileRepost(event)];
    default:
      return [];
  }
}

export const isZapReceipt = ({ kind }: NostrEvent) => kind === Zap;
