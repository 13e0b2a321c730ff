import { html, nothing, render, type TemplateResult } from "lit-html";
import { eyeIconTemplate } from "../../core/icons.ts";
import { addLaterStyles } from "../../core/loading/laterStyles.ts";
import { linkToCommunityPlugin, linkToLogin } from "../../core/navigation.ts";
import { scrollToTop } from "../../core/page/heldPlace.ts";
import { Layout, type Router } from "../../core/router.ts";
import { effect, Signal } from "../../core/signals.ts";
import { classnames } from "../../core/utils.ts";
import type { JoinLinkPreview } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { askUntilAnswered, loadNeededModule } from "../../network/api.ts";
import type { PluginMenuItem } from "../../ui/drawing/collaborators.ts";
import type { ViewContext } from "../../viewContext.ts";
import { AnimatedSidebar } from "./animated-sidebar.ts";
import { waitForFirstScreen } from "./firstScreen.ts";
import { footerTemplate } from "./footer.ts";
import type { rightColumnTemplate } from "./rightColumn.ts";
import { type SidebarOptions, sidebarTemplate } from "./sidebar.ts";

interface PreviewedPlugin {
  id: string;
  name: string;
}
interface JoinLinkClick {
  actionType: string;
  preview: JoinLinkPreview;
}

export interface MainLayoutOptions extends Omit<SidebarOptions, "pluginSidebarItems"> {
  /** The page slot: the same element in every drawing, since it holds the pages. */
  children: HTMLElement | null;
  dataLayer: DataLayer;
  pluginService: { getSidebarItems(): readonly PluginMenuItem[] };
  groupChatLinkService: { handleAction(actionType: string, preview: JoinLinkPreview): unknown };
  previewingPlugins: readonly PreviewedPlugin[];
  /** Missing until its code is there. */
  rightColumn?: typeof rightColumnTemplate | undefined;
}

/** Says that community plugins run for a visitor who has not installed them. */
export function pluginPreviewBannerTemplate({
  plugins,
}: {
  plugins: readonly PreviewedPlugin[];
}): TemplateResult | typeof nothing {
  if (plugins.length === 0) return nothing;
  const links = plugins.map(
    ({ id, name }, position) =>
      html`${position > 0 ? ", " : nothing}<a href=${linkToCommunityPlugin(id)}>${name}</a>`,
  );
  const noun = plugins.length > 1 ? "plugins" : "plugin";
  return html`<aside class="plugin-preview-banner" aria-label="Preview mode">
    ${eyeIconTemplate()}
    <div>
      <strong>Preview mode</strong>
      <p>You are currently previewing community ${noun}: ${links}. <a href=${linkToLogin()}>Sign in</a> to install.</p>
    </div>
  </aside>`;
}

/** The first thing that the keyboard meets; past all navigation. */
function focusPage(): void {
  const main = document.querySelector<HTMLElement>(".page:not(.page-hidden) main");
  if (!main) return;
  main.tabIndex = -1;
  main.focus({ preventScroll: true });
}

export function mainLayoutTemplate(options: MainLayoutOptions): TemplateResult {
  const { pluginService, groupChatLinkService, previewingPlugins, children } = options;
  const onClickJoinLink = ({ detail }: CustomEvent<JoinLinkClick>) =>
    groupChatLinkService.handleAction(detail.actionType, detail.preview);
  return html`<div
    class=${classnames("layout-root", { "signed-out": !options.isAuthenticated })}
    @chat-join-link:click=${onClickJoinLink}>
    <button type="button" class="skip-button" @click=${focusPage}>Skip to content</button>
    <div class="columns">
      <div class="left-column">
        ${sidebarTemplate({ ...options, pluginSidebarItems: pluginService.getSidebarItems() })}
      </div>
      <div class="center-column">${children}</div>
      <aside class="right-column" aria-label="Search and discover">${options.rightColumn?.(options)}</aside>
    </div>
    ${pluginPreviewBannerTemplate({ plugins: previewingPlugins })} ${footerTemplate(options)}
  </div>`;
}

