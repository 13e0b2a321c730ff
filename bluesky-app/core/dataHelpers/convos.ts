import type { ChatInteraction, ChatProfile, ConvoView, ReactionView } from "../wire.ts";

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

export function getLastInteraction(
  convo: Pick<ConvoView, "lastMessage" | "lastReaction">,
): ChatInteraction | null {
  const { lastMessage, lastReaction } = convo;
  if (!lastMessage || !lastReaction) return lastMessage ?? lastReaction ?? null;
  const isMessageNewer = Date.parse(lastMessage.sentAt) > Date.parse(lastReaction.reaction.createdAt);
  return isMessageNewer ? lastMessage : lastReaction;
}

export function warnOfUnknownInteraction(interaction: { $type?: string }): void {
  console.warn(`Unknown interaction type: ${interaction.$type}`);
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
      warnOfUnknownInteraction(interaction);
      return null;
  }
}

export function getLastInteractionTimestamp(
  convo: Pick<ConvoView, "lastMessage" | "lastReaction">,
): string | null {
  const interaction = getLastInteraction(convo);
  return interaction && getInteractionTimestamp(interaction);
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
