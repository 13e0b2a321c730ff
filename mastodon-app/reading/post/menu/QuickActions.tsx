/*
 * Draws the row with which a small post is answered, boosted, liked and bookmarked straight from
 * its menu. A count takes the place of a word where there is one, and marks that are already set
 * add the class "checked" and turn the word into its reverse. Replies, likes and bookmarks go to
 * `actions`, which ask first whether the user may interact.
 */
import { MenuItem } from "@szhsin/react-menu";
import { supportsFeature } from "../../../core/api/features.ts";
import { t } from "../../../core/i18n/t.ts";
import { Icon } from "../../../core/kit/icons/Icon.tsx";
import { DirectionalSubMenu } from "../../../core/kit/menus/DirectionalSubMenu.tsx";
import { shortenNumber } from "../../../core/kit/numbers.ts";
import { hasComposer } from "../../../core/shell/LazyCompose.tsx";
import type { StoredStatus } from "../../../core/state/states.ts";
import { BoostMenu } from "../BoostMenu.tsx";
import { getQuotesCount, MANY_PARTICIPANTS } from "../postFacts.ts";
import { ReplyChoices } from "../ReplyChoices.tsx";
import type { PostMenuItemsProps } from "./PostMenuItems.tsx";

/** Boosts and quotes as one figure: "12+3" */
const countBoosts = (post: StoredStatus): string =>
  [post.reblogsCount, getQuotesCount(post)]
    .filter((count) => count > 0)
    .map((count) => shortenNumber(count))
    .join("+");

/** A number stands in the word's place; what it counts is then said by the icon. */
const QuickLabel = ({ icon, word, count }: { icon: string; word: string; count: string | number }) => (
  <>
    <Icon icon={icon} alt={count ? word : undefined} />
    <span>{count || word}</span>
  </>
);

/** Entries that act on the post at once, in one row. */
export function QuickActions({ post, facts, quoteOffer, actions }: PostMenuItemsProps) {
  const { repliesCount, favouritesCount, reblogged, favourited, bookmarked } = post;
  // With more participants than the constant, replying opens `ReplyChoices`; up to and including
  // that number a click replies at once in the mode "all".
  const isCrowd = facts.participants > MANY_PARTICIPANTS;
  // Zero has to become an empty string: `QuickLabel` falls back to the word for empty values,
  // while the text "0" would count as present and be shown.
  const showCount = (count: number) => (count > 0 ? shortenNumber(count) : "");
  const reply = (
    <QuickLabel icon="comment" word={isCrowd ? t("Reply…") : t("Reply")} count={showCount(repliesCount)} />
  );
  // Applies while the post isn't boosted; quoting is named only if the offer allows it.
  const boostLabel = quoteOffer?.isAllowed ? t("Boost/Quote…") : t("Boost…");
  // Without a composer the row starts with boosting. The click's own event is handed to `reply`,
  // because that looks for the Shift key.
  return (
    <div class="menu-control-group-horizontal status-menu">
      {hasComposer() &&
        (isCrowd ? (
          <DirectionalSubMenu openTrigger="clickOnly" label={reply}>
            <ReplyChoices facts={facts} actions={actions} />
          </DirectionalSubMenu>
        ) : (
          <MenuItem onClick={({ syntheticEvent }) => actions.reply(syntheticEvent as MouseEvent, "all")}>
            {reply}
          </MenuItem>
        ))}
      <BoostMenu subMenu {...{ post, facts, quoteOffer, actions }}>
        <span class={`menu-reblog${reblogged ? " checked" : ""}`}>
          <QuickLabel icon="rocket" word={reblogged ? t("Unboost") : boostLabel} count={countBoosts(post)} />
        </span>
      </BoostMenu>
      <MenuItem
        className={`menu-favourite${favourited ? " checked" : ""}`}
        onClick={() => actions.toggle("favourited")}
      >
        <QuickLabel
          icon="heart"
          word={favourited ? t("Unlike") : t("Like")}
          count={showCount(favouritesCount)}
        />
      </MenuItem>
      {supportsFeature("@mastodon/post-bookmark") && (
        <MenuItem
          className={`menu-bookmark${bookmarked ? " checked" : ""}`}
          onClick={() => actions.toggle("bookmarked")}
        >
          <Icon icon="bookmark" />
          <span>{bookmarked ? t("Unbookmark") : t("Bookmark")}</span>
        </MenuItem>
      )}
    </div>
  );
}
