import type { mastodon } from "masto";
import { t } from "../../core/i18n/t.ts";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { FollowRequestButtons } from "./FollowRequestButtons.tsx";

/** So many stand open. */
const FEW = 5;

/** Who waits to be let in. */
export function FollowRequests({ accounts }: { accounts: readonly mastodon.v1.Account[] }) {
  if (accounts.length === 0) return null;
  const rows = (
    <ul>
      {accounts.map((account) => (
        <li key={account.id}>
          <AccountBlock account={account} />
          <FollowRequestButtons accountID={account.id} />
        </li>
      ))}
    </ul>
  );
  return (
    <section class="notifications-block follow-requests">
      <h2>{t("Follow requests")}</h2>
      {accounts.length > FEW ? (
        <details>
          <summary>
            {t("{0, plural, one {# follow request} other {# follow requests}}", [accounts.length])}
          </summary>
          {rows}
        </details>
      ) : (
        rows
      )}
    </section>
  );
}
