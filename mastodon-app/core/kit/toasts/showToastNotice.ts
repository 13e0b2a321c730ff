import startToastify from "toastify-js";
import "./toasts.css";

export interface ToastHandle {
  showToast(): void;
  /** Does nothing when the toast has gone already. */
  hideToast(): void;
}

type ToastKitOptions = NonNullable<Parameters<typeof startToastify>[0]>;

export interface ToastNoticeOptions extends Omit<ToastKitOptions, "onClick"> {
  /** Milliseconds before it is shown */
  delay?: number;
  onClick?: (toast: ToastHandle) => void;
}

const DURATION_MS = 4000;

// An empty text would show the kit's greeting.
startToastify.defaults.text = "";

let area: HTMLElement | undefined;

/** Screen readers announce only what enters an element that was there before. */
function getToastArea(): HTMLElement {
  area ??= Object.assign(document.createElement("div"), { className: "toast-area", role: "status" });
  if (!area.isConnected) document.body.append(area);
  return area;
}

function makePressable(element: Element | null): void {
  if (!(element instanceof HTMLElement)) return;
  element.tabIndex = 0;
  element.setAttribute("role", "button");
  element.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    event.preventDefault();
    element.click();
  });
}

/** Short feedback at the edge of the screen. With a `duration` of -1 it stays until it is hidden. */
export function showToastNotice(notice: string | ToastNoticeOptions): ToastHandle {
  const { onClick, delay, ...options } = typeof notice === "string" ? { text: notice } : notice;
  const isPressable = Boolean(onClick || options.destination);
  const toast = startToastify({
    gravity: "bottom",
    position: "center",
    duration: DURATION_MS,
    selector: getToastArea(),
    ...options,
    className: options.className ?? (isPressable ? "shiny-pill" : ""),
    onClick: () => onClick?.(handle),
  });
  const handle: ToastHandle = {
    showToast() {
      toast.showToast();
      if (isPressable) makePressable(toast.toastElement);
    },
    hideToast() {
      if (toast.toastElement?.isConnected) toast.hideToast();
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
