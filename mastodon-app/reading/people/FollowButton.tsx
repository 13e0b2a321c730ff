/*
 * Renders the button that follows or unfollows, in a form chosen from the relationship in
 * `related`. With neither a follow nor a request it is a plain button that follows at once;
 * otherwise it opens a menu whose confirmation ends either one. Both requests run through `change`
 * from the same `related` object, whose loading state also disables the button.
 */
import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import type { Relationship } from "../../core/kit/people/relationships.ts";
import { toUnicode } from "../../core/util/domain.ts";
import type { RelatedAccount } from "./useRelatedAccount.ts";

export interface FollowButtonProps {
  info: mastodon.v1.Account;
  related: RelatedAccount;
  onFollow: () => void;
}

/** Follows and unfollows; what can't be taken back with a press is asked first. */
export function FollowButton({ info, related, onFollow }: FollowButtonProps) {
  const { account, relationship, state, change } = related;
  const isLoading = state === "loading";
  // Without both an account and a relationship there is no id to send and no state to show, so the
  // loader stands in while loading and nothing afterwards.
  if (!relationship || !account) return isLoading ? <Loader abrupt /> : null;
  if (info.moved) return null;
  const { following, requested } = relationship;
  // The id is that of `related.account`; `info` may come from another server, and ids differ
  // between servers.
  const requests = clientApi().masto.v1.accounts.$select(account.id);

  async function follow() {
    const answer = await change(async (): Promise<Relationship> => requests.follow());
    // `onFollow` waits for an answer that says `following`. A follow that is only requested, or no
    // answer, doesn't call it.
    if (answer?.following) onFollow();
  }

  if (!following && !requested) {
    return (
      <button type="button" class="btn primary" disabled={isLoading} onClick={() => void follow()}>
        {info.locked && <Icon icon="lock" alt={t("Locked")} />} {t("Follow")}
      </button>
    );
  }
  // `requested` is looked at first and decides the wording only; withdrawing and unfollowing send
  // the same request.
  const [status, action, question] = requested
    ? [t("Requested"), t("Withdraw…"), t("Withdraw follow request?")]
    : [t("Following"), t("Unfollow…"), t("Unfollow @{0}?", [toUnicode(info.acct || info.username)])];
  return (
    <MenuConfirm
      align="end"
      menuItemClassName="danger"
      confirmLabel={
        <>
          <Icon icon="user-x" /> <span>{question}</span>
        </>
      }
      onClick={() => void change(async () => requests.unfollow())}
    >
      <button type="button" class="btn plain swap" data-swap-state="danger" disabled={isLoading}>
        <span>{status}</span>
        <span>{action}</span>
      </button>
    </MenuConfirm>
  );
}
