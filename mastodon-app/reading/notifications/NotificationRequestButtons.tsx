/*
 * Two buttons settle one notification request, and a status beside them shows how it went. A press
 * runs answer, which blocks both buttons, hands the choice to send and then reports the outcome in
 * a toast. What is drawn follows from one state: anything but "default" disables the buttons, so a
 * settled choice stays, while a failure goes back to "default" and allows another press.
 */
import type { mastodon } from "masto";
import { useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { isMissing } from "../../core/api/isMissing.ts";
import { t } from "../../core/i18n/t.ts";
import { pulse } from "../../core/kit/haptics.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";

interface NotificationRequestButtonsProps {
  request: Pick<mastodon.v1.NotificationRequest, "id"> & { account: Pick<mastodon.v1.Account, "username"> };
  onChange: () => void;
}

/** Lets somebody's notifications through, or leaves them out for good. */
export function NotificationRequestButtons({ request, onChange }: NotificationRequestButtonsProps) {
  const [state, setState] = useState<"default" | "loading" | "accept" | "dismiss">("default");
  // Holds the last choice sent, whether or not it came through, and changing it draws nothing
  // anew.
  const tried = useRef<string>();
  const { username } = request.account;

  async function send(choice: "accept" | "dismiss") {
    // Must be read before the next line overwrites it. After a failed accept, a second accept is a
    // repeat and a missing request then counts as done; a dismiss after that failed accept is no
    // repeat, so the same error is thrown on to answer.
    const isRepeated = tried.current === choice;
    tried.current = choice;
    try {
      await clientApi().masto.v1.notifications.requests.$select(request.id)[choice]();
    } catch (error) {
      // Only the answer to the first try was lost; the request is gone.
      if (!isRepeated || !isMissing(error)) throw error;
    }
  }

  async function answer(choice: "accept" | "dismiss") {
    const isAccept = choice === "accept";
    pulse(isAccept ? "medium" : "light");
    setState("loading");
    try {
      await send(choice);
      setState(choice);
      showToastNotice(
        isAccept
          ? t("Notifications from @{0} will not be filtered from now on.", [username])
          : t("Notifications from @{0} will not show up in Filtered notifications from now on.", [username]),
      );
      onChange();
    } catch {
      setState("default");
      showToastNotice(
        isAccept ? t("Unable to accept notification request") : t("Unable to dismiss notification request"),
      );
    }
  }

  const isDisabled = state !== "default";
  return (
    <p class="follow-request-buttons">
      <button type="button" class="btn small" disabled={isDisabled} onClick={() => void answer("accept")}>
        {t("Allow")}
      </button>
      <button
        type="button"
        class="btn small danger"
        disabled={isDisabled}
        onClick={() => void answer("dismiss")}
      >
        {t("Dismiss")}
      </button>
      <span role="status">
        {state === "loading" && <Loader />}
        {state === "accept" && <Icon icon="check-circle" alt={t("Accepted")} class="notification-accepted" />}
        {state === "dismiss" && <Icon icon="x-circle" alt={t("Dismissed")} class="notification-rejected" />}
      </span>
    </p>
  );
}
