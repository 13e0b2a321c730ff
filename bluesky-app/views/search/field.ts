/*
 * Draws the search field and the suggestions under it. Neither keeps any state: the text comes in
 * as a value, and typing, committing, clearing and choosing a person go out through callbacks,
 * after which the caller draws again with the new value. The row with the typed text commits just
 * as Enter does.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { getDisplayName } from "../../dataHelpers.ts";
import { linkToProfile } from "../../navigation.ts";
import { avatarTemplate } from "../../templates/avatar.ts";
import { closeIconTemplate, searchIconTemplate } from "../../templates/icons.ts";
import type { Profile } from "../../wire.ts";

/** What some browsers report for the key that ends a composition, whose characters it only confirms. */
const COMPOSING_KEY_CODE = 229;

export function searchFieldTemplate({
  value,
  placeholder,
  onInput,
  onCommit,
  onClear,
}: {
  value: string;
  placeholder: string;
  onInput: (value: string) => unknown;
  onCommit: () => unknown;
  onClear: () => unknown;
}): TemplateResult {
  // Key events stop here, so listeners further up the page do not act on what is typed. Enter
  // commits, except while an input method is composing: there it only accepts the word, and
  // searching would cut the typing short.
  const handleKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation();
    if (event.key !== "Enter" || event.isComposing || event.keyCode === COMPOSING_KEY_CODE) return;
    event.preventDefault();
    onCommit();
  };
  // live() compares the value with what the field holds now, not with what was drawn last. If ""
  // was drawn, then "a" typed, and "" is drawn again, the field is still emptied. The button to
  // clear depends on the untrimmed value, so it is there for blanks as well.
  return html`<search class="search-field sidebar-search-field">
    ${searchIconTemplate()}
    <input
      type="search"
      name="search"
      aria-label="Search"
      placeholder=${placeholder}
      autocapitalize="none"
      autocomplete="off"
      autocorrect="off"
      spellcheck="false"
      enterkeyhint="search"
      .value=${live(value)}
      @input=${(event: Event) => {
        event.stopPropagation();
        if (event.target instanceof HTMLInputElement) onInput(event.target.value);
      }}
      @keydown=${handleKeyDown}
      @keyup=${(event: Event) => event.stopPropagation()}
    />
    ${
      value
        ? html`<button type="button" class="icon-button" aria-label="Clear search" @click=${() => onClear()}>
            ${closeIconTemplate()}
          </button>`
        : nothing
    }
  </search>`;
}

/** The people whose names begin like what is typed, below a way to search for the text itself. */
export function typeaheadTemplate({
  query,
  profiles,
  onCommit,
  onSelectProfile,
}: {
  query: string;
  /**
   * Null means that no answer is there yet and shows the spinner; an empty list leaves just the
   * row with the text.
   */
  profiles: readonly Profile[] | null;
  onCommit: () => unknown;
  onSelectProfile: (did: string) => unknown;
}): TemplateResult {
  return html`<div class="search-typeahead">
    <button type="button" class="sidebar-search-row sidebar-search-query" @click=${() => onCommit()}>
      ${searchIconTemplate()}<span dir="auto">${query}</span>
    </button>
    ${
      profiles
        ? profiles.map(
            (profile) => html`<a
              class="sidebar-search-row"
              href=${linkToProfile(profile)}
              @click=${() => onSelectProfile(profile.did)}
            >
              ${avatarTemplate({ author: profile, clickAction: "none" })}
              <span class="sidebar-search-text">
                <span class="sidebar-search-name" dir="auto">${getDisplayName(profile)}</span>
                <span class="sidebar-search-handle">@${profile.handle}</span>
              </span>
            </a>`,
          )
        : html`<div class="loading"><div class="spinner" role="status" aria-label="Loading"></div></div>`
    }
  </div>`;
}
