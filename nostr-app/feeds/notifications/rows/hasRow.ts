import type { NostrEvent } from "nostr-tools/core";
import { Reaction, Zap } from "nostr-tools/kinds";
import { findRepostTarget } from "../../../providers/hooks/useRepostTarget.ts";
import { AdditionalKind } from "../../../services/constants/kinds.ts";
import { generateBech32IdFromETag } from "../../../services/events/bech32Ids.ts";
import { getEmojiInfosFromEmojiTags } from "../../../services/events/emojis.ts";
import { eventServices } from "../../../services/events/eventServices.ts";
import { isShortReaction } from "../../../services/events/isShortReaction.ts";
import { isRepostEvent } from "../../../services/events/references.ts";
import { tagNameEquals } from "../../../services/events/tags.ts";
import { parseZapReceipt, type ZapInfo } from "../../../services/events/zapReceipt.ts";
import { clientService } from "../../../services/singletons.ts";

/** The poll that a vote is for. */
export function getPollId({ tags }: NostrEvent, pubkey: string | null): string | undefined {
  const eTag = tags.find(tagNameEquals("e"));
  return eTag && generateBech32IdFromETag(eTag, pubkey);
}

/** The emoji of its own that a reaction consists of. */
export const findOwnEmoji = ({ content, tags }: NostrEvent) =>
  getEmojiInfosFromEmojiTags(tags).find(({ shortcode }) => `:${shortcode}:` === content);

/** The payment that a receipt tells of, if somebody has signed for one. */
export function readPayment(receipt: NostrEvent): (ZapInfo & { senderPubkey: string }) | undefined {
  const zap = parseZapReceipt(receipt);
  return zap?.senderPubkey && zap.amount > 0 ? { ...zap, senderPubkey: zap.senderPubkey } : undefined;
}

/**
 * Whether the list has a row for it. Anybody can name anybody in a vote, a receipt or a text that calls itself a reaction.
 * Fails when no relay can tell.
 */
export async function hasRow(event: NostrEvent, pubkey: string): Promise<boolean> {
  const { kind, content } = event;
  if (kind === Zap) return readPayment(event) !== undefined && eventServices.validateZapReceipt(event);
  if (kind === Reaction) {
    return !content || content === "+" || isShortReaction(content) || findOwnEmoji(event) !== undefined;
  }
  if (isRepostEvent(event)) return content !== "" && (await findRepostTarget(event)) !== undefined;
  if (kind !== AdditionalKind.POLL_RESPONSE) return true;
  const pollId = getPollId(event, pubkey);
  return pollId !== undefined && (await clientService.fetchEvent(pollId))?.pubkey === pubkey;
}
