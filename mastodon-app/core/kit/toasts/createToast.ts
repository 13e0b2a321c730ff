import startToastify from "toastify-js";
import type { ToastHandle, ToastNoticeOptions } from "./showToastNotice.ts";

const DURATION_MS = 4000;

// An empty text would show the kit's greeting.
startToastify.defaults.text = "";

let area: HTMLElement | undefined;

/** Screen readers announce only what enters an element that was there before, so the page brings it along. */
function getToastArea(): HTMLElement {
  area ??=
    document.querySelector<HTMLElement>(".toast-area") ??
    Object.assign(document.createElement("div"), { className: "toast-area", role: "status" });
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

export function createToast({ onClick, ...options }: ToastNoticeOptions, handle: ToastHandle): ToastHandle {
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
  return {
    showToast() {
      toast.showToast();
      if (isPressable) makePressable(toast.toastElement);
    },
    hideToast() {
      if (toast.toastElement?.isConnected) toast.hideToast();
    },
  };
}
