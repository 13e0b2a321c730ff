import { EventEmitter } from "./eventEmitter.ts";
import { Layers } from "./router/layers.ts";
import type { Layout } from "./router/layout.ts";
import { matchPath, type RouteParams } from "./router/matching.ts";
import { bindMiddleClickRedispatch, openInNewTab, shouldOpenInNewTab } from "./router/newTab.ts";
import type { PageShowDetail } from "./router/pageHooks.ts";
import { Signal } from "./signals.ts";
import { BoundedMap, describeTab, raf, waitForNetwork } from "./utils.ts";

export { Layout } from "./router/layout.ts";
export type { RouteParams } from "./router/matching.ts";
export {
  bindActive,
  bindPageTitle,
  bindToPage,
  onPageHide,
  onPageShow,
  type PageShowDetail,
  pageEffect,
  whileActive,
} from "./router/pageHooks.ts";

declare global {
  interface Window {
    router: Router;
  }
}

/** A screen; what it is called with is agreed between the render function and the screens. */
export type View = (call: never) => unknown;
export type ViewGetter = () => View | null | Promise<View | null>;

export interface LayoutOptions {
  activeNavItem?: string | null | ((params: RouteParams) => string | null);
  isNavItemPage?: boolean | ((params: RouteParams) => boolean);
}
export interface RouteOptions {
  /** False shows the page without the layout. */
  layout?: boolean;
  layoutOptions?: LayoutOptions;
  /** When a page that is shown again returns to its old offset; "manual" leaves that to the screen. */
  scrollRestore?: "always" | "back" | "manual";
}
interface RouteInfo {
  /** The matched pattern; null for an address that no route knows. */
  route: string | null;
  params: RouteParams;
  options: RouteOptions;
}
export interface CurrentRoute extends RouteInfo {
  path: string;
}
export interface RenderCall {
  view: View | null;
  params: RouteParams;
  layout: Layout | null;
  container: HTMLElement;
}

const MAX_PAGES = 5;

const reportFailedLoad = (error: unknown) => console.error("[router] could not show the page", error);

