/*
 * Holds the state and the inputs for choosing an App View, for use by any form that asks for one.
 * The fields start from the configuration in force, the inputs write into their signals, and
 * resolving them yields the choice to store. Nothing is stored or checked for validity here; both
 * are left to the form.
 */
import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { AppViewConfig, DEFAULT_APP_VIEW_CONFIGS } from "../../core/config.ts";
import { Signal } from "../../core/signals.ts";
import {
  type AppViewChoice,
  CUSTOM_APP_VIEW_CONFIG_ID,
  getAppViewConfig,
} from "../../network/appViewConfig.ts";
import { warningNoteTemplate } from "./warningNote.ts";

export const APP_VIEW_CHOICES = [
  ...DEFAULT_APP_VIEW_CONFIGS,
  { id: CUSTOM_APP_VIEW_CONFIG_ID, displayName: "Custom" },
];

/** What a form that asks for the app view holds. */
export interface AppViewFields {
  $appViewSelection: Signal.State<string>;
  $customAppViewServiceDid: Signal.State<string>;
  $customChatServiceDid: Signal.State<string>;
}

/**
 * Reads the configuration once, so later changes to it don't reach a form that is already open.
 * The DIDs of a preset aren't copied into the custom fields: someone on a preset who picks
 * "Custom" starts with two empty inputs.
 */
export function createAppViewFields(): AppViewFields {
  const { id, appViewServiceDid, chatServiceDid } = getAppViewConfig();
  const isCustom = id === CUSTOM_APP_VIEW_CONFIG_ID;
  return {
    $appViewSelection: new Signal.State(id),
    $customAppViewServiceDid: new Signal.State(isCustom ? appViewServiceDid : ""),
    $customChatServiceDid: new Signal.State(isCustom ? chatServiceDid : ""),
  };
}

/**
 * Returns the custom DIDs trimmed but unchecked: "did:web:a.example " loses its blank, and an
 * input of blanks alone comes out as an empty string, which the caller has to reject.
 */
export function resolveSelectedAppViewConfig(fields: AppViewFields): AppViewChoice {
  const id = fields.$appViewSelection.get();
  if (id === CUSTOM_APP_VIEW_CONFIG_ID) {
    const appViewServiceDid = fields.$customAppViewServiceDid.get().trim();
    return { id, appViewServiceDid, chatServiceDid: fields.$customChatServiceDid.get().trim() };
  }
  // An id that no preset has, such as one stored before the preset was dropped, falls back to
  // Bluesky.
  return DEFAULT_APP_VIEW_CONFIGS.find((preset) => preset.id === id) ?? AppViewConfig.BLUESKY;
}

/** The browser can't point at a missing value inside a closed section, and would refuse to submit without a word. */
function revealInvalidField(event: Event): void {
  // The "invalid" event doesn't bubble, so each input needs this listener itself. Outside a
  // details element, closest() finds nothing and nothing happens.
  if (event.target instanceof HTMLElement) event.target.closest("details")?.setAttribute("open", "");
}

function serviceDidTemplate(label: string, fragment: string, $value: Signal.State<string>): TemplateResult {
  // The signal takes the text exactly as typed. Trimming it here would make live() write the
  // shorter text back and swallow a blank during typing. The fragment only completes the
  // placeholder, as in "did:web:api.example.com#bsky_chat", and isn't added to the value.
  return html`<label class="field">
    <span class="field-label">${label}</span>
    <input
      class="text-field"
      type="text"
      required
      autocomplete="off"
      autocorrect="off"
      autocapitalize="none"
      spellcheck="false"
      placeholder=${`did:web:api.example.com${fragment}`}
      .value=${live($value.get())}
      @input=${(event: InputEvent & { currentTarget: HTMLInputElement }) => $value.set(event.currentTarget.value)}
      @invalid=${revealInvalidField}
    />
  </label>`;
}

/** For services of the user's own choice. */
export const customAppViewTemplate = (fields: AppViewFields): TemplateResult =>
  html`${warningNoteTemplate("Warning", "Only set these values if you know what they mean!")}
    ${serviceDidTemplate("App View service DID", "#bsky_appview", fields.$customAppViewServiceDid)}
    ${serviceDidTemplate("Chat service DID", "#bsky_chat", fields.$customChatServiceDid)}`;
