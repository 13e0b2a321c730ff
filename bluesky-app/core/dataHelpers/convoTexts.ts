import type { ChatInteraction, ConvoView, MessageView, SystemMessageView } from "../wire.ts";
import { isGroupConvo, warnOfUnknownInteraction } from "./convos.ts";
import { getDisplayName, type NamedProfile } from "./profiles.ts";

const DATA_TYPE_PREFIX = "chat.bsky.convo.defs#systemMessageData";
const SYSTEM_MESSAGE_TEXTS: Readonly<Record<string, { text: string; verb?: string }>> = {
  AddMember: { text: "Someone was added to the group", verb: "was added to the group" },
  RemoveMember: { text: "Someone was removed from the group", verb: "was removed from the group" },
  MemberJoin: { text: "Someone joined the group", verb: "joined the group" },
  MemberLeave: { text: "Someone left the group", verb: "left the group" },
  LockConvo: { text: "Chat locked" },
  UnlockConvo: { text: "Chat unlocked" },
  LockConvoPermanently: { text: "Chat ended" },
  EditGroup: { text: "Chat title changed" },
  CreateJoinLink: { text: "Invite link created" },
  EditJoinLink: { text: "Invite link edited" },
  EnableJoinLink: { text: "Invite link enabled" },
  DisableJoinLink: { text: "Invite link disabled" },
};

export function getSystemMessageDisplayText(
  message: Pick<SystemMessageView, "data">,
  { memberName }: { memberName?: string | null } = {},
): string {
  const { data } = message;
  const known = SYSTEM_MESSAGE_TEXTS[data?.$type?.replace(DATA_TYPE_PREFIX, "") ?? ""];
  if (memberName && known?.verb) return `${memberName} ${known.verb}`;
  if (data?.$type === "chat.bsky.convo.defs#systemMessageDataEditGroup" && data.newName) {
    return `Chat title changed to ${data.newName}`;
  }
  return known?.text ?? "Chat updated";
}

interface PreviewContext {
  currentUser: { did: string } | null | undefined;
  convo: Pick<ConvoView, "kind">;
  /** The people whose names the preview may need. */
  profiles: readonly (NamedProfile & { did: string })[] | null | undefined;
}

function getEmbedText({ embed }: Pick<MessageView, "embed">): string {
  if (!embed) return "";
  return embed.$type === "app.bsky.embed.record#view" ? "(quoted post)" : "(embedded content)";
}

/** A conversation's last event in the pieces of its line, which can be in different scripts. */
export interface ConvoPreview {
  /** Who it is about, when the line begins with a name. */
  name: string;
  /** The client's own words behind the name. */
  words: string;
  /** What somebody wrote. */
  text: string;
}

export function getConvoPreview(
  interaction: ChatInteraction,
  { currentUser, convo, profiles }: PreviewContext,
): ConvoPreview {
  const findName = (did: string | undefined) => {
    const profile = profiles?.find((candidate) => candidate.did === did);
    return profile ? getDisplayName(profile) : null;
  };
  const getSenderName = (did: string) => (did === currentUser?.did ? "You" : (findName(did) ?? "Someone"));

  switch (interaction.$type) {
    case "chat.bsky.convo.defs#messageView": {
      const text = interaction.text || getEmbedText(interaction);
      const senderDid = interaction.sender.did;
      const isNamed = isGroupConvo(convo) || senderDid === currentUser?.did;
      return isNamed ? { name: getSenderName(senderDid), words: ": ", text } : { name: "", words: "", text };
    }
    case "chat.bsky.convo.defs#messageAndReactionView": {
      const { message, reaction } = interaction;
      const text = message?.text ? `"${message.text}"` : message ? getEmbedText(message) : "";
      return { name: getSenderName(reaction.sender.did), words: ` reacted ${reaction.value} to `, text };
    }
    case "chat.bsky.convo.defs#deletedMessageView":
      return { name: "", words: "Deleted message", text: "" };
    case "chat.bsky.convo.defs#systemMessageView": {
      const { data } = interaction;
      const memberDid = data && "member" in data ? data.member?.did : undefined;
      const memberName = findName(memberDid);
      return { name: "", words: getSystemMessageDisplayText(interaction, { memberName }), text: "" };
    }
    default:
      warnOfUnknownInteraction(interaction);
      return { name: "", words: "", text: "" };
  }
}

export function getConvoPreviewText(interaction: ChatInteraction, context: PreviewContext): string {
  const { name, words, text } = getConvoPreview(interaction, context);
  return name + words + text;
}
