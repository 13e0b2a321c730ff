/*
 * Lets the user choose the App View and stores the choice, which takes effect through a reload.
 * The fields are signals shared with the custom template, and `isDirty` compares them with the
 * stored configuration to enable the button. `handleSubmit` resolves the fields to a
 * configuration, checks it, stores it and reloads.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { reloadPage } from "../../../core/pageLife/leavePage.ts";
import { ReactiveStore, Signal, untrack } from "../../../core/signals.ts";
import {
  CUSTOM_APP_VIEW_CONFIG_ID,
  getAppViewConfig,
  isValidAppViewConfig,
  setAppViewConfig,
} from "../../../network/appViewConfig.ts";
import {
  APP_VIEW_CHOICES,
  createAppViewFields,
  customAppViewTemplate,
  resolveSelectedAppViewConfig,
} from "../../shared/appViewChoice.ts";
import { errorTemplate, selectTemplate, submitButtonTemplate } from "./formParts.ts";

/** Which servers the client reads from. */
export class AppViewForm extends ReactiveStore {
  /**
   * Read once when the form is created, and the yardstick for `isDirty` from then on.
   */
  readonly #stored = getAppViewConfig();
  readonly #fields = createAppViewFields();
  readonly $loading = new Signal.State(false);
  readonly $errorMessage = new Signal.State<string | null>(null);

  constructor() {
    super("settingsAdvancedView");
  }

  isDirty(): boolean {
    const { $appViewSelection, $customAppViewServiceDid, $customChatServiceDid } = this.#fields;
    const id = $appViewSelection.get();
    if (id !== this.#stored.id) return true;
    // A preset is fully told by its id; just the custom choice has DIDs that can differ under the
    // same id.
    if (id !== CUSTOM_APP_VIEW_CONFIG_ID) return false;
    return (
      $customAppViewServiceDid.get() !== this.#stored.appViewServiceDid ||
      $customChatServiceDid.get() !== this.#stored.chatServiceDid
    );
  }

  handleSubmit(event: SubmitEvent): void {
    event.preventDefault();
    const config = untrack(() => resolveSelectedAppViewConfig(this.#fields));
    // An invalid configuration stops here, before anything is stored, and the form stays usable.
    if (!isValidAppViewConfig(config)) {
      this.$errorMessage.set("Invalid App View configuration");
      return;
    }
    // Not set back here, because the reload replaces the page.
    this.$loading.set(true);
    this.$errorMessage.set(null);
    // Must come before the reload, or the new page would start with the former choice.
    setAppViewConfig(config);
    void reloadPage();
  }

  template(): TemplateResult {
    const { $appViewSelection } = this.#fields;
    const selection = $appViewSelection.get();
    return html`<form class="settings-form" @submit=${(event: SubmitEvent) => this.handleSubmit(event)}>
      <div>
        <h2>App View</h2>
        <p>
          Choose which App View (backend) to use for fetching content. Tip: You can use the query parameter
          ?reset-appview to reset the App View in case of misconfiguration.
        </p>
      </div>
      ${selectTemplate("App View", APP_VIEW_CHOICES, selection, (id) => $appViewSelection.set(id))}
      ${selection === CUSTOM_APP_VIEW_CONFIG_ID ? customAppViewTemplate(this.#fields) : nothing}
      ${submitButtonTemplate("Save and reload", this.$loading.get(), this.isDirty())}
      ${errorTemplate(this.$errorMessage.get())}
    </form>`;
  }
}
