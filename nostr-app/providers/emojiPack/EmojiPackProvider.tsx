/*
 * Gives components the actions that change the user's emoji list and emoji sets, and the
 * coordinates of the sets that the list names. Changes of the list go through changeList, where a
 * function from emojiTags turns the tags into new ones and changeOwnList has them saved. A set is
 * an event of its own: publishSet publishes and caches it, and the list then has to name it.
 * Actions read the account through getNostr when they are called, and failures end in a message
 * instead of an exception.
 */
import type { NostrEvent } from "nostr-tools/core";
import { Emojisets, UserEmojiList } from "nostr-tools/kinds";
import { type ReactNode, useMemo } from "react";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { DraftEvent } from "../../services/events/draftEvent.ts";
import { parseEmojiSet, parseUserEmojiList } from "../../services/events/emojis.ts";
import { createEmojiSetDraftEvent, createUserEmojiListDraftEvent } from "../../services/events/listDrafts.ts";
import { getDTagValue } from "../../services/events/tags.ts";
import { clientService, emojiService } from "../../services/singletons.ts";
import { type EmojiPack, EmojiPackContext, type EmojiSetContent } from "../contexts/EmojiPackContext.ts";
import { type NostrValue, useNostr } from "../contexts/NostrContext.ts";
import { guardAccount } from "../guardAccount.ts";
import { useLatest } from "../hooks/useLatest.ts";
import { changeOwnList } from "../ownListChange.ts";
import { showFailure } from "../showFailure.ts";
import {
  addEmoji,
  addSet,
  isTagOfSet,
  removeEmoji,
  removeSet,
  renameEmoji,
  replaceEmojis,
} from "./emojiTags.ts";

/** Sets also hold pictures, descriptions and what other clients write. */
const SET_TAG_NAMES = ["d", "title", "emoji"];

/**
 * Three versions meet here: `startedFrom` is what the editor opened with, `content` what the user
 * made of it, and `newest` what is published by now. With emoji a, b at the start, a, c wanted and
 * a, b, d published, the draft holds a, c, d: b was removed here, while d came from elsewhere.
 */
function createSetDraft(
  newest: NostrEvent,
  content: EmojiSetContent,
  startedFrom: EmojiSetContent,
): DraftEvent {
  // A title that the user left alone gives way to the newest one. Opened as "Cats" and since
  // renamed "Lions" elsewhere, the set stays "Lions" unless the user typed something else.
  const isRenamed = content.title !== startedFrom.title;
  const title = (!isRenamed && parseEmojiSet(newest).title) || content.title;
  const draft = createEmojiSetDraftEvent([], title, getDTagValue(newest), newest.content);
  const emojiTags = newest.tags.filter(([name]) => name === "emoji");
  const otherTags = newest.tags.filter(([name = ""]) => !SET_TAG_NAMES.includes(name));
  // The draft was built without emoji, so the published emoji tags are put in first: replaceEmojis
  // needs them to find later additions and to reuse whole tags.
  const tags = replaceEmojis([...draft.tags, ...emojiTags], content.emojis, startedFrom.emojis);
  return { ...draft, tags: [...tags, ...otherTags] };
}

/** Signs and publishes a set, and makes it the one that every screen shows. */
async function publishSet({ publish }: NostrValue, draft: DraftEvent): Promise<NostrEvent> {
  const set = await publish(draft);
  clientService.addEventToCache(set);
  await clientService.updateEmojiSetCache(set);
  return set;
}

/**
 * Without a list no set counts as listed, which sends an edited set through addToList.
 */
const isListed = ({ userEmojiListEvent }: NostrValue, set: NostrEvent): boolean =>
  userEmojiListEvent?.tags.some(isTagOfSet(set)) ?? false;

