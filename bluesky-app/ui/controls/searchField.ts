/*
 * Draws search inputs and the suggestions below them as plain lit-html templates. No state is kept
 * here: the owner passes in the current text, hears of edits, commits and clearing through
 * callbacks, and must draw again with the new value for the field to follow. Both fields offer the
 * clear button only while there is text, and both keep their key presses from reaching handlers
 * further up the page.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { formatHandle, getDisplayName } from "../../core/dataHelpers.ts";
import { closeIconTemplate, searchIconTemplate } from "../../core/icons.ts";
import { isComposingKey } from "../../core/utils.ts";
import type { Profile } from "../../core/wire.ts";
import { avatarTemplate } from "../people/avatar.ts";
import { loadingTemplate } from "./loading.ts";

export interface SearchFieldOptions {
  name: string;
  /**
   * Bound through `live`, which compares with what the input holds now, not with what was drawn
   * last. If the user types "ab" while the owner still says "", the next drawing empties the
   * field; a plain binding would see "" twice and leave "ab" standing.
   */
  value: string;
  placeholder: string;
  onInput: (value: string) => unknown;
  onCommit: () => unknown;
  onClear: () => unknown;
  onFocus?: () => unknown;
}

/** Searches the whole network. Its keys and its input are nobody else's. */
export function searchFieldTemplate(options: SearchFieldOptions): TemplateResult {
  const { name, value, placeholder, onInput, onCommit, onClear, onFocus } = options;
  const handleKeyDown = (event: KeyboardEvent) => {
    // Comes before the check below, so that ordinary letters are kept from outer key handlers too,
    // not just Enter and Escape.
    event.stopPropagation();
    // Keys that belong to an input method's composition pass through untouched, so that an Enter
    // which only accepts a suggested word doesn't start a search.
    if (isComposingKey(event) || (event.key !== "Enter" && event.key !== "Escape")) return;
    // Takes the browser's own answer away, since a search input may empty itself on Escape; the
    // owner alone decides what each of the two keys does.
    event.preventDefault();
    if (event.key === "Enter") onCommit();
    else onClear();
  };
  return html`<div class="sidebar-search-field">
    ${searchIconTemplate()}
    <input
      type="search"
      dir="auto"
      name=${name}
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
      @focus=${() => onFocus?.()}
      @keydown=${handleKeyDown}
      @keyup=${(event: Event) => event.stopPropagation()}
    />
    ${value ? clearButtonTemplate(onClear) : nothing}
  </div>`;
}

/**
 * The default label also stands in when a caller passes undefined, as the sheet's field does
 * without a `clearLabel`. The arrow around `onClear` keeps the click event from being handed to it
 * as an argument.
 */
const clearButtonTemplate = (onClear: () => unknown, label = "Clear search"): TemplateResult =>
  html`<button type="button" class="icon-button" aria-label=${label} @click=${() => onClear()}>
    ${closeIconTemplate()}
  </button>`;

/** The people whose names begin like what is typed, below a way to search for the text itself. */
export function typeaheadTemplate({
  query,
  profiles,
  onCommit,
  linkTemplate,
}: {
  query: string;
  /**
   * Null means that the answer is still awaited and draws the spinner; an empty array draws
   * neither rows nor spinner, leaving just the button for the text itself.
   */
  profiles: readonly Profile[] | null;
  onCommit: () => unknown;
  /** Leads to somebody of whom it shows `content`. */
  linkTemplate: (profile: Profile, content: TemplateResult) => TemplateResult;
}): TemplateResult {
  return html`<button type="button" class="sidebar-search-row sidebar-search-query" @click=${() => onCommit()}>
      ${searchIconTemplate()}<span dir="auto">${query}</span>
    </button>
    ${
      profiles ? profiles.map((profile) => linkTemplate(profile, personTemplate(profile))) : loadingTemplate()
    }`;
}

const personTemplate = (profile: Profile): TemplateResult =>
  html`${avatarTemplate({ author: profile, clickAction: "none" })}
    <span class="sidebar-search-text">
      <span class="sidebar-search-name" dir="auto">${getDisplayName(profile)}</span>
      <span class="sidebar-search-handle">${formatHandle(profile)}</span>
    </span>`;

export interface SheetSearchFieldOptions {
  type: "search" | "text";
  /**
   * Should stay in step with `onInput`, as `live` puts this text back at each drawing. The limit
   * of 50 characters in the template holds for what the user enters, not for a longer value set
   * from here.
   */
  value: string;
  label: string;
  placeholder: string;
  clearLabel?: string;
  onInput: (value: string) => unknown;
  onClear: () => unknown;
}

/** Searches what a sheet offers, with every letter. */
export function sheetSearchFieldTemplate(options: SheetSearchFieldOptions): TemplateResult {
  const { type, value, label, placeholder, clearLabel, onInput, onClear } = options;
  return html`<div class="sheet-search">
    ${searchIconTemplate()}
    <input
      type=${type}
      dir="auto"
      inputmode="search"
      enterkeyhint="search"
      placeholder=${placeholder}
      aria-label=${label}
      maxlength="50"
      autocomplete="off"
      autocorrect="off"
      autocapitalize="off"
      spellcheck="false"
      .value=${live(value)}
      @input=${(event: InputEvent & { currentTarget: HTMLInputElement }) => onInput(event.currentTarget.value)}
      @keydown=${(event: KeyboardEvent) => event.stopPropagation()}
    />
    ${value ? clearButtonTemplate(onClear, clearLabel) : nothing}
  </div>`;
}
