import { describeError } from "../api/describeError.ts";
import { showToastNotice, type ToastHandle, toastKit } from "../kit/toasts/showToastNotice.ts";

declare global {
  var __nativeAlert: typeof alert | undefined;
}

const shown = new Set<ToastHandle>();

/** What kept a form from being sent is no longer true of the next try. */
function hideShown(): void {
  for (const toast of shown) toast.hideToast();
  shown.clear();
}

/** The distance that the kit keeps between toasts */
const GAP_PX = 15;

/** Whatever a message would cover can make room for all that are shown. */
function noteHeight(): void {
  const alerts = [...document.querySelectorAll<HTMLElement>(".toastify.alert.on")];
  const height = alerts.reduce((sum, { offsetHeight }) => sum + offsetHeight + GAP_PX, 0);
  document.documentElement.style.setProperty("--alerts-height", `${height}px`);
}

/** Messages of the client appear as toasts, which hold up nothing. They go when a form is sent again. */
export function replaceAlert(): void {
  document.addEventListener("submit", hideShown, { capture: true });
  globalThis.__nativeAlert ??= window.alert.bind(window);
  window.alert = (message?: unknown) => {
    const text = describeError(message);
    const standing = [...document.querySelectorAll(".toastify.on")];
    // Said once is enough: the page itself asks for a login that many requests may miss.
    if (standing.some(({ textContent }) => textContent === text)) return;
    const toast = showToastNotice({
      text,
      className: "alert",
      gravity: "top",
      position: "center",
      duration: 10_000,
      offset: { y: 48, x: 0 },
      onClick: (pressed) => pressed.hideToast(),
      callback: noteHeight,
    });
    shown.add(toast);
    void toastKit.load().then(noteHeight, () => {});
  };
}
