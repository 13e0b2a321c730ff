import type { mastodon } from "masto";
import { useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { GuardedRow } from "../../core/kit/GuardedRow.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { TryAgain } from "../../core/kit/TryAgain.tsx";
import { LatestRun } from "../../core/util/latestRun.ts";
import { StatusView } from "../post/StatusView.tsx";
import { statusRoute } from "../post/statusRoute.ts";
import { NotificationRequestButtons } from "./NotificationRequestButtons.tsx";
import { NotificationRequestPeek } from "./NotificationRequestPeek.tsx";
import type { NotificationPolicy } from "./useNotificationExtras.ts";

type Request = mastodon.v1.NotificationRequest;

interface FilteredNotificationsProps {
  policy: NotificationPolicy | undefined;
  onChange: () => void;
}

/** People whose notifications the user's policy holds back, to let them through or leave them out. */
export function FilteredNotifications({ policy, onChange }: FilteredNotificationsProps) {
  const [requests, setRequests] = useState<readonly Request[]>();
  const [countedFor, setCountedFor] = useState<NotificationPolicy>();
  const known = Number(policy?.summary?.pendingRequestsCount) || 0;
  // Somebody may have joined them since the policy was read.
  const count = requests && countedFor === policy ? Math.max(known, requests.length) : known;
  const [hasFailed, setHasFailed] = useState(false);
  const [runs] = useState(() => new LatestRun());

  async function load() {
    setHasFailed(false);
    try {
      const found = await runs.run(async () => clientApi().masto.v1.notifications.requests.list());
      if (!found) return;
      setRequests(found);
      setCountedFor(policy);
    } catch {
      setHasFailed(true);
    }
  }

  if (count === 0) return null;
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
      {hasFailed && (
        <div class="ui-state" role="alert">
          <p>{t("Unable to load notifications")}</p>
          <TryAgain onRetry={() => void load()} />
        </div>
      )}
      {!requests && !hasFailed && <Loader abrupt isAnswer />}
      {requests && (
        <ul>
          {requests.map((request) => (
            <GuardedRow key={request.id}>
              {() => <FilteredSender request={request} onChange={onChange} />}
            </GuardedRow>
          ))}
        </ul>
      )}
    </details>
  );
}

function FilteredSender({ request, onChange }: { request: Request; onChange: () => void }) {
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
