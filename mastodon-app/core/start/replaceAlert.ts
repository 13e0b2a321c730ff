import { MastoDeserializeError, MastoHttpError, MastoTimeoutError, MastoUnexpectedError } from "masto";
import { getReason } from "../api/getReason.ts";
import { t } from "../i18n/t.ts";
import { showToastNotice, type ToastHandle } from "../kit/toasts/showToastNotice.ts";

declare global {
  var __nativeAlert: typeof alert | undefined;
}

/** What the platform and the kit say of a lost or broken answer helps nobody. */
const REQUEST_FAILURES = [
  TypeError,
  DOMException,
  MastoHttpError,
  MastoTimeoutError,
  MastoDeserializeError,
  MastoUnexpectedError,
];

function describe(message: unknown): string {
  if (typeof message === "string") return message;
  if (!(message instanceof Error)) return JSON.stringify(message);
  const reason = getReason(message);
  if (reason) return reason;
  const isRequestFailure = REQUEST_FAILURES.some((kind) => message instanceof kind);
  return isRequestFailure ? t("Your server gave no answer. Try again in a moment.") : message.message;
}

const shown = new Set<ToastHandle>();

/** What kept a form from being sent is no longer true of the next try. */
function hideShown(): void {
  for (const toast of shown) toast.hideToast();
  shown.clear();
}

/** Messages of the client appear as toasts, which hold up nothing. They go when a form is sent again. */
export function replaceAlert(): void {
  document.addEventListener("submit", hideShown, { capture: true });
  globalThis.__nativeAlert ??= window.alert.bind(window);
  window.alert = (message?: unknown) => {
    const toast = showToastNotice({
      text: describe(message),
      className: "alert",
      gravity: "top",
      position: "center",
      duration: 10_000,
      offset: { y: 48, x: 0 },
      onClick: (pressed) => pressed.hideToast(),
    });
    shown.add(toast);
  };
}
