import { useEffect, useState } from "preact/hooks";
import type { EmojiPicture } from "../../content/customEmoji.ts";
import { lazyCode } from "../../util/lazyCode.ts";
import { CustomEmoji } from "./CustomEmoji.tsx";

const remoteEmojis = lazyCode(() => import("./remoteEmojis.ts"));

const SHORTCODE = /:([\w+-]+):/g;

export interface EmojiTextProps {
  text?: string | null;
  emojis?: readonly EmojiPicture[];
  /** No motion, also for those who don't mind any */
  staticEmoji?: boolean;
  /** The account or post whose own server may know the emoji that are missing */
  resolverURL?: string | null;
}

/** Nobody reads more, and the page would stand still over them. */
const MAX_PIECES = 1000;

function emojify(text: string, emojis: readonly EmojiPicture[], isStatic: boolean) {
  const known = new Map(emojis.map((emoji) => [emoji.shortcode, emoji]));
  const shortcodes = [...known.keys()].filter(Boolean).map((shortcode) => shortcode.replace(/\W/g, "\\$&"));
  if (shortcodes.length === 0) return text;
  const pieces = text.split(new RegExp(`:(${shortcodes.join("|")}):`));
  if (pieces.length > MAX_PIECES) return text;
  return pieces.map((piece, position) => {
    const emoji = position % 2 === 1 && known.get(piece);
    if (!emoji) return piece;
    const { url, staticUrl } = emoji;
    return (
      <CustomEmoji
        key={position}
        alt={piece}
        url={isStatic ? staticUrl || url : url}
        staticUrl={isStatic ? undefined : staticUrl}
      />
    );
  });
}

/** Draws the text without its shortcodes until the other server has answered. */
function ResolvedEmojiText({ text, emojis, staticEmoji, resolverURL }: ResolvedProps) {
  const [fetched, setFetched] = useState(() => remoteEmojis.code?.getRemoteEmojis(resolverURL, text));

  useEffect(() => {
    if (fetched) return;
    let isWanted = true;
    remoteEmojis
      .load()
      .then(({ fetchRemoteEmojis }) => fetchRemoteEmojis(resolverURL, text))
      .then((answer) => isWanted && setFetched(answer))
      .catch(() => {});
    return () => {
      isWanted = false;
    };
  }, [resolverURL, fetched]);

  if (!fetched) return <>{text.replace(SHORTCODE, "")}</>;
  const known = new Set(emojis.map(({ shortcode }) => shortcode));
  const missing = fetched.filter(({ shortcode }) => !known.has(shortcode));
  return <>{emojify(text, [...missing, ...emojis], staticEmoji)}</>;
}

interface ResolvedProps {
  text: string;
  emojis: readonly EmojiPicture[];
  staticEmoji: boolean;
  resolverURL: string;
}

/** A name or another short text with pictures in place of its shortcodes. */
export function EmojiText({ text, emojis = [], staticEmoji = false, resolverURL }: EmojiTextProps) {
  if (!text) return null;
  if (!text.includes(":")) return <>{text}</>;
  const isMissing = ([, found]: RegExpMatchArray) => emojis.every(({ shortcode }) => shortcode !== found);
  if (!resolverURL || ![...text.matchAll(SHORTCODE)].some(isMissing)) {
    return <>{emojify(text, emojis, staticEmoji)}</>;
  }
  // Another account starts anew, or one person's emoji would stand in another's name; so does another text.
  return <ResolvedEmojiText key={`${resolverURL} ${text}`} {...{ text, emojis, staticEmoji, resolverURL }} />;
}
