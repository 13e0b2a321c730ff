import { createPluginBar } from "./pluginBar.ts";

/** What the label keeps from the window's edges, and about its height */
const MARGIN = 8;
const HEIGHT = 40;

/** Below the field, and in the window wherever that is. */
function placeBeside(label: HTMLElement, field: HTMLElement): void {
  const { left, bottom } = field.getBoundingClientRect();
  const clamp = (value: number, most: number) => `${Math.max(MARGIN, Math.min(value, most - MARGIN))}px`;
  const top = clamp(bottom + MARGIN, window.innerHeight - HEIGHT);
  const start = clamp(left, window.innerWidth / 2);
  label.style.setProperty("inset", `${top} auto auto ${start}`, "important");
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
 * stands at each of its fields while somebody types there. Its own sheets say it themselves.
 */
export function nameOwnerInUse(
  field: HTMLElement,
  { pluginId, pluginName }: { pluginId: string; pluginName: string },
): void {
  let isFollowed = false;
  let label: HTMLElement | null = null;
  // Plugins can move the field, take it away, which not every browser tells, or make one for text of a checkbox.
  const follow = () => {
    isFollowed = document.activeElement === field;
    if (isFollowed && field.matches(":read-write")) {
      label ??= showLabel(pluginName);
      placeBeside(label, field);
    } else {
      label?.remove();
      label = null;
    }
    if (isFollowed) requestAnimationFrame(follow);
  };
  field.addEventListener("focus", () => {
    const sheet = field.closest("dialog.plugin-modal");
    // A window that comes to the front tells of its field's focus again.
    if (!isFollowed && sheet?.getAttribute("data-plugin-id") !== pluginId) follow();
  });
}
