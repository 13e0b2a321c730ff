/*
 * Draws the muted words with a button to remove each and, for those that have expired, one to
 * renew them. The templates hold no state of their own: they compare the busy ids in
 * MutedWordChanges with the word's id and pass clicks on to its handlers. Because those signals
 * are read while drawing, an effect that calls the templates runs again when a write starts or
 * ends.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import "../../../ui/menus/context-menu.ts";
import { closeIconTemplate } from "../../../core/icons.ts";
import type { MutedWord } from "../../../core/wire.ts";
import { getMenuPosition } from "../../../ui/menus/menuPosition.ts";
import { openContextMenu } from "../../../ui/menus/menus.ts";
import { FOREVER, getWordId, LIMITED_DURATIONS, type MutedWordChanges } from "./changes.ts";
import { formatExpiration, isExpired } from "./text.ts";

function openRenewMenu(event: Event, word: MutedWord, changes: MutedWordChanges): void {
  // Moves Forever to the end: 24 hours, 7 days, 30 days, Forever. The time is counted from the
  // press on an item, since handleRenew works out the expiry then.
  openContextMenu(
    getMenuPosition(event),
    html`<context-menu-label>Renew duration</context-menu-label>
      ${[...LIMITED_DURATIONS, FOREVER].map(
        ({ label, ms }) =>
          html`<context-menu-item @click=${() => void changes.handleRenew(word, ms)}>${label}</context-menu-item>`,
      )}`,
  );
}

function mutedWordItemTemplate(word: MutedWord, changes: MutedWordChanges): TemplateResult {
  const { value, targets, actorTarget, expiresAt } = word;
  // Must be the same key that the handlers put into the busy signals; with the bare id, words
  // without one would never show a spinner.
  const id = getWordId(word);
  const isRemoving = changes.$removingWordId.get() === id;
  const isRenewing = changes.$renewingWordId.get() === id;
  // Both parts are optional. A word with 7 days left that spares followed users reads "Expires in
  // 7 days • Excludes users you follow"; one with neither gets no details line.
  const details = [
    ...(expiresAt ? [formatExpiration(expiresAt)] : []),
    ...(actorTarget === "exclude-following" ? ["Excludes users you follow"] : []),
  ];
  return html`<li class="muted-word">
    <div class="muted-word-text">
      <div><bdi class="muted-word-value">${value}</bdi> in ${targets.includes("content") ? "text & tags" : "tags"}</div>
      ${details.length > 0 ? html`<div class="muted-word-details">${details.join(" • ")}</div>` : nothing}
    </div>
    ${
      isExpired(expiresAt)
        ? html`<button
            type="button"
            class="rounded-button small-button"
            aria-label="Renew muted word"
            aria-haspopup="menu"
            ?disabled=${isRenewing}
            @click=${(event: Event) => openRenewMenu(event, word, changes)}
          >${isRenewing ? html`<span class="spinner"></span>` : nothing} Renew</button>`
        : nothing
    }
    <button
      type="button"
      class="icon-button"
      aria-label="Remove muted word"
      ?disabled=${isRemoving}
      @click=${() => void changes.handleRemove(word)}
    >${isRemoving ? html`<span class="spinner"></span>` : closeIconTemplate()}</button>
  </li>`;
}

/**
 * Words win over the waiting template, which shows only while the list is empty. Passing null for
 * it says that the empty list is the answer, and the empty text appears.
 */
export function mutedWordListTemplate(
  words: readonly MutedWord[],
  changes: MutedWordChanges,
  waiting: TemplateResult | null,
): TemplateResult {
  const emptyText = "You haven't muted any words or tags yet";
  return html`<section class="muted-words">
    <h2>Your muted words</h2>
    ${
      words.length > 0
        ? html`<ul>${words.map((word) => mutedWordItemTemplate(word, changes))}</ul>`
        : (waiting ?? html`<p class="empty-state">${emptyText}</p>`)
    }
  </section>`;
}
