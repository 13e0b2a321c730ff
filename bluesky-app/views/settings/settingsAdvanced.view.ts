import { html, nothing, render, type TemplateResult } from "lit-html";
import { explainFailure } from "../../api.ts";
import {
  type AppViewChoice,
  CUSTOM_APP_VIEW_CONFIG_ID,
  getAppViewConfig,
  isValidAppViewConfig,
  setAppViewConfig,
} from "../../appViewConfig.ts";
import { reloadPage } from "../../auth/leavePage.ts";
import {
  AppViewConfig,
  CUSTOM_NOTIFICATION_SERVICE_ID,
  DEFAULT_APP_VIEW_CONFIGS,
  NOTIFICATION_SERVICE_PRESETS,
} from "../../config.ts";
import { PermissionsDeclinedError } from "../../plugins/pluginService.ts";
import { bindPageTitle, pageEffect } from "../../router.ts";
import { ReactiveStore, Signal, untrack } from "../../signals.ts";
import { headerTemplate } from "../../templates/header.ts";
import { showToast } from "../../toasts.ts";
import { classnames } from "../../utils.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { warningNoteTemplate } from "../shared/warningNote.ts";

interface Option {
  id: string;
  displayName: string;
}

class AdvancedSettingsStore extends ReactiveStore {
  readonly $loading = new Signal.State(false);
  readonly $errorMessage = new Signal.State<string | null>(null);
  readonly $appViewSelection: Signal.State<string>;
  readonly $customAppViewServiceDid: Signal.State<string>;
  readonly $customChatServiceDid: Signal.State<string>;
  readonly $pluginInstallLoading = new Signal.State(false);
  readonly $notificationServiceLoading = new Signal.State(false);
  readonly $notificationServiceError = new Signal.State<string | null>(null);
  readonly $notificationServiceSelection: Signal.State<string>;
  readonly $customNotificationServiceDid: Signal.State<string>;

  constructor(appView: AppViewChoice, pushServiceDid: string | null) {
    super("settingsAdvancedView");
    const isCustom = appView.id === CUSTOM_APP_VIEW_CONFIG_ID;
    this.$appViewSelection = new Signal.State(appView.id);
    this.$customAppViewServiceDid = new Signal.State(isCustom ? appView.appViewServiceDid : "");
    this.$customChatServiceDid = new Signal.State(isCustom ? appView.chatServiceDid : "");
    const preset = NOTIFICATION_SERVICE_PRESETS.find(({ serviceDid }) => serviceDid === pushServiceDid);
    this.$notificationServiceSelection = new Signal.State(preset?.id ?? CUSTOM_NOTIFICATION_SERVICE_ID);
    this.$customNotificationServiceDid = new Signal.State(preset ? "" : (pushServiceDid ?? ""));
  }
}

function selectTemplate(
  label: string,
  options: readonly Option[],
  selected: string,
  onSelect: (id: string) => void,
): TemplateResult {
  return html`<select
    class="text-field"
    aria-label=${label}
    @change=${(event: Event) => {
      if (event.target instanceof HTMLSelectElement) onSelect(event.target.value);
    }}
  >
    ${options.map(({ id, displayName }) => html`<option value=${id} ?selected=${id === selected}>${displayName}</option>`)}
  </select>`;
}

/** A DID or an address: nothing that a keyboard should mend. */
function technicalFieldTemplate(field: {
  label: string;
  placeholder: string;
  name?: string;
  inputMode?: "url";
  $value?: Signal.State<string>;
}): TemplateResult {
  const { label, placeholder, name, inputMode, $value } = field;
  return html`<label class="field">
    <span class="field-label">${label}</span>
    <input
      class="text-field"
      name=${name ?? nothing}
      inputmode=${inputMode ?? nothing}
      placeholder=${placeholder}
      value=${$value ? untrack(() => $value.get()) : nothing}
      required
      autocapitalize="none"
      autocomplete="off"
      autocorrect="off"
      spellcheck="false"
      @input=${(event: InputEvent) => {
        if (event.target instanceof HTMLInputElement) $value?.set(event.target.value);
      }}
    />
  </label>`;
}

