import type { NostrEvent } from "nostr-tools/core";
import { GenericRepost, Highlights, Reaction, Repost, ShortTextNote, Zap } from "nostr-tools/kinds";
import { findRepostTarget } from "../../../providers/hooks/useRepostTarget.ts";
import { AdditionalKind } from "../../../services/constants/kinds.ts";
import type { NotificationFilter } from "../../../services/constants/tabs.ts";
import { getMentionedPubkeys } from "../../../services/events/embeddedReferences.ts";
import { eventServices } from "../../../services/events/eventServices.ts";
import { isShortReaction } from "../../../services/events/isShortReaction.ts";
import { getParentStuff } from "../../../services/events/references.ts";
import { clientService } from "../../../services/singletons.ts";
import { isDirectMention } from "./isDirectMention.ts";
import { findOwnEmoji, getPollId, getReactedId, readPayment } from "./notificationReaders.ts";

/** What the client knows of a kind of event that names the user. What it shows for each type stands in `notificationTypes`. */
interface NotificationKind {
  /** What somebody did; the tabs choose by it. */
  type: NotificationFilter | ((event: NostrEvent, pubkey?: string | null) => NotificationFilter);
  /**
   * Whether the list has a row for it: anybody can name anybody in a vote, a receipt or a text that calls itself a reaction.
   * Fails when no relay can tell.
   */
  hasRow?: (event: NostrEvent, pubkey: string) => boolean | Promise<boolean>;
  /** Whether it was done to the user, or to what is theirs; otherwise it only happened around them. */
  isDirect?: (event: NostrEvent, pubkey: string) => Promise<boolean>;
}

const isOwn = async (id: string | undefined, pubkey: string) =>
  id !== undefined && (await clientService.fetchEvent(id))?.pubkey === pubkey;

const NOTE: NotificationKind = {
  type(event, pubkey) {
    if (pubkey && getMentionedPubkeys(event).includes(pubkey)) return "mentions";
    const { parentEventId, parentExternalContent } = getParentStuff(event);
    const isReply = parentEventId !== undefined || parentExternalContent !== undefined;
    return isReply || event.kind !== ShortTextNote ? "replies" : "quotes";
  },
  isDirect: (event, pubkey) => isDirectMention(event, pubkey, clientService.fetchEvent),
};

const REPOST: NotificationKind = {
  type: "reposts",
  hasRow: async (event) => event.content !== "" && (await findRepostTarget(event)) !== undefined,
  isDirect: async (event, pubkey) => (await findRepostTarget(event))?.pubkey === pubkey,
};

const kinds = new Map<number, NotificationKind>([
  [ShortTextNote, NOTE],
  [Repost, REPOST],
  [GenericRepost, REPOST],
  [
    Reaction,
    {
      type: "likes",
      hasRow: (event) =>
        !event.content ||
        event.content === "+" ||
        isShortReaction(event.content) ||
        findOwnEmoji(event) !== undefined,
      isDirect: (event, pubkey) => isOwn(getReactedId(event, pubkey), pubkey),
    },
  ],
  [
    Zap,
    {
      type: "zaps",
      hasRow: (event) => readPayment(event) !== undefined && eventServices.validateZapReceipt(event),
    },
  ],
  [Highlights, { type: "highlights" }],
  [AdditionalKind.COMMENT, NOTE],
  [
    AdditionalKind.POLL_RESPONSE,
    { type: "pollResponses", hasRow: (event, pubkey) => isOwn(getPollId(event, pubkey), pubkey) },
  ],
  [AdditionalKind.VOICE_COMMENT, NOTE],
  [AdditionalKind.POLL, { type: "mentions" }],
]);

/** What tells a user of something when it names them. */
export const NOTIFICATION_KINDS: readonly number[] = [...kinds.keys()];

/** What somebody did that `pubkey` is told of; null for what is no notification. */
export function getNotificationType(event: NostrEvent, pubkey?: string | null): NotificationFilter | null {
  const type = kinds.get(event.kind)?.type ?? null;
  return typeof type === "function" ? type(event, pubkey) : type;
}

export const hasRow = async (event: NostrEvent, pubkey: string): Promise<boolean> =>
  (await kinds.get(event.kind)?.hasRow?.(event, pubkey)) ?? true;

export const isDirectNotification = async (event: NostrEvent, pubkey: string): Promise<boolean> =>
  (await kinds.get(event.kind)?.isDirect?.(event, pubkey)) ?? true;
