import type { mastodon } from "masto";
import { useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { LatestRun } from "../../core/util/latestRun.ts";

type Account = mastodon.v1.Account;
export type Announcement = mastodon.v1.Announcement;
export type NotificationPolicy = mastodon.v2.NotificationPolicy & {
  forBots?: mastodon.v2.NotificationPolicyType;
};

const REQUESTS_PAGE_SIZE = 80;

const getTime = ({ updatedAt, publishedAt }: Announcement) => Date.parse(updatedAt || publishedAt) || 0;

/** What stands above the notifications. A part that can't be read stays as it was. */
export function useNotificationExtras() {
  const [announcements, setAnnouncements] = useState<readonly Announcement[]>([]);
  const [followRequests, setFollowRequests] = useState<readonly Account[]>([]);
  const [policy, setPolicy] = useState<NotificationPolicy>();
  const [runs] = useState(() => ({
    announcements: new LatestRun(),
    requests: new LatestRun(),
    policy: new LatestRun(),
  }));

  async function reload(): Promise<void> {
    const { v1, v2 } = clientApi().masto;
    const read = async <T>(run: LatestRun, ask: () => Promise<T>, take: (value: T) => void) => {
      const value = await run.run(ask).catch(() => undefined);
      if (value) take(value);
    };
    await Promise.all([
      read(
        runs.announcements,
        async () => v1.announcements.list(),
        (found) => setAnnouncements([...found].sort((a, b) => getTime(b) - getTime(a))),
      ),
      read(
        runs.requests,
        async () => v1.followRequests.list({ limit: REQUESTS_PAGE_SIZE }),
        setFollowRequests,
      ),
      supportsFeature("@mastodon/filtered-notifications") &&
        read(runs.policy, () => v2.notifications.policy.fetch(), setPolicy),
    ]);
  }
  return { announcements, followRequests, policy, setPolicy, reload };
}
