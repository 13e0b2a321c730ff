/*
 * Draws the short preview of a post in the catch-up list: its words or its spoiler first, then a
 * strip of tags and small pictures. Post HTML passes through `readContent`, which turns it into
 * one run of text and simple markup, and `Content` sets the result as inner HTML.
 * `CatchupPostPeek` settles once, from the filter, the post's warnings and the reader's
 * preferences, whether text and media may show, and the markup follows those flags. A quoted post
 * lends its text and emojis, and its media where the post has none.
 */
import { useMemo, useState } from "preact/hooks";
import { supportsNativeQuote } from "../../core/api/features.ts";
import type { EmojiPicture } from "../../core/content/customEmoji.ts";
import { emojifyNodes } from "../../core/content/emojifyText.ts";
import type { FilterDecision } from "../../core/content/filters.ts";
import { parseSafely } from "../../core/content/sanitizeHTML.ts";
import { getPlainQuote, statusPeek } from "../../core/content/statusPeek.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import type { StoredStatus } from "../../core/state/states.ts";
import { getPreferences } from "../../core/storage/preferences.ts";
import { getMediaPreference } from "../media/getMediaPreference.ts";
import type { Attachment } from "../media/mediaKind.ts";

const SIZE_PX = 48;
/** Whatever begins a new line in a post; here all stands in one. */
const LINES = "p, div, blockquote, li, pre, h1, h2, h3, h4, h5, h6, br";
/**
 * The keys double as the list of types that `Thumbnail` draws as a picture, while the values stand
 * in for media that must stay covered.
 */
const HIDDEN_MARKS: Record<string, string> = { image: "🖼", gifv: "🎞️", video: "📹", audio: "🎵" };

/** How long a wide picture takes to pass through its small frame */
function getAnimationDuration(width = 0, height = 0): string {
  // The longer side divided by 100, kept within 5 and 120 seconds: 1600 by 900 gives 16s, 300 by
  // 200 gives 5s, and a side of 20,000 gives 120s. Unknown sizes count as 0 and so give 5s.
  return `${Math.min(120, Math.max(5, Math.max(width, height) / 100))}s`;
}

/** Two lines are seen of a text, and the page would stand still over one as long as a book. */
const LONGEST = 10_000;

/** Text for a line that is one link itself: other links in it become words. */
function readContent(html: string, emojis: readonly EmojiPicture[]): string {
  // The cut counts markup as well as words, and comes before parsing, so that it bounds the work
  // of every step below.
  const nodes = parseSafely(html.slice(0, LONGEST));
  for (const link of nodes.querySelectorAll("a")) link.replaceWith(...link.childNodes);
  for (const image of nodes.querySelectorAll("img")) image.remove();
  // These parts go with their words, unlike the links, whose words stay. Mastodon marks the hidden
  // ends of a long address as `invisible`, and they would turn up in the line again.
  for (const part of nodes.querySelectorAll(".quote-inline, .invisible")) part.remove();
  // Without the space, `<p>one</p><p>two</p>` would read "onetwo" once both stand in one row.
  for (const line of nodes.querySelectorAll(LINES)) line.after(" ");
  // Must follow the loop that removes images, or pictures put in here for emojis would be taken
  // out with the rest.
  emojifyNodes(nodes, emojis);
  const holder = document.implementation.createHTMLDocument("").body;
  holder.append(nodes);
  // What is quoted ends at its mark.
  return holder.innerHTML.trimEnd();
}

function Content({ html, emojis }: { html: string; emojis: readonly EmojiPicture[] }) {
  const content = useMemo(() => readContent(html, emojis), [html]);
  return <span class="post-peek-html" dangerouslySetInnerHTML={{ __html: content }} />;
}

function Thumbnail({ media }: { media: Attachment }) {
  const { previewUrl, url, previewRemoteUrl, remoteUrl, description, meta, type } = media;
  const remote = previewRemoteUrl || remoteUrl;
  // `||` also passes over empty strings. If the first address fails to load, `onError` changes to
  // the remote one; should that fail too, setting the same value again draws nothing new, so there
  // is no loop.
  const [src, setSrc] = useState(previewUrl || url || remote || "");
  const { original, small } = (meta ?? {}) as Record<string, { width?: number; height?: number } | undefined>;
  const size = original ?? small;
  // The early returns stand below `useState`, because hooks have to run in the same order on each
  // draw.
  if (type === "audio") return <span>{HIDDEN_MARKS.audio}</span>;
  if (!src || !Object.hasOwn(HIDDEN_MARKS, type)) return null;
  return (
    <img
      src={src}
      width={SIZE_PX}
      height={SIZE_PX}
      alt={description ?? ""}
      loading="lazy"
      style={
        type === "image" ? { "--anim-duration": getAnimationDuration(size?.width, size?.height) } : undefined
      }
      onError={() => remote && setSrc(remote)}
    />
  );
}

