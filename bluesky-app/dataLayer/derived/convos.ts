import {
  getInteractionProfileDids,
  getLastInteractionTimestamp,
  isGroupConvo,
} from "../../core/dataHelpers.ts";
import { ComputedMap, Signal, untrack } from "../../core/signals.ts";
import { sortBy, unique } from "../../core/utils.ts";
import type {
  ChatMessage,
  ChatProfile,
  ConvoView,
  MessageView,
  PagedCollection,
  Profile,
  ReactionView,
} from "../../core/wire.ts";
import type { Preferences } from "../preferences.ts";
import { applyToQuotes } from "./moderation.ts";
import type { PostViews, ProfileViews, ViewInputs } from "./viewInputs.ts";

/** What people say to those who blocked them, or whom they blocked, stays unheard in a shared chat too. */
function filterBlockedReactions(
  reactions: ReactionView[],
  memberProfiles: readonly ChatProfile[],
): ReactionView[] {
  const isBlocked = ({ sender }: ReactionView) => {
    const viewer = memberProfiles.find((member) => member.did === sender.did)?.viewer;
    return Boolean(viewer?.blocking || viewer?.blockedBy);
  };
  return reactions.some(isBlocked) ? reactions.filter((reaction) => !isBlocked(reaction)) : reactions;
}

/** A quote that makes no sense is left out: the rest of the conversation can be read without it. */
function markQuote(message: ChatMessage, preferences: Preferences, userDid: string | null): ChatMessage {
  try {
    return applyToQuotes(message, preferences, userDid);
  } catch (error) {
    console.error("A message's quote can't be read", error, message);
    const { embed: _, ...rest } = message as MessageView;
    return rest;
  }
}

function getLastInteractionTimeMs(convo: ConvoView): number {
  const timestamp = getLastInteractionTimestamp(convo);
  return timestamp ? Date.parse(timestamp) : 0;
}

/** Conversations, their people and their messages. */
export function createConvoViews(views: ViewInputs & PostViews & ProfileViews) {
  const {
    $hydratedProfiles,
    $preferences,
    attachJoinLinkPreview,
    dataStore,
    hydrateProfileLabels,
    patchStore,
    userDid,
  } = views;

  const $convos = new ComputedMap((convoId: string) => labelMembers(patchStore.$patchedConvos.get(convoId)));
  const $groupConvoMemberList = new ComputedMap((convoId: string) =>
    labelMembers(dataStore.$convoMemberLists.get(convoId)),
  );

  const $convoList = sorted(dataStore.$convoList);
  const $convoRequestList = sorted(dataStore.$convoRequestList);

  /** The conversation between the reader and that account alone. */
  const $convoForProfile = new ComputedMap((did: string) => {
    for (const convoId of dataStore.$convos.keys()) {
      const convo = untrack(() => dataStore.$convos.get(convoId));
      if (!convo || isGroupConvo(convo) || convo.members.length !== 2) continue;
      if (convo.members.some((member) => member.did === did)) return $convos.get(convoId);
    }
    return null;
  });

  const $convoMembers = new ComputedMap((convoId: string) => dataStore.$convos.get(convoId)?.members ?? null);

  /** The members, then whoever else is named in the messages: members who left, or whom a large group omits. */
  const $convoProfiles = new ComputedMap((convoId: string): (ChatProfile | Profile)[] => {
    const convo = $convos.get(convoId);
    if (!convo) return [];
    const messages = dataStore.$convoMessages.get(convoId)?.messages ?? [];
    const memberDids = new Set(convo.members.map((member) => member.did));
    const namedDids = unique(
      [convo.lastMessage, convo.lastReaction, ...messages].flatMap(getInteractionProfileDids),
    );
    const others = namedDids
      .filter((did) => !memberDids.has(did))
      .map((did) => $hydratedProfiles.get(did))
      .filter((profile) => profile !== null);
    return [...convo.members, ...others];
  });

  const $convoMessages = new ComputedMap((convoId: string) => {
    const page = dataStore.$convoMessages.get(convoId);
    if (!page) return null;
    const members = $convoMembers.get(convoId) ?? [];
    return {
      messages: page.messages.map((message) => hydrateMessage(message, members)),
      cursor: page.cursor,
    };
  });
  const $hydratedConvoMessages = new ComputedMap((convoId: string) => $convoMessages.get(convoId));

  function labelMembers<T extends { members: ChatProfile[] }>(holder: T | null): T | null {
    const preferences = $preferences.get();
    if (!holder || !preferences) return holder;
    return { ...holder, members: holder.members.map((member) => hydrateProfileLabels(member, preferences)) };
  }

  function hydrateMessage(stored: ChatMessage, members: readonly ChatProfile[]): ChatMessage {
    const preferences = $preferences.get();
    const complete = attachJoinLinkPreview(patchStore.$patchedMessages.get(stored.id) ?? stored);
    const message = preferences ? markQuote(complete, preferences, userDid) : complete;
    if (!("reactions" in message) || !message.reactions) return message;
    const reactions = filterBlockedReactions(message.reactions, members);
    return reactions === message.reactions ? message : { ...message, reactions };
  }

  /** Newest first. A conversation that the reader has left or refused is listed until the next load, but gone. */
  function sorted($page: Signal.State<PagedCollection<"convos", ConvoView> | null>) {
    return new Signal.Computed(() => {
      const convos = $page.get()?.convos.map(({ id }) => $convos.get(id));
      if (!convos) return null;
      const present = convos.filter((convo) => convo !== null);
      return sortBy(present, getLastInteractionTimeMs, { direction: "desc" });
    });
  }

  return {
    $convos,
    $convoList,
    $convoRequestList,
    $convoForProfile,
    $groupConvoMemberList,
    $convoMembers,
    $convoProfiles,
    $convoMessages,
    $hydratedConvoMessages,
  };
}
