/*
 * Defines how reactions, zaps, mutes, trust scores and the search history are stored and changed.
 * `createNoteSettings` pairs each key with a format, and returns functions over the resulting
 * values. Changes to lists mostly go through `change`, whose function works on the list it is
 * handed. Switching quick zap and adding a search are also announced, after the new value is set,
 * so that listeners read the new one. The device store is read directly just for the trust score,
 * whose default can come from older switches.
 */
import { StorageKey } from "../constants/storageKeys.ts";
import type { EmojiInfo } from "../events/emojis.ts";
import type { DeviceStore } from "./deviceStore.ts";
import {
  type Format,
  flag,
  isObject,
  json,
  listOf,
  mapOf,
  parseJson,
  plainText,
  readAsNumber,
  readAsText,
  readTexts,
  wholeNumber,
} from "./formats.ts";
import type { StoredValues } from "./storedValues.ts";

const MAX_SEARCHES = 20;

function readEmoji(value: unknown): EmojiInfo | undefined {
  if (!isObject(value) || typeof value.shortcode !== "string" || typeof value.url !== "string")
    return undefined;
  const { shortcode, url, setAddress } = value;
  return { shortcode, url, ...(typeof setAddress === "string" && { setAddress }) };
}

/** A character as itself, a custom emoji as an object. */
const emojiFormat: Format<string | EmojiInfo> = {
  // The first character decides: "{" means JSON, and anything else is the reaction itself, such as
  // "+". An object without a textual shortcode and url gives undefined.
  read: (text) => (text.startsWith("{") ? readEmoji(parseJson(text)) : text),
  write: (emoji) => (typeof emoji === "string" ? emoji : JSON.stringify(emoji)),
};

/** Earlier versions had a switch for each place instead of a score. */
function readFormerTrustScore(device: DeviceStore): number {
  const switches = [
    StorageKey.HIDE_UNTRUSTED_INTERACTIONS,
    StorageKey.HIDE_UNTRUSTED_NOTIFICATIONS,
    StorageKey.HIDE_UNTRUSTED_NOTES,
  ];
  // One switch that is on is enough for 100; with all of them off or missing the score is 0.
  return switches.some((key) => device.read(key) === "true") ? 100 : 0;
}

