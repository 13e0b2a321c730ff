import { html, nothing, type TemplateResult } from "lit-html";
import { enableLongPress, formatNumNotifications } from "../../core/utils.ts";
import type { Profile } from "../../core/wire.ts";

/** What the sidebar and the bottom bar are told about the page and the account. */
export interface NavigationOptions {
  isAuthenticated: boolean;
  currentUser: Profile | null | undefined;
  activeNavItem?: string | null | undefined;
  /** The page shown is the active item's own, not one deeper in its section. */
  isNavItemPage?: boolean | undefined;
  numNotifications?: number | null | undefined;
  numChatNotifications?: number | null | undefined;
  onClickActiveItem: (id: string) => unknown;
  /** Opens the choice of accounts. */
  onLongPressProfile?: (() => unknown) | null | undefined;
}

export const unreadBadgeTemplate = (count: number | null | undefined): TemplateResult | typeof nothing =>
  count && count > 0 ? html`<span class="nav-badge">${formatNumNotifications(count)}</span>` : nothing;

/** The spoken name of an item, with what its badge shows. */
export const getNavItemLabel = (label: string, count: number | null | undefined): string =>
  count && count > 0 ? `${label}, ${formatNumNotifications(count)} unread` : label;

/** For `ref`: from then on the element tells when it is pressed and held. */
export function listenForLongPress(element: Element | undefined): void {
  if (element instanceof HTMLElement) enableLongPress(element);
}
