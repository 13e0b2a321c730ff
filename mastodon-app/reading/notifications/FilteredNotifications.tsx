/*
 * Shows a collapsed block that counts the people whose notifications are held back and reads their
 * requests only when it is opened. The count comes from the policy at first; once the list has
 * been loaded under that same policy object, the number of loaded entries may raise it. Each entry
 * gets its last post or its account, with controls to peek, accept or dismiss through the child
 * components, which are handed onChange to report back.
 */
import type { mastodon } from "masto";
import { useState, useSyncExternalStore } from "preact/compat";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { GuardedRow } from "../../core/kit/GuardedRow.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { createPlacePages } from "../lists/createPlacePages.ts";
import { ListRest } from "../lists/ListRest.tsx";
import { PagedList } from "../lists/PagedList.ts";
import { StatusView } from "../post/StatusView.tsx";
import { statusRoute } from "../post/statusRoute.ts";
import { NotificationRequestButtons } from "./NotificationRequestButtons.tsx";
import { NotificationRequestPeek } from "./NotificationRequestPeek.tsx";
import type { NotificationPolicy } from "./useNotificationExtras.ts";

type Request = mastodon.v1.NotificationRequest;

const PAGE_SIZE = 40;

interface FilteredNotificationsProps {
  policy: NotificationPolicy | undefined;
  onChange: () => void;
}

/** People whose notifications the user's policy holds back, to let them through or leave them out. */
export function FilteredNotifications({ policy, onChange }: FilteredNotificationsProps) {
  // Made in the state's initializer, so one list with its entries and its client lasts as long as
  // the component does.
  const [list] = useState(() => {
    const { requests } = clientApi().masto.v1.notifications;
    return new PagedList({ fetchItems: createPlacePages(requests.list.$raw, PAGE_SIZE) });
  });
  const { entries } = useSyncExternalStore(list.subscribe, list.getState);
  // The policy under which the list was last loaded, compared by identity. Say the policy tells of
  // 3 and 5 entries are loaded: the count is 5. When a new policy object arrives with 0, the old
  // entries no longer count and the block disappears.
  const [countedFor, setCountedFor] = useState<NotificationPolicy>();
  // A missing policy or summary gives NaN, which becomes 0.
  const known = Number(policy?.summary?.pendingRequestsCount) || 0;
  // Somebody may have joined them since the policy was read.
  const count = countedFor === policy ? Math.max(known, entries.length) : known;

  async function load() {
    // Remembers the policy of the draw that started the load. If another one arrived meanwhile,
    // the two differ and the newer policy's own number is used.
    if (await list.load(true)) setCountedFor(policy);
  }

  if (count === 0) return null;
  // The toggle event fires on closing too, so the load depends on the block being open. Each
  // opening loads again.
  return (
    <details
      class="notifications-block filtered-notifications"
      onToggle={({ currentTarget }) => currentTarget.open && void load()}
    >
      <summary>
        {t(
          "{0, plural, one {Filtered notifications from # person} other {Filtered notifications from # people}}",
          [count],
        )}
      </summary>
      <ul>
        {entries.map((request) => (
          <GuardedRow key={request.id}>
            {() => <FilteredSender request={request} onChange={onChange} />}
          </GuardedRow>
        ))}
      </ul>
      <ListRest list={list} failure={t("Unable to load notifications")} />
    </details>
  );
}

function FilteredSender({ request, onChange }: { request: Request; onChange: () => void }) {
  // The last post may be missing; then the account's block stands in for it.
  const { account, lastStatus } = request;
  const { instance } = clientApi();
  return (
    <li>
      {lastStatus ? (
        <Link class="status-link" to={statusRoute(lastStatus.id, instance)}>
          <StatusView status={lastStatus} instance={instance} size="s" readOnly />
        </Link>
      ) : (
        <AccountBlock account={account} instance={instance} useAvatarStatic showStats />
      )}
      <div class="notification-request-actions">
        <NotificationRequestPeek account={account} />
        <NotificationRequestButtons request={request} onChange={onChange} />
      </div>
    </li>
  );
}
