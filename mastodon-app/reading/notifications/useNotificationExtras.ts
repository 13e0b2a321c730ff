import type { mastodon } from "masto";
import { useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { LatestRun } from "../../core/util/latestRun.ts";
import { listenOnline } from "../../core/util/listenOnline.ts";
import { waitForAbove } from "../lists/waitForAbove.ts";
import { findAnnualReport } from "./findAnnualReport.ts";
import { FollowRequestList } from "./followRequestList.ts";
import type { DisplayGroup } from "./groupNotifications.ts";

export type Announcement = mastodon.v1.Announcement;
export type NotificationPolicy = mastodon.v2.NotificationPolicy & {
  forBots?: mastodon.v2.NotificationPolicyType;
};

const getTime = ({ updatedAt, publishedAt }: Announcement) => Date.parse(updatedAt || publishedAt) || 0;

/** What was there when the page was left */
export interface KeptExtras {
  announcements: readonly Announcement[];
  followRequests: FollowRequestList;
  policy: NotificationPolicy | undefined;
  annualReport: DisplayGroup | undefined;
}

/** What stands above the notifications. A part that can't be read stays as it was until the network is back. */
export function useNotificationExtras(kept?: KeptExtras) {
  const [announcements, setAnnouncements] = useState(kept?.announcements ?? []);
  const [followRequests] = useState(() => kept?.followRequests ?? new FollowRequestList());
  const [policy, setPolicy] = useState(kept?.policy);
  const [annualReport, setAnnualReport] = useState(kept?.annualReport);
  const [isSettled, setSettled] = useState(Boolean(kept));
  const [runs] = useState(() => ({
    announcements: new LatestRun(),
    policy: new LatestRun(),
    annualReport: new LatestRun(),
  }));

  const hasFailed = useRef(false);

  /** @param list The notifications, which it must not push away */
  async function reload(list: Promise<unknown> = Promise.resolve()): Promise<void> {
    hasFailed.current = false;
    const { v1, v2 } = clientApi().masto;
    const read = async <T>(run: LatestRun, ask: () => Promise<T>, take: (value: T) => void) => {
      try {
        const value = await run.run(ask);
        if (value) take(value);
      } catch {
        hasFailed.current = true;
      }
    };
    const parts = Promise.all([
      read(
        runs.announcements,
        async () => v1.announcements.list(),
        (found) => setAnnouncements([...found].sort((a, b) => getTime(b) - getTime(a))),
      ),
      followRequests.load(true).then(() => {
        if (followRequests.state.phase === "error") hasFailed.current = true;
      }),
      supportsFeature("@mastodon/filtered-notifications") &&
        read(runs.policy, () => v2.notifications.policy.fetch(), setPolicy),
      read(runs.annualReport, () => findAnnualReport(new Date()), setAnnualReport),
    ]);
    void waitForAbove(parts, list).then(() => setSettled(true));
    await parts;
  }
  useEffect(
    () =>
      listenOnline(() => {
        if (hasFailed.current) void reload();
      }),
    [],
  );
  return { announcements, followRequests, policy, setPolicy, annualReport, reload, isSettled };
}
