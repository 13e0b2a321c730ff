import { html, nothing, type TemplateResult } from "lit-html";
import { confirmModal } from "../../ui/modals/confirmModal.ts";
import { holdPlugins } from "../pluginHolds.ts";

const ACTION_LABELS: Record<string, string> = {
  mute: "Mute and unmute accounts on your behalf",
  block: "Block and unblock accounts on your behalf",
  feedFeedback: 'Send feed feedback (e.g. "show fewer/more like this") on your behalf',
  privateData:
    "Read private data from your account (mutes, blocks, bookmarks, notifications, preferences) via authenticated requests",
};

/** What a plugin gets, or what it gets in addition. */
export interface AskedPermissions {
  readonly fetch?: readonly string[] | undefined;
  readonly userFetch?: boolean | undefined;
  readonly actions?: readonly string[] | undefined;
  /** Set when it wants to be called something else. */
  readonly newName?: string | null | undefined;
}

function permissionsSectionTemplate(title: string, items: readonly unknown[] = []): TemplateResult {
  return html`<span class="permission-prompt-section">
    <span class="permission-prompt-section-title">${title}</span>
    ${
      items.length > 0
        ? html`<ul class="permission-prompt-list">
            ${items.map((item) => html`<li>${item}</li>`)}
          </ul>`
        : nothing
    }
  </span>`;
}

const addressTemplate = (address: string) =>
  html`<code class="permission-prompt-address" dir="ltr">${address}</code>`;

/** Cut off when it is long, like the one above: nothing may be pushed out of sight. */
const nameTemplate = (name: string) => html`<bdi class="permission-prompt-intro">${name}</bdi>`;

function permissionsListTemplate(permissions: AskedPermissions): TemplateResult {
  const { fetch, userFetch, actions, newName = null } = permissions;
  // First, so that no list of addresses pushes it out of sight.
  return html`${
    actions
      ? permissionsSectionTemplate(
          "Act on your account:",
          actions.map((action) => ACTION_LABELS[action] ?? action),
        )
      : nothing
  }
  ${newName === null ? nothing : permissionsSectionTemplate("Go by another name:", [nameTemplate(newName)])}
  ${fetch ? permissionsSectionTemplate("Send network requests to:", fetch.map(addressTemplate)) : nothing}
  ${userFetch ? permissionsSectionTemplate("Send network requests to user-specified domains") : nothing}`;
}

interface Prompt {
  title: string;
  confirmButtonText: string;
  pluginName: string | null | undefined;
  /** Follows the plugin's name. */
  request: string;
  permissions: AskedPermissions;
}

/** A plugin can open the question under a finger that is on its way to a button of its own. */
const READING_TIME_MS = 500;

/** While the question stands, no plugin can hide it, cover it or change how it reads. */
async function askForPermissions(prompt: Prompt): Promise<boolean> {
  const { title, confirmButtonText, pluginName, request, permissions } = prompt;
  const message = html`<span class="permission-prompt"
    ><span class="permission-prompt-intro"><bdi>${pluginName ?? "This plugin"}</bdi>${request}</span
    ><span class="permission-prompt-sections">${permissionsListTemplate(permissions)}</span></span
  >`;
  const release = holdPlugins();
  try {
    return await confirmModal(message, { title, confirmButtonText, confirmDelayMs: READING_TIME_MS });
  } finally {
    release();
  }
}

export function showPluginInstallPermissionsModal(options: {
  pluginName: string | null;
  permissions: AskedPermissions;
}): Promise<boolean> {
  return askForPermissions({
    ...options,
    title: "Grant permissions?",
    confirmButtonText: "Allow and install",
    request: " wants permission to:",
  });
}

export function showPluginFetchPermissionModal({
  pluginName,
  origin,
}: {
  pluginName: string | null;
  origin: string;
}): Promise<boolean> {
  return askForPermissions({
    pluginName,
    title: "Allow network access?",
    confirmButtonText: "Allow",
    request: " wants permission to:",
    permissions: { fetch: [origin] },
  });
}

export function showPluginUpdatePermissionsModal({
  pluginName,
  pluginVersion,
  newName,
  permissionsDiff,
}: {
  /** The one that the user knows. */
  pluginName: string | null;
  pluginVersion?: string | null;
  newName?: string | null;
  permissionsDiff: AskedPermissions;
}): Promise<boolean> {
  return askForPermissions({
    pluginName,
    title: "Grant new permissions?",
    confirmButtonText: "Allow and update",
    request: `${pluginVersion ? ` v${pluginVersion}` : ""} requests new permissions:`,
    permissions: { ...permissionsDiff, newName },
  });
}
