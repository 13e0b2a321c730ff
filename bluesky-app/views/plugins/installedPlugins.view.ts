/*
 * Draws the screen of installed plugins, where they are updated, switched on and off, configured
 * and removed. Signing in is required first; after that a page effect draws from the plugin
 * service's signals and from the marks that the actions object keeps. Presses go to that object,
 * whose marks then make rows and buttons busy on the next drawing. After each drawing the keyboard
 * focus is given back to a control whose row was busy.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import "../../ui/controls/toggle-switch.ts";
import { reloadIconTemplate, settingsIconTemplate, trashCanIconTemplate } from "../../core/icons.ts";
import { linkToCommunityPlugin, linkToPluginSettings } from "../../core/navigation.ts";
import { bindPageTitle, pageEffect, whileActive } from "../../core/router.ts";
import { classnames } from "../../core/utils.ts";
import { hidePluginToasts } from "../../plugins/drawing/pluginToasts.ts";
import { holdPlugins } from "../../plugins/pluginHolds.ts";
import { isLocalPlugin } from "../../plugins/pluginNames.ts";
import type { PluginInfo } from "../../plugins/pluginService.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { InstalledPluginActions } from "./installedPluginActions.ts";
import {
  authorTemplate,
  awaitPluginList,
  chevronTemplate,
  globeTemplate,
  localBadgeTemplate,
  messageTemplate,
} from "./pluginParts.ts";

const communityLinkTemplate = () => html`<a class="plugin-banner" href="/plugins/community">
  ${globeTemplate()}
  <span class="plugin-banner-text"
    ><strong>Browse community plugins</strong><span>Discover plugins built by the community</span></span
  >
  ${chevronTemplate()}
</a>`;

function pluginInfoTemplate(plugin: PluginInfo): TemplateResult {
  const { id, name, description, version, author } = plugin;
  const content = html`<span class="plugin-name"
      ><span class="plugin-name-text" dir="auto">${name}</span>${localBadgeTemplate(id)}</span
    >
    ${description ? html`<span class="plugin-description" dir="auto">${description}</span>` : nothing}
    <span class="plugin-facts"><span>Version: ${version}</span>${authorTemplate(author)}</span>`;
  // Only a plugin that isn't local links to its community page; a local one shows the same content
  // in a plain block.
  return isLocalPlugin(id)
    ? html`<div class="plugin-info">${content}</div>`
    : html`<a class="plugin-info" href=${linkToCommunityPlugin(id)}>${content}</a>`;
}

/**
 * Reads the action marks while the page effect is drawing, so a change in any mark it has read
 * draws the list again.
 */
function pluginRowTemplate(
  plugin: PluginInfo,
  { actions, hasUpdate }: { actions: InstalledPluginActions; hasUpdate: boolean },
): TemplateResult {
  const { id, name, enabled } = plugin;
  const isUninstalling = actions.$uninstallingIds.has(id);
  // This and the next mark put the switch where it is heading: while enabling it shows on although
  // enabled is still false, and while disabling it shows off although enabled is still true.
  const isEnabling = actions.$enablingIds.has(id);
  const isDisabling = actions.$disablingIds.has(id);
  // Updating all marks no single ids, so a row with an update counts as updating for as long as
  // that runs. Rows without one stay usable.
  const isUpdating = actions.$updatingIds.has(id) || (hasUpdate && actions.$updatingAll.get());
  // One action of any kind takes the whole row out of use through inert, which keeps a second kind
  // from starting on the same plugin.
  const isBusy = isUninstalling || isEnabling || isDisabling || isUpdating;
  return html`<li
    class=${classnames("plugin-row", { busy: isBusy, uninstalling: isUninstalling })}
    data-plugin-id=${id}
    ?inert=${isBusy}
    aria-busy=${String(isBusy)}
  >
    ${pluginInfoTemplate(plugin)}
    <div class="plugin-controls">
      ${
        hasUpdate
          ? html`<button
              type="button"
              class="rounded-button primary-button small-button"
              ?disabled=${isUpdating}
              @click=${() => actions.update(plugin)}
            >
              ${isUpdating ? html`Updating <span class="spinner"></span>` : "Update"}
            </button>`
          : nothing
      }
      ${
        enabled && (plugin.hasSettings || plugin.hasSystemSettings)
          ? html`<a class="icon-button" href=${linkToPluginSettings(id)} aria-label="Settings for ${name}"
              >${settingsIconTemplate()}</a
            >`
          : nothing
      }
      <button
        type="button"
        class="icon-button"
        aria-label="Uninstall ${name}"
        @click=${() => actions.uninstall(plugin)}
      >
        ${trashCanIconTemplate()}
      </button>
      <toggle-switch
        label="Enable ${name}"
        ?checked=${isEnabling || (enabled && !isDisabling)}
        ?disabled=${isEnabling || isDisabling}
        @change=${() => actions.toggle(plugin)}
      ></toggle-switch>
    </div>
  </li>`;
}

