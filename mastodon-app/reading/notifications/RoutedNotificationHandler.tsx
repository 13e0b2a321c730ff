/*
 * Reacts to states.routeNotification, which names a notification and the access token of its
 * account. The notification is fetched with that token, and then open decides between showing the
 * account, a peek in a sheet, and a page of the app. Apart from this, the component clears the
 * app's badge whenever the page is visible.
 */
import { useEffect, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { lazyScreen } from "../../core/kit/lazyScreen.tsx";
import { prepareNavigation } from "../../core/kit/links/router.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { isSheetOpen } from "../../core/kit/sheets/sheetStack.ts";
import { usePageVisibility } from "../../core/start/usePageVisibility.ts";
import { states } from "../../core/state/states.ts";
import { getAccountByAccessToken, isCurrentAccount } from "../../core/storage/accounts.ts";
import { LatestRun } from "../../core/util/latestRun.ts";
import { whenVisible } from "../../core/util/whenVisible.ts";
import { statusRoute } from "../post/statusRoute.ts";
import type { DisplayGroup } from "./groupNotifications.ts";
import type { PeekedNotification } from "./NotificationPeek.tsx";

const NotificationPeek = lazyScreen(async () => (await import("./NotificationPeek.tsx")).NotificationPeek);

/**
 * Not every browser has badges, and a refusal to clear one is of no consequence, so it is
 * swallowed.
 */
const clearBadge = () => {
  const canClear = "serviceWorker" in navigator && "clearAppBadge" in navigator;
  if (canClear) navigator.clearAppBadge().catch(() => {});
};

/** Leads to what a notification of the system was about. */
export function RoutedNotificationHandler() {
  const { routeNotification } = useSnapshot(states);
  // One instance for the component's whole life, since runs can only be compared with each other
  // inside the same one.
  const [runs] = useState(() => new LatestRun());
  const [peek, setPeek] = useState<PeekedNotification>();

  useEffect(() => whenVisible(clearBadge), []);
  usePageVisibility((isVisible) => isVisible && clearBadge());

  async function open(id: string, accessToken: string) {
    // A token that belongs to no stored account ends the matter silently.
    const record = getAccountByAccessToken(accessToken);
    if (!record) return;
    const { info, instanceURL: instance } = record;
    // Bound to the token of the notification's own account, which need not be the current one.
    const { notifications } = clientApi({ accessToken }).masto.v1;
    // Prepared before the wait; the function it returns is called only if a page is to be opened.
    const openFound = prepareNavigation();
    const notification = await runs.run((): Promise<DisplayGroup> => notifications.$select(id).fetch());
    if (!notification) return;
    const { type, account, status } = notification;
    const isForeign = !isCurrentAccount(info.id, instance);
    // A follow of the current account opens the follower. Another account's notification, an open
    // sheet, or an account together with a post leads to the peek. The rest navigates: a poll that
    // has a post but no account goes to that post, and without a post it is "/notifications".
    if (type === "follow" && account && !isForeign) states.showAccount = { account, instance };
    else if (isForeign || isSheetOpen() || (account && status)) {
      setPeek({ notification, instance, accessToken, isForeign });
    } else openFound(status ? statusRoute(status.id, instance) : "/notifications");
  }

  useEffect(() => {
    const { id, accessToken } = routeNotification ?? {};
    if (!id || !accessToken || !("serviceWorker" in navigator)) return;
    open(id, accessToken).catch((error: unknown) => {
      console.error("[notifications]", error);
      alert(t("Unable to load notifications"));
    });
  }, [routeNotification]);

  function close() {
    setPeek(undefined);
    // Without this reset, routing to the same notification again might change nothing in the
    // state, and the effect wouldn't run.
    states.routeNotification = null;
  }

  return (
    peek && (
      <ModalSheet onClose={close}>
        <NotificationPeek {...peek} onClose={close} />
      </ModalSheet>
    )
  );
}
