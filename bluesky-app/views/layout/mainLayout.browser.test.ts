import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/bottom-sheet.css";
import "../../styles/menus-modals.css";
import "../../styles/layout.css";
import { html, render } from "lit-html";
import { afterAll, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { bindToPage, type RouteParams, Router } from "../../core/router.ts";
import { Signal } from "../../core/signals.ts";
import type { ProfileViewDetailed } from "../../core/wire.ts";
import { interceptLinks } from "../../startup/linkInterception.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import type { PluginMenuItem } from "../../ui/drawing/collaborators.ts";
import { frames, makeAccount, makeDataLayer } from "../../ui/testKit.ts";
import type { ViewContext } from "../../viewContext.ts";
import type { AnimatedSidebar } from "./animated-sidebar.ts";
import { MainLayout, pluginPreviewBannerTemplate } from "./mainLayout.ts";

const startAddress = window.location.href;
const me = makeAccount("me", { followersCount: 1234, followsCount: 5 });
const dataLayer = makeDataLayer({
  createFollowRecord: async () => ({ uri: "at://did:plc:me/app.bsky.graph.follow/1" }),
});
const $unread = new Signal.State(0);
const $unreadChats = new Signal.State(0);
const $pluginItems = new Signal.State<PluginMenuItem[]>([]);
const composeNewPost = vi.fn();
const openNewChatDialog = vi.fn();
const openAccountSwitcherDialog = vi.fn();
const handleAction = vi.fn();

const makeContext = (members: object) =>
  ({
    isAuthenticated: true,
    dataLayer,
    auth: { supportsMultipleAccounts: () => true },
    notificationService: { $numNotifications: $unread },
    chatNotificationService: { $numNotifications: $unreadChats },
    postComposerService: { composeNewPost },
    newChatService: { openNewChatDialog },
    accountSwitcherService: { openAccountSwitcherDialog },
    groupChatLinkService: { handleAction },
    profileHoverCardService: { install() {}, dispose() {} },
    pluginService: { getSidebarItems: () => $pluginItems.get(), getPreviewPlugins: () => [] },
    ...members,
  }) as unknown as ViewContext;

// One for all tests, since a router listens to the window for as long as the page lives.
const router = new Router();
window.router = router;
interceptLinks(router);
const layout = new MainLayout(makeContext({}), router);
const isOwnProfile = ({ handleOrDid }: RouteParams) =>
  handleOrDid === dataLayer.derived.$currentUser.get()?.did;
const addPage = (path: string, activeNavItem: string, isNavItemPage: boolean) =>
  router.addRoute(path, () => () => {}, { layoutOptions: { activeNavItem, isNavItemPage } });
addPage("/", "home", true);
addPage("/notifications", "notifications", true);
addPage("/messages", "chat", true);
addPage("/search", "search", true);
addPage("/settings", "settings", true);
addPage("/settings/appearance", "settings", false);
addPage("/feeds", "feeds", true);
router.addRoute("/profile/:handleOrDid", () => () => {}, {
  layoutOptions: {
    activeNavItem: (params) => (isOwnProfile(params) ? "profile" : null),
    isNavItemPage: isOwnProfile,
  },
});
router.setNotFoundView(() => () => {});
router.renderRoute(({ container }) => {
  const header = headerTemplate({ leftButton: "menu", onClickMenuButton: () => layout.openSidebar() });
  render(html`${header}<main style="height: 5000px"></main>`, container);
  if (window.location.pathname === "/notifications") {
    bindToPage<Event>(container, layout, "active-nav-click", (event) => event.preventDefault());
  }
});
router.on("navigate", () => scrollLocks.releaseAll());
router.setLayout(layout);
const root = document.createElement("div");
document.body.append(root);
router.mount(root);
scrollLocks.setContainerProvider(() => router.currentPage);

const sidebar = () => root.querySelector<AnimatedSidebar>("animated-sidebar") as AnimatedSidebar;
const link = (name: string) =>
  [...sidebar().querySelectorAll("a")].find(({ textContent }) => textContent.trim() === name) as HTMLElement;
const footerLink = (name: string) =>
  root.querySelector<HTMLElement>(`.footer-bar [aria-label^="${name}"]`) as HTMLElement;
const getActive = () =>
  [...sidebar().querySelectorAll("[aria-current]")].map(
    (item) => `${item.textContent?.trim()}: ${item.getAttribute("aria-current")}`,
  );
const waitForPath = (path: string) =>
  vi.waitFor(() => expect(router.currentPage?.checkVisibility() && window.location.pathname).toBe(path));

beforeEach(async () => {
  vi.clearAllMocks();
  await page.viewport(1280, 800);
  dataLayer.dataStore.$currentUser.set(me as ProfileViewDetailed);
  await router.go("/");
  window.scrollTo({ top: 0, behavior: "instant" });
  await frames();
});
afterAll(() => window.history.replaceState(null, "", startAddress));

test("the sidebar counts at once whom one has just followed", async () => {
  onTestFinished(() => void dataLayer.dataStore.$detailedProfiles.delete(me.did));
  expect(sidebar().textContent).toContain("5 following");
  await dataLayer.mutations.followProfile(makeAccount("anna"));
  await vi.waitFor(() => expect(sidebar().textContent).toContain("6 following"));
});

describe("on a narrow window", () => {
  beforeEach(() => page.viewport(390, 800));
  const openDrawer = async () => {
    root.querySelector<HTMLElement>(".page-visible .header-menu-button")?.click();
    await frames();
    expect(sidebar().isOpen).toBe(true);
  };

  test("the page left through the drawer is found again where it stood", async () => {
    window.scrollTo(0, 3000);
    await openDrawer();
    link("Settings").click();
    await waitForPath("/settings");
    expect([sidebar().isOpen, window.scrollY]).toEqual([false, 0]);
    window.history.back();
    await waitForPath("/");
    expect(window.scrollY).toBe(3000);
  });

  test("the page's own item closes the drawer and then scrolls to the top", async () => {
    window.scrollTo(0, 3000);
    await openDrawer();
    link("Home").click();
    // The page glides up, which takes its time on a busy machine.
    await vi.waitFor(() => expect([sidebar().isOpen, window.scrollY]).toEqual([false, 0]));
    expect(window.location.pathname).toBe("/");
  });

  test("a click that asks for a new tab leaves the drawer open", async () => {
    await openDrawer();
    let wasTaken: boolean | null = null;
    sidebar().addEventListener(
      "click",
      (event) => {
        wasTaken = event.defaultPrevented;
        event.preventDefault();
      },
      { once: true },
    );
    link("Feeds").dispatchEvent(new MouseEvent("click", { ctrlKey: true, cancelable: true, bubbles: true }));
    await frames(3);
    expect([wasTaken, sidebar().isOpen, window.location.pathname]).toEqual([false, true, "/"]);
    await sidebar().close({ animate: false });
  });

  test.each([320, 390])("in text of twice the size a drawer on %i px shows whole words", async (width) => {
    await page.viewport(width, 800);
    await router.go("/notifications");
    document.documentElement.style.fontSize = "200%";
    onTestFinished(() => document.documentElement.removeAttribute("style"));
    await openDrawer();
    const labels = [...sidebar().querySelectorAll(".sidebar-item-label")];
    const cut = labels.filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth);
    expect([labels.length > 0, cut.map(({ textContent }) => textContent)]).toEqual([true, []]);
    await sidebar().close({ animate: false });
  });

  test("a plugin's item closes the drawer before the plugin acts", async () => {
    const invoke = vi.fn(() => sidebar().isOpen);
    $pluginItems.set([{ pluginId: "p", title: "Word counter", iconElement: null, invoke }]);
    await openDrawer();
    sidebar().querySelector<HTMLElement>("button[title='Word counter']")?.click();
    await vi.waitFor(() => expect(invoke).toHaveReturnedWith(false));
  });

  test("the bottom bar leads on from pages deeper in the active section", async () => {
    await router.go("/messages");
    await frames();
    footerLink("Home").click();
    await waitForPath("/");
    expect(footerLink("Profile").getAttribute("href")).toBe("/profile/me.example");
    dataLayer.dataStore.$currentUser.set({ ...me, handle: "handle.invalid" } as ProfileViewDetailed);
    await frames();
    expect(footerLink("Profile").getAttribute("href")).toBe("/profile/did:plc:me");
  });
});