/**
 * One button with two jobs: it updates everything when updates are known and looks for them
 * otherwise.
 */
function updateButtonTemplate(actions: InstalledPluginActions, hasUpdates: boolean): TemplateResult {
  // Either job disables the button, since both are started from it.
  const isBusy = actions.$checkingForUpdates.get() || actions.$updatingAll.get();
  const [label, busyLabel] = hasUpdates
    ? ["Update all", "Updating..."]
    : ["Check for updates", "Checking..."];
  return html`<button
    type="button"
    class="rounded-button small-button"
    ?disabled=${isBusy}
    @click=${() => (hasUpdates ? actions.updateAll() : actions.checkForUpdates())}
  >
    ${isBusy ? html`${busyLabel} <span class="spinner"></span>` : label}
  </button>`;
}

/** The switches alone would say that the plugins run. */
const leftOutTemplate = (actions: InstalledPluginActions) => html`<div class="plugins-left-out">
  <p>Your plugins haven't started, since you reloaded three times. Switch off any that got in your way.</p>
  <button type="button" class="rounded-button small-button" @click=${() => actions.reload()}>
    Start plugins
  </button>
</div>`;

/** A row that is busy lets go of the focus. The function, called after each drawing, gives it back to its control. */
function createFocusKeeper(): (focusBefore: Element | null) => void {
  // The control that had the focus when its row became busy. Rows are keyed by plugin id, so the
  // same element is still there when the row is free again.
  let waiting: HTMLElement | null = null;
  return (focusBefore) => {
    // Pressing Update shows the course: the drawing that follows makes the row inert with the
    // button inside, so the button is remembered. A later drawing finds the row free and gives the
    // focus back.
    if (focusBefore instanceof HTMLElement && focusBefore.closest("[inert]")) {
      waiting = focusBefore;
    } else if (waiting && !waiting.closest("[inert]")) {
      // The body is the active element when nothing has the focus. If the user has moved on to
      // another control meanwhile, the focus stays there.
      if (document.activeElement === document.body) waiting.focus({ preventScroll: true });
      // Forgotten even when the focus wasn't given back, so no later drawing can pull it away from
      // the user.
      waiting = null;
    }
  };
}

/** The account's plugins: update, switch on and off, remove. */
export async function installedPluginsView({ root, context }: ScreenCall): Promise<void> {
  const { auth, pluginService } = context;
  // Everything below waits for this, so nothing is bound or drawn before it resolves.
  await auth.requireAuth();
  const actions = new InstalledPluginActions(pluginService);
  // Called once for the page; the function it returns is asked again in each drawing.
  const unknownListTemplate = awaitPluginList(context);

  function pluginsTemplate(): TemplateResult {
    // Has to come before the check for an empty list, or a list that isn't known yet could read as
    // "No plugins installed".
    const unknown = unknownListTemplate();
    if (unknown) return unknown;
    const plugins = pluginService.$pluginsInfo.get();
    if (plugins.length === 0) {
      return messageTemplate(
        "No plugins installed",
        "Browse the community registry to find and install plugins.",
      );
    }
    // May be missing, hence the optional access below; the button then offers to check and no row
    // shows an update.
    const updates = pluginService.$availableUpdates.get();
    // A single plugin that is switched on but was left out is enough to bring up the notice.
    const areLeftOut = plugins.some(({ id, enabled }) => enabled && pluginService.isLeftOut(id));
    return html`${areLeftOut ? leftOutTemplate(actions) : nothing}
      <div class="plugins-heading">
        <h2>Installed plugins</h2>
        <div class="plugins-heading-actions">
          ${updateButtonTemplate(actions, Boolean(updates?.size))}
          <button
            type="button"
            class="icon-button"
            aria-label="Reload plugins"
            ?disabled=${actions.$reloading.get()}
            @click=${() => actions.reload()}
          >
            ${reloadIconTemplate()}
          </button>
        </div>
      </div>
      <ul class="plugin-list">
        ${repeat(
          plugins,
          ({ id }) => id,
          (plugin) => pluginRowTemplate(plugin, { actions, hasUpdate: updates?.has(plugin.id) ?? false }),
        )}
      </ul>`;
  }

  // Here every plugin can be switched off, whatever it does elsewhere.
  whileActive(root, () => {
    hidePluginToasts();
    return holdPlugins();
  });
  // Made once, outside the effect, because it has to remember an element from one drawing to the
  // next.
  const keepFocus = createFocusKeeper();
  bindPageTitle(root, () => "Plugins");
  pageEffect(root, () => {
    // Noted before rendering, since a control can lose the focus when its row turns inert.
    const { activeElement } = document;
    render(
      html`${headerTemplate({ title: "Plugins" })}
        <main class="plugins-screen">${communityLinkTemplate()} ${pluginsTemplate()}</main>`,
      root,
    );
    // Comes after render, because it judges by the inert attributes that this drawing has just
    // set.
    keepFocus(activeElement);
  });
}