export interface CatchupPostPeekProps {
  post: StoredStatus;
  filterInfo?: FilterDecision;
  isThread?: boolean;
}

/** What a post holds, at a glance. */
export function CatchupPostPeek({ post, filterInfo, isThread }: CatchupPostPeekProps) {
  const { spoilerText, sensitive, content, poll, card, account, inReplyToAccountId } = post;
  const expands = Boolean(getPreferences()["reading:expand:spoilers"]);
  const inner = supportsNativeQuote() ? getPlainQuote(post) : undefined;
  // A quote with a warning of its own is dropped whole, with text, emojis and media, so the flags
  // of the outer post are enough for what remains.
  const quoted = inner && !inner.spoilerText && !inner.sensitive ? inner : undefined;
  const emojis = [...(post.emojis ?? []), ...(quoted?.emojis ?? [])];
  const media = post.mediaAttachments?.length ? post.mediaAttachments : (quoted?.mediaAttachments ?? []);
  const isBlurred = filterInfo && filterInfo.action === "blur";
  const preference = getMediaPreference();
  const isCovered = spoilerText || sensitive || preference === "hide_all";
  // A blurring filter hides media whatever the preference. Otherwise "show_all" shows even
  // sensitive media, "hide_all" shows none, and any other preference shows media only without a
  // spoiler or a sensitive mark.
  const showsMedia = !isBlurred && (!isCovered || preference === "show_all");
  const showsText = expands || !spoilerText;
  // A reply to oneself counts as a thread even if the caller didn't say so.
  const isPartOfThread = isThread || (inReplyToAccountId && inReplyToAccountId === account?.id);
  const threadTag = isPartOfThread && <bdi class="tag">{t("Thread")}</bdi>;

  // Here the filter's titles replace the post. A blurred post goes on to the full peek and keeps
  // its text, with marks in place of its media.
  if (filterInfo && filterInfo.action !== "blur" && filterInfo.action !== "hide") {
    const { titlesStr } = filterInfo;
    return (
      <span class="post-peek post-filtered">
        {titlesStr ? t("Filtered: {0}", [titlesStr]) : t("Filtered")}
      </span>
    );
  }
  const [described] = media;
  // With a spoiler there is no tooltip, as it could give away the text behind the warning.
  return (
    <span class="post-peek" title={spoilerText ? undefined : statusPeek(post)}>
      {/* Begins and ends as what was written runs; `bdi` has no say in that. */}
      <span class="post-peek-content" dir="auto">
        {!showsText && threadTag}{" "}
        {spoilerText && (
          <span class="post-peek-spoiler">
            <Icon icon={expands ? "eye-open" : "eye-close"} size="s" />{" "}
            <span>{spoilerText.slice(0, LONGEST)}</span>
          </span>
        )}
        {showsText && (
          <>
            {threadTag} {content && <Content html={content} emojis={emojis} />}{" "}
            {quoted?.content && (
              <q>
                <Content html={quoted.content} emojis={emojis} />
              </q>
            )}
            {poll?.options?.map(({ title }) => (
              <span key={title}>
                {" "}
                {poll.multiple ? "▪️" : "•"} <bdi>{title}</bdi>
              </span>
            ))}
            {!content && media.length === 1 && described?.description && (
              <>
                <bdi class="tag">ALT</bdi> <span>{described.description.slice(0, LONGEST)}</span>
              </>
            )}
          </>
        )}
      </span>
      <span class="post-peek-post-content">
        {poll && <span class="tag">{t("Poll")}</span>}
        {media.map((one) =>
          showsMedia ? (
            <Thumbnail key={one.id} media={one} />
          ) : (
            <span key={one.id}>{HIDDEN_MARKS[one.type]}</span>
          ),
        )}
        {media.length === 0 && showsMedia && card?.image && (
          <img
            class="post-peek-card"
            src={card.image}
            width={SIZE_PX}
            height={SIZE_PX}
            alt={card.title || card.description || ""}
            loading="lazy"
            style={{ "--anim-duration": getAnimationDuration(card.width ?? 0, card.height ?? 0) }}
          />
        )}
      </span>
    </span>
  );
}
