import { describeError } from "../api/describeError.ts";
import { showToastNotice, type ToastHandle } from "../kit/toasts/showToastNotice.ts";

declare global {
  var __nativeAlert: typeof alert | undefined;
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
      text: describeError(message),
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
