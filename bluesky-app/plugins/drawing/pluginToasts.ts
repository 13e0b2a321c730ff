import { DEFAULT_TIMEOUT_MS, mountToast, type ToastHandle } from "../../core/page/toasts.ts";
import { Holds, wait } from "../../core/utils.ts";
import { createPluginBar } from "./pluginBar.ts";

/** A plugin that shows more at a time would bury the page under them. */
const MAX_TOASTS_OF_PLUGIN = 10;

/**
 * After the user has sent a toast away, the plugin's next ones wait. If they came back at once, there would be nothing
 * else left to press.
 */
const QUIET_MS = 5000;
const quiets = new Map<string, Promise<void>>();
const keepQuiet = (pluginId: string) => quiets.set(pluginId, wait(QUIET_MS));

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
let resumeHeld: (() => void)[] = [];
const holds = new Holds((isHeld) => {
  if (isHeld) return;
  const waiting = resumeHeld;
  resumeHeld = [];
  for (const resume of waiting) resume();
});

async function whenPluginToastsAllowed(pluginId: string): Promise<void> {
  await quiets.get(pluginId);
  while (holds.isHeld) await new Promise<void>((resolve) => resumeHeld.push(resolve));
}

/**
 * Keeps new plugin toasts back until the function that it returns is called. A toast lies above every open dialog,
 * so a plugin could cover the words of a question that the user is asked about it.
 */
export const holdPluginToasts = (): (() => void) => holds.take();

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
  const content = pluginRenderer.createRoot().render(tree);
  // Notices of the SDK bring the class along. Only what slides in as a toast can be seen as one.
  if (content instanceof Element) content.classList.remove("toast");
  frame.append(content);
  element.append(createPluginBar(options.pluginName ?? pluginId), frame);
  const toast = mountToast(element, {
    timeout,
    onDismiss: () => pluginToasts.delete(key),
    onSwipe: () => keepQuiet(pluginId),
    whenAllowed: () => whenPluginToastsAllowed(pluginId),
  });
  pluginToasts.set(key, { pluginId, toast });
  element.role = "status";
  letUserDismiss(element, () => {
    keepQuiet(pluginId);
    toast.dismiss();
  });
}

/** Wide screens have no swipe, and nothing else would rid the user of a toast that stays for long. */
function letUserDismiss(element: HTMLElement, dismiss: () => void): void {
  element.addEventListener("click", (event) => dismissUnlessUsed(event, dismiss));
  element.tabIndex = 0;
  element.addEventListener("keydown", (event) => {
    if (event.key !== "Escape") return;
    event.preventDefault();
    dismiss();
  });
}

function dismissUnlessUsed(event: MouseEvent, dismiss: () => void): void {
  const isControl =
    event.target instanceof Element &&
    event.target.closest("a, button, input, select, textarea, label, toggle-switch");
  if (!isControl) dismiss();
}

export function hidePluginToast({ pluginId, toastId }: { pluginId: string; toastId: string | number }): void {
  pluginToasts.get(toastKey(pluginId, toastId))?.toast.dismiss();
}

/** Those of a plugin that has ended, which nothing could answer any more, or those of all plugins. */
export function hidePluginToasts(endedPluginId?: string): void {
  for (const { pluginId, toast } of [...pluginToasts.values()]) {
    if (endedPluginId === undefined || pluginId === endedPluginId) toast.dismiss();
  }
}
