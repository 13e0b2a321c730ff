/*
 * Runs the tab monitor, the desktop notifications, the icon badge and the manager in a browser,
 * with fake counts and a fake router. Tests write to the two count signals and then watch what the
 * services do with them. Whatever a test starts pushes its stop function onto one shared list,
 * which is emptied after each test so that channels and listeners don't reach the next one.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { Router } from "../core/router.ts";
import { Signal } from "../core/signals.ts";
import type { Api } from "../network/api.ts";
import type { Auth } from "../network/auth.ts";
import { startActiveTabMonitor } from "./activeTabMonitor.ts";
import { AppBadgeService } from "./appBadgeService.ts";
import { DesktopNotificationService } from "./desktopNotificationService.ts";
import { NotificationServiceManager } from "./notificationServiceManager.ts";
import { RpcChannel } from "./rpcChannel.ts";

const stops: (() => void)[] = [];
let $activity: Signal.State<number>;
let $chat: Signal.State<number>;
/**
 * Holds just what a clicked notification touches: the current path, the saved scroll positions and
 * the two ways to open a page.
 */
const router = {
  currentPath: "/",
  scrollStates: new Map<string, number>(),
  go: vi.fn(async () => {}),
  load: vi.fn(async () => {}),
};
/**
 * A function, because the signals are replaced before each test and a constant would keep the
 * first pair.
 */
const counts = () => [{ $numNotifications: $activity }, { $numNotifications: $chat }] as const;
/** So long one tab waits for another, which a busy machine can hold up. */
const PATIENCE_MS = 2000;
/** Longer than a zero-delay timer and a frame. */
const settle = () => new Promise((resolve) => setTimeout(resolve, 50));

function setPageState({ isHidden = false, hasFocus = false }) {
  vi.spyOn(document, "hidden", "get").mockReturnValue(isHidden);
  vi.spyOn(document, "visibilityState", "get").mockReturnValue(isHidden ? "hidden" : "visible");
  vi.spyOn(document, "hasFocus").mockReturnValue(hasFocus);
}

