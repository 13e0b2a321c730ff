/*
 * Puts a page that a plugin contributes on screen, under a header with a way back. The view waits
 * for sign-in, sets up its closures once, and lets an effect run them: a problem with the plugin
 * goes first, then the page, then loading or a message. A change of state reaches the screen by
 * running that effect again.
 */
import { html, render } from "lit-html";
import { bindPageTitle, pageEffect } from "../../core/router.ts";
import { createPluginBar } from "../../plugins/drawing/pluginBar.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { loadingTemplate } from "../../ui/controls/loading.ts";
import type { ScreenCall } from "../../viewContext.ts";
import {
  customContentTemplate,
  explainMissingPlugin,
  getPluginName,
  messageTemplate,
} from "./pluginParts.ts";

/** A page that a plugin draws. */
export async function pluginPageView({ root, params, context }: ScreenCall): Promise<void> {
  const { auth, pluginService } = context;
  await auth.requireAuth();
  const { pluginId = "", pageId = "" } = params;
  const problemTemplate = explainMissingPlugin(context, pluginId);
  const getPage = () => pluginService.getPage(pluginId, pageId);
  // An empty title falls through to the plugin's name, and the header below falls back to the id.
  const getTitle = () => getPage()?.title || getPluginName(pluginService, pluginId);

  // Held outside the drawing function, so that a redraw puts back the same element instead of
  // building another.
  let bar: HTMLElement | null = null;
  const contentTemplate = () => {
    const problem = problemTemplate();
    if (problem) return problem;
    const page = getPage();
    if (page) {
      bar ??= createPluginBar(getPluginName(pluginService, pluginId) ?? pluginId);
      const content = customContentTemplate(pluginService, page.customContent);
      return html`${bar}<div class="plugin-frame">${content}</div>`;
    }
    // Asked after the page itself, so a page that is already there shows even while its plugin
    // still loads.
    return pluginService.getPluginLoadStatus(pluginId).loading
      ? loadingTemplate()
      : messageTemplate("Page not found.");
  };

  bindPageTitle(root, getTitle);
  pageEffect(root, () => {
    const header = headerTemplate({
      title: getTitle() || pluginId,
      backButtonFallbackRoute: "/plugins/installed",
    });
    render(html`${header}<main class="plugin-page">${contentTemplate()}</main>`, root);
  });
}
