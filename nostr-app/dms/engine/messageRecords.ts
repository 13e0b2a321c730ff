import { AdditionalKind } from "../../services/constants/kinds.ts";
import type { DmMessage, Rumor } from "../../services/database/records.ts";
import { getFirstTagValue, getTagValues } from "../../services/events/tags.ts";

export const REACTION_KIND = 7;

/** Messages carry the part of their time that `created_at` has no room for: whole milliseconds. */
const MILLISECOND_TAG = "ms";

export const buildMillisecondTag = (millisecond: number): string[] => [MILLISECOND_TAG, String(millisecond)];

/** Seconds, with a fraction when the sender gave one. */
export function getRumorTime(rumor: Pick<Rumor, "created_at" | "tags">): number {
  const millisecond = getFirstTagValue(rumor, MILLISECOND_TAG) ?? "";
  return rumor.created_at + (/^\d{1,3}$/.test(millisecond) ? Number(millisecond) / 1000 : 0);
}

/** One account's view of a talk. */
export const getConversationKey = (ownPubkey: string, peerPubkey: string) => `${ownPubkey}:${peerPubkey}`;

/** The same from both sides. */
export const getParticipantsKey = (one: string, other: string) => [one, other].sort().join(":");

/** Other devices and older clients may name the account by the key of its messages. */
export const isFromMe = (pubkey: string, ownPubkey: string, ownEncryptionPubkey?: string) =>
  pubkey === ownPubkey || pubkey === ownEncryptionPubkey;

/** Stands for a file in previews and quotes. */
export function getFilePreviewContent(tags: string[][]): string {
  const type = getFirstTagValue({ tags }, "file-type") ?? "";
  if (type.startsWith("image/")) return "[Image]";
  if (type.startsWith("video/")) return "[Video]";
  return type.startsWith("audio/") ? "[Audio]" : "[File]";
}

export const isReaction = ({ decryptedRumor }: Pick<DmMessage, "decryptedRumor">) =>
  decryptedRumor.kind === REACTION_KIND;

/** What has waited for longer may surprise both sides: it goes out only when somebody asks for it. */
export const UNSENT_LASTS_SECONDS = 86_400;

/** Whether nobody gets it unless its writer asks for that. */
export const isGivenUp = ({ sendState, createdAt }: Pick<DmMessage, "sendState" | "createdAt">) =>
  sendState === "failed" ||
  (sendState === "sending" && createdAt <= Date.now() / 1000 - UNSENT_LASTS_SECONDS);

/** What a message says in one line. */
export function getMessagePreview({ content, decryptedRumor }: DmMessage): string {
  const isFile = decryptedRumor.kind === AdditionalKind.RUMOR_FILE;
  return isFile ? getFilePreviewContent(decryptedRumor.tags) : content;
}

/** The message that this one answers or reacts to. */
export const getAnsweredId = (rumor: Pick<Rumor, "tags">): string | undefined => getTagValues(rumor, "e")[0];

/** With whom the account shares the message. */
export function getPeerPubkey(message: DmMessage, accountPubkey: string): string | undefined {
  if (message.senderPubkey !== accountPubkey) return message.senderPubkey;
  return getTagValues(message.decryptedRumor, "p")[0];
}

/** A message as it is stored, whether it was written here, received or imported. */
export function createMessageRecord(
  rumor: Rumor,
  senderPubkey: string,
  recipientPubkey: string,
  originalEvent: DmMessage["originalEvent"] = rumor,
): DmMessage {
  const answeredId = getAnsweredId(rumor);
  return {
    id: rumor.id,
    participantsKey: getParticipantsKey(senderPubkey, recipientPubkey),
    senderPubkey,
    content: rumor.content,
    createdAt: getRumorTime(rumor),
    originalEvent,
    decryptedRumor: rumor,
    ...(answeredId && { replyTo: { id: answeredId, content: "", senderPubkey: "", tags: [] } }),
  };
}
