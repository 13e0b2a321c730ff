import { html, nothing, render, type TemplateResult } from "lit-html";
import "../../components/toggle-switch.ts";
import { choiceModal } from "../../modals/choiceModal.ts";
import { bindPageTitle, bindToPage, pageEffect } from "../../router.ts";
import { ReactiveStore, Signal, untrack } from "../../signals.ts";
import { headerTemplate } from "../../templates/header.ts";
import { showToast } from "../../toasts.ts";
import type { ScreenCall, ViewContext } from "../../viewContext.ts";
import { warningNoteTemplate } from "../shared/warningNote.ts";
import { settingsRowTemplate } from "./settingsRow.ts";

const BLOCKED_TEXT =
  "Notifications are blocked for this site. Re-enable them in your browser's site settings.";

type ToggleEvent = CustomEvent<{ checked: boolean }>;

class NotificationSettingsStore extends ReactiveStore {
  readonly $enabled = new Signal.State(false);
  /** Push is being switched on or off. */
  readonly $pushBusy = new Signal.State(false);

  constructor() {
    super("settingsNotificationsView");
  }
}

/** What the push service's own page answers in the address that it returns to; taken out of it at once. */
function consumePushNotificationServiceCallbackParams(): { error: string | null } | null {
  const query = new URLSearchParams(window.location.search);
  if (!query.has("chat_previews") && !query.has("error")) return null;
  window.history.replaceState(window.history.state, "", window.location.pathname);
  if (!query.has("error")) return { error: null };
  return { error: query.get("error_description") || "Push notification setup was cancelled." };
}

/** Switches push on and off for this device, and words how it went. */
class PushSwitch {
  readonly #service: ViewContext["pushNotificationService"];
  readonly #$busy: Signal.State<boolean>;

  constructor(service: ViewContext["pushNotificationService"], $busy: Signal.State<boolean>) {
    this.#service = service;
    this.#$busy = $busy;
  }

  async completeReturn(): Promise<void> {
    const answer = consumePushNotificationServiceCallbackParams();
    const service = this.#service;
    if (!answer || !service?.takeExpectedReturn()) return;
    if (answer.error) {
      showToast(answer.error, { style: "error" });
      return;
    }
    await this.#run(async () => {
      try {
        await service.completeEnableFlow();
        showToast("Push notifications enabled.", { style: "success" });
      } catch (error) {
        console.error("Failed to finish enabling push notifications", error);
        const isBlocked = error instanceof Error && error.message === "denied";
        showToast(isBlocked ? BLOCKED_TEXT : "Couldn't finish enabling push notifications.", {
          style: "error",
        });
      }
    });
  }

  async toggle(doEnable: boolean): Promise<void> {
    const service = this.#service;
    if (!service || untrack(() => this.#$busy.get())) return;
    if (doEnable) {
      await this.#startPushEnableFlow(service);
      return;
    }
    await this.#run(async () => {
      try {
        await service.disable();
        showToast("Push notifications disabled.");
      } catch (error) {
        console.error("Failed to disable push notifications", error);
        showToast("Couldn't fully disable push notifications.", { style: "error" });
      }
    });
  }

  async #startPushEnableFlow(service: NonNullable<ViewContext["pushNotificationService"]>): Promise<void> {
    let permission = Promise.resolve<NotificationPermission>("default");
    const choice = await choiceModal(
      "You'll be sent to the notification service to authorize push notifications. Message previews require additional read-only access to chat messages.",
      {
        title: "Enable push notifications?",
        choices: [
          { value: "with-previews", label: "Enable", style: "primary" },
          { value: "without-previews", label: "Enable without message previews", style: "primary" },
          { value: "cancel", label: "Cancel", style: "cancel" },
        ],
        // Asked within the press itself: some browsers refuse every later question unseen.
        onChoose: (value) => {
          if (value !== "cancel") permission = Notification.requestPermission();
          return permission;
        },
      },
    );
    if (choice === null || choice === "cancel") return;
    if ((await permission) !== "granted") {
      showToast(BLOCKED_TEXT, { style: "error" });
      return;
    }
    await this.#run(async () => {
      try {
        await service.startEnableFlow({ chatPreviews: choice === "with-previews" });
      } catch (error) {
        console.error("Failed to start enabling push notifications", error);
        showToast("Couldn't reach the notification service.", { style: "error" });
      }
    });
  }

  async #run(action: () => Promise<void>): Promise<void> {
    this.#$busy.set(true);
    await action();
    this.#$busy.set(false);
  }
}

/** How this device tells of news while nobody looks at the client. */
export async function settingsNotificationsView({ root, context }: ScreenCall): Promise<void> {
  const { auth, desktopNotificationService: desktop, pushNotificationService: push } = context;
  await auth.requireAuth();
  const { $enabled, $pushBusy } = new NotificationSettingsStore();
  $enabled.set(untrack(() => desktop?.isEnabled ?? false));
  const pushSwitch = new PushSwitch(push, $pushBusy);

  async function handleToggle(doEnable: boolean): Promise<void> {
    if (!desktop) return;
    if (!doEnable) {
      desktop.disable();
      $enabled.set(false);
      showToast("Desktop notifications disabled.");
      return;
    }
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
    const isReady = Boolean(push?.isSupported && push.serviceDid);
    const isDisabled = !isReady || $pushBusy.get();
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
  bindToPage(root, window, "pageshow", (event: Event) => {
    // Back from the service's page, which the enabling had left for.
    if (event instanceof PageTransitionEvent && event.persisted) $pushBusy.set(false);
  });
  void pushSwitch.completeReturn();
}
