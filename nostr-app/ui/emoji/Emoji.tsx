import { useSetAtom } from "jotai";
import { Heart, ImageOff } from "lucide-react";
import { useEffect, useState } from "react";
import { emojiDetailAtom } from "../../providers/contexts/emojiDetailAtom.ts";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { recentEmojiStore } from "../../services/emoji/recentEmojiStore.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { listenOnline } from "../../services/util/online.ts";
import { isInsecureUrl } from "../../services/util/urlTests.ts";
import { joinClasses } from "../joinClasses.ts";
import "./Emoji.css";

interface EmojiProps {
  emoji: string | EmojiInfo;
  classNames?: { img?: string; text?: string };
  /** A press shows the details of a custom emoji. */
  clickable?: boolean;
}

/** A character, a like ("+") or a custom emoji. */
export function Emoji({ emoji, classNames = {}, clickable = false }: EmojiProps) {
  if (emoji === "+") return <Heart className={joinClasses("emoji-like", classNames.img)} aria-hidden />;
  if (typeof emoji === "string")
    return <span className={joinClasses("emoji-text", classNames.text)}>{emoji}</span>;
  // The key mounts a new component for a new address, so that one picture's broken state never
  // sticks to the next.
  return <CustomEmoji key={emoji.url} emoji={emoji} classNames={classNames} clickable={clickable} />;
}

/** Addresses that had no picture the last time. */
const brokenUrls = new Set<string>();

function CustomEmoji({ emoji, classNames = {}, clickable }: EmojiProps & { emoji: EmojiInfo }) {
  const { shortcode, url } = emoji;
  const { allowInsecureConnection } = useUserPreferences();
  const showDetails = useSetAtom(emojiDetailAtom);
  const [isBroken, setIsBroken] = useState(() => brokenUrls.has(url));
  const name = `:${shortcode}:`;

  useEffect(() => {
    if (!isBroken) return;
    return listenOnline(() => {
      brokenUrls.delete(url);
      setIsBroken(false);
    });
  }, [isBroken, url]);

  function handleError() {
    setIsBroken(true);
    // Without a network no picture comes.
    if (!navigator.onLine) return;
    brokenUrls.add(url);
    recentEmojiStore.markBroken(url);
  }

  // An insecure address that the preferences forbid never reaches an img element, so nothing is
  // requested from it.
  if (isBroken || (isInsecureUrl(url) && !allowInsecureConnection)) {
    // A caller that gives a text class gets the shortcode as words in place of the icon.
    if (classNames.text) return <span className={classNames.text}>{name}</span>;
    return (
      <span className={joinClasses("emoji-picture emoji-missing", classNames.img)} title={name}>
        <ImageOff aria-hidden />
      </span>
    );
  }
  const picture = (
    <img
      src={url}
      alt={name}
      draggable={false}
      decoding="async"
      // Sets have hundreds of them.
      loading="lazy"
      className={joinClasses("emoji-picture", classNames.img)}
      onLoad={() => brokenUrls.delete(url)}
      onError={handleError}
    />
  );
  if (!clickable) return picture;
  return (
    <button type="button" className="emoji-button" title={name} onClick={() => showDetails(emoji)}>
      {picture}
    </button>
  );
}
