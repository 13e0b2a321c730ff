import { createPluginBar } from "./pluginBar.ts";

/** Plugins can move a field, take it away, which not every browser tells, or make one for text of a checkbox. */
const CHECK_INTERVAL_MS = 250;

/** What a line of text takes of a field's height, about. */
const LINE_HEIGHT = 20;

/** On the end of the field's upper edge, where it covers neither words nor buttons, and in the window wherever that is. */
function placeOnEdge(label: HTMLElement, field: HTMLElement): void {
  const { top, right, height } = field.getBoundingClientRect();
  const { offsetWidth, offsetHeight } = label;
  // Not the window's own size, which the keyboard of some phones changes.
  const { clientWidth, clientHeight } = document.documentElement;
  const overlap = Math.max(0, Math.min(offsetHeight, height - LINE_HEIGHT) / 2);
  const clamp = (value: number, most: number) => `${Math.max(0, Math.min(value, most))}px`;
  const start = clamp(right - offsetWidth - offsetHeight / 2, clientWidth - offsetWidth);
  const above = clamp(top + overlap - offsetHeight, clientHeight - offsetHeight);
  label.style.setProperty("inset", `${above} auto auto ${start}`, "important");
}

function showLabel(pluginName: string): HTMLElement {
  const label = document.createElement("div");
  label.className = "plugin-field-owner";
  label.popover = "manual";
  label.append(createPluginBar(pluginName));
  document.body.append(label);
  label.showPopover();
  return label;
}

/**
 * Whatever a plugin draws beside the client's own content can look like the client asking for a password. So its name
 * stands at each of its fields while somebody types there, on its own pages too: styles can lay other parts of the
 * client over the bar there. Its sheets, above which nothing lies, say it themselves.
 */
export function nameOwnerInUse(
  field: HTMLElement,
  { pluginId, pluginName }: { pluginId: string; pluginName: string },
): void {
  let label: HTMLElement | null = null;
  let use: AbortController | null = null;
  const check = () => {
    const isInUse = document.activeElement === field;
    if (isInUse && field.matches(":read-write")) {
      label ??= showLabel(pluginName);
      placeOnEdge(label, field);
    } else {
      label?.remove();
      label = null;
    }
    if (!isInUse) use?.abort();
  };
  field.addEventListener("focus", () => {
    const sheet = field.closest("dialog.plugin-modal");
    // A window that comes to the front tells of its field's focus again.
    if (use || sheet?.getAttribute("data-plugin-id") === pluginId) return;
    use = new AbortController();
    const { signal } = use;
    const timer = setInterval(check, CHECK_INTERVAL_MS);
    signal.addEventListener("abort", () => {
      clearInterval(timer);
      use = null;
    });
    field.addEventListener("blur", check, { signal });
    window.addEventListener("scroll", check, { capture: true, passive: true, signal });
    check();
  });
}
