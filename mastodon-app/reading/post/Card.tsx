import type { mastodon } from "masto";
import type { ComponentChildren } from "preact";
import { useEffect, useState } from "preact/hooks";
import { useNavigate } from "react-router-dom";
import { safeHref } from "../../core/content/safeHref.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { RelativeTime } from "../../core/kit/dates/RelativeTime.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { NameText } from "../../core/kit/people/NameText.tsx";
import { isMastodonLinkMaybe } from "../../core/links/linkShapes.ts";
import { unfurlCollectionLinkQueued, unfurlMastodonLinkQueued } from "../../core/links/unfurlQueue.ts";
import { states } from "../../core/state/states.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { getDomain } from "../../core/util/domain.ts";
import { getAverageColor } from "../media/getAverageColor.ts";
import { getEmbedAddress } from "./getEmbedAddress.ts";
import "./Card.css";

/** Newer servers tell more of a page than the network's types know. */
type PreviewCard = mastodon.v1.PreviewCard & {
  imageDescription?: string;
  language?: string | null;
  publishedAt?: string | null;
};

const WIDE = 1.2;

export interface CardProps {
  card: PreviewCard;
  /** It shows the post's own address. */
  selfReferential?: boolean;
  /** The post's author wrote the article too. */
  selfAuthor?: boolean;
  instance?: string;
}

/** What the server found behind the first link of a post. */
export function Card({ card, selfReferential, selfAuthor, instance }: CardProps) {
  const { url, title, description, providerName, authorName, width, height, image, imageDescription, html } =
    card;
  const { publishedAt, language } = card;
  const navigate = useNavigate();
  const known = useEntry(states.unfurledLinks, url);
  const [route, setRoute] = useState<string>();
  const [hasPicture, setHasPicture] = useState(true);
  const isTitled = Boolean(title || providerName || authorName);

  useEffect(() => {
    if (!isTitled || !image || selfReferential || !instance || !isMastodonLinkMaybe(url)) return;
    const abort = new AbortController();
    unfurlMastodonLinkQueued(instance, url, abort.signal)
      .then((found) => {
        if (found && !abort.signal.aborted) setRoute(found.url);
      })
      .catch(() => {});
    unfurlCollectionLinkQueued(instance, url).catch(() => {});
    return () => abort.abort();
  }, [isTitled, image, selfReferential, url]);

  if (!isTitled) return null;
  const inside = known?.url ?? route;
  const hasEmbed = getEmbedAddress(html) !== undefined;

  function open(event: MouseEvent) {
    if (event.metaKey || event.ctrlKey || event.shiftKey || event.altKey) return;
    if (!inside && !hasEmbed) return;
    event.preventDefault();
    event.stopPropagation();
    if (inside) navigate(inside);
    else
      states.showEmbedModal = {
        html: html ?? "",
        url: url || (card.embedUrl ?? undefined),
        width: width ?? 0,
        height: height ?? 0,
      };
  }

  const isLarge = Boolean(image && width && height && width / height >= WIDE);
  const text = description || (image ? "" : providerName || authorName || "");
  const picture = image && hasPicture;
  return (
    <CardByline authors={"authors" in card ? card.authors : undefined} hidden={selfAuthor || !image}>
      <a
        class={["card link", isLarge && "large", !picture && "no-image", hasEmbed && "can-show-embed"]
          .filter(Boolean)
          .join(" ")}
        href={inside ? `#${inside}` : safeHref(url)}
        target={inside ? undefined : "_blank"}
        rel="nofollow noopener"
        onClick={open}
        style={{ "--average-color": getAverageColor(card.blurhash) }}
      >
        {picture && (
          <span class="card-image">
            <img
              src={image}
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
            {!picture && <Icon icon="link" size="s" />} {getDomain(url)}
            {publishedAt && (
              <>
                {" · "}
                <RelativeTime datetime={publishedAt} format="micro" />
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
  hidden?: boolean;
  children: ComponentChildren;
}

/** Names the account of an article's author under its card. */
export function CardByline({ authors, hidden, children }: CardBylineProps) {
  const account = authors?.[0]?.account;
  if (hidden || !account?.id) return <>{children}</>;
  return (
    <div class="card-byline">
      {children}
      <small class="byline">
        <Icon icon="link" size="s" />{" "}
        <RichText text="More from <0/>" components={[<NameText account={account} showAvatar />]} />
      </small>
    </div>
  );
}
