/*
 * Shows the settings tab that a plugin contributes, and below it the network addresses the user
 * has granted, each with a button to revoke it. The shared checks go first; after them the view
 * picks between loading, an empty message and the sections. Revoking draws nothing itself: the
 * service changes its origins, and the effect that read them runs again.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { showToast } from "../../core/page/toasts.ts";
import { bindPageTitle, pageEffect } from "../../core/router.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { loadingTemplate } from "../../ui/controls/loading.ts";
import type { ScreenCall } from "../../viewContext.ts";
import {
  customContentTemplate,
  explainMissingPlugin,
  getPluginName,
  messageTemplate,
} from "./pluginParts.ts";

/** A plugin's own settings, and what the user has let it reach since it was installed. */
export async function pluginSettingsView({ root, params, context }: ScreenCall): Promise<void> {
  const { auth, pluginService } = context;
  await auth.requireAuth();
  const { pluginId = "" } = params;
  const problemTemplate = explainMissingPlugin(context, pluginId);

  async function revoke(origin: string): Promise<void> {
    try {
      // Without a permissions manager the call is skipped and nothing is reported.
      await pluginService.permissionsManager?.revokeUserGrantedFetchOrigin(pluginId, origin);
    } catch (error) {
      // Caught here because the click handler does not wait for the promise, so a rejection would
      // go unhandled.
      console.error("Failed to revoke access", error);
      showToast("Failed to revoke access", { style: "error" });
    }
  }

  const systemSettingsTemplate = (origins: readonly string[]): TemplateResult => html`<section
    class="plugin-system-settings"
  >
    <h2 class="plugin-section-title">System settings</h2>
    <h3>Network access</h3>
    <p>You granted this plugin permission to send requests to these addresses.</p>
    <ul class="plugin-origins">
      ${origins.map(
        (origin) => html`<li>
          <code>${origin}</code>
          <button
            type="button"
            class="rounded-button danger-subtle-button small-button"
            aria-label="Revoke access to ${origin}"
            @click=${() => revoke(origin)}
          >
            Revoke
          </button>
        </li>`,
      )}
    </ul>
  </section>`;

  const contentTemplate = () => {
    const problem = problemTemplate();
    if (problem) return problem;
    const tab = pluginService.$settingTabs.get(pluginId);
    // No manager counts as no granted addresses.
    const origins = pluginService.permissionsManager?.getUserGrantedFetchOrigins(pluginId) ?? [];
    // While the tab is missing and the plugin loads, granted addresses wait too, so the screen
    // does not open with half its sections.
    if (!tab && pluginService.getPluginLoadStatus(pluginId).loading) return loadingTemplate();
    // With a tab and no addresses, or one address and no tab, this is passed over and the section
    // that exists is drawn alone.
    if (!tab && origins.length === 0) return messageTemplate("This plugin has no settings.");
    return html`${
      tab
        ? html`<section class="plugin-own-settings">
            ${customContentTemplate(pluginService, tab.customContent, { allowsPasswords: true })}
          </section>`
        : nothing
    }${origins.length > 0 ? systemSettingsTemplate(origins) : nothing}`;
  };

  // The title may be null here, whereas the header needs a text and falls back to the id.
  bindPageTitle(root, () => getPluginName(pluginService, pluginId));
  pageEffect(root, () => {
    const header = headerTemplate({
      title: getPluginName(pluginService, pluginId) ?? pluginId,
      backButtonFallbackRoute: "/plugins/installed",
    });
    render(html`${header}<main class="plugin-settings">${contentTemplate()}</main>`, root);
  });
}
