/*
 * Sends chat writes to the service and brings the stores in line with the answers. Reactions and
 * muting are shown first through patches and then take their turn in the queue; other writes
 * change the stores once the service has answered. Leaving a conversation and making a group
 * remember tries that got no answer, in state shared by the calls of one factory result, so that a
 * repeated try can recognise that the first one worked. Changes to conversations are also kept in
 * recentConvoChanges where an answer already on its way could undo them.
 */
import { isAvailableJoinLinkPreview } from "../../core/dataHelpers.ts";
import { type SignalMap, untrack } from "../../core/signals.ts";
import { getCurrentTimestamp, now } from "../../core/utils.ts";
import type { ConvoAvailability, ConvoView, JoinLinkPreview, MessageView } from "../../core/wire.ts";
import type { OutgoingMessage } from "../../network/api/chat.ts";
import { ApiError, isPassing } from "../../network/api.ts";
import type { ConvoChange } from "../dataStore.ts";
import { withLastMessage } from "../requests/convoLog.ts";
import { writeForCertain } from "../writeForCertain.ts";
import { changeCell, changeEntry, type MutationDeps, writeOptimistically } from "./deps.ts";

/** The chat service leaves the type out of its answers; the lists of messages can't do without it. */
function withType(message: MessageView) {
  return { ...message, $type: "chat.bsky.convo.defs#messageView" as const };
}

/** Between the service's clock and ours, which follows the account's server */
const CLOCK_TOLERANCE_MS = 5000;
/**
 * One request for members is made for each candidate group, and this is the most that it asks for.
 */
const MAX_MEMBERS = 100;

interface NewGroup {
  name: string;
  memberDids: readonly string[];
  labelers: string[];
}

