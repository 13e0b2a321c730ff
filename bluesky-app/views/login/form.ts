/*
 * Draws the sign-in form from the login state: handle, password where asked for, App View choice
 * and buttons. It keeps no values of its own; the view's submit handler reads handle and password
 * from the form by their field names, while the App View choice goes into a signal at once.
 * Because the templates read signals while they render, the effect that calls them runs again when
 * those change.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { DEFAULT_HANDLE_DOMAIN } from "../../core/config.ts";
import { classnames } from "../../core/utils.ts";
import { CUSTOM_APP_VIEW_CONFIG_ID } from "../../network/appViewConfig.ts";
import { APP_VIEW_CHOICES, customAppViewTemplate } from "../shared/appViewChoice.ts";
import type { LoginState } from "./state.ts";

interface FormOptions {
  /**
   * The form is hidden and not removed, so its fields stay in the document.
   */
  hidden: boolean;
  asksForPassword: boolean;
  isAdvancedOpen: boolean;
  onSubmit(event: SubmitEvent): void;
  onBack(): void;
}

function advancedOptionsTemplate(state: LoginState, isOpen: boolean): TemplateResult {
  const selection = state.$appViewSelection.get();
  // lit-html writes a binding when its value differs from the last one rendered, so a section the
  // user has opened or closed stays that way. For the options this would miss a choice made by the
  // user, hence live, which compares with the element itself.
  return html`<details class="login-advanced" ?open=${isOpen}>
    <summary>Advanced options</summary>
    <label class="field">
      <span class="field-label">App View</span>
      <select
        class="text-field"
        @change=${(event: Event & { currentTarget: HTMLSelectElement }) =>
          state.$appViewSelection.set(event.currentTarget.value)}
      >
        ${APP_VIEW_CHOICES.map(
          ({ id, displayName }) =>
            html`<option value=${id} .selected=${live(id === selection)}>${displayName}</option>`,
        )}
      </select>
    </label>
    ${selection === CUSTOM_APP_VIEW_CONFIG_ID ? customAppViewTemplate(state) : nothing}
  </details>`;
}

/**
 * With required, the browser holds back the submit event while this is empty.
 */
const passwordTemplate = (): TemplateResult => html`<label class="field">
  <span class="field-label">Password</span>
  <input
    class="text-field"
    type="password"
    name="password"
    required
    autocomplete="current-password"
    placeholder="Password"
  />
</label>`;

export function loginFormTemplate(state: LoginState, options: FormOptions): TemplateResult {
  // The spinner and the disabled Next button follow this; Back stays usable during a try.
  const isLoading = state.$loading.get();
  return html`<form
    class="login-panel"
    aria-labelledby="login-form-title"
    ?hidden=${options.hidden}
    @submit=${options.onSubmit}
  >
    <h2 id="login-form-title">Sign in</h2>
    <label class="field">
      <span class="field-label">Username or email</span>
      <input
        class="text-field"
        type="text"
        name="handle"
        required
        autocomplete="username"
        autocorrect="off"
        autocapitalize="none"
        spellcheck="false"
        placeholder=${`alice.${DEFAULT_HANDLE_DOMAIN}`}
      />
    </label>
    ${options.asksForPassword ? passwordTemplate() : nothing}
    ${advancedOptionsTemplate(state, options.isAdvancedOpen)}
    <div class="login-buttons">
      <button type="button" class="rounded-button" @click=${options.onBack}>Back</button>
      <button type="submit" class=${classnames("rounded-button primary-button", { "is-pending": isLoading })} ?disabled=${isLoading} aria-busy=${isLoading}>
        Next ${isLoading ? html`<span class="spinner"></span>` : nothing}
      </button>
    </div>
  </form>`;
}
