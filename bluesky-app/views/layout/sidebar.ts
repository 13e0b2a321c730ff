/*
 * Turns the navigation options into the sidebar's markup: profile, entries, plugin buttons and an
 * action button for signed-in readers, a shorter list with a sign-in link for visitors. The
 * entries are plain data that sidebarItemTemplate() draws, and activeNavItem decides which is
 * marked. Clicks take one of two ways: navigateFromSidebar() goes to another page,
 * pressActiveItem() hands a press on the page already shown back to the caller. Both close an open
 * drawer first and let the page be painted without it. The module keeps no state of its own; the
 * drawer's lies in the animated-sidebar element.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import { formatHandle, getDisplayName } from "../../core/dataHelpers.ts";
import {
  bookmarkIconTemplate,
  chatIconTemplate,
  editIconTemplate,
  type FilledOption,
  hashtagIconTemplate,
  homeIconTemplate,
  listIconTemplate,
  messagePlusIconTemplate,
  notificationsIconTemplate,
  searchIconTemplate,
  settingsIconTemplate,
  userIconTemplate,
  widgetsIconTemplate,
} from "../../core/icons.ts";
import { linkToLogin, linkToProfileFollowers, linkToProfileFollowing } from "../../core/navigation.ts";
import { classnames, formatLargeNumber, raf, withModule } from "../../core/utils.ts";
import type { Profile } from "../../core/wire.ts";
import type { PluginMenuItem } from "../../ui/drawing/collaborators.ts";
import { avatarTemplate } from "../../ui/people/avatar.ts";
import { AnimatedSidebar } from "./animated-sidebar.ts";
import { brandTemplate } from "./brand.ts";
import {
  getNavItemLabel,
  listenForLongPress,
  type NavigationOptions,
  unreadBadgeTemplate,
} from "./navigationItems.ts";

/**
 * The dialog's module is imported when the button is pressed, so the sidebar doesn't wait for it.
 */
const openWelcome = () =>
  void withModule(
    () => import("../../ui/modals/welcomeModal.ts"),
    ({ WelcomeModal }) => WelcomeModal.open(),
  );

/**
 * A missing handler means no button: actionButtonTemplate() draws one just for the handlers it is
 * given.
 */
export interface SidebarOptions extends NavigationOptions {
  onClickComposeButton?: (() => unknown) | null | undefined;
  onClickNewChatButton?: (() => unknown) | null | undefined;
  /** In the order in which the plugins registered them. */
  pluginSidebarItems?: readonly PluginMenuItem[];
}

/**
 * The id is compared with activeNavItem, so it has to be spelled as the pages spell it. A disabled
 * entry stays visible, but has no address and leads nowhere.
 */
interface SidebarItem {
  id: string;
  label: string;
  icon: (options: FilledOption) => TemplateResult;
  href: string;
  count?: number | null | undefined;
  disabled?: boolean;
}

/** The sidebar around what was clicked, while it lies over the page as a drawer. */
function findOpenDrawer(event: Event): AnimatedSidebar | null {
  // currentTarget is set only while the event is being dispatched. Callers therefore have to look
  // for the drawer before their first await; afterwards it is null and no drawer would be found.
  const sidebar =
    event.currentTarget instanceof Element ? event.currentTarget.closest("animated-sidebar") : null;
  return sidebar instanceof AnimatedSidebar && sidebar.isOpen ? sidebar : null;
}

/**
 * Animation callbacks run before their frame is painted. The first wait ends just ahead of the
 * paint, and the second shows that one has gone by.
 */
async function paintPage(): Promise<void> {
  await raf();
  await raf();
}

/**
 * Leaves through the sidebar. The drawer goes first: the picture that browsers keep of a page for their back gesture
 * must not show it. A click that asks for a new tab is left to the client's link handling.
 */
async function navigateFromSidebar(event: MouseEvent, path: string): Promise<void> {
  const hasModifier = event.metaKey || event.ctrlKey || event.shiftKey || event.altKey;
  // Returns before preventDefault(), so clicks with a modifier or another button, and those
  // already handled, keep their course.
  if (event.defaultPrevented || hasModifier || event.button !== 0) return;
  // Has to happen before the first await, as the browser follows the link as soon as the dispatch
  // is over.
  event.preventDefault();
  // The placeholders of entries without an address, such as the profile before the user is known.
  // The click is used up, and the drawer stays open.
  if (path === "" || path === "#") return;
  const drawer = findOpenDrawer(event);
  if (drawer) {
    await drawer.close({ animate: false });
    await paintPage();
  }
  // The failure ends here in the console. Nobody waits for this promise in the click handlers, so
  // it would otherwise be reported as unhandled.
  await window.router
    .go(path)
    .catch((error: unknown) => console.error("[router] could not show the page", error));
}

