/*
 * Tests the notification settings screen with a fake push service and a mocked browser permission.
 * Some tests put a query in the address before opening the screen, as if the push service had just
 * sent the user back; others press the switch and answer the dialog. Address, spies and toasts are
 * shared by the whole file, so each test hands them back clean.
 */
import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/bottom-sheet.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { Signal } from "../../core/signals.ts";
import { openScreen, type ShownScreen } from "../shared/screenTestKit.ts";
import { settingsNotificationsView } from "./settingsNotifications.view.ts";

const { showToast } = vi.hoisted(() => ({ showToast: vi.fn() }));
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));

/**
 * Spelled out instead of imported, so that a changed message fails here.
 */
const BLOCKED = "Notifications are blocked for this site. Re-enable them in your browser's site settings.";
const button = (name: string) => page.getByRole("button", { name, exact: true });
const toasts = () => showToast.mock.calls.map(([text]) => text);
/**
 * Taken before a test changes the query, and put back after each one.
 */
const address = window.location.href;
let screen: ShownScreen | undefined;
beforeEach(() => {
  scrollLocks.setContainerProvider(() => document.body);
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => {
  screen?.hide();
  window.history.replaceState(null, "", address);
  // This undoes the spies on the console and on Notification. The toast mock gets its own
  // clearing, so that no text carries over into the next test.
  vi.restoreAllMocks();
  showToast.mockClear();
  document.body.replaceChildren();
});

async function openNotifications(members: object = {}) {
  // The switch starts off, and the fake's three actions change this signal, which redraws the
  // screen.
  const $isEnabled = new Signal.State(false);
  const push = {
    isSupported: true,
    requiresInstall: false,
    serviceDid: "did:web:push.example",
    needsReauth: false,
    get isEnabled() {
      return $isEnabled.get();
    },
    startEnableFlow: vi.fn(async () => $isEnabled.set(true)),
    completeEnableFlow: vi.fn(async () => $isEnabled.set(true)),
    disable: vi.fn(async () => $isEnabled.set(false)),
    // By default the device acts as one that left for the service and waits for its answer.
    takeExpectedReturn: () => true,
    ...members,
  };
  screen = await openScreen(settingsNotificationsView, { context: { pushNotificationService: push } });
  return push;
}
const pushSwitch = () => page.getByRole("switch", { name: "Enable push notifications" });

// A null failure is not among the cases: undefined lets completeEnableFlow succeed, "denied" maps
// to the text about blocked notifications, and "offline" gets the general one. For errors in the
// query, access_denied has its own text, while "Too+many+devices" is decoded and shown as "Too
// many devices".
test.each([
  ["?chat_previews=1", undefined, "Push notifications enabled."],
  ["?chat_previews=1", "denied", BLOCKED],
  ["?chat_previews=1", "offline", "Couldn't finish enabling push notifications."],
  ["?error=access_denied", undefined, "Push notification setup was cancelled."],
  ["?error=x&error_description=Too+many+devices", undefined, "Too many devices"],
])("the push service's answer %s (%s) is told once: %s", async (query, failure, text) => {
  // The query must be there before the screen opens, since that is when it is read.
  window.history.replaceState(null, "", query);
  const completeEnableFlow = async () => {
    if (failure) throw new Error(failure);
  };
  await openNotifications({ completeEnableFlow });
  await vi.waitFor(() => expect(toasts()).toEqual([text]));
  // The answer is gone from the address, so a reload can't tell it a second time.
  expect(window.location.search).toBe("");
});

test("a link with the service's answer, which nobody waits for, says and enables nothing", async () => {
  window.history.replaceState(null, "", "?error=x&error_description=Call+555-0100");
  const push = await openNotifications({ takeExpectedReturn: () => false });
  screen?.hide();
  window.history.replaceState(null, "", "?chat_previews=1");
  await openNotifications({ takeExpectedReturn: () => false, completeEnableFlow: push.completeEnableFlow });
  // The emptied query shows that the answer has been dealt with. Without this wait, the checks
  // below could pass before anything had happened.
  await vi.waitFor(() => expect(window.location.search).toBe(""));
  expect(toasts()).toEqual([]);
  expect(push.completeEnableFlow).not.toHaveBeenCalled();
});

test("push asks the browser within the press, and the service only with its leave", async () => {
  const requestPermission = vi.spyOn(Notification, "requestPermission").mockResolvedValue("denied");
  const push = await openNotifications();
  const choose = async (name: string) => {
    await userEvent.click(pushSwitch());
    await userEvent.click(button(name));
    // Waits until the dialog is gone, so that the next press lands on the switch and not on the
    // dialog over it.
    await expect.poll(() => page.getByRole("dialog").query()).toBeNull();
  };
  await choose("Cancel");
  expect(requestPermission).not.toHaveBeenCalled();
  await choose("Enable");
  await vi.waitFor(() => expect(toasts()).toEqual([BLOCKED]));
  expect(push.startEnableFlow).not.toHaveBeenCalled();
  requestPermission.mockResolvedValue("granted");
  // The dialog's choice travels as an option: without previews means chatPreviews: false. The
  // count of one below also covers the cancelled and the denied round.
  await choose("Enable without message previews");
  await expect.element(pushSwitch()).toBeChecked();
  expect(push.startEnableFlow).toHaveBeenCalledExactlyOnceWith({ chatPreviews: false });
  // Switching off takes this single press, with no dialog in between.
  await userEvent.click(pushSwitch());
  await expect.element(pushSwitch()).not.toBeChecked();
  expect(toasts().at(-1)).toBe("Push notifications disabled.");
});

// In the first two cases the missing support decides although a service is selected. The last
// keeps the support and lacks the service.
test.each([
  [{ isSupported: false }, "Only available on mobile devices."],
  [{ isSupported: false, requiresInstall: true }, "Only available in PWA mode (add to home screen)."],
  [{ serviceDid: null }, "You must select a notification service in"],
])("push that cannot be switched on says why: %o", async (members, text) => {
  await openNotifications(members);
  await expect.element(page.getByText(text)).toBeVisible();
  await expect.element(pushSwitch()).toHaveAttribute("aria-disabled", "true");
});
