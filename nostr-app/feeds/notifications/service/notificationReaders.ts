import type { NostrEvent } from "nostr-tools/core";
import { generateBech32IdFromATag, generateBech32IdFromETag } from "../../../services/events/bech32Ids.ts";
import { getEmojiInfosFromEmojiTags } from "../../../services/events/emojis.ts";
import { tagNameEquals } from "../../../services/events/tags.ts";
import { parseZapReceipt, type ZapInfo } from "../../../services/events/zapReceipt.ts";

/** The poll that a vote is for. */
export function getPollId({ tags }: NostrEvent, pubkey: string | null): string | undefined {
  const eTag = tags.find(tagNameEquals("e"));
  return eTag && generateBech32IdFromETag(eTag, pubkey);
}

/** What a reaction is to. Mostly it is the reader's own. */
export function getReactedId({ tags }: NostrEvent, pubkey: string | null): string | undefined {
  const aTag = tags.findLast(tagNameEquals("a"));
  const eTag = tags.findLast(tagNameEquals("e"));
  return (aTag && generateBech32IdFromATag(aTag)) ?? (eTag && generateBech32IdFromETag(eTag, pubkey));
}

/** The emoji of its own that a reaction consists of. */
export const findOwnEmoji = ({ content, tags }: NostrEvent) =>
  getEmojiInfosFromEmojiTags(tags).find(({ shortcode }) => `:${shortcode}:` === content);

/** The payment that a receipt tells of, if somebody has signed for one. */
export function readPayment(receipt: NostrEvent): (ZapInfo & { senderPubkey: string }) | undefined {
  const zap = parseZapReceipt(receipt);
  return zap?.senderPubkey && zap.amount > 0 ? { ...zap, senderPubkey: zap.senderPubkey } : undefined;
}
