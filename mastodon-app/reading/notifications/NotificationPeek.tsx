import { openAs } from "../../core/accounts/switchAccount.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { getAccountByAccessToken } from "../../core/storage/accounts.ts";
import type { DisplayGroup } from "./groupNotifications.ts";
import { NotificationItem } from "./NotificationItem.tsx";

export interface PeekedNotification {
  notification: DisplayGroup;
  instance: string;
  accessToken: string;
  /** Whether it is for another account than the current one */
  isForeign: boolean;
}

interface NotificationPeekProps extends PeekedNotification {
  onClose: () => void;
}

/** One notification of the system, without leaving the page. */
export function NotificationPeek({ isForeign, accessToken, onClose, ...item }: NotificationPeekProps) {
  /** Whoever was notified is who goes on from here: an answer would go out under the wrong name. */
  function followAsOwner(event: MouseEvent) {
    const link = event.target instanceof Element ? event.target.closest("a, button") : null;
    const [, route] = /^#(\/.*)/.exec(link?.getAttribute("href") ?? "") ?? [];
    const owner = getAccountByAccessToken(accessToken);
    if (!route || !owner) return;
    event.preventDefault();
    event.stopPropagation();
    onClose();
    openAs(owner, route);
  }

  return (
    <Sheet title={t("Notification")} onClose={onClose}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it follows the links and buttons inside */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above */}
      <div
        class="notification-peek"
        onClickCapture={isForeign ? followAsOwner : undefined}
        onClick={({ target }) => target instanceof Element && target.closest("a, button") && onClose()}
      >
        {isForeign && <p>{t("This notification is from your other account.")}</p>}
        <NotificationItem {...item} isStatic accessToken={isForeign ? accessToken : undefined} />
        <p>
          <Link class="btn plain" to="/notifications">
            {t("View all notifications")} <Icon icon="arrow-right" />
          </Link>
        </p>
      </div>
    </Sheet>
  );
}