const getPathname = (path: string) => path.split(/[?#]/, 1)[0] ?? "";

interface HistoryEntry {
  previousRoute?: string;
  /** The path that its page was opened under. The address may tell more by now, such as what was searched for there. */
  page?: string;
  /** Whose entry this is, for a browser that was ended. */
  tab?: string;
}
function readEntry(): HistoryEntry {
  const { previousRoute, page, tab }: Record<string, unknown> = window.history.state ?? {};
  return {
    ...(typeof previousRoute === "string" ? { previousRoute } : {}),
    ...(typeof page === "string" ? { page } : {}),
    ...(typeof tab === "string" ? { tab } : {}),
  };
}

function isInAddressBar(path: string): boolean {
  const { pathname, search } = window.location;
  const target = new URL(path, window.location.href);
  return target.pathname + target.search === pathname + search;
}

/** What stands in place of a page that could not be loaded. */
interface Failure {
  path: string;
  page: HTMLElement;
  text: HTMLElement;
}

/** Maps addresses to screens, keeps the last pages alive and brings the reader back to where they were. */
export class Router extends EventEmitter<{ navigate: undefined }> {
  readonly routes = new Map<string, { viewGetter: ViewGetter; options: RouteOptions }>();
  readonly redirects = new Map<string, (params: RouteParams) => string>();
  notFoundView: ViewGetter = () => null;
  notFoundOptions: RouteOptions = {};
  renderFunc: (call: RenderCall) => unknown = () => {};
  layout: Layout | null = null;
  containers: { default: HTMLElement | null; bare: HTMLElement | null; layout: HTMLElement | null } = {
    default: null,
    bare: null,
    layout: null,
  };
  currentPage: HTMLElement | null = null;
  currentPath: string | null = null;
  readonly $currentRoute = new Signal.State<CurrentRoute | null>(null);
  readonly pages = new BoundedMap<string, { el: HTMLElement; routeInfo: RouteInfo }>(MAX_PAGES, {
    policy: "lru",
    onEvict: (_path, { el }) => el.remove(),
  });
  readonly scrollStates = new Map<string, number>();
  /** The path whose page stands on the screen; it lags behind while another page is still being drawn. */
  #visiblePath: string | null = null;
  /** Where somebody who reads by keyboard left each page; the way back leads there. */
  readonly #leftFocus = new WeakMap<HTMLElement, HTMLElement>();
  readonly #layers = new Layers();
  #newestFailure: Failure | null = null;
  #newestLoad = 0;

  constructor() {
    super();
    bindMiddleClickRedispatch();
    window.history.scrollRestoration = "manual";
    window.addEventListener("pagehide", () => this.#storeScroll());
    window.addEventListener("pageshow", (event) => {
      if (event.persisted && this.#visiblePath !== null) {
        this.#scrollTo(this.scrollStates.get(this.#visiblePath) ?? 0);
      }
    });
    window.addEventListener("popstate", () => {
      if (this.#layers.takeBack()) return;
      this.emit("navigate");
      const { page } = readEntry();
      const path =
        page !== undefined && this.pages.has(page) ? page : window.location.pathname + window.location.search;
      this.load(path, { isRestore: true }).catch(reportFailedLoad);
    });
  }

  addRoute(paths: string | readonly string[], viewGetter: ViewGetter, options: RouteOptions = {}): void {
    for (const path of typeof paths === "string" ? [paths] : paths) {
      this.routes.set(path, { viewGetter, options });
    }
  }

  addRedirects(redirects: Record<string, (params: RouteParams) => string>): void {
    for (const [pattern, getTarget] of Object.entries(redirects)) this.redirects.set(pattern, getTarget);
  }

  matchRedirect(pathname: string): string | null {
    for (const [pattern, getTarget] of this.redirects) {
      const params = Router.matchPath(pathname, pattern);
      if (params) return getTarget(params);
    }
    return null;
  }

  renderRoute(renderFunc: (call: RenderCall) => unknown): void {
    this.renderFunc = renderFunc;
  }

  setNotFoundView(viewGetter: ViewGetter, options: RouteOptions = {}): void {
    this.notFoundView = viewGetter;
    this.notFoundOptions = options;
  }

  setLayout(layout: Layout): void {
    this.layout = layout;
  }

  mount(root: HTMLElement): void {
    root.replaceChildren();
    let layoutContainer: HTMLElement | null = null;
    if (this.layout) {
      layoutContainer = document.createElement("div");
      root.append(layoutContainer);
      this.layout.mount(layoutContainer);
      if (!(this.layout.slot instanceof HTMLElement)) {
        throw new Error("Layout must expose a slot element for pages");
      }
    }
    const bare = document.createElement("div");
    bare.id = "bare-pages";
    root.append(bare);
    this.containers = { default: this.layout?.slot ?? root, bare, layout: layoutContainer };
  }

  getScrollYForPath(path: string): number {
    return path === this.#visiblePath ? window.scrollY : (this.scrollStates.get(path) ?? 0);
  }

  static matchPath(path: string, pattern: string): RouteParams | null {
    return matchPath(path, pattern);
  }

  match(pathname: string): RouteInfo & { viewGetter: ViewGetter } {
    for (const [route, { viewGetter, options }] of this.routes) {
      const params = Router.matchPath(pathname, route);
      if (params) return { route, viewGetter, params, options };
    }
    return { route: null, viewGetter: this.notFoundView, params: {}, options: this.notFoundOptions };
  }

  hasRoute(pathname: string): boolean {
    return this.match(pathname).route !== null;
  }

  /** The route that led here, when this client pushed the present history entry. */
  get previousRoute(): string | null {
    return readEntry().previousRoute ?? null;
  }

  /** Before there is room for a page this does nothing: the first page is that of the address then. */
  async load(path: string, { isRestore = false }: { isRestore?: boolean } = {}): Promise<void> {
    if (!this.containers.default) return;
    const [pathname = "", query] = path.split("?");
    const redirect = this.matchRedirect(pathname);
    if (redirect !== null) {
      const target = query ? `${redirect}?${query}` : redirect;
      window.history.replaceState(window.history.state, "", target);
      await this.load(target, { isRestore });
      return;
    }
    const loadNumber = ++this.#newestLoad;
    this.#storeScroll();
    this.currentPath = path;
    const entry = readEntry();
    const tab = describeTab();
    if (entry.page !== path || entry.tab !== tab)
      window.history.replaceState({ ...window.history.state, page: path, tab }, "");
    window.dispatchEvent(new Event("page-transition"));
    this.#leaveCurrentPage();
    const cached = this.pages.get(path);
    if (cached) await this.#showCachedPage(path, cached, isRestore);
    else await this.#showNewPage(path, loadNumber);
  }

  async go(path: string, { replace = false }: { replace?: boolean } = {}): Promise<void> {
    if (shouldOpenInNewTab()) {
      openInNewTab(path);
      return;
    }
    if (path === this.currentPath && isInAddressBar(path)) {
      // The link of a page that could not be loaded tries again.
      if (this.currentPage?.dataset.pageFailed !== undefined) await this.load(path);
      return;
    }
    const state = replace ? null : { previousRoute: window.location.pathname };
    if (this.#layers.takeEntry() || replace) window.history.replaceState(state, "", path);
    else window.history.pushState(state, "", path);
    this.emit("navigate");
    await this.load(path);
  }

  /** Draws the page that is shown anew; it stays until the new one stands. */
  async redraw(): Promise<void> {
    const { currentPage: page, currentPath: path } = this;
    if (path === null) return;
    if (page && this.pages.peek(path)?.el === page) this.pages.delete(path);
    // Taken away with the pages that could not be loaded.
    if (page) page.dataset.pageFailed = "";
    await this.load(path).catch(reportFailedLoad);
  }

  back({ fallbackRoute = null }: { fallbackRoute?: string | null } = {}): void {
    const { previousRoute } = this;
    if (shouldOpenInNewTab()) openInNewTab(previousRoute ?? "/");
    else if (previousRoute) this.#layers.leavePage();
    else {
      this.#layers.replacePage(() => {
        this.go(fallbackRoute ?? "/", { replace: true }).catch(reportFailedLoad);
      });
    }
  }

  #storeScroll(): void {
    if (this.#visiblePath !== null) this.scrollStates.set(this.#visiblePath, window.scrollY);
  }

  #scrollTo(top: number): void {
    window.scrollTo({ left: window.scrollX, top, behavior: "instant" });
  }

  #leaveCurrentPage(): void {
    const page = this.currentPage;
    if (!page) return;
    const focused = document.activeElement;
    // A page that is loaded anew keeps the focus for as long as it stands.
    const isLeft = page.dataset.pageFailed === undefined;
    if (isLeft && focused instanceof HTMLElement && page.contains(focused)) {
      // A text field would open the keyboard of a phone.
      if (focused.matches(":focus-visible:not(input, textarea, [contenteditable])"))
        this.#leftFocus.set(page, focused);
      else this.#leftFocus.delete(page);
      focused.blur();
    }
    page.dispatchEvent(new CustomEvent("page-hide"));
  }

  #showLayout(options: RouteOptions): void {
    this.containers.layout?.classList.toggle("layout-hidden", options.layout === false);
  }

  /** Whatever else still stands on the screen goes: also a page left behind by loads that overtook each other. */
  #makeVisible(path: string, page: HTMLElement): void {
    for (const container of [this.containers.default, this.containers.bare]) {
      container?.removeAttribute("aria-busy");
      for (const other of container?.querySelectorAll<HTMLElement>(":scope > .page") ?? []) {
        if (other === page) continue;
        if (other.dataset.pageFailed === undefined) other.classList.replace("page-visible", "page-hidden");
        else other.remove();
      }
    }
    page.classList.replace("page-hidden", "page-visible");
    this.#visiblePath = path;
  }

  #showPage(page: HTMLElement, detail: PageShowDetail): void {
    page.dispatchEvent(new CustomEvent("page-show", { detail }));
  }

  async #showCachedPage(
    path: string,
    { el, routeInfo }: { el: HTMLElement; routeInfo: RouteInfo },
    isRestore: boolean,
  ): Promise<void> {
    this.currentPage = el;
    this.$currentRoute.set({ path, ...routeInfo });
    this.#showLayout(routeInfo.options);
    this.#makeVisible(path, el);
    const scrollY = this.scrollStates.get(path) ?? 0;
    const { scrollRestore = "back" } = routeInfo.options;
    if (scrollRestore === "always") this.#scrollTo(scrollY);
    else if (scrollRestore === "back") this.#scrollTo(isRestore ? scrollY : 0);
    else if (scrollRestore !== "manual") console.warn(`unknown scrollRestore type: ${scrollRestore}`);
    if (isRestore) this.#leftFocus.get(el)?.focus({ preventScroll: true });
    // The page paints first: mobile engines replace their back-swipe picture with it.
    await raf();
    await raf();
    if (this.currentPage !== el || this.currentPath !== path) return;
    this.#showPage(el, { scrollY, action: isRestore ? "restore" : "advance" });
  }

  async #showNewPage(path: string, loadNumber: number): Promise<void> {
    const { route, viewGetter, params, options } = this.match(getPathname(path));
    const routeInfo = { route, params, options };
    this.$currentRoute.set({ path, ...routeInfo });
    this.#showLayout(options);
    // Until the page stands, the one before it or nothing is seen: a screen may have to ask whose address this is.
    this.#getContainer(options)?.setAttribute("aria-busy", "true");
    let page: HTMLElement | null = null;
    try {
      const view = await viewGetter();
      if (loadNumber !== this.#newestLoad) return;
      page = this.#createPage(options);
      this.currentPage = page;
      this.pages.set(path, { el: page, routeInfo });
      const layout = options.layout === false ? null : this.layout;
      await this.renderFunc({ view, params, layout, container: page });
    } catch (error) {
      const isWanted =
        this.currentPath === path && (page ? this.currentPage === page : loadNumber === this.#newestLoad);
      if (page) this.#forgetPage(path, page);
      if (isWanted) this.#showFailure(path, options);
      throw error;
    }
    if (this.currentPage !== page || this.currentPath !== path) return;
    // A page that was opened again meanwhile is being read already.
    const isNewOnScreen = page.classList.contains("page-hidden");
    // The first page of all stands at its top; scrolling would only make the browser lay out its frame before its content.
    const mayBeScrolled = this.#visiblePath !== null;
    this.#makeVisible(path, page);
    if (isNewOnScreen && mayBeScrolled) this.#scrollTo(0);
    this.#showPage(page, { scrollY: 0, action: "advance" });
  }

  #createPage(options: RouteOptions): HTMLElement {
    const page = document.createElement("div");
    page.className = "page page-hidden";
    this.#getContainer(options)?.append(page);
    return page;
  }

  #getContainer({ layout }: RouteOptions): HTMLElement | null {
    return layout === false ? this.containers.bare : this.containers.default;
  }

  /** A page that could not be drawn goes, so that its next visit draws it anew. */
  #forgetPage(path: string, page: HTMLElement): void {
    if (this.pages.peek(path)?.el === page) this.pages.delete(path);
    // It may have been on the screen with its effects running.
    page.dispatchEvent(new CustomEvent("page-hide"));
    page.remove();
  }

  #showFailure(path: string, options: RouteOptions): void {
    const known = this.#newestFailure;
    // One that fails again says only what is new, and leaves the reader where they are.
    const isAgain = known?.path === path && known.page.isConnected;
    const { page, text } = isAgain ? known : this.#createFailure(options);
    const failure = { path, page, text };
    this.#newestFailure = failure;
    const reason = navigator.onLine
      ? "This page could not be loaded."
      : "You're offline. This page comes once you're back online.";
    if (text.textContent !== reason) text.textContent = reason;
    this.currentPage = page;
    this.#makeVisible(path, page);
    if (!isAgain) this.#scrollTo(0);
    void this.#redrawLater(failure);
  }

  #createFailure(options: RouteOptions): Omit<Failure, "path"> {
    const page = this.#createPage(options);
    page.dataset.pageFailed = "";
    const main = document.createElement("main");
    const block = document.createElement("div");
    block.className = "empty-state page-error";
    block.setAttribute("role", "alert");
    const text = document.createElement("p");
    const button = document.createElement("button");
    button.type = "button";
    button.className = "rounded-button";
    button.textContent = "Try again";
    button.addEventListener("click", () => void this.redraw());
    block.append(text, button);
    main.append(block);
    page.append(main);
    return { page, text };
  }

  async #redrawLater(failure: Failure): Promise<void> {
    await waitForNetwork();
    if (this.currentPage === failure.page && this.#newestFailure === failure) await this.redraw();
  }
}
