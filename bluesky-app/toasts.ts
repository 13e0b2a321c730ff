import { html, render, type TemplateResult } from "lit-html";
import { createPluginBar } from "./pluginBar.ts";
import { alertIconTemplate, circleCheckIconTemplate, infoIconTemplate } from "./templates/icons.ts";
import { raf, withModule } from "./utils.ts";

const TOAST_GAP_PX = 8;
const DEFAULT_TIMEOUT_MS = 3000;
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
  /** In ms; 0 or less keeps the toast until it is dismissed. */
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
  /** Awaited before the toast is shown. */
  whenAllowed?: () => Promise<void>;
}

/** Newest first. */
const activeToasts: { element: HTMLElement; height: number }[] = [];

function restackToasts(): void {
  let offset = 0;
  for (const { element, height } of activeToasts) {
    element.style.setProperty("--toast-stack-offset", `${offset}px`);
    offset += height + TOAST_GAP_PX;
  }
}

function mountToast(element: HTMLElement, { timeout, onDismiss, whenAllowed }: MountOptions): ToastHandle {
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
    // It has to be laid out once, outside the screen, before it can slide in.
    await raf();
    await raf();
    await whenAllowed?.();
    if (isDismissed) {
      element.remove();
      return;
    }
    element.showPopover();
    isShown = true;
    activeToasts.unshift({ element, height: element.offsetHeight });
    restackToasts();
    element.classList.add("active");
    startTimer();
    void withModule(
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
          onDismiss: dismiss,
        }),
    );
  };

  element.popover = "manual";
  document.body.append(element);
  void show();
  return { dismiss, element };
}

/** Tells the user how an action ended. A text is shown as text, never as markup. */
export function showToast(message: string | TemplateResult, options: ToastOptions = {}): ToastHandle {
  const { style = "default", timeout = DEFAULT_TIMEOUT_MS, iconTemplate } = options;
  const element = document.createElement("div");
  element.className = `toast ${style}`;
  element.dataset.testid = "toast";
  element.role = style === "error" || style === "warning" ? "alert" : "status";
  const icon = iconTemplate ?? STYLE_ICONS[style] ?? STYLE_ICONS.default;
  render(html`<div class="toast-icon">${icon()}</div>${message}`, element);
  return mountToast(element, { timeout });
}

/** A plugin that shows more at a time would bury the page under them. */
const MAX_TOASTS_OF_PLUGIN = 10;

/** The part of a plugin's renderer that a toast needs. */
interface ToastRenderer<Tree> {
  createRoot(): { render(tree: Tree): Node };
}

export interface PluginToastOptions<Tree> {
  pluginRenderer: ToastRenderer<Tree>;
  pluginId: string;
  pluginName?: string;
  toastId: string | number;
  element: Tree;
  timeout?: number;
}

interface PluginToast {
  pluginId: string;
  toast: ToastHandle;
}
const pluginToasts = new Map<string, PluginToast>();
let holdCount = 0;
let resumeHeld: (() => void)[] = [];

async function whenPluginToastsAllowed(): Promise<void> {
  while (holdCount > 0) await new Promise<void>((resolve) => resumeHeld.push(resolve));
}

/**
 * Keeps new plugin toasts back until the function that it returns is called. A toast lies above every open dialog,
 * so a plugin could cover the words of a question that the user is asked about it.
 */
export function holdPluginToasts(): () => void {
  holdCount += 1;
  let isHeld = true;
  return () => {
    if (!isHeld) return;
    isHeld = false;
    holdCount -= 1;
    if (holdCount > 0) return;
    const waiting = resumeHeld;
    resumeHeld = [];
    for (const resume of waiting) resume();
  };
}

const toastKey = (pluginId: string, toastId: string | number): string => `${pluginId}:${toastId}`;

export function showPluginToast<Tree>(options: PluginToastOptions<Tree>): void {
  const { pluginRenderer, pluginId, toastId, element: tree, timeout = DEFAULT_TIMEOUT_MS } = options;
  const key = toastKey(pluginId, toastId);
  if (pluginToasts.has(key)) return;
  const others = [...pluginToasts.values()].filter((other) => other.pluginId === pluginId);
  if (others.length >= MAX_TOASTS_OF_PLUGIN) others[0]?.toast.dismiss();
  const element = document.createElement("div");
  element.className = "toast plugin-toast";
  const frame = document.createElement("div");
  frame.className = "plugin-frame";
  frame.append(pluginRenderer.createRoot().render(tree));
  element.append(createPluginBar(options.pluginName ?? pluginId), frame);
  const toast = mountToast(element, {
    timeout,
    onDismiss: () => pluginToasts.delete(key),
    whenAllowed: whenPluginToastsAllowed,
  });
  pluginToasts.set(key, { pluginId, toast });
  element.role = "status";
  if (timeout <= 0) letUserDismiss(element, toast);
}

/** Wide screens have no swipe, and nothing else would rid the user of a toast that stays. */
function letUserDismiss(element: HTMLElement, toast: ToastHandle): void {
  element.addEventListener("click", (event) => dismissUnlessUsed(event, toast));
  element.tabIndex = 0;
  element.addEventListener("keydown", (event) => {
    if (event.key !== "Escape") return;
    event.preventDefault();
    toast.dismiss();
  });
}

function dismissUnlessUsed(event: MouseEvent, toast: ToastHandle): void {
  const isControl =
    event.target instanceof Element &&
    event.target.closest("a, button, input, select, textarea, label, toggle-switch");
  if (!isControl) toast.dismiss();
}

export function hidePluginToast({ pluginId, toastId }: { pluginId: string; toastId: string | number }): void {
  pluginToasts.get(toastKey(pluginId, toastId))?.toast.dismiss();
}

/** The plugin has ended; nothing could answer a press on its toasts any more. */
export function hidePluginToasts(endedPluginId: string): void {
  for (const { pluginId, toast } of [...pluginToasts.values()]) {
    if (pluginId === endedPluginId) toast.dismiss();
  }
}
