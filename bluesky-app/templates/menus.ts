import { render } from "lit-html";
import { ContextMenu } from "../components/context-menu.ts";
import { showToast } from "../toasts.ts";

export interface MenuPosition {
  x: number;
  y: number;
}

/** Where a menu belongs: at the pointer or, after a press of a key, below the button. Read it before any wait. */
export function getMenuPosition(event: Event): MenuPosition {
  if (event instanceof MouseEvent && (event.clientX !== 0 || event.clientY !== 0)) {
    return { x: event.clientX, y: event.clientY };
  }
  const button = event.currentTarget instanceof Element ? event.currentTarget : null;
  const rect = button?.getBoundingClientRect();
  return rect ? { x: rect.left + rect.width / 2, y: rect.bottom } : { x: 0, y: 0 };
}

/** Shows a menu that lives until it closes. */
export function openContextMenu(
  position: MenuPosition,
  contents: unknown,
  { className }: { className?: string } = {},
): ContextMenu {
  const menu = new ContextMenu();
  if (className) menu.classList.add(...className.split(" "));
  const holder = document.createElement("div");
  render(contents, holder);
  menu.append(...holder.childNodes);
  document.body.append(menu);
  menu.querySelector("dialog")?.addEventListener("close", () => menu.remove(), { once: true });
  menu.open(position.x, position.y);
  return menu;
}

/** Says that the text was copied only once it was. */
export async function copyToClipboard(text: string, successMessage: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
    showToast(successMessage, { style: "success" });
  } catch (error) {
    console.warn("[clipboard] could not write", error);
    showToast("Failed to copy", { style: "error" });
  }
}
