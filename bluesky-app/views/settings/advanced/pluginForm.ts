/*
 * Installs a plugin from a repository address typed into the form. The address is not kept in a
 * signal but read from the form on submit, then handed to the plugin service; the one signal here
 * tells the button that an installation is running. Success and failure are both reported as
 * toasts.
 */
import { html, type TemplateResult } from "lit-html";
import { showToast } from "../../../core/page/toasts.ts";
import { ReactiveStore, Signal } from "../../../core/signals.ts";
import { explainFailure } from "../../../network/api.ts";
import { PermissionsDeclinedError, type PluginService } from "../../../plugins/pluginService.ts";
import { warningNoteTemplate } from "../../shared/warningNote.ts";
import { submitButtonTemplate, technicalFieldTemplate } from "./formParts.ts";

/** Installs a plugin that nobody has reviewed. */
export class PluginForm extends ReactiveStore {
  readonly #pluginService: PluginService;
  readonly $pluginInstallLoading = new Signal.State(false);

  constructor(pluginService: PluginService) {
    super("settingsAdvancedView");
    this.#pluginService = pluginService;
  }

  async handleInstallPlugin(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    // Taken before the first `await`, since the browser sets `currentTarget` back to null once the
    // event has been dispatched.
    const form = event.currentTarget;
    if (!(form instanceof HTMLFormElement)) return;
    const address = String(new FormData(form).get("repoUrl")).trim();
    // Blanks alone satisfy the `required` of the field, but are empty after trimming and end here.
    if (!address) return;
    this.$pluginInstallLoading.set(true);
    try {
      const { name } = await this.#pluginService.installUnregisteredPlugin(address);
      // Just after a success; after a failure the address stays in the field to be corrected.
      form.reset();
      showToast(`Installed ${name}`, { style: "success" });
    } catch (error) {
      // Declining the permissions is the user's own decision, so it ends without an error message.
      if (!(error instanceof PermissionsDeclinedError)) {
        showToast(explainFailure(error, "Failed to install plugin"), { style: "error" });
      }
    }
    // Reached after success, failure and refusal alike, because the `catch` does not throw again.
    this.$pluginInstallLoading.set(false);
  }

  template(): TemplateResult {
    const isLoading = this.$pluginInstallLoading.get();
    return html`<form class="settings-form" @submit=${(event: SubmitEvent) => this.handleInstallPlugin(event)}>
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
      })}
      ${submitButtonTemplate(isLoading ? "Installing" : "Install", isLoading, true)}
    </form>`;
  }
}
