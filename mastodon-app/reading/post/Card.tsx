/*
 * Turns the preview that a server made of a link into one of several forms: a card with text, a
 * bare photo, a video player or nothing. Card picks the form, and LinkCard draws the one with
 * text. Meanwhile useInsideRoute looks for a page of the client itself that shows the same thing.
 * A plain click then goes to that page if there is one, else to a dialog with the embedded
 * content, else to the web. CardByline may wrap the result to name the article's author.
 */
import { decodeBlurHash } from "fast-blurhash";
import type { mastodon } from "masto";
import type { ComponentChildren } from "preact";
import { useEffect, useMemo, useState } from "preact/hooks";
import { safeHref } from "../../core/content/safeHref.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { hasDate } from "../../core/kit/dates/niceDateTime.ts";
import { PublishedTime } from "../../core/kit/dates/PublishedTime.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { lazyScreen } from "../../core/kit/lazyScreen.tsx";
import { navigate, useLocation } from "../../core/kit/links/router.tsx";
import { NameText } from "../../core/kit/people/NameText.tsx";
import { isMastodonLinkMaybe } from "../../core/links/linkShapes.ts";
import { states } from "../../core/state/states.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { getDomain } from "../../core/util/domain.ts";
import { opensElsewhere } from "../../core/util/opensElsewhere.ts";
import { settings } from "../../settings.ts";
import { getAverageColor } from "../media/getAverageColor.ts";
import { getEmbedAddress } from "./getEmbedAddress.ts";
import { getYouTubeID } from "./getYouTubeID.ts";
import "./Card.css";

/**
 * Loaded only when a video card is drawn, so other posts don't pay for the player.
 */
const YouTubePlayer = lazyScreen(async () => (await import("./YouTubePlayer.tsx")).YouTubePlayer);

/** Newer servers tell more of a page than the network's types know. */
type PreviewCard = mastodon.v1.PreviewCard & {
  imageDescription?: string;
  language?: string | null;
  publishedAt?: string | null;
};

/** Where a page is somebody's post: the card shows more of its text. */
const POST_HOSTS = new Set([
  ...settings.MIRELO_FOREIGN_HOSTS,
  ...settings.MIRELO_BRIDGE_HOSTS,
  "threads.net",
  "bsky.app",
]);
/**
 * The least ratio of width to height for the large layout.
 */
const WIDE = 1.2;
/**
 * Small, because a blurhash holds only soft colours that lose nothing when the browser stretches
 * them.
 */
const BLUR_PX = 44;

export interface CardProps {
  card: PreviewCard;
  /** It shows the post's own address. */
  selfReferential?: boolean;
  /** The post's author wrote the article too. */
  selfAuthor?: boolean;
  /** The user's own server, which looks up what the card leads to */
  instance?: string;
  /** The server that the post was read from, and with it the article's author */
  postInstance: string;
}

/** A picture of nothing but its colours, for photographs that the server keeps to itself */
function paintBlurhash(blurhash: string): string | undefined {
  try {
    const canvas = document.createElement("canvas");
    canvas.width = canvas.height = BLUR_PX;
    // Four bytes for each pixel, 44 × 44 × 4 = 7744, which is the length that ImageData demands
    // for this size.
    const pixels = new Uint8ClampedArray(decodeBlurHash(blurhash, BLUR_PX, BLUR_PX));
    canvas.getContext("2d")?.putImageData(new ImageData(pixels, BLUR_PX, BLUR_PX), 0, 0);
    return canvas.toDataURL();
  } catch {
    // A malformed blurhash makes the decoder throw; the card then goes without a picture.
    return undefined;
  }
}

async function findInside(instance: string, url: string, signal: AbortSignal) {
  const { unfurlCollectionLinkQueued, unfurlMastodonLinkQueued } = await import(
    "../../core/links/unfurlQueue.ts"
  );
  // The import takes time, and the card may be gone by now; stopping here keeps a needless request
  // out of the queue.
  if (signal.aborted) return undefined;
  const found = unfurlMastodonLinkQueued(instance, url, signal);
  // Started alongside, and nothing here waits for it. The empty catch keeps its failure from
  // surfacing as an unhandled rejection.
  unfurlCollectionLinkQueued(instance, url).catch(() => {});
  return found;
}

/** The client's own page for what a card shows, when the user's server knows it */
function useInsideRoute({ card, selfReferential, instance }: CardProps, isTitled: boolean) {
  const { url, image, title } = card;
  // Follows the shared record of links already looked up, so an answer found for another post
  // serves this card too.
  const known = useEntry(states.unfurledLinks, url);
  const [route, setRoute] = useState<string>();

  useEffect(() => {
    // A lookup costs requests, so it is made only for a titled card with a picture, whose address
    // differs from the post's own and looks like a Mastodon link.
    if (!isTitled || !image || selfReferential || !instance || !isMastodonLinkMaybe(url)) return;
    const abort = new AbortController();
    void findInside(instance, url, abort.signal)
      .then((found) => {
        // The signal is asked again because an answer may arrive after the cleanup has run, and
        // would then set the route of an earlier address.
        if (found && !abort.signal.aborted) setRoute(found.url);
      })
      .catch(() => {});
    return () => abort.abort();
  }, [title, image, selfReferential, url]);
  return known?.url ?? route;
}