/** The page is held still under the drawer, so whatever scrolls it has to wait until the drawer is gone. */
async function pressActiveItem(
  event: Event,
  id: string,
  onClickActiveItem: NavigationOptions["onClickActiveItem"],
): Promise<void> {
  event.preventDefault();
  // Keeps the click from listeners further up, which could otherwise take it for a navigation to
  // the page already shown.
  event.stopPropagation();
  const drawer = findOpenDrawer(event);
  if (drawer) {
    await drawer.close();
    await paintPage();
  }
  onClickActiveItem(id);
}

/**
 * An entry can be active without being the page itself. With activeNavItem "profile" and
 * isNavItemPage not true, Profile is marked with aria-current "true" and a click goes to its
 * address. When isNavItemPage is true the value is "page", and the click goes to onClickActiveItem
 * instead.
 */
function sidebarItemTemplate(item: SidebarItem, options: NavigationOptions): TemplateResult {
  const { id, label, icon, href, count, disabled = false } = item;
  const isActive = options.activeNavItem === id;
  const isOwnPage = isActive && options.isNavItemPage === true;
  return html`<a
    class=${classnames("sidebar-item", { active: isActive, disabled })}
    href=${disabled ? nothing : href}
    role=${disabled ? "link" : nothing}
    aria-disabled=${disabled ? "true" : nothing}
    title=${label}
    aria-label=${getNavItemLabel(label, count)}
    aria-current=${isActive ? (isOwnPage ? "page" : "true") : nothing}
    @click=${(event: MouseEvent) =>
      isOwnPage
        ? pressActiveItem(event, id, options.onClickActiveItem)
        : navigateFromSidebar(event, disabled ? "" : href)}
    ><span class="sidebar-item-icon">${icon({ filled: isActive })}${unreadBadgeTemplate(count)}</span
    ><span class="sidebar-item-label">${label}</span></a
  >`;
}

function pluginSidebarItemTemplate({ title, iconElement, invoke }: PluginMenuItem): TemplateResult {
  // The drawer is closed before the plugin is called, so what the plugin opens doesn't appear
  // beneath it. Without an open drawer the await passes at once.
  const onClick = async (event: Event) => {
    await findOpenDrawer(event)?.close();
    await invoke();
  };
  return html`<button type="button" class="sidebar-item" title=${title} @click=${onClick}
    ><span class="sidebar-item-icon">${iconElement ?? nothing}</span
    ><span class="sidebar-item-label">${title}</span></button
  >`;
}

function sidebarNavTemplate(
  items: readonly SidebarItem[],
  options: NavigationOptions,
  pluginSidebarItems: readonly PluginMenuItem[] = [],
): TemplateResult {
  return html`<nav class="sidebar-nav" aria-label="Main">
    ${items.map((item) => sidebarItemTemplate(item, options))}${pluginSidebarItems.map(pluginSidebarItemTemplate)}
  </nav>`;
}

/**
 * Without a user the lines are still drawn, with blank numbers and "#" as their address, so that
 * the layout doesn't jump when the profile arrives. A partial profile gets no counts at all.
 */
function countsTemplate(user: Profile | null | undefined): TemplateResult | typeof nothing {
  if (user?.isPartial) return nothing;
  // An unknown count stays blank, while a real 0 is formatted and shown.
  const countTemplate = (count: number | undefined, label: string, path: string) =>
    html`<a href=${path} @click=${(event: MouseEvent) => navigateFromSidebar(event, path)}
      ><strong>${count === undefined ? "" : formatLargeNumber(count)}</strong> ${label}</a
    >`;
  return html`<div class="sidebar-counts">
    ${countTemplate(user?.followersCount, "followers", user ? linkToProfileFollowers(user) : "#")} ·
    ${countTemplate(user?.followsCount, "following", user ? linkToProfileFollowing(user) : "#")}
  </div>`;
}

/**
 * Every part holds its place until the user is known: a placeholder for the avatar, and no-break
 * spaces that keep the lines of name and handle from collapsing. The long press is listened for
 * only when there is a handler for it.
 */
function profileBlockTemplate({ currentUser, onLongPressProfile }: NavigationOptions): TemplateResult {
  return html`<div class="sidebar-profile">
    <div
      class=${classnames("sidebar-avatar", { "takes-long-press": onLongPressProfile })}
      @long-press=${() => onLongPressProfile?.()}
      ${onLongPressProfile ? ref(listenForLongPress) : nothing}
    >
      ${currentUser ? avatarTemplate({ author: currentUser }) : html`<div class="avatar-placeholder"></div>`}
    </div>
    <div class="sidebar-name" dir="auto">${currentUser ? getDisplayName(currentUser) : "\u00a0"}</div>
    <div class="sidebar-handle">${currentUser ? formatHandle(currentUser) : "\u00a0"}</div>
    ${countsTemplate(currentUser)}
  </div>`;
}