/** Direct and group chat. */
export function createChatMutations(deps: MutationDeps) {
  const { api, dataStore, patchStore, preferencesProvider, queue } = deps;
  const {
    $convos,
    $convoList,
    $convoRequestList,
    $convoMessages,
    $messages,
    $joinLinkPreviewsByCode,
    $profileChatStatus,
  } = dataStore;

  /** Holds for a while against answers that were given without knowing of it. */
  function changeConvo(id: string, change: ConvoChange): void {
    dataStore.recentConvoChanges.add(id, change);
    changeEntry($convos, id, change);
  }

  /** Profiles and invitations name the conversation that they lead to. */
  function forgetWay<View extends ConvoAvailability | JoinLinkPreview>(
    $views: SignalMap<string, View>,
    id: string,
  ): void {
    // The keys are copied first because the loop writes to the same map. Views that don't name the
    // conversation come back as they are and cause no write.
    for (const key of untrack(() => [...$views.keys()])) {
      changeEntry($views, key, (view) =>
        "convo" in view && view.convo?.id === id ? { ...view, convo: undefined } : view,
      );
    }
  }

  /** Conversations that may have been left without an answer having come */
  const unconfirmedLeaves = new Set<string>();

  // The list tells the two uses apart: $convoRequestList for refusing a request, $convoList for
  // leaving. A page that isn't loaded is left alone.
  async function leave({ id }: Pick<ConvoView, "id">, $list: typeof $convoList): Promise<void> {
    // A request may as well have been refused on another device.
    const mayBeGone = () => $list === $convoRequestList || unconfirmedLeaves.has(id);
    // May run its callback again after a lost answer, so each run judges its own error.
    await writeForCertain(async () => {
      try {
        await api.leaveConvo(id);
      } catch (error) {
        // Who has left finds no conversation any more.
        const hasLeft = mayBeGone() && error instanceof ApiError && error.data?.error === "InvalidConvo";
        // Noted before the throw, so that a repeat within this call and a later call both take
        // InvalidConvo for success. If the answer to the first try is lost and the second gets
        // InvalidConvo, the leave completes.
        if (isPassing(error)) unconfirmedLeaves.add(id);
        if (!hasLeft) throw error;
      }
    });
    // Forgotten once it is certain. Otherwise a later InvalidConvo for the same id would pass as a
    // success without cause.
    unconfirmedLeaves.delete(id);
    // Null marks the conversation as gone, and changeEntry skips such entries, so a late change
    // can't bring it back.
    $convos.set(id, null);
    forgetWay($profileChatStatus, id);
    forgetWay($joinLinkPreviewsByCode, id);
    changeCell($list, (page) => ({ ...page, convos: page.convos.filter((convo) => convo.id !== id) }));
  }

  /** Since when a group may have been made without an answer having come */
  let unconfirmedSince: number | null = null;

  async function createGroup({ name, memberDids, labelers }: NewGroup): Promise<ConvoView> {
    // Taken before the request, because the service sets the group's time of creation while
    // handling it.
    const startedAt = now();
    try {
      return (await api.createGroupChat(name, memberDids, { labelers })).convo;
    } catch (error) {
      // The earliest of several lost tries counts. If tries at 12:00 and 12:01 both get no answer,
      // the search must still reach back to 12:00. A plain refusal made no group and is not noted.
      if (isPassing(error)) unconfirmedSince ??= startedAt;
      throw error;
    }
  }

  async function findCreatedGroup(
    { name, memberDids, labelers }: NewGroup,
    since: number,
  ): Promise<ConvoView | null> {
    // Returns the first group that matches in name, time and members, or null. The cheap checks
    // come first, so members are requested for likely candidates only.
    const { convos } = await api.listConvos({ labelers });
    for (const convo of convos) {
      const { kind } = convo;
      if (kind?.$type !== "chat.bsky.convo.defs#groupConvo" || kind.name !== name) continue;
      // With since at 12:00:10, a group from 12:00:06 still counts, as the limit is 12:00:05, and
      // one from 12:00:04 is passed over.
      if (Date.parse(kind.createdAt) < since - CLOCK_TOLERANCE_MS) continue;
      const { members } = await api.getConvoMembers(convo.id, { limit: MAX_MEMBERS });
      const dids = new Set(members.map(({ did }) => did));
      // The user is a member too but not in memberDids. One invited person therefore means two
      // members, and a group with a third is a different one.
      if (memberDids.every((did) => dids.has(did)) && dids.size === memberDids.length + 1) return convo;
    }
    return null;
  }

  /** An answer holds all reactions of the message, so answers for one message must come in order. */
  const reactionKey = (messageId: string) => `reaction-${messageId}`;

  return {
    // Nothing is shown before the answer here, and a failed request leaves the stores untouched.
    async createMessage(convoId: string, outgoing: OutgoingMessage): Promise<MessageView> {
      const message = withType(await api.sendMessage(convoId, outgoing));
      // The poll for new messages can be faster than the answer, and then knows more of it.
      if (!untrack(() => $messages.has(message.id))) $messages.set(message.id, message);
      changeEntry($convoMessages, convoId, (page) => {
        const isListed = page.messages.some(({ id }) => id === message.id);
        // Returning the same page tells changeEntry that there is nothing to write, and keeps the
        // order that the poll has set.
        return isListed ? page : { ...page, messages: [message, ...page.messages] };
      });
      changeConvo(convoId, (convo) => withLastMessage(convo, message));
      return message;
    },

    async createGroupChat(name: string, memberDids: readonly string[]): Promise<ConvoView> {
      const preferences = await untrack(() => preferencesProvider.requirePreferences());
      const labelers = preferences.getLabelerDids();
      const group = { name, memberDids, labelers };
      // The search runs just when an earlier try is in doubt, and before anything new is made. If
      // the search itself fails, the error ends the call with no group made, and the doubt remains
      // for the next try.
      const convo =
        (unconfirmedSince !== null && (await findCreatedGroup(group, unconfirmedSince))) ||
        (await createGroup(group));
      unconfirmedSince = null;
      dataStore.setConvo(convo);
      return convo;
    },

    /** Joined at once, or asked to be let in: the invitation shows which. */
    async requestJoinGroupChat(code: string): Promise<{ status?: string; convo?: ConvoView }> {
      const answer = await api.requestJoinGroupChat(code);
      const convo = answer.status === "joined" ? answer.convo : undefined;
      // The preview is changed only if it is loaded, available and for this code. Joining adds the
      // conversation, while any other answer marks the request as made now.
      changeEntry($joinLinkPreviewsByCode, code, (preview) => {
        if (!isAvailableJoinLinkPreview(preview) || preview.code !== code) return preview;
        return convo
          ? { ...preview, convo }
          : { ...preview, viewer: { ...preview.viewer, requestedAt: getCurrentTimestamp() } };
      });
      if (convo) dataStore.setConvo(convo);
      return answer;
    },

    async acceptConvo(convo: ConvoView): Promise<ConvoView> {
      await api.acceptConvo(convo.id);
      const accept: ConvoChange = (view) => ({ ...view, status: "accepted" });
      // Remembered before the store is written, so that a list requested earlier can't turn the
      // conversation back into a request.
      dataStore.recentConvoChanges.add(convo.id, accept);
      // The stored conversation may be newer than the one on the screen, for instance in its
      // unread count. The argument serves when none is stored.
      const accepted = accept(untrack(() => $convos.get(convo.id)) ?? convo);
      dataStore.setConvo(accepted);
      return accepted;
    },
    leaveConvo: (convo: Pick<ConvoView, "id">): Promise<void> => leave(convo, $convoList),
    rejectConvo: (convo: Pick<ConvoView, "id">): Promise<void> => leave(convo, $convoRequestList),

    // Unlike reactions, an outdated tap is still sent: the task ignores what the queue tells it.
    // Muting and then unmuting makes two requests, in that order.
    async setConvoMuted({ id }: Pick<ConvoView, "id">, muted: boolean): Promise<void> {
      const patchId = patchStore.addConvoPatch(id, { type: "setConvoMuted", muted });
      const write = async () => {
        await (muted ? api.muteConvo(id) : api.unmuteConvo(id));
        // Written before the patch is removed, so the view doesn't fall back in between. On
        // failure this isn't reached, and removing the patch brings back the stored state.
        changeConvo(id, (convo) => ({ ...convo, muted }));
      };
      await untrack(() => queue.run(`mute-convo-${id}`, () => writeForCertain(write))).finally(() =>
        patchStore.removeConvoPatch(id, patchId),
      );
    },

    /**
     * Effects call this, so nothing that it reads subscribes them. `alsoWhenRead` tells the service of
     * messages that came while the conversation was open and were never counted here.
     */
    async markConvoAsRead(
      convoId: string,
      { alsoWhenRead = false }: { alsoWhenRead?: boolean } = {},
    ): Promise<void> {
      // An unknown or departed conversation ends here without a request, also with alsoWhenRead.
      const convo = untrack(() => $convos.get(convoId));
      if (!convo || (!convo.unreadCount && !alsoWhenRead)) return;
      await untrack(() => api.markConvoAsRead(convoId));
      // Works on the conversation as it is after the wait, since other fields may have changed
      // meanwhile. A count of 0 needs no write.
      changeEntry($convos, convoId, (latest) =>
        latest.unreadCount ? { ...latest, unreadCount: 0 } : latest,
      );
    },

    // The key puts all changes to this message in one line, while the relation names the single
    // emoji. A newer tap thus makes just an older one on the same emoji pointless.
    addMessageReaction: (convoId: string, messageId: string, value: string, userDid: string): Promise<void> =>
      writeOptimistically(deps, {
        key: reactionKey(messageId),
        relation: `${messageId}-${value}`,
        patch: () => {
          const reaction = { createdAt: getCurrentTimestamp(), sender: { did: userDid }, value };
          const id = patchStore.addMessagePatch(messageId, { type: "addReaction", reaction });
          return () => patchStore.removeMessagePatch(messageId, id);
        },
        // The stores are written right after the answer without another wait, and the patch goes
        // after that.
        write: async () => {
          const message = withType(await api.addMessageReaction(convoId, messageId, value));
          $messages.set(messageId, message);
          const { reactions = [] } = message;
          const own = reactions.find((one) => one.sender.did === userDid && one.value === value);
          // The answer may lack the user's own reaction, and then the last one listed stands in.
          // With no reactions at all the conversation is left as it is.
          const reaction = own ?? reactions.at(-1);
          if (!reaction) return;
          const lastReaction = {
            $type: "chat.bsky.convo.defs#messageAndReactionView" as const,
            message,
            reaction,
          };
          changeEntry($convos, convoId, (convo) => ({ ...convo, lastReaction }));
        },
      }),

    removeMessageReaction: (
      convoId: string,
      messageId: string,
      value: string,
      userDid: string,
    ): Promise<void> =>
      writeOptimistically(deps, {
        key: reactionKey(messageId),
        relation: `${messageId}-${value}`,
        patch: () => {
          const id = patchStore.addMessagePatch(messageId, {
            type: "removeReaction",
            currentUserDid: userDid,
            value,
          });
          return () => patchStore.removeMessagePatch(messageId, id);
        },
        // The answer replaces the whole message, including what others have added meanwhile.
        write: async () => {
          $messages.set(messageId, withType(await api.removeMessageReaction(convoId, messageId, value)));
          changeEntry($convos, convoId, (convo) => {
            const { lastReaction, ...rest } = convo;
            // Message, value and sender must all match. If the last reaction is somebody else's 👍,
            // or the user's own 🎉 on another message, the conversation comes back unchanged and
            // isn't written.
            const isRemoved =
              lastReaction?.message.id === messageId &&
              lastReaction.reaction.value === value &&
              lastReaction.reaction.sender.did === userDid;
            return isRemoved ? rest : convo;
          });
        },
      }),
  };
}
