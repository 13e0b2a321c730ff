/*
 * Draws the notification settings: one row for desktop notifications while the page is open, one
 * for push. The desktop row is handled here and mirrors its service in a signal, while the push
 * row reads its service directly and leaves the work to PushSwitch, with which it shares the busy
 * flag. Opening the screen also finishes a push setup that left for the service's page and came
 * back. Either service may be absent, which shows as an unsupported row.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { onStay } from "../../core/pageLife/leavePage.ts";
import "../../ui/controls/toggle-switch.ts";
import { showToast } from "../../core/page/toasts.ts";
import { bindPageTitle, pageEffect, whileActive } from "../../core/router.ts";
import { ReactiveStore, Signal, untrack } from "../../core/signals.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { watchPresence } from "../shared/pagePresence.ts";
import { warningNoteTemplate } from "../shared/warningNote.ts";
import { BLOCKED_TEXT, PushSwitch } from "./pushSwitch.ts";
import { settingsRowTemplate } from "./settingsRow.ts";

type ToggleEvent = CustomEvent<{ checked: boolean }>;

class NotificationSettingsStore extends ReactiveStore {
  /**
   * A copy of the desktop service's state, set on opening and after each toggle. The row reads
   * this signal, so a change that skips it would not show.
   */
  readonly $enabled = new Signal.State(false);
  /** Push is being switched on or off. */
  readonly $pushBusy = new Signal.State(false);

  constructor() {
    super("settingsNotificationsView");
  }
}

/** How this device tells of news while nobody looks at the client. */
export async function settingsNotificationsView({ root, context }: ScreenCall): Promise<void> {
  const { auth, desktopNotificationService: desktop, pushNotificationService: push } = context;
  await auth.requireAuth();
  const { $enabled, $pushBusy } = new NotificationSettingsStore();
  // Just the starting value is wanted here, so the read is kept from being tracked. Without a
  // desktop service it is false.
  $enabled.set(untrack(() => desktop?.isEnabled ?? false));
  const pushSwitch = new PushSwitch(push, $pushBusy, watchPresence(root));

  async function handleToggle(doEnable: boolean): Promise<void> {
    if (!desktop) return;
    // Switching off needs no permission and takes effect at once, so it returns before the browser
    // is asked.
    if (!doEnable) {
      desktop.disable();
      $enabled.set(false);
      showToast("Desktop notifications disabled.");
      return;
    }
    // The browser has three answers. "granted" switches on and "denied" brings the error toast,
    // while "default", a prompt closed without a decision, leaves the switch off and says nothing.
    const permission = await desktop.requestPermission();
    $enabled.set(permission === "granted");
    if (permission === "granted") showToast("Desktop notifications enabled.", { style: "success" });
    if (permission === "denied") showToast(BLOCKED_TEXT, { style: "error" });
  }

  function desktopRowTemplate(): TemplateResult {
    const isSupported = desktop?.isSupported ?? false;
    const isDenied = desktop?.permissionState === "denied";
    const isDisabled = !isSupported || isDenied;
    let description = "Get notified of new activity while the page is open in a tab or window.";
    // Missing support is told before a denial, because the advice to change the site settings
    // would be of no use there.
    if (!isSupported) description = "Not supported on this device.";
    else if (isDenied) {
      description =
        "Notifications are blocked for this site. Re-enable them in your browser's site settings to turn this on.";
    }
    return settingsRowTemplate(
      "Desktop notifications",
      description,
      html`<toggle-switch
        label="Enable notifications"
        ?checked=${$enabled.get()}
        ?disabled=${isDisabled}
        @change=${(event: ToggleEvent) => void handleToggle(event.detail.checked)}
      ></toggle-switch>`,
      { isDisabled },
    );
  }

  // The first obstacle found is the one told: support, then the selected service. A supported
  // device whose serviceDid is null gets the usual description plus the link to the advanced
  // settings.
  function pushDescription(): unknown {
    if (!push?.isSupported) {
      return push?.requiresInstall
        ? "Only available in PWA mode (add to home screen)."
        : "Only available on mobile devices.";
    }
    const description = "Receive push notifications for new activity.";
    if (push.serviceDid) return description;
    return html`${description} You must select a notification service in
      <a href="/settings/advanced">Advanced</a> to enable this feature.`;
  }

  function pushRowTemplate(): TemplateResult {
    // Both the support and a selected service are needed. Boolean() turns the undefined of an
    // absent service, or a null DID, into false.
    const isReady = Boolean(push?.isSupported && push.serviceDid);
    // While a switch is under way the control is locked, so a second press can't start another
    // one.
    const isDisabled = !isReady || $pushBusy.get();
    // The note is shown only while push is on. The switch stays usable beside it, as switching off
    // and on again is the way to authorise anew.
    const needsReauth = isReady && push?.isEnabled && push.needsReauth;
    return html`${settingsRowTemplate(
      "Push notifications (beta)",
      pushDescription(),
      html`<toggle-switch
        label="Enable push notifications"
        ?checked=${push?.isEnabled ?? false}
        ?disabled=${isDisabled}
        @change=${(event: ToggleEvent) => void pushSwitch.toggle(event.detail.checked)}
      ></toggle-switch>`,
      { isDisabled },
    )}
    ${
      needsReauth
        ? warningNoteTemplate(
            "Authorization needed",
            "The notification service no longer accepts this device's registration, so push notifications aren't being delivered. Disable and reenable the setting to re-authorize.",
          )
        : nothing
    }`;
  }

  bindPageTitle(root, () => "Notifications");
  pageEffect(root, () => {
    render(
      html`<div id="settings-notifications-view">
        ${headerTemplate({ title: "Notifications", backButtonFallbackRoute: "/settings" })}
        <main class="settings-rows">${desktopRowTemplate()}${pushRowTemplate()}</main>
      </div>`,
      root,
    );
  });
  // Enabling leaves for the service's own page.
  whileActive(root, () => onStay(() => $pushBusy.set(false)));
  // Started last, when the page effect is in place to show what it changes, and not awaited, so
  // the view is ready without waiting for the push service.
  void pushSwitch.completeReturn();
}