function createActions(getNostr: () => NostrValue): Omit<EmojiPack, "emojiPackCoordinateSet"> {
  /** Whether the list is as wanted now. */
  async function changeList(
    whatFailed: string,
    change: (tags: string[][]) => string[][] | undefined,
  ): Promise<boolean> {
    const nostr = getNostr();
    // Turns true only in `update`; a failure before that leaves it false for the caller.
    let isDone = false;
    try {
      await changeOwnList(nostr, {
        kind: UserEmojiList,
        change,
        createDraft: createUserEmojiListDraftEvent,
        async update(event) {
          // Set before the wait, so the answer stays true even if taking over the event then
          // fails.
          isDone = true;
          await nostr.updateUserEmojiListEvent(event);
        },
      });
    } catch (error) {
      showFailure(lookupMessage(whatFailed), error);
    }
    return isDone;
  }
  async function addToList(set: NostrEvent): Promise<boolean> {
    // An event of another kind is turned down with false before anything is published.
    return set.kind === Emojisets && changeList("Failed to add emoji pack", (tags) => addSet(tags, set));
  }
  const refreshCustomEmojis = () => emojiService.init(getNostr().userEmojiListEvent);

  return {
    async addEmojiPack(set) {
      await addToList(set);
    },
    async removeEmojiPack(set) {
      await changeList("Failed to remove emoji pack", (tags) => removeSet(tags, set));
    },
    async addStandaloneEmoji(emoji) {
      await changeList("Failed to add emoji", (tags) => addEmoji(tags, emoji));
    },
    async removeStandaloneEmoji(emoji) {
      await changeList("Failed to remove emoji", (tags) => removeEmoji(tags, emoji));
    },
    async editStandaloneEmoji(emoji, newShortcode) {
      await changeList("Failed to edit emoji", (tags) => renameEmoji(tags, emoji, newShortcode));
    },
    setStandaloneEmojis: (emojis, startedFrom) =>
      changeList("Failed to save emojis", (tags) => replaceEmojis(tags, emojis, startedFrom)),

    async createEmojiSet(title, emojis, d) {
      const nostr = getNostr();
      if (!nostr.pubkey) return undefined;
      try {
        const set = await publishSet(nostr, createEmojiSetDraftEvent(emojis, title, d));
        // Without the list its maker would never see it again. The next try gives the same set.
        return (await addToList(set)) ? set : undefined;
      } catch (error) {
        showFailure(lookupMessage("Failed to create emoji set"), error);
        return undefined;
      }
    },

    async editEmojiSet(edited, content, startedFrom) {
      const nostr = getNostr();
      const { pubkey, followAccount } = nostr;
      if (!pubkey || edited.pubkey !== pubkey) return undefined;
      // Taken before the first wait, to hold on to the account that began the edit; `save` checks
      // it just before publishing.
      const checkAccount = guardAccount(followAccount);
      try {
        const set = await clientService.changeOwnEvent({
          pubkey,
          kind: Emojisets,
          d: getDTagValue(edited),
          // Where no newer version is found, the set that the editor was given serves as the base.
          change: (newest) => createSetDraft(newest ?? edited, content, startedFrom),
          save(draft) {
            checkAccount();
            return publishSet(nostr, draft);
          },
        });
        if (!set) return undefined;
        // The list is read afresh, as it may have changed during publishing. A listed set keeps
        // its coordinate when edited, so the list needs no new version and only the emoji service
        // has to start again from it.
        await (isListed(getNostr(), set) ? refreshCustomEmojis() : addToList(set));
        return set;
      } catch (error) {
        showFailure(lookupMessage("Failed to edit emoji set"), error);
        return undefined;
      }
    },

    refreshCustomEmojis,
  };
}

/** The one place that changes the user's custom emoji and emoji sets. */
export function EmojiPackProvider({ children }: { children: ReactNode }) {
  const nostr = useNostr();
  const getNostr = useLatest(nostr);
  // Depends on the getter alone, so a new account or list doesn't call for new actions.
  const actions = useMemo(() => createActions(getNostr), [getNostr]);
  const { userEmojiListEvent } = nostr;
  const value = useMemo(() => {
    const coordinates = userEmojiListEvent ? parseUserEmojiList(userEmojiListEvent).emojiSetPointers : [];
    return { ...actions, emojiPackCoordinateSet: new Set(coordinates) };
  }, [actions, userEmojiListEvent]);
  return <EmojiPackContext value={value}>{children}</EmojiPackContext>;
}
