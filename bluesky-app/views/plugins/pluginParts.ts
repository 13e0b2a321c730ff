/*
 * Supplies the plugin screens with small templates, the question before an uninstall, and the
 * checks that stand between a route's id and what a plugin draws. A view calls
 * explainMissingPlugin once while it is set up, then calls the function it returns on each
 * drawing. That function gives the first reason that applies, or null when the view should draw
 * its own content. The installed plugins are read from the service's signal each time, not kept
 * here.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import "../../plugins/drawing/elements/plugin-custom-content.ts";
import { chevronRightIconTemplate, globeIconTemplate } from "../../core/icons.ts";
import type { CustomContent } from "../../plugins/contributions/customContent.ts";
import { isLocalPlugin } from "../../plugins/pluginNames.ts";
import type { PluginService } from "../../plugins/pluginService.ts";
import { confirmModal } from "../../ui/modals/confirmModal.ts";
import type { ViewContext } from "../../viewContext.ts";
import { awaitPreferences } from "../shared/awaitPreferences.ts";

/**
 * A text that is undefined or empty leaves the paragraph out altogether.
 */
export const messageTemplate = (title: unknown, text?: unknown): TemplateResult =>
  html`<div class="empty-state"><strong>${title}</strong>${text ? html`<p>${text}</p>` : nothing}</div>`;

export const globeTemplate = (): TemplateResult =>
  html`<span class="plugin-glyph">${globeIconTemplate()}</span>`;
export const chevronTemplate = (): TemplateResult =>
  html`<span class="plugin-glyph chevron">${chevronRightIconTemplate()}</span>`;

export const localBadgeTemplate = (pluginId: string): unknown =>
  isLocalPlugin(pluginId) ? html`<span class="plugin-badge">local</span>` : nothing;

export const authorTemplate = (author: string | null | undefined): unknown =>
  author ? html`<span dir="auto">By ${author}</span>` : nothing;

/** Asks before a plugin goes with everything that it has kept. */
export function confirmUninstall(name: string): Promise<boolean> {
  // A name can be of any length, and hold characters that turn the direction of what follows.
  const message = html`<span class="plugin-name-quoted">"<bdi>${name}</bdi>"</span> will be uninstalled and its settings will be deleted.`;
  return confirmModal(message, {
    title: "Uninstall plugin?",
    confirmButtonText: "Uninstall",
    confirmButtonStyle: "danger",
  });
}

/** Stands in place of the account's plugins until it is known which they are. */
export const awaitPluginList = ({ dataLayer, pluginService }: ViewContext): (() => TemplateResult | null) =>
  awaitPreferences(dataLayer, "Failed to load plugins", () => pluginService.loadEnabledPlugins());

/** Why a plugin has nothing to show on a screen of its own; null when it runs, or may still start. */
export function explainMissingPlugin(context: ViewContext, pluginId: string): () => TemplateResult | null {
  const { pluginService } = context;
  // Made once per view, outside the returned function, so that a redraw does not set it up anew.
  const listTemplate = awaitPluginList(context);
  return () => {
    // Has to come first: before the list is known, every id would look like one that is not
    // installed.
    const unknown = listTemplate();
    if (unknown) return unknown;
    const plugin = pluginService.$installedPlugins.get().find(({ id }) => id === pluginId);
    if (!plugin) return messageTemplate("Plugin not found.");
    if (!plugin.enabled) return messageTemplate("This plugin is not enabled.");
    // Reached by enabled plugins alone; a disabled one has already been told so above.
    if (pluginService.isLeftOut(pluginId)) {
      const link = html`<a href="/plugins/installed">Manage plugins</a>`;
      return messageTemplate("Plugins are off after three reloads.", link);
    }
    const { error } = pluginService.getPluginLoadStatus(pluginId);
    // Null also covers a plugin that is still loading, so callers have to ask for that themselves.
    if (!error) return null;
    // An Error with an empty message, or a thrown value that is no Error, ends in the general
    // sentence.
    return messageTemplate((error instanceof Error && error.message) || "This plugin failed to load.");
  };
}

/**
 * Null means that no installed plugin has this id; callers that need a text put the id in its
 * place.
 */
export const getPluginName = (pluginService: PluginService, pluginId: string): string | null =>
  pluginService.$installedPlugins.get().find(({ id }) => id === pluginId)?.name ?? null;

/**
 * allowsPasswords stays false unless the caller passes true, as the settings screen does and the
 * plugin page does not.
 */
export function customContentTemplate(
  pluginService: PluginService,
  customContent: CustomContent,
  { allowsPasswords = false } = {},
): TemplateResult {
  // The dots make lit set properties, so the service and the content arrive as objects and not as
  // attribute strings.
  return html`<plugin-custom-content
    .pluginService=${pluginService}
    .allowsPasswords=${allowsPasswords}
    .customContent=${customContent}
  ></plugin-custom-content>`;
}
