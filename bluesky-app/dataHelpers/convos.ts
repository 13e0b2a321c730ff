import type {
  ChatInteraction,
  ChatProfile,
  ConvoView,
  MessageView,
  ReactionView,
  SystemMessageView,
} from "../wire.ts";
import { getDisplayName, type NamedProfile } from "./profiles.ts";

type GroupConvoDetails = Extract<ConvoView["kind"], { $type: "chat.bsky.convo.defs#groupConvo" }>;

export function getGroupConvoDetails(convo: Pick<ConvoView, "kind">): GroupConvoDetails | null {
  return convo.kind?.$type === "chat.bsky.convo.defs#groupConvo" ? convo.kind : null;
}

export function isGroupConvo(convo: Pick<ConvoView, "kind">): boolean {
  return getGroupConvoDetails(convo) !== null;
}

/** Null when the owner has left the group. */
export function getGroupConvoOwner(convo: Pick<ConvoView, "members">): ChatProfile | null {
  return (
    convo.members.find(
      ({ kind }) => kind?.$type === "chat.bsky.actor.defs#groupConvoMember" && kind.role === "owner",
    ) ?? null
  );
}

/** With this message as the last one, unless a newer one is known. */
export function withLastMessage<Convo extends Pick<ConvoView, "lastMessage">>(
  convo: Convo,
  message: NonNullable<ConvoView["lastMessage"]>,
): Convo {
  const known = convo.lastMessage;
  const isNewest = !known || Date.parse(message.sentAt) >= Date.parse(known.sentAt);
  return isNewest ? { ...convo, lastMessage: message } : convo;
}

export function getLastInteraction(
  convo: Pick<ConvoView, "lastMessage" | "lastReaction">,
): ChatInteraction | null {
  const { lastMessage, lastReaction } = convo;
  if (!lastMessage || !lastReaction) return lastMessage ?? lastReaction ?? null;
  const isMessageNewer = Date.parse(lastMessage.sentAt) > Date.parse(lastReaction.reaction.createdAt);
  return isMessageNewer ? lastMessage : lastReaction;
}

export function getInteractionTimestamp(interaction: ChatInteraction): string | null {
  switch (interaction.$type) {
    case "chat.bsky.convo.defs#messageView":
    case "chat.bsky.convo.defs#deletedMessageView":
    case "chat.bsky.convo.defs#systemMessageView":
      return interaction.sentAt;
    case "chat.bsky.convo.defs#messageAndReactionView":
      return interaction.reaction.createdAt;
    default:
      warnOfUnknownType(interaction);
      return null;
  }
}

export function getLastInteractionTimestamp(
  convo: Pick<ConvoView, "lastMessage" | "lastReaction">,
): string | null {
  const interaction = getLastInteraction(convo);
  return interaction && getInteractionTimestamp(interaction);
}

function warnOfUnknownType(interaction: { $type?: string }): void {
  console.warn(`Unknown interaction type: ${interaction.$type}`);
}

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
      warnOfUnknownType(interaction);
      return "";
  }
}

interface InteractionPeople {
  sender?: { did?: string };
  message?: { sender?: { did?: string }; reactions?: readonly ReactionView[] };
  reaction?: { sender?: { did?: string } };
  data?: { member?: { did?: string }; addedBy?: { did?: string } };
  reactions?: readonly ReactionView[];
}

/** Everybody whom an interaction names; repeats are kept. */
export function getInteractionProfileDids(interaction: ChatInteraction | null | undefined): string[] {
  if (!interaction) return [];
  const { sender, message, reaction, data, reactions }: InteractionPeople = interaction as InteractionPeople;
  return [
    sender?.did,
    message?.sender?.did,
    reaction?.sender?.did,
    data?.member?.did,
    data?.addedBy?.did,
    ...(reactions ?? []).map((one) => one.sender.did),
    ...(message?.reactions ?? []).map((one) => one.sender.did),
  ].filter((did) => did !== undefined);
}

export interface ReactionGroup {
  value: string;
  senders: ReactionView["sender"][];
  count: number;
}

export function groupReactions(reactions: readonly ReactionView[] | null | undefined): ReactionGroup[] {
  const groups = new Map<string, ReactionGroup>();
  for (const { value, sender } of reactions ?? []) {
    const group = groups.get(value) ?? { value, senders: [], count: 0 };
    group.senders.push(sender);
    group.count += 1;
    groups.set(value, group);
  }
  return [...groups.values()];
}
