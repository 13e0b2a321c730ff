import type startToastify from "toastify-js";
import { lazyCode } from "../../util/lazyCode.ts";
import "./toasts.css";

export interface ToastHandle {
  showToast(): void;
  /** Does nothing when the toast has gone already. */
  hideToast(): void;
}

type KitOptions = NonNullable<Parameters<typeof startToastify>[0]>;

export interface ToastNoticeOptions extends Omit<KitOptions, "onClick"> {
  /** Milliseconds before it is shown */
  delay?: number;
  onClick?: (toast: ToastHandle) => void;
}

export const toastKit = lazyCode(() => import("./createToast.ts"));

/** Short feedback at the edge of the screen. With a `duration` of -1 it stays until it is hidden. */
export function showToastNotice(notice: string | ToastNoticeOptions): ToastHandle {
  const { delay, ...options } = typeof notice === "string" ? { text: notice } : notice;
  let toast: ToastHandle | undefined;
  let isWanted = false;

  function show({ createToast }: NonNullable<typeof toastKit.code>): void {
    toast ??= createToast(options, handle);
    if (isWanted) toast.showToast();
  }
  const handle: ToastHandle = {
    showToast() {
      isWanted = true;
      if (toastKit.code) show(toastKit.code);
      else toastKit.load().then(show, (error: unknown) => console.error("[toast]", options.text, error));
    },
    hideToast() {
      isWanted = false;
      toast?.hideToast();
    },
  };
  if (delay) setTimeout(handle.showToast, delay);
  else handle.showToast();
  return handle;
}

declare global {
  interface Window {
    /** For any script of the page */
    _showToast?: typeof showToastNotice;
  }
}

window._showToast = showToastNotice;