beforeEach(() => {
  $activity = new Signal.State(0);
  $chat = new Signal.State(0);
  // Keeps expected failures out of the output and lets a test check what was logged.
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => {
  // Taking the entries out with splice leaves the list empty, so no stop function runs again after
  // a later test.
  for (const stop of stops.splice(0)) stop();
  localStorage.clear();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

describe("tabs", () => {
  /** What another tab of the client would do. */
  function openOtherTab(isActive: unknown) {
    // Needs the same channel name as the monitor, or the two would never hear each other.
    const rpc = new RpcChannel(new BroadcastChannel("active-tab-monitor"), { requestTimeoutMs: PATIENCE_MS });
    const handler = vi.fn(() => isActive);
    rpc.onRequest("isTabActive", handler);
    stops.push(() => rpc.close());
    return { rpc, handler };
  }
  const startMonitor = () => {
    const monitor = startActiveTabMonitor({ replyTimeoutMs: PATIENCE_MS });
    stops.push(() => monitor.stop());
    return monitor;
  };

  test("this tab is active by itself; others are asked, and silence means no", async () => {
    // This tab answers null, which counts as no.
    const { rpc, handler } = openOtherTab(null);
    const monitor = startMonitor();
    setPageState({ hasFocus: true });
    expect(await monitor.isAnyTabActive()).toBe(true);
    // A focused tab knows the answer itself, so nothing goes over the channel.
    expect(handler).not.toHaveBeenCalled();
    // The other direction: the other tab asks, and the monitor answers for this one.
    expect(await rpc.request("isTabActive")).toBe(true);
    setPageState({ hasFocus: false });
    expect(await monitor.isAnyTabActive()).toBe(false);
    expect(handler).toHaveBeenCalledOnce();
    // With two other tabs answering null and true, a single yes is enough.
    openOtherTab(true);
    expect(await monitor.isAnyTabActive()).toBe(true);
    monitor.stop();
    // The second tab would still say yes, but a stopped monitor no longer reports it.
    expect(await monitor.isAnyTabActive()).toBe(false);
  });

  test("a handler that fails is no answer", async () => {
    const { rpc } = openOtherTab(null);
    rpc.onRequest("isTabActive", () => Promise.reject(new Error("broken")));
    // Visible but without focus, so the monitor has to ask the others.
    setPageState({});
    expect(await startMonitor().isAnyTabActive()).toBe(false);
    expect(console.error).toHaveBeenCalledWith(
      "[rpc:active-tab-monitor] isTabActive handler failed",
      expect.any(Error),
    );
  });
});

describe("system notifications", () => {
  const shown: { title: string; body?: string; click: () => void }[] = [];
  const isAnyTabActive = vi.fn(async () => false);

  // Extends EventTarget so that a click listener added by the service really fires when a test
  // calls click.
  class FakeNotification extends EventTarget {
    static permission = "granted";
    static requestPermission = async () => FakeNotification.permission;
    close = vi.fn();
    constructor(title: string, { body }: NotificationOptions) {
      super();
      shown.push({ title, ...(body ? { body } : {}), click: () => this.dispatchEvent(new Event("click")) });
    }
  }
  async function start() {
    const service = new DesktopNotificationService(...counts(), router, { isAnyTabActive });
    await service.requestPermission();
    stops.push(service.start());
    return service;
  }
  // The fake class writes into the same array throughout, so it is emptied in place and not
  // replaced.
  beforeEach(() => {
    shown.length = 0;
    isAnyTabActive.mockClear();
    router.currentPath = "/";
    vi.stubGlobal("Notification", FakeNotification);
  });

  test("a hidden page, which draws no frames, tells of what is new", async () => {
    setPageState({ isHidden: true });
    // The callback is never run, as in a hidden page; a service that waited for a frame would show
    // nothing here.
    vi.stubGlobal("requestAnimationFrame", () => 0);
    await start();
    $activity.set(1);
    await vi.waitFor(() => expect(shown).toHaveLength(1));
    expect(shown[0]).toMatchObject({
      title: "New activity on Bluesky",
      body: "You have 1 unread notification",
    });
    $activity.set(0);
    // Gives the service time to see the zero by itself before both counts rise.
    await settle();
    $activity.set(3);
    $chat.set(2);
    // One from the first rise, then one each for activity and chat.
    await vi.waitFor(() => expect(shown).toHaveLength(3));
    expect(shown.map(({ body }) => body).slice(1)).toEqual([
      "You have 3 unread notifications",
      "You have 2 unread conversations",
    ]);
  });

  test("a click opens the page at its top, and shows it anew when it stands there already", async () => {
    // A remembered position for the target page, which the click has to forget for the page to
    // open at its top.
    router.scrollStates.set("/messages", 500);
    await start();
    $chat.set(1);
    await vi.waitFor(() => expect(shown).toHaveLength(1));
    shown[0]!.click();
    expect(router.go).toHaveBeenCalledExactlyOnceWith("/messages");
    expect(router.scrollStates.size).toBe(0);
    router.currentPath = "/messages";
    // Without the extra height the page couldn't scroll to 500, and the check for 0 would prove
    // nothing.
    document.body.style.height = "5000px";
    window.scrollTo(0, 500);
    shown[0]!.click();
    expect(router.load).toHaveBeenCalledExactlyOnceWith("/messages");
    expect(window.scrollY).toBe(0);
    document.body.style.height = "";
  });

  test("nothing is shown while somebody looks at a tab, or once it is switched off", async () => {
    const service = await start();
    // Only the first question gets a yes; later ones fall back to no, so the rise to 2 would be
    // shown if the service were still on.
    isAnyTabActive.mockResolvedValueOnce(true);
    $activity.set(1);
    await vi.waitFor(() => expect(isAnyTabActive).toHaveBeenCalledOnce());
    service.disable();
    $activity.set(2);
    await settle();
    // Still one call: once disabled, the service doesn't even ask about the second rise.
    expect(isAnyTabActive).toHaveBeenCalledOnce();
    expect(shown).toHaveLength(0);
  });
});

test("the icon shows both counts together, on phones only with push", async () => {
  const setAppBadge = vi.fn(async () => {});
  // Refuses on purpose: a rejection that nobody handled would fail the test run.
  const clearAppBadge = vi.fn(async () => Promise.reject(new Error("refused")));
  vi.stubGlobal("navigator", { setAppBadge, clearAppBadge });
  // Answers yes to the query for devices without hover, which makes this a phone.
  vi.stubGlobal("matchMedia", (query: string) => ({ matches: query.includes("hover: none") }));
  const $push = new Signal.State(false);
  const push = {
    // Reads the signal on each access, so a service that tracks it notices when push is switched
    // on.
    get isEnabled() {
      return $push.get();
    },
  };
  $activity.set(2);
  $chat.set(1);
  stops.push(new AppBadgeService(...counts(), push).start());
  // Push is off, so the badge is cleared although 2 + 1 are unread; switching it on brings the 3.
  expect(clearAppBadge).toHaveBeenCalledOnce();
  $push.set(true);
  await vi.waitFor(() => expect(setAppBadge).toHaveBeenLastCalledWith(3));
});

describe("NotificationServiceManager", () => {
  const api = {
    getNumNotifications: vi.fn(async () => 0),
    getChatUnreadCounts: vi.fn(async () => ({ unreadAcceptedConvos: 0, unreadRequestConvos: 0 })),
  };
  const start = (session: object | null) => {
    const manager = new NotificationServiceManager({
      session,
      api: api as unknown as Api,
      auth: {} as Auth,
      router: router as unknown as Router,
    });
    stops.push(manager.startAll());
    return manager;
  };
  const receive = (data: object, ports: MessagePort[] = []) =>
    navigator.serviceWorker.dispatchEvent(new MessageEvent("message", { data, ports }));

  test("a push message refreshes both counts; a clicked one opens its page here and answers the worker", async () => {
    start({});
    // The first call comes from the poller's start; waiting for it makes the next one the
    // message's own.
    await vi.waitFor(() => expect(api.getNumNotifications).toHaveBeenCalledOnce());
    receive({ type: "push-received" });
    // No waiting needed, since the fetch calls the API before its first await.
    expect(api.getNumNotifications).toHaveBeenCalledTimes(2);
    expect(api.getChatUnreadCounts).toHaveBeenCalledTimes(2);
    // One end travels with the event as the worker's port; the answer comes out at the other.
    const { port1, port2 } = new MessageChannel();
    const answered = new Promise((resolve) => {
      port1.onmessage = resolve;
    });
    receive({ type: "open-path", path: "/profile/ann.example" }, [port2]);
    await answered;
    expect(router.go).toHaveBeenCalledWith("/profile/ann.example");
  });

  test("without an account only the other tabs are answered, and the icon has no number", () => {
    const clearAppBadge = vi.fn(async () => {});
    // One mock for both badge calls: a single call without arguments means no number was ever set.
    // This navigator has no serviceWorker either, so the manager listens to nothing.
    vi.stubGlobal("navigator", { setAppBadge: clearAppBadge, clearAppBadge });
    api.getNumNotifications.mockClear();
    const { activeTabMonitor, ...services } = start(null);
    expect(activeTabMonitor).toBeDefined();
    // The private router isn't among the values, so what is left are the services, all null.
    expect(Object.values(services).filter(Boolean)).toEqual([]);
    expect(clearAppBadge).toHaveBeenCalledExactlyOnceWith();
    expect(api.getNumNotifications).not.toHaveBeenCalled();
  });
});
