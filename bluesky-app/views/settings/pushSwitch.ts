/*
 * Turns push notifications on and off for this device and tells the outcome in toasts. Turning
 * them on takes two visits: toggle asks for consent and for the browser's permission and starts
 * the service's flow, and once the service's page has led back, completeReturn reads the answer
 * from the address and finishes. Turning them off happens in place. The calls that enable or
 * disable push run inside #run, which holds the shared busy signal, and a toggle during them is
 * ignored.
 */
import { showToast } from "../../core/page/toasts.ts";
import { type Signal, untrack } from "../../core/signals.ts";
import { choiceModal } from "../../ui/modals/choiceModal.ts";
import type { ViewContext } from "../../viewContext.ts";
import type { PagePresence } from "../shared/pagePresence.ts";

export const BLOCKED_TEXT =
  "Notifications are blocked for this site. Re-enable them in your browser's site settings.";

/** What the push service's own page answers in the address that it returns to; taken out of it at once. */
function consumePushNotificationServiceCallbackParams(): { error: string | null } | null {
  // Either parameter marks an answer, and an error outweighs chat_previews. Going back to the bare
  // path drops the whole query, so a reload doesn't find the same answer again; the history state
  // is kept.
  const query = new URLSearchParams(window.location.search);
  if (!query.has("chat_previews") && !query.has("error")) return null;
  window.history.replaceState(window.history.state, "", window.location.pathname);
  if (!query.has("error")) return { error: null };
  // An error description that is present but empty falls back to the default text too, which ??
  // would not do.
  return { error: query.get("error_description") || "Push notification setup was cancelled." };
}

/** Switches push on and off for this device, and words how it went. */
export class PushSwitch {
  readonly #service: ViewContext["pushNotificationService"];
  readonly #$busy: Signal.State<boolean>;
  readonly #presence: PagePresence;

  constructor(
    service: ViewContext["pushNotificationService"],
    $busy: Signal.State<boolean>,
    presence: PagePresence,
  ) {
    this.#service = service;
    this.#$busy = $busy;
    this.#presence = presence;
  }

  async completeReturn(): Promise<void> {
    // Comes before the other checks, so the address is tidied even if the answer turns out to be
    // unexpected. takeExpectedReturn is asked only when there is an answer; without its yes,
    // nothing is completed or shown.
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
        // Only an error whose message is exactly "denied" gets the text about the browser's
        // settings; other failures get the general one.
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
    // Carries the answer to the question that onChoose asks during the press over to the code
    // after the dialog. It stays "default" when the dialog ends without a choice or with Cancel,
    // and both of those return before it is looked at.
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
    // What follows leaves the client, which would surprise whoever has gone on reading.
    if (!this.#presence.isPresent) return;
    await this.#run(async () => {
      try {
        await service.startEnableFlow({ chatPreviews: choice === "with-previews" });
      } catch (error) {
        console.error("Failed to start enabling push notifications", error);
        showToast("Couldn't reach the notification service.", { style: "error" });
      }
    });
  }

  /**
   * Expects an action that catches its own failures, as those of all three callers do. A rejection
   * would skip the last line and leave the signal true, after which toggle would do nothing.
   */
  async #run(action: () => Promise<void>): Promise<void> {
    this.#$busy.set(true);
    await action();
    this.#$busy.set(false);
  }
}