/** What the user answers with, and what the client keeps out of sight. */
export function createNoteSettings({ keep, share, shareMap, announce }: StoredValues, device: DeviceStore) {
  const quickReaction = keep(StorageKey.QUICK_REACTION, flag(false), false);
  const reactionEmoji = keep(StorageKey.QUICK_REACTION_EMOJI, emojiFormat, "+");
  const clientTag = keep(StorageKey.ADD_CLIENT_TAG, flag(false), false);
  const minPow = keep(StorageKey.DEFAULT_MIN_POW, wholeNumber(0, 28), null);
  const zapSats = share<number>(
    StorageKey.DEFAULT_ZAP_SATS,
    {
      read: (text) => {
        // `parseInt` takes the leading digits, so "21.9" gives 21, while an empty text gives NaN
        // and thereby undefined.
        const sats = Number.parseInt(text, 10);
        return Number.isNaN(sats) ? undefined : sats;
      },
      write: String,
    },
    () => 21,
  );
  const zapComment = share(StorageKey.DEFAULT_ZAP_COMMENT, plainText, () => "Zap!");
  const quickZap = share(StorageKey.QUICK_ZAP, flag(false), () => false);
  const walletGuides = share(
    StorageKey.SHOWN_CREATE_WALLET_GUIDE_TOAST_PUBKEYS,
    json(listOf(readAsText)),
    () => [],
  );

  const mutedMentions = keep(StorageKey.HIDE_CONTENT_MENTIONING_MUTED_USERS, flag(false), false);
  const mutedWords = share(StorageKey.MUTED_WORDS, json(readTexts), () => []);
  // Asked once, when the settings are created. A score stored by then rules out the old switches
  // for as long as this object lives: should the key vanish later, the default is 0 and not a 100
  // from a switch.
  const hasTrustScore = device.read(StorageKey.MIN_TRUST_SCORE) !== null;
  const trustScore = share(StorageKey.MIN_TRUST_SCORE, wholeNumber(0, 100), () =>
    hasTrustScore ? 0 : readFormerTrustScore(device),
  );
  const trustScores = shareMap(StorageKey.MIN_TRUST_SCORE_MAP, json(mapOf(readAsNumber)));
  // Reads like any list of texts, but writes null instead of "[]" for an empty one.
  const searches = share<string[]>(
    StorageKey.SEARCH_HISTORY,
    { read: json(listOf(readAsText)).read, write: (list) => (list.length > 0 ? JSON.stringify(list) : null) },
    () => [],
  );

  return {
    getQuickReaction: quickReaction.get,
    setQuickReaction: quickReaction.set,
    getQuickReactionEmoji: reactionEmoji.get,
    setQuickReactionEmoji: reactionEmoji.set,
    getAddClientTag: clientTag.get,
    setAddClientTag: clientTag.set,
    getDefaultMinPow: minPow.get,
    setDefaultMinPow: minPow.set,

    getDefaultZapSats: zapSats.get,
    setDefaultZapSats: zapSats.set,
    getDefaultZapComment: zapComment.get,
    setDefaultZapComment: zapComment.set,
    getQuickZap: quickZap.get,
    setQuickZap: (isOn: boolean) => {
      quickZap.set(isOn);
      // It also goes with the wallet, and then the buttons have to hear of it.
      announce(StorageKey.QUICK_ZAP);
    },
    hasShownCreateWalletGuideToast: (pubkey: string) => walletGuides.get().includes(pubkey),
    markCreateWalletGuideToastAsShown: (pubkey: string) => {
      // The check spares a change when the account is in the list already. The Set is needed all
      // the same, as the list handed to `change` may be newer than the one checked.
      if (!walletGuides.get().includes(pubkey))
        walletGuides.change((pubkeys) => [...new Set([...pubkeys, pubkey])]);
    },

    getHideContentMentioningMutedUsers: mutedMentions.get,
    setHideContentMentioningMutedUsers: mutedMentions.set,
    getMutedWords: mutedWords.get,
    /** What another tab has changed at the same moment stays. */
    setMutedWords: (words: string[]) => {
      // Works out what the user changed and applies just that to the newest list. With known [a,
      // b], words [b, c] and newest [a, b, d], a goes because it was known and is no longer
      // wanted, d stays because it wasn't known here, and c is added: [b, d, c].
      const known = mutedWords.get();
      const added = words.filter((word) => !known.includes(word));
      const isKept = (word: string) => words.includes(word) || !known.includes(word);
      mutedWords.change((newest) => [...new Set([...newest.filter(isKept), ...added])]);
    },
    getMinTrustScore: () => trustScore.get() ?? 0,
    setMinTrustScore: (score: number) => {
      // A score out of range, or NaN, is dropped without an error, and the former one stays.
      if (score >= 0 && score <= 100) trustScore.set(score);
    },
    getMinTrustScoreMap: trustScores.get,
    setMinTrustScoreMap: trustScores.set,

    getSearchHistory: searches.get,
    addSearchHistory: (text: string) => {
      if (!text) return;
      // A repeated text moves to the front instead of standing there twice: adding a to [b, a]
      // gives [a, b]. A 21st text pushes the last one out.
      searches.change((list) => [text, ...list.filter((other) => other !== text)].slice(0, MAX_SEARCHES));
      // In a wide window the list can stand beside the search.
      announce(StorageKey.SEARCH_HISTORY);
    },
    removeSearchHistory: (index: number) => {
      // The index is turned into its text first, since positions may have shifted in the list that
      // `change` hands in. An index out of range gives undefined, which matches no text, so
      // nothing is removed.
      const removed = searches.get()[index];
      searches.change((list) => list.filter((text) => text !== removed));
    },
    clearSearchHistory: () => searches.set([]),
  };
}
