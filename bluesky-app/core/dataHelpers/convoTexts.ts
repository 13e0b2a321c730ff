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

/** A conversation's last event in one line. */
export function getConvoPreviewText(
  interaction: ChatInteraction,
  { currentUser, convo, profiles }: PreviewContext,
): string {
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
      return isNamed ? `${getSenderName(senderDid)}: ${text}` : text;
    }
    case "chat.bsky.convo.defs#messageAndReactionView": {
      const { message, reaction } = interaction;
      const quoted = message?.text ? `"${message.text}"` : message ? getEmbedText(message) : "";
      return `${getSenderName(reaction.sender.did)} reacted ${reaction.value} to ${quoted}`;
    }
    case "chat.bsky.convo.defs#deletedMessageView":
      return "Deleted message";
    case "chat.bsky.convo.defs#systemMessageView": {
      const { data } = interaction;
      const memberDid = data && "member" in data ? data.member?.did : undefined;
      return getSystemMessageDisplayText(interaction, { memberName: findName(memberDid) });
    }
    default:
      warnOfUnknownInteraction(interaction);
      return "";
  }
}