/** What the server found behind the first link of a post. */
export function Card(props: CardProps) {
  const { card } = props;
  const { url, title, description, providerName, authorName, image, blurhash, type } = card;
  // A provider or author name is enough; the title itself may be empty.
  const isTitled = Boolean(title || providerName || authorName);
  const inside = useInsideRoute(props, isTitled);
  // A photo with only a blurhash still counts as having a picture, since LinkCard can paint one.
  const hasBlur = type === "photo" && Boolean(blurhash);

  // Comes first, so a titled video with a picture is shown as a card and not as a player.
  if (isTitled && (image || hasBlur)) return <LinkCard {...props} inside={inside} />;
  if (type === "photo" && safeHref(card.embedUrl)) {
    return (
      <a class="card photo" href={safeHref(url)} target="_blank" rel="nofollow noopener">
        <img
          src={safeHref(card.embedUrl)}
          width={card.width || undefined}
          height={card.height || undefined}
          alt={title || description || ""}
          loading="lazy"
        />
      </a>
    );
  }
  // Needs both a provider that names YouTube and an id in the address; otherwise the card falls
  // through to the last line.
  const video = type === "video" && /youtube/i.test(providerName ?? "") ? getYouTubeID(url) : undefined;
  if (video) {
    return (
      <div class="card video">
        <YouTubePlayer id={video} title={title} />
      </div>
    );
  }
  // Left over are titled cards without a picture. A card with no title, provider or author draws
  // nothing.
  return isTitled ? <LinkCard {...props} inside={inside} /> : null;
}

function LinkCard({ card, selfAuthor, postInstance, inside }: CardProps & { inside?: string }) {
  const { url, title, description, providerName, authorName, width, height, image, blurhash, html } = card;
  const { publishedAt, language, imageDescription } = card;
  const [hasPicture, setHasPicture] = useState(true);
  const location = useLocation();
  // Painting and encoding a canvas is too costly for each render, so it is done again only when
  // the picture or the blurhash changes, and not at all if there is an image.
  const painted = useMemo(
    () => (!image && blurhash ? paintBlurhash(blurhash) : undefined),
    [image, blurhash],
  );
  // Turns falsy when the image fails to load, which also brings the link icon and the layout
  // without a picture.
  const picture = hasPicture && (image || painted);
  const hasEmbed = getEmbedAddress(html) !== undefined;
  const domain = getDomain(url);

  function open(event: MouseEvent) {
    // Clicks meant for a new tab or window are left to the browser.
    if (opensElsewhere(event)) return;
    // With neither a page inside nor an embed, the anchor works as a normal link.
    if (!inside && !hasEmbed) return;
    event.preventDefault();
    // Keeps the click from also reaching handlers of the elements around the card.
    event.stopPropagation();
    if (inside) {
      // Set before navigating, while `location` still describes the page that is being left.
      states.prevLocation = { ...location };
      navigate(inside);
    } else {
      states.showEmbedModal = {
        html: html ?? "",
        url: url || (card.embedUrl ?? undefined),
        width: width ?? 0,
        height: height ?? 0,
      };
    }
  }

  // A picture of 1200 × 630 has the ratio 1.9 and is large; a square one has 1 and isn't. A
  // missing or zero measure means not large and is caught before the division.
  const isLarge = Boolean(image && width && height && width / height >= WIDE);
  // Without a description, the provider or author name fills the gap, but only on cards without an
  // image.
  const text = description || (image ? "" : providerName || authorName || "");
  const classes = [
    "card link",
    isLarge && "large",
    !picture && "no-image",
    POST_HOSTS.has(domain) && "card-post",
    hasEmbed && "can-show-embed",
  ];
  return (
    <CardByline
      authors={"authors" in card ? card.authors : undefined}
      instance={postInstance}
      hidden={selfAuthor || !image}
    >
      <a
        class={classes.filter(Boolean).join(" ")}
        href={inside ? `#${inside}` : safeHref(url)}
        target={inside ? undefined : "_blank"}
        rel="nofollow noopener"
        onClick={open}
        style={{ "--average-color": getAverageColor(blurhash) }}
      >
        {picture && (
          <span class="card-image">
            <img
              src={picture}
              width={width || undefined}
              height={height || undefined}
              alt={imageDescription ?? ""}
              loading="lazy"
              decoding="async"
              onError={() => setHasPicture(false)}
            />
          </span>
        )}
        <span class="meta-container" lang={language ?? undefined} dir="auto">
          <small>
            {!picture && <Icon icon="link" size="s" />} {domain}
            {hasDate(publishedAt) && (
              <>
                {" · "}
                <PublishedTime datetime={publishedAt} />
              </>
            )}
          </small>
          <b class="title" title={title}>
            {title}
          </b>
          {text && (
            <span class="description" title={text}>
              {text}
            </span>
          )}
        </span>
      </a>
    </CardByline>
  );
}

interface CardBylineProps {
  authors?: readonly { account?: mastodon.v1.Account | null }[];
  /** The server that the author was read from */
  instance: string;
  /**
   * Set by LinkCard when the post's author wrote the article, as the name would only repeat, or
   * when the card has no image.
   */
  hidden?: boolean;
  children: ComponentChildren;
}

/** Names the account of an article's author under its card. */
export function CardByline({ authors, instance, hidden, children }: CardBylineProps) {
  // Further authors aren't named.
  const account = authors?.[0]?.account;
  // Without an account the children are returned bare, so no empty wrapper affects the layout.
  if (hidden || !account?.id) return <>{children}</>;
  return (
    <div class="card-byline">
      {children}
      <small class="byline">
        <Icon icon="link" size="s" />{" "}
        <RichText
          text="More from <0/>"
          components={[<NameText account={account} instance={instance} showAvatar />]}
        />
      </small>
    </div>
  );
}
