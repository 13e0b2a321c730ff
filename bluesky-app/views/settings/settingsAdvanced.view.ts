/*
 * Draws the advanced settings screen once the user is signed in. Three forms, for the App View,
 * the push service and plugins, are made once per visit and asked for their templates on each
 * render, so what they hold outlives a redraw.
 */
import { html, render } from "lit-html";
import { onStay } from "../../core/pageLife/leavePage.ts";
import { bindPageTitle, pageEffect, whileActive } from "../../core/router.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { AppViewForm } from "./advanced/appViewForm.ts";
import { PluginForm } from "./advanced/pluginForm.ts";
import { PushServiceForm } from "./advanced/pushServiceForm.ts";

/** Which services stand behind the client, and plugins from anywhere. */
export async function settingsAdvancedView({ root, context }: ScreenCall): Promise<void> {
  const { auth, pluginService, pushNotificationService } = context;
  await auth.requireAuth();
  const appViewForm = new AppViewForm();
  const forms = [appViewForm, new PushServiceForm(pushNotificationService), new PluginForm(pluginService)];

  bindPageTitle(root, () => "Advanced");
  // Saving the App View may reload the page. If the user stays after all, the loading flag would
  // otherwise keep standing.
  whileActive(root, () => onStay(() => appViewForm.$loading.set(false)));
  pageEffect(root, () => {
    render(
      html`<div id="settings-advanced-view">
        ${headerTemplate({ title: "Advanced", backButtonFallbackRoute: "/settings" })}
        <main>${forms.map((form) => form.template())}</main>
      </div>`,
      root,
    );
  });
}
