/*
 * A button opens a sheet with what one account has sent, and SenderNotifications fetches and
 * filters it there. The sheet's content exists only while isOpen is true, so each opening fetches
 * afresh and closing drops the result. Following a link or button among the notifications closes
 * the sheet too, by way of onPress.
 */
import type { mastodon } from "masto";
import { useEffect, useState } from "preact/hooks";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { fetchAccountNotifications } from "./fetchNotifications.ts";
import { filterNotifications, type ServerNotification } from "./filterNotifications.ts";
import { NotificationItem } from "./NotificationItem.tsx";

type Account = Pick<mastodon.v1.Account, "id" | "username">;

/** Shows what somebody's notifications are about, before the user decides on them. */
export function NotificationRequestPeek({ account }: { account: Account }) {
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);
  return (
    <>
      <button type="button" class="btn plain small" onClick={() => setIsOpen(true)}>
        <Icon icon="notification" />
        <span>
          <RichText
            text="View notifications from <0>@{0}</0>"
            values={[account.username]}
            components={[<span class="bidi-isolate" />]}
          />
        </span>
        <Icon icon="chevron-down" />
      </button>
      {isOpen && (
        <ModalSheet onClose={close}>
          <Sheet
            title={
              <RichText
                text="Notifications from <0>@{0}</0>"
                values={[account.username]}
                components={[<span class="bidi-isolate" />]}
              />
            }
            onClose={close}
          >
            <SenderNotifications accountId={account.id} onPress={close} />
          </Sheet>
        </ModalSheet>
      )}
    </>
  );
}

function SenderNotifications({ accountId, onPress }: { accountId: string; onPress: () => void }) {
  // Three cases share this value: undefined while the answer is awaited, "error" after a failed
  // fetch, otherwise the filtered list. The checks below depend on their order: "error" has to be
  // ruled out before length is read, since a string has a length as well.
  const [found, setFound] = useState<readonly ServerNotification[] | "error">();
  // With no dependencies this runs once per mount, so accountId is read only then. That suffices
  // because the parent mounts this component anew at each opening; keeping it mounted for another
  // account would go on showing the first one's list.
  useEffect(() => {
    fetchAccountNotifications(accountId).then(
      (notifications) => setFound(filterNotifications(notifications)),
      () => setFound("error"),
    );
  }, []);
  if (!found) return <Loader abrupt isAnswer />;
  if (found === "error") return <p role="alert">{t("Unable to load notifications")}</p>;
  if (found.length === 0) return <p class="ui-state insignificant">{t("Nothing to show")}</p>;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it follows the links and buttons inside
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      class="notification-peek"
      onClick={({ target }) => target instanceof Element && target.closest("a, button") && onPress()}
    >
      {found.map((notification) => (
        <NotificationItem key={notification.id} notification={notification} isStatic />
      ))}
    </div>
  );
}
