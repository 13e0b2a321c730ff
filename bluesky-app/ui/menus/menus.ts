import { html, nothing, render, type TemplateResult } from "lit-html";
import { showToast } from "../../core/page/toasts.ts";
import { groupBy, withTimeout } from "../../core/utils.ts";
import type { PluginMenuItem } from "../drawing/collaborators.ts";
import { ContextMenu } from "./context-menu.ts";
import type { MenuPosition, PressedButton } from "./menuPosition.ts";

const PLUGIN_ITEMS_TIMEOUT_MS = 3000;

export interface MenuItem {
  icon: string;
  label: string;
  onClick: () => unknown;
  disabled?: boolean;
  itemStyle?: string;
}

export function menuItemTemplate({
  icon,
  label,
  onClick,
  disabled = false,
  itemStyle,
}: MenuItem): TemplateResult {
  return html`<context-menu-item icon=${icon} item-style=${itemStyle ?? nothing} ?disabled=${disabled} @click=${onClick}
    >${label}</context-menu-item
  >`;
}

export const menuGroupTemplate = (...items: MenuItem[]): TemplateResult =>
  html`<context-menu-item-group>${items.map(menuItemTemplate)}</context-menu-item-group>`;

/** What plugins add to a menu, one group a plugin. */
export function pluginMenuGroupsTemplate(items: readonly PluginMenuItem[]): TemplateResult[] {
  return [...groupBy(items, "pluginId").values()].map(
    (group) => html`<context-menu-item-group>
      ${group.map(
        ({ title, iconElement, invoke }) =>
          html`<context-menu-item .iconElement=${iconElement ?? nothing} @click=${() => invoke()}>${title}</context-menu-item>`,
      )}
    </context-menu-item-group>`,
  );
}

/** A plugin that never answers must not keep "Report" or "Block" from the reader. */
async function waitForPluginItems(
  load: () => Promise<PluginMenuItem[]> | undefined,
): Promise<PluginMenuItem[]> {
  try {
    return await withTimeout(async () => (await load()) ?? [], PLUGIN_ITEMS_TIMEOUT_MS);
  } catch (error) {
    console.warn("[plugins] could not read the menu's items", error);
    return [];
  }
}

/** Shows a menu that lives until it closes. */
export function openContextMenu(
  position: MenuPosition,
  contents: unknown,
  { className }: { className?: string } = {},
): ContextMenu {
  // A press that had to wait for plugins was repeated: one menu is enough.
  const older = document.querySelectorAll<HTMLDialogElement>("body > context-menu dialog[open]");
  for (const dialog of older) dialog.close();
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

/** Opens a menu that plugins add to, unless the reader has gone on to something else while they were asked. */
export async function openMenuWithPlugins(
  { position, button }: PressedButton,
  loadItems: () => Promise<PluginMenuItem[]> | undefined,
  draw: (items: PluginMenuItem[]) => unknown,
  options: { className?: string },
): Promise<void> {
  const { activeElement } = document;
  const items = await waitForPluginItems(loadItems);
  if (button?.getClientRects().length === 0 || document.activeElement !== activeElement) return;
  openContextMenu(position, draw(items), options);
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