test("the active item follows the page and the account", async () => {
  expect(getActive()).toEqual(["Home: page"]);
  await router.go("/settings/appearance");
  await frames();
  expect(getActive()).toEqual(["Settings: true"]);
  link("Settings").click();
  await waitForPath("/settings");
  dataLayer.dataStore.$currentUser.set(null);
  await router.go("/profile/did:plc:me");
  await frames();
  expect(getActive()).toEqual([]);
  link("Profile").click();
  root.querySelector<HTMLElement>(".sidebar-counts a")?.click();
  await frames(3);
  expect(window.location.pathname).toBe("/profile/did:plc:me");
  dataLayer.dataStore.$currentUser.set(me as ProfileViewDetailed);
  await frames();
  expect(getActive()).toEqual(["Profile: page"]);
});

test("a screen may have something better to do than to scroll up", async () => {
  const scrollTo = vi.spyOn(window, "scrollTo");
  await router.go("/notifications");
  await frames(4);
  scrollTo.mockClear();
  link("Notifications").click();
  await frames();
  expect(scrollTo).not.toHaveBeenCalled();
  await router.go("/feeds");
  await frames(4);
  // Further down
  vi.spyOn(window, "scrollY", "get").mockReturnValueOnce(3000);
  scrollTo.mockClear();
  link("Feeds").click();
  await frames();
  expect(scrollTo).toHaveBeenCalledWith({ top: -1, behavior: "smooth" });
  scrollTo.mockRestore();
});

