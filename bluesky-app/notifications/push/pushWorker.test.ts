/*
 * Runs the push worker outside a browser: a stubbed `self` records the listeners that the worker
 * registers, and the tests call these with hand-made events. The worker is imported once, after
 * the stub is in place. The tests share the mocks, `platform` and `windows`, which the worker
 * looks at anew for an event, so a test sets them first and dispatches afterwards.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";

const ORIGIN = "https://app.example";
const listeners = new Map<string, (event: object) => void>();
const showNotification = vi.fn(async (_title: string, _options: NotificationOptions) => {});
const close = vi.fn();
const getNotifications = vi.fn(async () => [{ close }]);
const setAppBadge = vi.fn(async () => {});
/**
 * The stub hands out this very object as `navigator`, so a changed `userAgent` counts from the
 * next event on.
 */
const platform = { userAgent: "", setAppBadge };
const openWindow = vi.fn(async () => null);
let windows: ReturnType<typeof makeWindow>[] = [];

/** A window of the client; `answers` says whether its page opens paths by itself. */
function makeWindow({ url = `${ORIGIN}/`, focused = false, answers = true } = {}) {
  // The port is the far end of the channel that `askToOpen` makes, and a message on it counts as
  // the page's answer. "push-received" comes without ports, hence the empty default and `port?.`.
  const postMessage = vi.fn((_message: object, [port]: MessagePort[] = []) => {
    if (answers) port?.postMessage(true);
  });
  return { url, focused, postMessage, focus: vi.fn(async () => {}), navigate: vi.fn(async () => null) };
}

/**
 * The worker's listeners call `waitUntil` before they return, so `work` is complete when
 * `Promise.all` reads it. Awaiting it lets a test check the results right after dispatching, and
 * makes failed work fail the test.
 */
async function dispatch(type: string, members: object) {
  const work: Promise<unknown>[] = [];
  listeners.get(type)?.({ ...members, waitUntil: (one: Promise<unknown>) => work.push(one) });
  await Promise.all(work);
}
const push = (json?: () => unknown) => dispatch("push", { data: json ? { json } : null });
const click = (url?: unknown) =>
  dispatch("notificationclick", { notification: { close: vi.fn(), data: { url } } });

beforeAll(async () => {
  vi.stubGlobal("self", {
    location: { origin: ORIGIN },
    navigator: platform,
    registration: { showNotification, getNotifications },
    clients: { matchAll: async () => windows, openWindow },
    addEventListener: (type: string, listener: (event: object) => void) => listeners.set(type, listener),
  });
  // The worker reads `self` and registers its listeners while it loads, so a static import would
  // come before the stub. It loads just once, which is why `listeners` must not be emptied between
  // tests.
  await import("./pushWorker.ts");
});
beforeEach(() => {
  windows = [];
  vi.clearAllMocks();
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => vi.useRealTimers());

test("a message becomes a notification; one that can't be read becomes a plain one", async () => {
  await push(() => ({ title: "Ann", body: "liked your post", url: "/notifications", tag: "like", badge: 4 }));
  expect(showNotification).toHaveBeenLastCalledWith("Ann", {
    body: "liked your post",
    tag: "like",
    icon: "/img/tavrel-logo-192.png",
    data: { url: "/notifications" },
  });
  expect(setAppBadge).toHaveBeenCalledExactlyOnceWith(4);
  const unreadable = () => {
    throw new SyntaxError("no JSON");
  };
  // `undefined` gives an event whose data is null, the next two parse to something other than an
  // object, and the last one throws. Each ends as an empty payload, so the title and the address
  // fall back to their defaults.
  for (const data of [undefined, () => null, () => "text", unreadable]) {
    showNotification.mockClear();
    await push(data);
    expect(showNotification).toHaveBeenCalledWith("Tavrel", expect.objectContaining({ data: { url: "/" } }));
  }
});

test("who looks at the client gets new counts instead", async () => {
  windows = [makeWindow(), makeWindow({ focused: true })];
  await push(() => ({ badge: 2 }));
  expect(windows[1]!.postMessage).toHaveBeenCalledWith({ type: "push-received" });
  expect(windows[0]!.postMessage).not.toHaveBeenCalled();
  expect(showNotification).not.toHaveBeenCalled();
  expect(setAppBadge).toHaveBeenCalledWith(2);
});

test("an iPhone is shown a notification all the same, or it would allow no more of them", async () => {
  // This names AppleWebKit with no "Chrome" after it, which is what `mustAlwaysNotify` looks for;
  // the empty string of the other tests does not match.
  platform.userAgent =
    "Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Mobile/15E148";
  windows = [makeWindow({ focused: true })];
  await push(() => ({ title: "Ann", tag: "like" }));
  // Put back before the checks, so that a failed one leaves no iPhone to the tests after it.
  platform.userAgent = "";
  expect(showNotification).toHaveBeenCalledExactlyOnceWith("Ann", expect.objectContaining({ silent: true }));
  // Earlier ones of the same kind stay.
  expect(getNotifications).toHaveBeenCalledExactlyOnceWith({ tag: showNotification.mock.lastCall?.[1].tag });
  expect(showNotification.mock.lastCall?.[1].tag).not.toBe("like");
  expect(close).toHaveBeenCalledOnce();
});

test("a click lets the open page go there by itself, which loses nothing written in it", async () => {
  // The foreign window stands first, so a worker that took the first window without comparing
  // origins would fail here.
  windows = [makeWindow({ url: "https://elsewhere.example/" }), makeWindow()];
  await click(`${ORIGIN}/messages?a=1`);
  expect(windows[1]!.focus).toHaveBeenCalled();
  expect(windows[1]!.postMessage.mock.calls[0]?.[0]).toEqual({ type: "open-path", path: "/messages?a=1" });
  expect(windows[1]!.navigate).not.toHaveBeenCalled();
  expect(openWindow).not.toHaveBeenCalled();
});

test("a page that does not answer within a second is loaded anew", async () => {
  vi.useFakeTimers();
  windows = [makeWindow({ answers: false })];
  const clicked = click("/messages");
  // `askToOpen` sets its timer only after some awaited steps; the async variant lets those run
  // before it moves the clock. Awaiting `clicked` first would hang, as nothing else moves the
  // clock.
  await vi.advanceTimersByTimeAsync(1000);
  await clicked;
  expect(windows[0]!.navigate).toHaveBeenCalledWith(`${ORIGIN}/messages`);
});

// A null in the last column means that the open window is asked to go to the start page. The
// script address does parse, but its protocol is neither http nor https.
test.each([
  ["another site", "https://evil.example/login", "https://evil.example/login"],
  ["a script", "javascript:alert(1)", null],
  ["no text", 7, null],
])("the client's own window is never taken to %s", async (_what, url, opened) => {
  windows = [makeWindow()];
  await click(url);
  if (opened) {
    expect(openWindow).toHaveBeenCalledExactlyOnceWith(opened);
    expect(windows[0]!.focus).not.toHaveBeenCalled();
  } else {
    expect(windows[0]!.postMessage.mock.calls[0]?.[0]).toEqual({ type: "open-path", path: "/" });
  }
});
