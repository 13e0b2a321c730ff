import { getInteractionProfileDids, getLastInteractionTimestamp, isGroupConvo } from "../../dataHelpers.ts";
import { ComputedMap, Signal, untrack } from "../../signals.ts";
import { sortBy, unique } from "../../utils.ts";
import type {
  ChatMessage,
  ChatProfile,
  ConvoView,
  PagedCollection,
  Profile,
  ReactionView,
} from "../../wire.ts";
import { DerivedNotifications } from "./notifications.ts";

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

function getLastInteractionTimeMs(convo: ConvoView): number {
  const timestamp = getLastInteractionTimestamp(convo);
  return timestamp ? Date.parse(timestamp) : 0;
}

export class DerivedConvos extends DerivedNotifications {
  readonly $convos = new ComputedMap((convoId: string) => this.patchStore.$patchedConvos.get(convoId));

  readonly $convoList = this.#sorted(this.dataStore.$convoList);
  readonly $convoRequestList = this.#sorted(this.dataStore.$convoRequestList);

  /** The conversation between the reader and that account alone. */
  readonly $convoForProfile = new ComputedMap((did: string) => {
    for (const convoId of this.dataStore.$convos.keys()) {
      const convo = untrack(() => this.dataStore.$convos.get(convoId));
      if (!convo || isGroupConvo(convo) || convo.members.length !== 2) continue;
      if (convo.members.some((member) => member.did === did)) return this.$convos.get(convoId);
    }
    return null;
  });

  readonly $convoMembers = new ComputedMap(
    (convoId: string) => this.dataStore.$convos.get(convoId)?.members ?? null,
  );

  /** The members, then whoever else is named in the messages: members who left, or whom a large group omits. */
  readonly $convoProfiles = new ComputedMap((convoId: string): (ChatProfile | Profile)[] => {
    const convo = this.dataStore.$convos.get(convoId);
    if (!convo) return [];
    const preferences = this.$preferences.get();
    const messages = this.dataStore.$convoMessages.get(convoId)?.messages ?? [];
    const memberDids = new Set(convo.members.map((member) => member.did));
    const namedDids = unique(
      [convo.lastMessage, convo.lastReaction, ...messages].flatMap(getInteractionProfileDids),
    );
    const others = namedDids
      .filter((did) => !memberDids.has(did))
      .map((did) => this.$hydratedProfiles.get(did))
      .filter((profile) => profile !== null);
    const members = preferences
      ? convo.members.map((member) => this.hydrateProfileLabels(member, preferences))
      : convo.members;
    return [...members, ...others];
  });

  readonly $convoMessages = new ComputedMap((convoId: string) => {
    const page = this.dataStore.$convoMessages.get(convoId);
    if (!page) return null;
    const members = this.$convoMembers.get(convoId) ?? [];
    return {
      messages: page.messages.map((message) => this.#hydrateMessage(message, members)),
      cursor: page.cursor,
    };
  });
  readonly $hydratedConvoMessages = new ComputedMap((convoId: string) => this.$convoMessages.get(convoId));

  #hydrateMessage(stored: ChatMessage, members: readonly ChatProfile[]): ChatMessage {
    const message = this.attachJoinLinkPreview(this.patchStore.$patchedMessages.get(stored.id) ?? stored);
    if (!("reactions" in message) || !message.reactions) return message;
    const reactions = filterBlockedReactions(message.reactions, members);
    return reactions === message.reactions ? message : { ...message, reactions };
  }

  /** Newest first. A conversation that the reader has left or refused is listed until the next load, but gone. */
  #sorted($page: Signal.State<PagedCollection<"convos", ConvoView> | null>) {
    return new Signal.Computed(() => {
      const convos = $page.get()?.convos.map(({ id }) => this.$convos.get(id));
      if (!convos) return null;
      const present = convos.filter((convo) => convo !== null);
      return sortBy(present, getLastInteractionTimeMs, { direction: "desc" });
    });
  }
}
