import { useEffect, useReducer, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { getVisibleTextLength } from "../../core/content/getVisibleTextLength.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { afterFirstPosts } from "../../core/util/firstPosts.ts";
import { lazyCode } from "../../core/util/lazyCode.ts";

const DETECTION_DELAY_MS = 1000;
const LONGEST_AUTOMATIC = 140;

/** Knows how languages are related, which no post has to be drawn for. */
const languages = lazyCode(() => import("./language.ts"), { mayBeMissing: true });

export interface PostLanguage {
  language?: string | null;
  wasDetected: boolean;
  isForeign: boolean;
  /** Whether the user wants translations below posts */
  isOffered: boolean;
  /** Short enough to be translated unasked */
  isAutomatic: boolean;
}

/** The language of a post, and whether it should be translated for the user. */
export function usePostLanguage(post: StoredStatus, mayBeAutomatic: boolean): PostLanguage {
  const { contentTranslation, contentTranslationAutoInline, contentTranslationHideLanguages } = useSnapshot(
    states.settings,
  );
  const [detected, setDetected] = useState<string | null>(null);
  const { content, emojis, language, spoilerText, sensitive, poll, card, visibility } = post;

  useEffect(() => {
    if (language || !content) return;
    const timer = setTimeout(() => {
      languages
        .load()
        .then(({ detectLang, getDetectionText }) => detectLang(getDetectionText(content, emojis)))
        .then(setDetected, () => {});
    }, DETECTION_DELAY_MS);
    return () => clearTimeout(timer);
  }, [content, language]);

  const own = language || detected;
  const checkForeign = () =>
    languages.code !== undefined &&
    languages.code.isForeignLanguage(own, contentTranslationHideLanguages) &&
    languages.code.hasTranslatableText(content, emojis);
  const isForeign = checkForeign();
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (languages.code || !own) return;
    let isWanted = true;
    afterFirstPosts()
      .then(languages.load)
      .then(
        () => isWanted && checkForeign() && redraw(undefined),
        () => {},
      );
    return () => {
      isWanted = false;
    };
  }, [own]);
  const isPlain = !spoilerText && !sensitive && !poll && !card;
  const mayTranslate =
    contentTranslation &&
    contentTranslationAutoInline &&
    mayBeAutomatic &&
    isPlain &&
    (visibility === "public" || visibility === "unlisted");
  const length = isForeign && mayTranslate ? getVisibleTextLength(content) : 0;
  return {
    language: own,
    wasDetected: !language && Boolean(detected),
    isForeign,
    isOffered: contentTranslation,
    // What only a few may read isn't sent to a stranger's service unasked.
    isAutomatic: length > 0 && length <= LONGEST_AUTOMATIC,
  };
}
