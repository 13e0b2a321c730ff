import type { mastodon } from "masto";
import { useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { isSameURL } from "../../core/content/isSameURL.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { MathBlock } from "../../core/kit/math/MathBlock.tsx";
import { EmojiText } from "../../core/kit/people/EmojiText.tsx";
import { useTruncated } from "../../core/kit/view/useTruncated.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { getPreferences } from "../../core/storage/preferences.ts";
import { getMediaPreference } from "../media/getMediaPreference.ts";
import { MediaFirstContainer } from "../media/MediaFirstContainer.tsx";
import { Card } from "./Card.tsx";
import { getEmbedAddress } from "./getEmbedAddress.ts";
import { CollectionCard, PostPoll, TranslationBlock } from "./lateParts.tsx";
import { PostContent } from "./PostContent.tsx";
import { PostMedia } from "./PostMedia.tsx";
import type { PostFacts } from "./postFacts.ts";
import { QuoteContainer } from "./Quotes.tsx";
import { StatusTags } from "./StatusTags.tsx";
import type { StatusViewProps } from "./StatusView.tsx";
import { statusToText } from "./statusToText.ts";
import type { PostLanguage } from "./usePostLanguage.ts";

type Collection = mastodon.v1.Collection & { url?: string | null };

const MAX_COLLECTIONS = 4;
/** Nobody warns at such length, and the page would stand still over more. */
const LONGEST_WARNING = 10_000;

export interface PostBodyProps extends StatusViewProps {
  post: StoredStatus;
  instance: string;
  facts: PostFacts;
  /** Names of the filters that cover the media */
  blurred?: string;
  language: PostLanguage;
  isTranslating: boolean;
  keepStored: () => void;
}

/** Which parts of a post lie face down, and how the user turns them. */
function useCovers({ post, previewMode, blurred }: PostBodyProps) {
  const opensSpoilers = Boolean(getPreferences()["reading:expand:spoilers"]);
  const mediaPreference = getMediaPreference();
  const isOpened = useEntry(states.spoilers, post.id);
  const isMediaOpened = useEntry(states.spoilersMedia, post.id);
  const showsAll = mediaPreference === "show_all" && !blurred;
  const isCovered = Boolean(post.spoilerText || post.sensitive || blurred || mediaPreference === "hide_all");
  const isTextOpen = Boolean(previewMode || opensSpoilers || isOpened);
  const isMediaOpen = Boolean(previewMode || showsAll || isMediaOpened);
  const hasMedia = Boolean(post.mediaAttachments?.length);
  /** Otherwise the button of the warning turns everything. */
  const isMediaApart = !previewMode && !showsAll && (!post.spoilerText || opensSpoilers);
  /** A warning text covers the card with the rest. */
  const coversCard = Boolean(blurred || (post.sensitive && !post.spoilerText));

  return {
    isCovered,
    isTextOpen,
    isMediaOpen,
    isCardCovered: coversCard && !isMediaOpen,
    isSpoilerFixed: Boolean(previewMode || opensSpoilers),
    hasMediaButton: isMediaApart && hasMedia && isCovered,
    hasCardButton: isMediaApart && coversCard,
    toggleText() {
      states.spoilers[post.id] = !isOpened;
      if (!opensSpoilers) states.spoilersMedia[post.id] = !isOpened;
    },
    toggleMedia() {
      states.spoilersMedia[post.id] = !isMediaOpened;
    },
  };
}

interface CoverButtonProps {
  class: string;
  isOpen: boolean;
  label: string;
  onClick: () => void;
}

const CoverButton = ({ class: className, isOpen, label, onClick }: CoverButtonProps) => (
  <button
    type="button"
    class={`btn plain small ${className}${isOpen ? " spoiling" : ""}`}
    aria-expanded={isOpen}
    onClick={(event) => {
      event.preventDefault();
      event.stopPropagation();
      onClick();
    }}
  >
    <Icon icon={isOpen ? "eye-open" : "eye-close"} size="s" /> {isOpen ? t("Show less") : label}
  </button>
);

interface CoveredProps extends PostBodyProps {
  covers: ReturnType<typeof useCovers>;
}

const MediaButton = ({ covers, blurred }: CoveredProps) => (
  <CoverButton
    class="spoiler-media-button"
    isOpen={covers.isMediaOpen}
    label={blurred ? `${t("Filtered: {0}", [blurred])} ${t("Show media")}` : t("Show media")}
    onClick={covers.toggleMedia}
  />
);

/** Everything of a post between its author's name and its actions. */
export function PostBody(props: PostBodyProps) {
  const { post, instance, size, quoted = 0, withinContext, previewMode, language, isTranslating } = props;
  const { spoilerText, content, emojis, poll, mediaAttachments } = post;
  const covers = useCovers(props);
  const spoilerRef = useTruncated<HTMLDivElement>();
  const contentRef = useTruncated<HTMLDivElement>();
  const textRef = useRef<HTMLDivElement>(null);
  const [drawing, setDrawing] = useState(0);
  const isLarge = size === "l";
  const isCompact = !isLarge && !withinContext;
  const isTextCovered = Boolean(spoilerText) && !covers.isTextOpen;
  const isMediaFirst = Boolean(props.mediaFirst && mediaAttachments?.length);
  const text = content && (
    <div ref={contentRef} class="content" data-read-more={t("Read more →")}>
      <div ref={textRef} key={drawing}>
        <PostContent post={post} instance={instance} previewMode={previewMode} />
      </div>
    </div>
  );

  return (
    <div
      class={[
        "content-container",
        covers.isCovered && "has-spoiler",
        covers.isTextOpen && "show-spoiler",
        covers.isMediaOpen && "show-media",
      ]
        .filter(Boolean)
        .join(" ")}
    >
      {(spoilerText || (isMediaFirst && post.sensitive)) && (
        <>
          <div
            ref={spoilerRef}
            class="content spoiler-content"
            lang={post.language ?? undefined}
            dir="auto"
            data-read-more={t("Read more →")}
          >
            <EmojiText text={spoilerText?.slice(0, LONGEST_WARNING)} emojis={emojis} />
          </div>
          {covers.isSpoilerFixed ? (
            <div class="spoiler-divider">
              <Icon icon="eye-open" size="s" /> {t("Content warning")}
            </div>
          ) : (
            <CoverButton
              class="spoiler-button"
              isOpen={covers.isTextOpen}
              label={t("Show content")}
              onClick={covers.toggleText}
            />
          )}
        </>
      )}
      {isMediaFirst ? (
        <div class="covered" inert={covers.isCovered && !covers.isTextOpen}>
          <MediaFirstContainer
            mediaAttachments={mediaAttachments}
            language={language.language}
            postID={post.id}
            instance={instance}
          />
          {text}
        </div>
      ) : (
        <>
          <div class="covered" inert={isTextCovered}>
            {text}
            {content && (
              <MathBlock
                content={content}
                contentRef={textRef}
                onRevert={() => setDrawing((count) => count + 1)}
              />
            )}
            {poll && <PostPoll {...props} poll={poll} />}
            {(isTranslating || (props.enableTranslate && language.isForeign) || language.isAutomatic) &&
              content && (
                <TranslationBlock
                  forceTranslate={isTranslating || language.isAutomatic}
                  mini={isCompact}
                  sourceLanguage={language.language}
                  autoDetected={language.wasDetected}
                  text={statusToText(post, { maskCustomEmojis: true, maskURLs: true, hideInlineQuote: true })}
                />
              )}
          </div>
          {covers.hasMediaButton && <MediaButton {...props} covers={covers} />}
          {Boolean(mediaAttachments?.length) && (
            <div class="post-media" inert={covers.isCovered && !covers.isMediaOpen}>
              <PostMedia {...props} />
            </div>
          )}
          <div class="covered" inert={isTextCovered}>
            <QuoteContainer
              id={post.id}
              instance={instance}
              level={quoted}
              collapsed={isCompact}
              fallbackQuote={post.quote}
            />
            <Attached {...props} covers={covers} />
            {size !== "s" && <StatusTags tags={post.tags} content={content ?? ""} />}
          </div>
        </>
      )}
    </div>
  );
}

/** A link's card or the collections that a post names, when nothing else is attached to it. */
function Attached(props: CoveredProps) {
  const { post, instance, size, covers } = props;
  const quotes = useEntry(states.statusQuotes, statusKey(post.id, instance));
  const { card, poll, mediaAttachments, url, uri, account } = post;
  if (poll || mediaAttachments?.length || quotes?.length) return null;
  const { taggedCollections: collections = [] } = post as { taggedCollections?: Collection[] };
  const linked = collections.find((collection) => isSameURL(collection.url, card?.url));

  if (!linked && card && /^https/i.test(card.url)) {
    const authors = ("authors" in card ? card.authors : []) as { account?: { url?: string } | null }[];
    const hasPicture = Boolean(card.image || getEmbedAddress(card.html)) || /photo|video/.test(card.type);
    return (
      <>
        {covers.hasCardButton && hasPicture && <MediaButton {...props} />}
        <Card
          key={card.url}
          card={covers.isCardCovered ? { ...card, type: "link", image: null, html: "" } : card}
          instance={clientApi().instance}
          postInstance={instance}
          selfReferential={isSameURL(card.url, url) || isSameURL(card.url, uri)}
          selfAuthor={authors?.some((author) => isSameURL(author.account?.url, account.url))}
        />
      </>
    );
  }
  const shown = linked ? [linked, ...collections.filter((one) => one !== linked)] : collections;
  if (shown.length === 0) return null;
  return (
    <div class="collections-container">
      {shown.slice(0, MAX_COLLECTIONS).map((collection) => (
        <CollectionCard
          key={collection.id}
          collection={collection}
          instance={instance}
          size={size === "l" ? "l" : undefined}
          creatorAccount={collection.accountId === account.id ? account : undefined}
        />
      ))}
    </div>
  );
}
