/*
 * Shows a shared page with the link preview made for trends, tinted by the colours of its picture,
 * and below it the faces of those who shared it. Pressing a face hands that account's id to the
 * parent, which decides what to show.
 */
import { RichText } from "../../core/i18n/RichText.tsx";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { getAccentColors } from "../places/trending/getAccentColor.ts";
import { LinkPreview } from "../places/trending/LinkPreview.tsx";
import type { TrendLink } from "../places/trending/trends.ts";
import type { TopLink } from "./catchupPosts.ts";

export interface CatchupLinkBlockProps extends TopLink {
  /** Shows everything that one of the sharers wrote. */
  onAuthor: (id: string) => void;
}

/** A page that several people shared. */
export function CatchupLinkBlock({ card, sharers, onAuthor }: CatchupLinkBlockProps) {
  // The cast converts and checks nothing at run time. Whatever the preview reads from a trend
  // beyond what a card holds is simply undefined here.
  const link = card as TrendLink;
  return (
    <div class="link-block" style={getAccentColors(link.blurhash)}>
      <LinkPreview link={link} />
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
