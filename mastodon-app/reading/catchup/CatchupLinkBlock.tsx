import { safeHref } from "../../core/content/safeHref.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { RelativeTime } from "../../core/kit/dates/RelativeTime.tsx";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { getDomain } from "../../core/util/domain.ts";
import { getAccentColors } from "../places/trending/getAccentColor.ts";
import type { TrendLink } from "../places/trending/trends.ts";
import type { TopLink } from "./catchupPosts.ts";

export interface CatchupLinkBlockProps extends TopLink {
  /** Shows everything that one of the sharers wrote. */
  onAuthor: (id: string) => void;
}

/** A page that several people shared. */
export function CatchupLinkBlock({ card, sharers, onAuthor }: CatchupLinkBlockProps) {
  const { url, image, imageDescription, width, height, title, description, language, publishedAt, blurhash } =
    card as TrendLink;
  const lang = language || undefined;
  return (
    <div class="link-block" style={getAccentColors(blurhash)}>
      <a href={safeHref(url)} target="_blank" rel="noopener noreferrer">
        {image && (
          <img
            src={image}
            alt={imageDescription ?? ""}
            width={width ?? undefined}
            height={height ?? undefined}
            loading="lazy"
          />
        )}
        <span class="link-block-text">
          <small class="insignificant">
            {getDomain(url)}
            {publishedAt && (
              <>
                {" · "}
                <RelativeTime datetime={publishedAt} format="micro" />
              </>
            )}
          </small>
          {title && (
            <b lang={lang} dir="auto">
              {title}
            </b>
          )}
          {description && (
            <span class="insignificant" lang={lang} dir="auto">
              {description}
            </span>
          )}
        </span>
      </a>
      <hr />
      <small class="link-block-sharers">
        <RichText
          text="Shared by {0}"
          values={[
            sharers.map((account) => (
              <button
                key={account.id}
                type="button"
                title={account.displayName || account.username}
                onClick={() => onAuthor(account.id)}
              >
                <Avatar
                  url={account.avatarStatic || account.avatar}
                  alt={account.displayName || account.username}
                  squircle={account.bot}
                />
              </button>
            )),
          ]}
        />
      </small>
    </div>
  );
}
