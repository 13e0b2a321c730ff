/*
 * Lets the user choose who delivers push notifications: one of the presets, or a custom service
 * named by its DID. The choice and the typed DID live in two signals, and
 * resolveSelectedServiceDid turns them into one DID or null, which both the Save button's dirty
 * check and the submit use. A submit clears the service for null and otherwise previews the
 * service before selecting it. A failed selection is told in the form, a failed clearing in a
 * toast. Without a push service the submit does nothing.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { CUSTOM_NOTIFICATION_SERVICE_ID, NOTIFICATION_SERVICE_PRESETS } from "../../../core/config.ts";
import { showToast } from "../../../core/page/toasts.ts";
import { ReactiveStore, Signal, untrack } from "../../../core/signals.ts";
import type { ViewContext } from "../../../viewContext.ts";
import { errorTemplate, selectTemplate, submitButtonTemplate, technicalFieldTemplate } from "./formParts.ts";

type PushService = NonNullable<ViewContext["pushNotificationService"]>;

const CHOICES = [
  ...NOTIFICATION_SERVICE_PRESETS,
  { id: CUSTOM_NOTIFICATION_SERVICE_ID, displayName: "Custom" },
];

/** Who delivers notifications while the client is closed. */
export class PushServiceForm extends ReactiveStore {
  readonly #push: PushService | null;
  readonly $notificationServiceLoading = new Signal.State(false);
  readonly $notificationServiceError = new Signal.State<string | null>(null);
  readonly $notificationServiceSelection: Signal.State<string>;
  readonly $customNotificationServiceDid: Signal.State<string>;

  constructor(push: PushService | null) {
    super("settingsAdvancedView");
    this.#push = push;
    // Read untracked, so that building the form within an effect doesn't tie that effect to the
    // stored DID.
    const storedDid = untrack(() => this.#storedDid);
    const preset = NOTIFICATION_SERVICE_PRESETS.find(({ serviceDid }) => serviceDid === storedDid);
    // A stored DID that matches no preset opens as Custom with the DID filled in: with
    // "did:web:push.example.com" stored and no such preset, the field shows just that. A matching
    // preset leaves the field empty.
    this.$notificationServiceSelection = new Signal.State(preset?.id ?? CUSTOM_NOTIFICATION_SERVICE_ID);
    this.$customNotificationServiceDid = new Signal.State(preset ? "" : (storedDid ?? ""));
  }

  get #storedDid(): string | null {
    return this.#push?.serviceDid ?? null;
  }

  /**
   * Null means no service: the chosen preset has no DID, or no preset bears the selected id. A
   * custom entry is trimmed but never becomes null, so a blank field gives "" and fails the "did:"
   * check on submit instead of clearing the service.
   */
  resolveSelectedServiceDid(): string | null {
    const id = this.$notificationServiceSelection.get();
    if (id === CUSTOM_NOTIFICATION_SERVICE_ID) return this.$customNotificationServiceDid.get().trim();
    return NOTIFICATION_SERVICE_PRESETS.find((preset) => preset.id === id)?.serviceDid ?? null;
  }

  /**
   * Compares what would be saved with what the service holds now, so going to another preset and
   * back leaves nothing to save.
   */
  isNotificationServiceDirty(): boolean {
    return this.resolveSelectedServiceDid() !== this.#storedDid;
  }

  async handleNotificationServiceSubmit(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    const push = this.#push;
    if (!push) return;
    const did = untrack(() => this.resolveSelectedServiceDid());
    this.$notificationServiceError.set(null);
    if (did !== null && !did.startsWith("did:")) {
      this.$notificationServiceError.set("Please enter a valid DID.");
      return;
    }
    this.$notificationServiceLoading.set(true);
    // Both methods catch their own failures, which is why the loading flag is reset without a
    // finally. An error that got past them would leave the button on "Saving".
    if (did === null) await this.#clear(push);
    else await this.#select(push, did);
    this.$notificationServiceLoading.set(false);
  }

  async #clear(push: PushService): Promise<void> {
    try {
      await push.clearService();
      showToast("Selected notification service: None", { style: "success" });
    } catch (error) {
      console.error("Failed to clear the notification service", error);
      showToast("Failed to clear notification service", { style: "error" });
    }
  }

  async #select(push: PushService, did: string): Promise<void> {
    try {
      // The preview comes first: when it rejects, selectService isn't called at all. It also gives
      // the name for the toast.
      const { name } = await push.previewService(did);
      await push.selectService(did);
      showToast(`Selected notification service: ${name}`, { style: "success" });
    } catch (error) {
      console.error("Failed to select the notification service", error);
      this.$notificationServiceError.set("Couldn't reach that service, or it isn't a notification service.");
    }
  }

  template(): TemplateResult {
    const selection = this.$notificationServiceSelection.get();
    const isLoading = this.$notificationServiceLoading.get();
    return html`<form
      class="settings-form"
      @submit=${(event: SubmitEvent) => this.handleNotificationServiceSubmit(event)}
    >
      <div>
        <h2>Push notification service</h2>
        <p>
          Choose an external service to deliver push notifications.
          <a href="/settings/notifications">Notification Settings</a>
        </p>
      </div>
      ${selectTemplate("Push notification service", CHOICES, selection, (id) => {
        this.$notificationServiceSelection.set(id);
        this.$notificationServiceError.set(null);
      })}
      ${
        selection === CUSTOM_NOTIFICATION_SERVICE_ID
          ? technicalFieldTemplate({
              label: "Service DID",
              placeholder: "did:web:push.example.com",
              $value: this.$customNotificationServiceDid,
            })
          : nothing
      }
      ${submitButtonTemplate(isLoading ? "Saving" : "Save", isLoading, this.isNotificationServiceDirty())}
      ${errorTemplate(this.$notificationServiceError.get())}
    </form>`;
  }
}
