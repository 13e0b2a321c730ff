/*
 * Lists the accounts that wait for an answer, each with its buttons, and draws nothing while there
 * are none, even if loading or failed. The list object is passed in and subscribed to here, so its
 * owner decides when it loads.
 */
import { useSyncExternalStore } from "preact/compat";
import { t } from "../../core/i18n/t.ts";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { ListRest } from "../lists/ListRest.tsx";
import { FollowRequestButtons } from "./FollowRequestButtons.tsx";
import type { FollowRequestList } from "./followRequestList.ts";

/** So many stand open. */
const FEW = 5;

/** Who waits to be let in. */
export function FollowRequests({ list }: { list: FollowRequestList }) {
  const { phase, entries } = useSyncExternalStore(list.subscribe, list.getState);
  if (entries.length === 0) return null;
  const rows = (
    <>
      <ul>
        {entries.map((account) => (
          <li key={account.id}>
            <AccountBlock account={account} />
            <FollowRequestButtons accountID={account.id} />
          </li>
        ))}
      </ul>
      {/* What the page reads anew by itself is no matter of this list's end. */}
      {(phase === "default" || !list.isReload) && (
        <ListRest list={list} failure={t("Error loading accounts")} />
      )}
    </>
  );
  // Both layouts share the same rows: 5 requests stand open, a sixth folds them all. The summary
  // shows the list's own count, not the number of entries loaded so far.
  return (
    <section class="notifications-block follow-requests">
      <h2>{t("Follow requests")}</h2>
      {entries.length > FEW ? (
        <details>
          <summary>
            {t("{0, plural, one {# follow request} other {# follow requests}}", [list.count])}
          </summary>
          {rows}
        </details>
      ) : (
        rows
      )}
    </section>
  );
}