/**
 * The chat page offers "New Chat" when it has a handler for that. In the other cases the button is
 * "New Post", or nothing if there is no compose handler.
 */
function actionButtonTemplate({
  activeNavItem,
  onClickNewChatButton,
  onClickComposeButton,
}: SidebarOptions): TemplateResult | typeof nothing {
  const buttonTemplate = (label: string, icon: TemplateResult, onClick: () => unknown) =>
    html`<button type="button" class="rounded-button primary-button sidebar-action" @click=${() => onClick()}>
      ${icon}<span>${label}</span>
    </button>`;
  if (activeNavItem === "chat" && onClickNewChatButton) {
    return buttonTemplate("New Chat", messagePlusIconTemplate(), onClickNewChatButton);
  }
  return onClickComposeButton
    ? buttonTemplate("New Post", editIconTemplate(), onClickComposeButton)
    : nothing;
}

/**
 * Shared by the signed-in and the signed-out list. Change a copy, as loggedOutSidebarTemplate()
 * does with PLUGINS, never the object itself.
 */
const HOME: SidebarItem = { id: "home", label: "Home", icon: homeIconTemplate, href: "/" };
const SEARCH: SidebarItem = { id: "search", label: "Search", icon: searchIconTemplate, href: "/search" };
const PLUGINS: SidebarItem = {
  id: "plugins",
  label: "Plugins",
  icon: widgetsIconTemplate,
  href: "/plugins/installed",
};

/**
 * The order here is the order on the screen. Until currentUser is there, Profile is disabled with
 * an empty href, which navigateFromSidebar() treats as no address; afterwards it leads to
 * "/profile/" and the did.
 */
function getSignedInItems(options: NavigationOptions): SidebarItem[] {
  const { currentUser, numNotifications, numChatNotifications } = options;
  return [
    HOME,
    SEARCH,
    {
      id: "notifications",
      label: "Notifications",
      icon: notificationsIconTemplate,
      href: "/notifications",
      count: numNotifications,
    },
    { id: "chat", label: "Chat", icon: chatIconTemplate, href: "/messages", count: numChatNotifications },
    { id: "feeds", label: "Feeds", icon: hashtagIconTemplate, href: "/feeds" },
    { id: "lists", label: "Lists", icon: listIconTemplate, href: "/lists" },
    { id: "bookmarks", label: "Saved", icon: bookmarkIconTemplate, href: "/bookmarks" },
    {
      id: "profile",
      label: "Profile",
      icon: userIconTemplate,
      href: currentUser ? `/profile/${currentUser.did}` : "",
      disabled: !currentUser,
    },
    PLUGINS,
    { id: "settings", label: "Settings", icon: settingsIconTemplate, href: "/settings" },
  ];
}

function loggedOutSidebarTemplate(options: NavigationOptions): TemplateResult {
  // The copy keeps the id "plugins", so the entry is still marked as active although it leads
  // visitors to another address.
  const items = [HOME, SEARCH, { ...PLUGINS, href: "/plugins/community" }];
  return html`<animated-sidebar class="signed-out">
    ${brandTemplate({ onClick: (event) => navigateFromSidebar(event, "/") })}
    ${sidebarNavTemplate(items, options)}
    <div class="sidebar-entrance">
      <a
        class="rounded-button primary-button"
        href=${linkToLogin()}
        @click=${(event: MouseEvent) => navigateFromSidebar(event, linkToLogin())}
        >Sign in</a
      >
      <button type="button" class="rounded-button" @click=${openWelcome}>About</button>
    </div>
    <div class="sidebar-spacer"></div>
    <div class="sidebar-links">
      <a href="/tos.html" data-external="true">Terms</a>
      <a href="/privacy.html" data-external="true">Privacy Policy</a>
    </div>
  </animated-sidebar>`;
}

/** The main navigation: a drawer in narrow windows, a column in wide ones. */
export function sidebarTemplate(options: SidebarOptions): TemplateResult {
  // Everything below is for signed-in readers. Visitors get neither plugin entries nor an action
  // button, even when the options carry them.
  if (!options.isAuthenticated) return loggedOutSidebarTemplate(options);
  return html`<animated-sidebar>
    ${profileBlockTemplate(options)}
    <hr class="sidebar-divider" />
    ${sidebarNavTemplate(getSignedInItems(options), options, options.pluginSidebarItems)}
    ${actionButtonTemplate(options)}
    <div class="sidebar-spacer"></div>
  </animated-sidebar>`;
}
