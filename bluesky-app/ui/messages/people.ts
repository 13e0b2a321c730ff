import { getDisplayName } from "../../core/dataHelpers.ts";
import type { ChatProfile, ConvoView, MessageView, Profile } from "../../core/wire.ts";

/** Somebody whom a conversation names: a member, or whoever else its messages mention. */
export type ConvoProfile = ChatProfile | Profile;

/** Of a large group only some. */
export const getOtherMembers = (
  { members }: Pick<ConvoView, "members">,
  currentUserDid: string | null | undefined,
): ChatProfile[] => members.filter(({ did }) => did !== currentUserDid);

export function getMemberProfile(
  profiles: readonly ConvoProfile[],
  did: string | null | undefined,
): ConvoProfile | null {
  return profiles.find((profile) => profile.did === did) ?? null;
}

export function getMemberName(
  profiles: readonly ConvoProfile[],
  did: string | null | undefined,
  otherwise: string,
): string {
  const profile = getMemberProfile(profiles, did);
  return profile ? getDisplayName(profile) : otherwise;
}

export type RepliedMessage = NonNullable<MessageView["replyTo"]>;

/** The replied message's sender; unknown when the message was written before the reader had joined. */
export const getRepliedDid = (replied: RepliedMessage): string | null =>
  "sender" in replied ? (replied.sender?.did ?? null) : null;

/** A message in one line; `muted` when that line is not the message's own words. */
export function getReplyQuotePreviewText(message: MessageView | RepliedMessage): {
  text: string;
  muted: boolean;
} {
  if (message.$type === "chat.bsky.convo.defs#deletedMessageView")
    return { text: "Deleted message", muted: true };
  if (message.$type === "chat.bsky.convo.defs#messageBeforeUserJoinedGroupView")
    return { text: "Sent before you joined", muted: true };
  const { text, embed }: Partial<Pick<MessageView, "text" | "embed">> = message as Partial<MessageView>;
  if (text?.trim()) return { text, muted: false };
  switch (embed?.$type) {
    case "app.bsky.embed.record#view":
      return { text: "(quoted post)", muted: true };
    case "chat.bsky.embed.joinLink#view":
      return { text: "(chat invite link)", muted: true };
    default:
      return { text: "No text", muted: true };
  }
}
