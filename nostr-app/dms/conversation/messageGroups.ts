import type { DmMessage } from "../../services/database/records.ts";
import { getTagValues } from "../../services/events/tags.ts";

/** A longer pause gets a time of its own. Seconds. */
const MAX_GAP = 300;

/** Messages of one person that are drawn together. */
export interface DmMessageGroup {
  isOwn: boolean;
  showTime: boolean;
  /** Seconds. */
  timeCreatedAt: number;
  items: DmMessage[];
}

/** Another sender, or a pause. `previous` is the message before it, if there is one. */
export function startsGroup(message: DmMessage, previous: DmMessage | undefined): boolean {
  return message.senderPubkey !== previous?.senderPubkey || hasGap(message, previous);
}

function hasGap(message: DmMessage, previous: DmMessage | undefined): boolean {
  return !previous || message.createdAt - previous.createdAt > MAX_GAP;
}

export function groupMessages(
  messages: readonly DmMessage[],
  accountPubkey: string,
  previous?: DmMessage,
): DmMessageGroup[] {
  const groups: DmMessageGroup[] = [];
  let last = previous;
  for (const message of messages) {
    const group = groups.at(-1);
    if (group && !startsGroup(message, last)) group.items.push(message);
    else {
      groups.push({
        isOwn: message.senderPubkey === accountPubkey,
        showTime: hasGap(message, last),
        timeCreatedAt: message.createdAt,
        items: [message],
      });
    }
    last = message;
  }
  return groups;
}

/** One chip under a message. */
export interface DmReactionSummary {
  emoji: string;
  count: number;
  hasOwn: boolean;
  emojiTag?: string[];
}

export function summarizeReactions(
  reactions: readonly DmMessage[],
  accountPubkey: string,
): DmReactionSummary[] {
  const summaries = new Map<string, DmReactionSummary>();
  for (const { content, senderPubkey, decryptedRumor } of reactions) {
    const emoji = content || "+";
    const isOwn = senderPubkey === accountPubkey;
    const known = summaries.get(emoji);
    if (known) {
      known.count += 1;
      known.hasOwn ||= isOwn;
      continue;
    }
    const emojiTag = decryptedRumor.tags.find(([name]) => name === "emoji");
    summaries.set(emoji, { emoji, count: 1, hasOwn: isOwn, ...(emojiTag && { emojiTag }) });
  }
  return [...summaries.values()];
}

/** The message that a reaction answers. */
export const getReactionTarget = ({ decryptedRumor }: DmMessage): string | undefined =>
  getTagValues(decryptedRumor, "e")[0];
