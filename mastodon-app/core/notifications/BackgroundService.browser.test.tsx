import { render } from "preact";
import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { stubServer } from "../api/testServer.ts";
import { LoggedInProvider } from "../start/loggedIn.ts";
import { states } from "../state/states.ts";
import { createAccount } from "../storage/testStorage.ts";
import { passTime } from "../util/testClock.ts";
import { BackgroundService } from "./BackgroundService.tsx";

const MINUTE_MS = 60_000;
const root = document.createElement("div");
let requests: ReturnType<typeof stubServer>;

const count = (path: string) => requests.filter(({ url }) => url.pathname.endsWith(path)).length;

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example", { lastAccessedAt: Date.now() })]);
  states.notificationsLast = { id: "5" };
  requests = stubServer(({ url }) => (url.pathname.endsWith("version.json") ? { commitHash: "abc" } : []));
  vi.stubGlobal(
    "fetch",
    (
      (send) => (address: string, init: object) =>
        send(new URL(address, location.href), init)
    )(fetch),
  );
});
afterEach(() => {
  act(() => render(null, root));
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

function start(isLoggedIn: boolean): void {
  act(() =>
    render(
      <LoggedInProvider value={isLoggedIn}>
        <BackgroundService />
      </LoggedInProvider>,
      root,
    ),
  );
}

async function show(visibility: "visible" | "hidden", forMs: number): Promise<void> {
  vi.spyOn(document, "visibilityState", "get").mockReturnValue(visibility);
  await act(async () => {
    document.dispatchEvent(new Event("visibilitychange"));
    await passTime(forMs);
  });
}

it("watches notifications while the page is seen, and anew when it or the network comes back", async () => {
  start(true);
  await passTime(10);
  expect(count("notifications")).toBe(1);
  await show("hidden", 10_000);
  await show("visible", 5000);
  expect(count("notifications")).toBe(1);
  await show("hidden", 25_000);
  const asked = count("notifications");
  await passTime(MINUTE_MS);
  expect(count("notifications")).toBe(asked);
  await show("visible", 10);
  expect(count("notifications")).toBe(asked + 1);
  await act(async () => {
    window.dispatchEvent(new Event("online"));
    await passTime(10);
  });
  expect(count("notifications")).toBe(asked + 2);
});

it("learns how posts begin by default when it isn't known, and again when the page or the network comes back", async () => {
  start(true);
  await passTime(10);
  expect(count("preferences")).toBe(1);
  await show("hidden", 25_000);
  await show("visible", 10);
  expect(count("preferences")).toBe(2);
  await act(async () => {
    window.dispatchEvent(new Event("online"));
    await passTime(10);
  });
  expect(count("preferences")).toBe(3);
});

it("looks for new versions, also for visitors", async () => {
  start(false);
  await passTime(29 * MINUTE_MS);
  expect(count("version.json")).toBe(0);
  await passTime(MINUTE_MS);
  expect(states.appVersion).toEqual({ commitHash: "abc" });
  await show("hidden", 25_000);
  await passTime(61 * MINUTE_MS);
  expect(count("version.json")).toBe(1);
  await show("visible", 10);
  expect(count("version.json")).toBe(2);
  expect(count("notifications")).toBe(0);
});

it("cloaks the page by Shift, Alt and K, whatever character these make", async () => {
  start(false);
  const press = (keys: KeyboardEventInit) => {
    const init = { key: "K", code: "KeyK", shiftKey: true, altKey: true, bubbles: true, ...keys };
    document.body.dispatchEvent(new KeyboardEvent("keydown", init));
    document.body.dispatchEvent(new KeyboardEvent("keyup", init));
    return states.settings.cloakMode;
  };
  expect([
    press({}),
    press({ ctrlKey: true }),
    press({ shiftKey: false }),
    press({ key: "" }),
    press({ code: "KeyV", key: "k" }),
    press({ code: "KeyV", key: "v" }),
  ]).toEqual([true, true, true, false, true, true]);
  for (const notice of ["Cloak mode enabled", "Cloak mode disabled"]) {
    // The code of notices comes with the first one.
    await expect.poll(() => document.body.textContent).toContain(notice);
  }
  states.settings.cloakMode = false;
});