test("what joins the page above its reader moves nothing beside the navigation either", async () => {
  window.dispatchEvent(new Event("wheel"));
  window.scrollTo({ top: 1000, behavior: "instant" });
  await frames(3);
  const row = document.createElement("p");
  row.style.cssText = "height: 150px; margin: 0";
  router.currentPage?.querySelector("main")?.before(row);
  await vi.waitFor(() => expect(window.scrollY).toBe(1150));
  row.remove();
});

test("counts change without the page, and the pages stay the same elements", async () => {
  const before = router.currentPage;
  $unread.set(45);
  $unreadChats.set(3);
  await frames();
  const badges = () => [...root.querySelectorAll(".nav-badge")].map(({ textContent }) => textContent);
  expect(badges()).toEqual(["30+", "3", "3", "30+"]);
  expect(footerLink("Notifications").getAttribute("aria-label")).toBe("Notifications, 30+ unread");
  $unread.set(0);
  $unreadChats.set(0);
  await frames();
  expect(badges()).toEqual([]);
  expect(before?.isConnected && layout.slot.contains(before)).toBe(true);
});

test("the button of the sidebar fits the section", async () => {
  await userEvent.click(page.getByRole("button", { name: "New Post" }));
  expect(composeNewPost).toHaveBeenCalledOnce();
  await router.go("/messages");
  await userEvent.click(page.getByRole("button", { name: "New Chat" }));
  expect(openNewChatDialog).toHaveBeenCalledOnce();
});

test("holding the own picture opens the choice of accounts", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const picture = root.querySelector(".sidebar-avatar");
  picture?.dispatchEvent(new MouseEvent("mousedown", { button: 0 }));
  vi.advanceTimersByTime(500);
  window.dispatchEvent(new MouseEvent("mouseup"));
  vi.useRealTimers();
  expect(openAccountSwitcherDialog).toHaveBeenCalledOnce();
});

test("an invitation inside a page reaches the service of group chats", () => {
  const detail = { actionType: "join", preview: {} };
  router.currentPage?.dispatchEvent(new CustomEvent("chat-join-link:click", { detail, bubbles: true }));
  expect(handleAction).toHaveBeenCalledWith("join", detail.preview);
});

test("the search screen has the only search field", async () => {
  expect(root.querySelector("sidebar-search")).not.toBeNull();
  await router.go("/search");
  await frames();
  expect(root.querySelector("sidebar-search")).toBeNull();
});

test("signed out there is a way in at every width", async () => {
  const container = document.createElement("div");
  document.body.append(container);
  const services = { notificationService: null, chatNotificationService: null, accountSwitcherService: null };
  const signedOut = new MainLayout(makeContext({ isAuthenticated: false, ...services }), router);
  signedOut.mount(container);
  expect(() => signedOut.mount(container)).toThrow("MainLayout is already mounted");
  const seen = () =>
    [...container.querySelectorAll("a, button")]
      .filter((element) => element.textContent?.trim() === "Sign in" && element.checkVisibility())
      .map((element) => (element.closest("footer") ? "bottom bar" : "sidebar"));
  for (const [width, place] of [
    [390, "bottom bar"],
    [820, "bottom bar"],
    [1199, "bottom bar"],
    [1200, "sidebar"],
  ] as const) {
    await page.viewport(width, 800);
    expect(seen()).toEqual([place]);
  }
  expect(container.querySelector('[title="Plugins"]')?.getAttribute("href")).toBe("/plugins/community");
  signedOut.dispose();
  expect(container.childElementCount).toBe(0);
  container.remove();
});

test("the preview banner names every plugin on trial", () => {
  const holder = document.createElement("div");
  const getText = (...names: string[]) => {
    render(
      pluginPreviewBannerTemplate({ plugins: names.map((name) => ({ id: `${name}/1`, name })) }),
      holder,
    );
    return holder.querySelector("p")?.textContent;
  };
  expect(getText()).toBeUndefined();
  expect(getText("Poll")).toBe("You are currently previewing community plugin: Poll. Sign in to install.");
  expect(getText("Poll", "Words")).toBe(
    "You are currently previewing community plugins: Poll, Words. Sign in to install.",
  );
  expect(holder.querySelector("a")?.getAttribute("href")).toBe("/plugins/community/Poll%2F1");
});
