/*
 * Wraps a boost button or menu entry in a confirmation that also offers a quote. Whether boosting
 * is possible comes from the post's facts, and whether quoting is comes from the quote offer; the
 * actions carry out the choice. A footer warns of media without descriptions or of an old post.
 */
import { MenuItem } from "@szhsin/react-menu";
import type { VNode } from "preact";
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";
import { hasComposer } from "../../core/shell/LazyCompose.tsx";
import type { StoredStatus } from "../../core/state/states.ts";
import type { PostActions } from "./postActions.ts";
import { getQuotesCount, type PostFacts, type QuoteOffer } from "./postFacts.ts";

/**
 * A month is taken as 30 days, which is close enough for a hint about age.
 */
const MONTH_MS = 30 * 86_400_000;
const OLD_MONTHS = 3;

export interface BoostMenuProps {
  post: StoredStatus;
  facts: PostFacts;
  /**
   * Without an offer the quote entry stays enabled, is labelled as a quote with a link and shows
   * no count.
   */
  quoteOffer?: QuoteOffer;
  actions: PostActions;
  subMenu?: boolean;
  children: VNode;
}

/** What should be thought of before a post is passed on. */
function BoostFooter({ post: { mediaAttachments, reblogged, createdAt } }: { post: StoredStatus }) {
  // A description of nothing but spaces counts as missing. This hint comes before the one about
  // age, so only one footer shows, and it is dropped once the post is boosted.
  if (!reblogged && mediaAttachments?.some(({ description }) => !description?.trim())) {
    return (
      <div class="footer">
        <Icon icon="alert" size="s" /> {t("Some media have no descriptions.")}
      </div>
    );
  }
  // Whole months, rounded down: 89 days give 2 and no hint, 100 days give 3.
  const months = Math.trunc((Date.now() - Date.parse(createdAt)) / MONTH_MS);
  // Written as a negation so that an unreadable date, which gives NaN, also ends here. `months <
  // OLD_MONTHS` would let NaN through, and format below would throw.
  if (!(months >= OLD_MONTHS)) return null;
  // The minus sign puts it in the past: -3 reads "3 months ago" in English.
  const age = new Intl.RelativeTimeFormat(getInterfaceLanguage()).format(-months, "month");
  return (
    <div class="footer">
      <Icon icon="info" size="s" />{" "}
      <RichText text="Old post (<0>{0}</0>)" values={[age]} components={[<strong />]} />
    </div>
  );
}

/** Asks before a post is boosted, and offers to quote it instead. */
export function BoostMenu({ post, facts, quoteOffer, actions, subMenu, children }: BoostMenuProps) {
  // The entry that opens a submenu says them already.
  const showCount = (count: number) =>
    !subMenu && count > 0 && <span class="more-insignificant"> {shortenNumber(count)}</span>;
  // The "disabled" class alone doesn't stop a click, so onClick asks facts.canBoost again before
  // it toggles.
  return (
    <MenuConfirm
      subMenu={subMenu}
      menuItemClassName={facts.canBoost ? undefined : "disabled"}
      confirmLabel={
        <>
          <Icon icon="rocket" />
          <span>
            {post.reblogged ? t("Unboost") : t("Boost")}
            {showCount(post.reblogsCount)}
          </span>
        </>
      }
      onClick={() => facts.canBoost && actions.toggle("reblogged")}
      menuExtras={
        hasComposer() && (
          <MenuItem disabled={quoteOffer && !quoteOffer.isAllowed} onClick={() => actions.quote(quoteOffer)}>
            <Icon icon="quote" />
            <span>
              {quoteOffer ? quoteOffer.label : t("Quote with link")}
              {quoteOffer && showCount(getQuotesCount(post))}
              {quoteOffer?.reason && <small class="more-insignificant">{quoteOffer.reason}</small>}
            </span>
          </MenuItem>
        )
      }
      menuFooter={<BoostFooter post={post} />}
    >
      {children}
    </MenuConfirm>
  );
}