/** Everything around the pages: navigation, the side column and the bottom bar. */
export class MainLayout extends Layout {
  readonly context: ViewContext;
  readonly router: Router;
  override slot: HTMLElement;
  readonly #$rightColumn = new Signal.State<typeof rightColumnTemplate | undefined>(undefined);
  #container: HTMLElement | null = null;
  #stopDrawing: (() => void) | null = null;

  constructor(context: ViewContext, router: Router) {
    super();
    this.context = context;
    this.router = router;
    this.slot = document.createElement("div");
    this.slot.id = "pages";
  }

  override mount(container: HTMLElement): void {
    if (this.#container) throw new Error("MainLayout is already mounted");
    container.id = "main-layout";
    this.#container = container;
    const { auth, accountSwitcherService, profileHoverCardService } = this.context;
    profileHoverCardService.install(container);
    const onLongPressProfile =
      accountSwitcherService && auth.supportsMultipleAccounts()
        ? () => accountSwitcherService.openAccountSwitcherDialog()
        : null;
    this.#stopDrawing = effect(() => render(this.#template(onLongPressProfile), container));
    void this.#loadRightColumn();
  }

  async #loadRightColumn(): Promise<void> {
    await waitForFirstScreen();
    // Asked for before, it would be lost until the next reload when the network goes meanwhile.
    await globalThis.allModules;
    const { rightColumnTemplate } = await askUntilAnswered(() =>
      loadNeededModule(() => import("./rightColumn.ts")),
    );
    // Nobody has asked for the column yet, so it need not come plain.
    await addLaterStyles();
    this.#$rightColumn.set(rightColumnTemplate);
  }

  /** The drawer of narrow windows. */
  openSidebar(): void {
    const sidebar = this.#container?.querySelector("animated-sidebar");
    if (sidebar instanceof AnimatedSidebar) sidebar.open();
  }

  override dispose(): void {
    this.context.profileHoverCardService.dispose();
    this.#stopDrawing?.();
    this.#stopDrawing = null;
    if (this.#container) render(nothing, this.#container);
    this.#container = null;
  }

  #template(onLongPressProfile: (() => unknown) | null): TemplateResult {
    const { isAuthenticated, dataLayer, pluginService, groupChatLinkService, ...services } = this.context;
    const { $currentUser, $hydratedDetailedProfiles } = dataLayer.derived;
    const currentUser = $currentUser.get();
    return mainLayoutTemplate({
      ...this.#getNavigationState(),
      isAuthenticated,
      // The profile itself is the newer one: it counts whom one has just followed.
      currentUser: (currentUser && $hydratedDetailedProfiles.get(currentUser.did)) ?? currentUser,
      numNotifications: services.notificationService?.$numNotifications.get(),
      numChatNotifications: services.chatNotificationService?.$numNotifications.get(),
      onClickActiveItem: () => this.#pressActiveItem(),
      onClickComposeButton: () => services.postComposerService?.composeNewPost(),
      onClickNewChatButton: () => services.newChatService?.openNewChatDialog(),
      onLongPressProfile,
      children: this.slot,
      dataLayer,
      pluginService,
      groupChatLinkService,
      previewingPlugins: pluginService.getPreviewPlugins(),
      rightColumn: this.#$rightColumn.get(),
    });
  }

  #getNavigationState(): { activeNavItem: string | null; isNavItemPage: boolean } {
    const route = this.router.$currentRoute.get();
    const { activeNavItem = null, isNavItemPage = false } = route?.options.layoutOptions ?? {};
    const params = route?.params ?? {};
    return {
      activeNavItem: typeof activeNavItem === "function" ? activeNavItem(params) : activeNavItem,
      isNavItemPage: typeof isNavItemPage === "function" ? isNavItemPage(params) : isNavItemPage,
    };
  }

  /** The screen may have something better to do than to scroll up, as loading what is new. */
  #pressActiveItem(): void {
    const event = new Event("active-nav-click", { cancelable: true });
    this.dispatchEvent(event);
    if (!event.defaultPrevented) scrollToTop();
  }
}
