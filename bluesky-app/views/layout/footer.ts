import { html, nothing, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import {
  chatIconTemplate,
  type FilledOption,
  homeIconTemplate,
  notificationsIconTemplate,
  searchIconTemplate,
} from "../../core/icons.ts";
import { linkToLogin, linkToProfile } from "../../core/navigation.ts";
import { classnames } from "../../core/utils.ts";
import { avatarTemplate } from "../../ui/people/avatar.ts";
import { brandTemplate } from "./brand.ts";
import {
  getNavItemLabel,
  listenForLongPress,
  type NavigationOptions,
  unreadBadgeTemplate,
} from "./navigationItems.ts";

interface FooterItem {
  id: string;
  label: string;
  href: string;
  icon: (options: FilledOption) => TemplateResult;
  count?: number | null | undefined;
}

/** The bar may be older than the address to come back to. */
function renewLoginLink(event: Event): void {
  if (event.currentTarget instanceof HTMLAnchorElement) event.currentTarget.href = linkToLogin();
}

function signedOutFooterTemplate(): TemplateResult {
  return html`<footer class="footer-bar signed-out">
    ${brandTemplate()}
    <a class="rounded-button primary-button" href=${linkToLogin()} @click=${renewLoginLink}>Sign in</a>
  </footer>`;
}

/** What every item's link shares: how it looks while active, and what a tap on the page's own item does. */
function getLinkState(id: string, options: NavigationOptions) {
  const isActive = options.activeNavItem === id;
  const isOwnPage = isActive && options.isNavItemPage === true;
  return {
    isActive,
    current: isActive ? (isOwnPage ? "page" : "true") : nothing,
    onClick: (event: Event) => {
      if (!isOwnPage) return;
      event.preventDefault();
      event.stopPropagation();
      options.onClickActiveItem(id);
    },
  };
}

function itemTemplate({ id, label, href, icon, count }: FooterItem, options: NavigationOptions) {
  const { isActive, current, onClick } = getLinkState(id, options);
  return html`<a
    class=${classnames("footer-item", { active: isActive })}
    href=${href}
    aria-label=${getNavItemLabel(label, count)}
    aria-current=${current}
    @click=${onClick}
  >${icon({ filled: isActive })}${unreadBadgeTemplate(count)}</a>`;
}

function profileItemTemplate(options: NavigationOptions): TemplateResult {
  const { currentUser, onLongPressProfile } = options;
  const { isActive, current, onClick } = getLinkState("profile", options);
  const content = currentUser
    ? avatarTemplate({ author: currentUser, clickAction: "none" })
    : html`<div class="avatar-placeholder"></div>`;
  const className = classnames("footer-item footer-profile", {
    active: isActive,
    disabled: !currentUser,
    "takes-long-press": onLongPressProfile,
  });
  return html`<a
    class=${className}
    href=${currentUser ? linkToProfile(currentUser) : nothing}
    role=${currentUser ? nothing : "link"}
    aria-disabled=${currentUser ? nothing : "true"}
    aria-label="Profile"
    aria-current=${current}
    @click=${onClick}
    @long-press=${() => onLongPressProfile?.()}
    ${onLongPressProfile ? ref(listenForLongPress) : nothing}
  >${content}</a>`;
}

/** The bottom bar of narrow windows. */
export function footerTemplate(options: NavigationOptions): TemplateResult {
  if (!options.isAuthenticated) return signedOutFooterTemplate();
  const items: FooterItem[] = [
    { id: "home", label: "Home", href: "/", icon: homeIconTemplate },
    { id: "search", label: "Search", href: "/search", icon: searchIconTemplate },
    {
      id: "chat",
      label: "Chat",
      href: "/messages",
      icon: chatIconTemplate,
      count: options.numChatNotifications,
    },
    {
      id: "notifications",
      label: "Notifications",
      href: "/notifications",
      icon: notificationsIconTemplate,
      count: options.numNotifications,
    },
  ];
  return html`<footer class="footer-bar">
    <nav aria-label="Main">
      ${items.map((item) => itemTemplate(item, options))}${profileItemTemplate(options)}
    </nav>
  </footer>`;
}
