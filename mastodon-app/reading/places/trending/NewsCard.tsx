/*
 * Draws one entry of the news bar: a preview of the page, a byline if an author is known, and a
 * button for the posts that mention it. The parent owns the selection and passes the selected
 * address to each card, which works out from it whether it is active, inactive or neither. The
 * card's colours come from the blurhash of its picture.
 */
import { useEffect, useRef } from "preact/hooks";
import { safeHref } from "../../../core/content/safeHref.ts";
import { RichText } from "../../../core/i18n/RichText.tsx";
import { t } from "../../../core/i18n/t.ts";
import { Icon } from "../../../core/kit/icons/Icon.tsx";
import { NameText } from "../../../core/kit/people/NameText.tsx";
import { getAccentColors } from "./getAccentColor.ts";
import { LinkPreview } from "./LinkPreview.tsx";
import type { TrendLink } from "./trends.ts";

const LONG_TITLE = 30;

function Byline({ link, instance }: { link: TrendLink; instance: string }) {
  // Only the first author is named. An account with an id wins over the plain name, and the name
  // becomes a link only if its address passes safeHref.
  const account = link.authors?.[0]?.account;
  const href = safeHref(link.authorUrl);
  const name = link.authorName;
  if (!name && !account?.id) return null;
  return (
    <span class="byline">
      <RichText
        text="By {0}"
        values={[
          account?.id ? (
            <NameText key="account" account={account} instance={instance} showAvatar />
          ) : href ? (
            <a key="link" href={href} target="_blank" rel="noopener noreferrer">
              {name}
            </a>
          ) : (
            name
          ),
        ]}
      />
    </span>
  );
}

export interface NewsCardProps {
  link: TrendLink;
  instance: string;
  /** The link whose mentions are shown */
  selectedLink: string | undefined;
  /** Absent where the server can't show them */
  onMentions?: () => void;
}

/** A page of the web that many people share now. */
export function NewsCard({ link, instance, selectedLink, onMentions }: NewsCardProps) {
  const ref = useRef<HTMLLIElement>(null);
  const isSelected = selectedLink === link.url;
  // Mirrors the condition under which Byline draws something; the two must change together, or the
  // room is reckoned wrongly.
  const hasByline = Boolean(link.authorName || link.authors?.[0]?.account?.id);
  // The description gets more lines if no byline takes up space or the title is short. With a
  // byline, a title of 29 characters still leaves room and one of 30 doesn't; a missing title
  // counts as 0.
  const hasRoom = !hasByline || (link.title?.length ?? 0) < LONG_TITLE;

  useEffect(() => {
    // Also runs when the card is first drawn as selected, which brings a restored selection into
    // view. "nearest" avoids vertical scrolling while the card is already visible.
    if (isSelected) ref.current?.scrollIntoView({ behavior: "smooth", block: "nearest", inline: "center" });
  }, [isSelected]);

  return (
    <li
      ref={ref}
      class={`news-card${selectedLink ? (isSelected ? " active" : " inactive") : ""}`}
      style={getAccentColors(link.blurhash)}
    >
      <LinkPreview link={link} hasRoom={hasRoom} />
      <Byline link={link} instance={instance} />
      {onMentions && (
        <button type="button" class="btn plain small" disabled={isSelected} onClick={onMentions}>
          <Icon icon="comment2" /> <span>{t("Mentions")}</span> <Icon icon="chevron-down" />
        </button>
      )}
    </li>
  );
}
