import { useMemo, useState } from "react";
import { useTranslation } from "../../providers/contexts/TranslationContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useTranslationOffer } from "../../providers/translation/useTranslationOffer.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { isValidPubkey, userIdToPubkey } from "../../services/events/userIds.ts";
import { Emoji } from "../../ui/emoji/Emoji.tsx";
import { useReadPart, useShownSlices } from "../content/useShownSlices.ts";
import { ExternalLink } from "../inline/ExternalLink.tsx";
import { HashtagLink } from "../inline/HashtagLink.tsx";
import { InlineMention } from "../inline/InlineMention.tsx";
import { RelayUrlLink } from "../inline/RelayUrlLink.tsx";
import { type ContentNode, getNodeCode } from "../tokens/contentNode.ts";
import { parseContent } from "../tokens/parseContent.ts";
import {
  bareMentionParser,
  emojiParser,
  hashtagParser,
  mentionParser,
  urlParser,
  websocketUrlParser,
} from "../tokens/parsers.ts";
import { sliceForDrawing } from "../tokens/sliceNodes.ts";
import { tellTranslationFailure } from "../translation/tellTranslationFailure.ts";
import "./ProfileAbout.css";

const PARSERS = [mentionParser, websocketUrlParser, urlParser, bareMentionParser, hashtagParser, emojiParser];

interface ProfileAboutProps {
  /** Also the component's key: a translation belongs to one text. */
  about: string;
  emojis?: EmojiInfo[] | undefined;
  /** Of the text alone. */
  className?: string | undefined;
}

/** What somebody says of himself, translated when the reader wishes. */
export function ProfileAbout({ about, emojis = [], className }: ProfileAboutProps) {
  const [translated, setTranslated] = useState<string>();
  const hasOffer = useTranslationOffer(about);
  const read = useReadPart(translated ?? about);
  const slices = useMemo(() => sliceForDrawing(parseContent(read, PARSERS)), [read]);
  const { shownCount, endsInDots } = useShownSlices(slices.length);
  return (
    <div className="profile-about">
      <div className={className} dir="auto">
        {slices
          .slice(0, shownCount)
          .flat()
          .map((node, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text never change places
            <AboutPiece key={index} node={node} emojis={emojis} />
          ))}
        {endsInDots && "..."}
      </div>
      {hasOffer && (
        <TranslateLine about={about} isTranslated={translated !== undefined} onChange={setTranslated} />
      )}
    </div>
  );
}

function AboutPiece({ node, emojis }: { node: ContentNode; emojis: EmojiInfo[] }) {
  switch (node.type) {
    case "images":
      return node.data.join(" ");
    case "url":
      return <ExternalLink url={node.data} justOpenLink />;
    case "websocket-url":
      return <RelayUrlLink url={node.data} />;
    case "hashtag":
      return <HashtagLink hashtag={node.data} />;
    case "mention": {
      const code = getNodeCode(node.data);
      return isValidPubkey(userIdToPubkey(code)) ? <InlineMention userId={code} /> : node.data;
    }
    case "emoji": {
      const emoji = emojis.find(({ shortcode }) => `:${shortcode}:` === node.data);
      return emoji ? <Emoji emoji={emoji} /> : node.data;
    }
    default:
      return node.data;
  }
}

interface TranslateLineProps {
  about: string;
  isTranslated: boolean;
  onChange: (translated: string | undefined) => void;
}

function TranslateLine({ about, isTranslated, onChange }: TranslateLineProps) {
  const t = useMessages();
  const { translateText } = useTranslation();
  const [isTranslating, setIsTranslating] = useState(false);

  async function handleTranslate() {
    setIsTranslating(true);
    try {
      onChange(await translateText(about));
    } catch (error) {
      tellTranslationFailure(error);
    } finally {
      setIsTranslating(false);
    }
  }

  if (isTranslating) return <span className="profile-about-status">{t("Translating...")}</span>;
  return (
    <button
      type="button"
      className="profile-about-translate"
      onClick={(event) => {
        event.stopPropagation();
        if (isTranslated) onChange(undefined);
        else handleTranslate();
      }}
    >
      {t(isTranslated ? "Show original" : "Translate")}
    </button>
  );
}
