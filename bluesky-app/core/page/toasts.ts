import { html, render, type TemplateResult } from "lit-html";
import { alertIconTemplate, circleCheckIconTemplate, infoIconTemplate } from "../icons.ts";
import { addFromModule, raf } from "../utils.ts";

const TOAST_GAP_PX = 8;
export const DEFAULT_TIMEOUT_MS = 3000;
const READING_MS_PER_CHARACTER = 60;
/** Longer than the exit motion of the style sheet. */
const REMOVE_AFTER_MS = 1000;

type IconTemplate = () => TemplateResult;
export type ToastStyle = "default" | "success" | "error" | "warning" | "info";

const STYLE_ICONS: Record<ToastStyle, IconTemplate> = {
  default: circleCheckIconTemplate,
  success: circleCheckIconTemplate,
  error: alertIconTemplate,
  warning: alertIconTemplate,
  info: infoIconTemplate,
};

export interface ToastOptions {
  style?: ToastStyle;
  /** In ms, or as long as it takes to read; 0 or less keeps the toast until it is dismissed. */
  timeout?: number;
  iconTemplate?: IconTemplate;
}

export interface ToastHandle {
  dismiss: () => void;
  element: HTMLElement;
}

interface MountOptions {
  timeout: number;
  onDismiss?: () => void;
  /** Before `onDismiss`, when a finger has done it. */
  onSwipe?: () => void;
  /** Awaited before the toast is shown. */
  whenAllowed?: () => Promise<void>;
}

/** Newest first. */
const activeToasts: { element: HTMLElement; height: number }[] = [];

function restackToasts(): void {
  let offset = 0;
  for (const { element, height } of activeToasts) {
    // No style of a plugin says otherwise.
    element.style.setProperty("--toast-stack-offset", `${offset}px`, "important");
    offset += height + TOAST_GAP_PX;
  }
}

/** Everything beside the topmost dialog is inert, so a toast stands in that one, and moves on when it closes. */
function placeToast(element: HTMLElement): void {
  const dialog = [...document.querySelectorAll("dialog:modal:not([data-closing])")].at(-1);
  // Before what the dialog draws, which it may clear.
  if (dialog) dialog.prepend(element);
  else document.body.append(element);
  element.showPopover();
  const moveOn = () => {
    if (element.classList.contains("active")) placeToast(element);
  };
  dialog?.addEventListener("close", moveOn, { once: true });
}

/** Shows an element among the toasts. */
export function mountToast(
  element: HTMLElement,
  { timeout, onDismiss, onSwipe, whenAllowed }: MountOptions,
): ToastHandle {
  let isShown = false;
  let isDismissed = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let remainingMs = timeout;
  let timerStartedAtMs = 0;

  const dismiss = () => {
    if (isDismissed) return;
    isDismissed = true;
    clearTimeout(timer);
    element.classList.remove("active");
    const index = activeToasts.findIndex((toast) => toast.element === element);
    if (index !== -1) {
      activeToasts.splice(index, 1);
      restackToasts();
    }
    if (isShown) element.hidePopover();
    setTimeout(() => element.remove(), REMOVE_AFTER_MS);
    onDismiss?.();
  };

  const startTimer = () => {
    if (remainingMs <= 0) return;
    timerStartedAtMs = performance.now();
    timer = setTimeout(dismiss, remainingMs);
  };
  const pauseTimer = () => {
    if (timer === undefined) return;
    clearTimeout(timer);
    timer = undefined;
    // Never down to 0, which would mean that it stays for good.
    remainingMs = Math.max(1, remainingMs - (performance.now() - timerStartedAtMs));
  };

  const show = async () => {
    await raf();
    await raf();
    await whenAllowed?.();
    if (isDismissed) return;
    placeToast(element);
    isShown = true;
    activeToasts.unshift({ element, height: element.offsetHeight });
    restackToasts();
    element.classList.add("active");
    startTimer();
    void addFromModule(
      () => import("./dragHelpers.ts"),
      ({ enableDragToDismiss }) =>
        enableDragToDismiss(element, {
          direction: "up",
          allowOppositeTranslate: true,
          dismissThresholdPx: 25,
          flickVelocity: 0.2,
          onDragStart: pauseTimer,
          onDragEnd: ({ dismissed }) => {
            if (!dismissed && !isDismissed) startTimer();
          },
          onDismiss: () => {
            onSwipe?.();
            dismiss();
          },
        }),
    );
  };

  element.popover = "manual";
  // A finger on it moves no sheet around it.
  element.addEventListener("touchstart", (event) => event.stopPropagation(), { passive: true });
  void show();
  return { dismiss, element };
}

/** Wide windows show toasts at their foot: this keeps them off a line that is being written there. */
export function liftToasts(heightPx: number): () => void {
  const { style } = document.documentElement;
  style.setProperty("--toast-lift", `${heightPx}px`);
  return () => style.removeProperty("--toast-lift");
}

/** Reasons and advice take longer to read than "Post deleted". */
const getReadingTimeMs = (message: string | TemplateResult): number =>
  typeof message === "string"
    ? Math.max(DEFAULT_TIMEOUT_MS, message.length * READING_MS_PER_CHARACTER)
    : DEFAULT_TIMEOUT_MS;

/** Tells the user how an action ended. A text is shown as text, never as markup. */
export function showToast(message: string | TemplateResult, options: ToastOptions = {}): ToastHandle {
  const { style = "default", timeout = getReadingTimeMs(message), iconTemplate } = options;
  const element = document.createElement("div");
  element.className = `toast ${style}`;
  element.dataset.testid = "toast";
  element.role = style === "error" || style === "warning" ? "alert" : "status";
  const icon = iconTemplate ?? STYLE_ICONS[style] ?? STYLE_ICONS.default;
  render(html`<div class="toast-icon">${icon()}</div>${message}`, element);
  const toast = mountToast(element, { timeout });
  // A mouse can't swipe it away.
  if (timeout <= 0) element.addEventListener("click", toast.dismiss);
  return toast;
}