function submitButtonTemplate(label: string, isLoading: boolean, isEnabled: boolean): TemplateResult {
  return html`<button
    class=${classnames("rounded-button primary-button", { "is-pending": isLoading })}
    ?disabled=${isLoading || !isEnabled}
  >${isLoading ? html`<span class="spinner"></span>` : nothing}${label}</button>`;
}

const errorTemplate = (message: string | null) =>
  message ? html`<p class="settings-error" role="alert">${message}</p>` : nothing;

/** Which services stand behind the client, and plugins from anywhere. */
export async function settingsAdvancedView({ root, context }: ScreenCall): Promise<void> {
  const { auth, pluginService, pushNotificationService: push } = context;
  await auth.requireAuth();
  const storedAppView = getAppViewConfig();
  const getPushServiceDid = () => push?.serviceDid ?? null;
  const store = new AdvancedSettingsStore(storedAppView, untrack(getPushServiceDid));

  function resolveSelectedAppViewConfig(): AppViewChoice {
    const id = store.$appViewSelection.get();
    if (id === CUSTOM_APP_VIEW_CONFIG_ID) {
      const appViewServiceDid = store.$customAppViewServiceDid.get().trim();
      return { id, appViewServiceDid, chatServiceDid: store.$customChatServiceDid.get().trim() };
    }
    return DEFAULT_APP_VIEW_CONFIGS.find((preset) => preset.id === id) ?? AppViewConfig.BLUESKY;
  }

  function isDirty(): boolean {
    const id = store.$appViewSelection.get();
    if (id !== storedAppView.id) return true;
    if (id !== CUSTOM_APP_VIEW_CONFIG_ID) return false;
    return (
      store.$customAppViewServiceDid.get() !== storedAppView.appViewServiceDid ||
      store.$customChatServiceDid.get() !== storedAppView.chatServiceDid
    );
  }

  function handleSubmit(event: SubmitEvent): void {
    event.preventDefault();
    const config = untrack(resolveSelectedAppViewConfig);
    if (!isValidAppViewConfig(config)) {
      store.$errorMessage.set("Invalid App View configuration");
      return;
    }
    store.$loading.set(true);
    store.$errorMessage.set(null);
    setAppViewConfig(config);
    void reloadPage();
  }

  function resolveSelectedServiceDid(): string | null {
    const id = store.$notificationServiceSelection.get();
    if (id === CUSTOM_NOTIFICATION_SERVICE_ID) return store.$customNotificationServiceDid.get().trim();
    return NOTIFICATION_SERVICE_PRESETS.find((preset) => preset.id === id)?.serviceDid ?? null;
  }

  const isNotificationServiceDirty = () => resolveSelectedServiceDid() !== getPushServiceDid();

  async function selectPushService(did: string): Promise<void> {
    if (!push) return;
    try {
      const { name } = await push.previewService(did);
      await push.selectService(did);
      showToast(`Selected notification service: ${name}`, { style: "success" });
    } catch (error) {
      console.error("Failed to select the notification service", error);
      store.$notificationServiceError.set("Couldn't reach that service, or it isn't a notification service.");
    }
  }

  async function handleNotificationServiceSubmit(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    if (!push) return;
    const did = untrack(resolveSelectedServiceDid);
    store.$notificationServiceError.set(null);
    if (did !== null && !did.startsWith("did:")) {
      store.$notificationServiceError.set("Please enter a valid DID.");
      return;
    }
    store.$notificationServiceLoading.set(true);
    try {
      if (did === null) {
        await push.clearService();
        showToast("Selected notification service: None", { style: "success" });
      } else {
        await selectPushService(did);
      }
    } catch (error) {
      console.error("Failed to clear the notification service", error);
      showToast("Failed to clear notification service", { style: "error" });
    }
    store.$notificationServiceLoading.set(false);
  }

  async function handleInstallPlugin(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    const form = event.currentTarget;
    if (!(form instanceof HTMLFormElement)) return;
    const address = String(new FormData(form).get("repoUrl")).trim();
    if (!address) return;
    store.$pluginInstallLoading.set(true);
    try {
      const { name } = await pluginService.installUnregisteredPlugin(address);
      form.reset();
      showToast(`Installed ${name}`, { style: "success" });
    } catch (error) {
      if (!(error instanceof PermissionsDeclinedError)) {
        const message = explainFailure(error, "Failed to install plugin");
        showToast(message, { style: "error" });
      }
    }
    store.$pluginInstallLoading.set(false);
  }

  function appViewFormTemplate(): TemplateResult {
    const selection = store.$appViewSelection.get();
    const isLoading = store.$loading.get();
    return html`<form class="settings-form" @submit=${handleSubmit}>
      <div>
        <h2>App View</h2>
        <p>
          Choose which App View (backend) to use for fetching content. Tip: You can use the query parameter
          ?reset-appview to reset the App View in case of misconfiguration.
        </p>
      </div>
      ${selectTemplate(
        "App View",
        [...DEFAULT_APP_VIEW_CONFIGS, { id: CUSTOM_APP_VIEW_CONFIG_ID, displayName: "Custom" }],
        selection,
        (id) => store.$appViewSelection.set(id),
      )}
      ${
        selection === CUSTOM_APP_VIEW_CONFIG_ID
          ? html`${warningNoteTemplate("Warning", "Only set these values if you know what they mean!")}
            ${technicalFieldTemplate({
              label: "App View service DID",
              placeholder: "did:web:api.example.com#bsky_appview",
              $value: store.$customAppViewServiceDid,
            })}
            ${technicalFieldTemplate({
              label: "Chat service DID",
              placeholder: "did:web:api.example.com#bsky_chat",
              $value: store.$customChatServiceDid,
            })}`
          : nothing
      }
      ${submitButtonTemplate("Save and reload", isLoading, isDirty())}
      ${errorTemplate(store.$errorMessage.get())}
    </form>`;
  }

  function pushServiceFormTemplate(): TemplateResult {
    const selection = store.$notificationServiceSelection.get();
    const isLoading = store.$notificationServiceLoading.get();
    return html`<form class="settings-form" @submit=${handleNotificationServiceSubmit}>
      <div>
        <h2>Push notification service</h2>
        <p>
          Choose an external service to deliver push notifications.
          <a href="/settings/notifications">Notification Settings</a>
        </p>
      </div>
      ${selectTemplate(
        "Push notification service",
        [...NOTIFICATION_SERVICE_PRESETS, { id: CUSTOM_NOTIFICATION_SERVICE_ID, displayName: "Custom" }],
        selection,
        (id) => {
          store.$notificationServiceSelection.set(id);
          store.$notificationServiceError.set(null);
        },
      )}
      ${
        selection === CUSTOM_NOTIFICATION_SERVICE_ID
          ? technicalFieldTemplate({
              label: "Service DID",
              placeholder: "did:web:push.example.com",
              inputMode: "url",
              $value: store.$customNotificationServiceDid,
            })
          : nothing
      }
      ${submitButtonTemplate(isLoading ? "Saving" : "Save", isLoading, isNotificationServiceDirty())}
      ${errorTemplate(store.$notificationServiceError.get())}
    </form>`;
  }

  function pluginFormTemplate(): TemplateResult {
    const isLoading = store.$pluginInstallLoading.get();
    return html`<form class="settings-form" @submit=${handleInstallPlugin}>
      <div>
        <h2>Install plugin from URL</h2>
        <p>
          Install a plugin directly from a public GitHub or Tangled repository. The repo must contain a valid
          manifest.json on its main branch.
        </p>
      </div>
      ${warningNoteTemplate(
        "Warning",
        "Unregistered plugins have not been reviewed. Only install plugins from sources you trust.",
      )}
      ${technicalFieldTemplate({
        label: "Repo URL",
        placeholder: "https://github.com/example/my-plugin",
        name: "repoUrl",
        inputMode: "url",
      })}
      ${submitButtonTemplate(isLoading ? "Installing" : "Install", isLoading, true)}
    </form>`;
  }

  bindPageTitle(root, () => "Advanced");
  pageEffect(root, () => {
    render(
      html`<div id="settings-advanced-view">
        ${headerTemplate({ title: "Advanced", backButtonFallbackRoute: "/settings" })}
        <main>${appViewFormTemplate()}${pushServiceFormTemplate()}${pluginFormTemplate()}</main>
      </div>`,
      root,
    );
  });
}
