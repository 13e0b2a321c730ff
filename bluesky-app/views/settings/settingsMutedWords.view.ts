import { html, nothing, render, type TemplateResult } from "lit-html";
import { explainFailure } from "../../api.ts";
import { generateTid } from "../../atproto.ts";
import "../../components/context-menu.ts";
import { confirmModal } from "../../modals/confirmModal.ts";
import { bindPageTitle, pageEffect } from "../../router.ts";
import { ReactiveStore, Signal } from "../../signals.ts";
import { headerTemplate } from "../../templates/header.ts";
import { closeIconTemplate, plusIconTemplate } from "../../templates/icons.ts";
import { getMenuPosition } from "../../templates/menuPosition.ts";
import { openContextMenu } from "../../templates/menus.ts";
import { classnames } from "../../utils.ts";
import type { ScreenCall } from "../../viewContext.ts";
import type { MutedWord } from "../../wire.ts";
import { formatExpiration, isExpired, sanitizeMutedWordValue } from "./mutedWordText.ts";

const DAY_MS = 86_400_000;
const DURATIONS = [
  { value: "forever", label: "Forever", ms: null },
  { value: "24_hours", label: "24 hours", ms: DAY_MS },
  { value: "7_days", label: "7 days", ms: 7 * DAY_MS },
  { value: "30_days", label: "30 days", ms: 30 * DAY_MS },
] as const;
const [FOREVER, ...LIMITED_DURATIONS] = DURATIONS;
const TARGETS = [
  { value: "content", label: "Text & tags" },
  { value: "tag", label: "Tags only" },
] as const;

class MutedWordsStore extends ReactiveStore {
  readonly $error = new Signal.State("");
  /** The input holds more than blanks. */
  readonly $hasValue = new Signal.State(false);
  readonly $isSaving = new Signal.State(false);
  readonly $removingWordId = new Signal.State<string | null>(null);
  readonly $renewingWordId = new Signal.State<string | null>(null);

  constructor() {
    super("settingsMutedWordsView");
  }
}

const getExpiry = (ms: number | null): string | undefined =>
  ms === null ? undefined : new Date(Date.now() + ms).toISOString();

/** Words muted long ago or by other clients can lack an id; their value names them instead. */
const getWordId = ({ id, value }: MutedWord): string => id || value;

/** The first choice holds until the user takes another one. */
function pillsTemplate(
  caption: string,
  name: string,
  choices: readonly { value: string; label: string }[],
): TemplateResult {
  return html`<fieldset class="field">
    <legend class="field-label">${caption}</legend>
    <div class="pill-choice">
      ${choices.map(
        ({ value, label }, index) =>
          html`<label><input type="radio" name=${name} value=${value} ?checked=${index === 0} />${label}</label>`,
      )}
    </div>
  </fieldset>`;
}

/** Words, phrases and tags whose posts the user doesn't want to see. */
export async function settingsMutedWordsView({ root, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer } = context;
  await auth.requireAuth();
  const { derived, mutations } = dataLayer;
  const { $error, $hasValue, $isSaving, $removingWordId, $renewingWordId } = new MutedWordsStore();

  async function change(
    $busy: Signal.State<string | null>,
    id: string,
    write: () => Promise<void>,
    failure: string,
  ) {
    $busy.set(id);
    try {
      await write();
    } catch (error) {
      $error.set(explainFailure(error, failure));
    }
    $busy.set(null);
  }

  /** Kept while it isn't known whether the word was added. */
  let newWordId = generateTid();

  async function handleSubmit(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    const form = event.currentTarget;
    if (!(form instanceof HTMLFormElement)) return;
    const fields = new FormData(form);
    const value = sanitizeMutedWordValue(String(fields.get("word")));
    if (!value) {
      $error.set("Please enter a valid word, tag, or phrase to mute");
      return;
    }
    const duration = DURATIONS.find((choice) => choice.value === fields.get("duration")) ?? FOREVER;
    $isSaving.set(true);
    $error.set("");
    try {
      await mutations.addMutedWord({
        id: newWordId,
        value,
        targets: fields.get("target") === "tag" ? ["tag"] : ["content", "tag"],
        actorTarget: fields.has("excludeFollowing") ? "exclude-following" : "all",
        expiresAt: getExpiry(duration.ms),
      });
      newWordId = generateTid();
      form.reset();
      $hasValue.set(false);
    } catch (error) {
      $error.set(explainFailure(error, "Failed to add muted word"));
    }
    $isSaving.set(false);
  }

  async function handleRemove(word: MutedWord): Promise<void> {
    const isSure = await confirmModal(
      `This will delete "${word.value}" from your muted words. You can always add it back later.`,
      { title: "Are you sure?", confirmButtonText: "Remove", confirmButtonStyle: "danger" },
    );
    if (!isSure) return;
    const id = getWordId(word);
    await change($removingWordId, id, () => mutations.removeMutedWord(id), "Failed to remove muted word");
  }

  async function handleRenew(word: MutedWord, ms: number | null): Promise<void> {
    const id = getWordId(word);
    const renew = () => mutations.updateMutedWord(id, { expiresAt: getExpiry(ms) });
    await change($renewingWordId, id, renew, "Failed to renew muted word");
  }

  function openRenewMenu(event: Event, word: MutedWord): void {
    openContextMenu(
      getMenuPosition(event),
      html`<context-menu-label>Renew duration</context-menu-label>
        ${[...LIMITED_DURATIONS, FOREVER].map(
          ({ label, ms }) =>
            html`<context-menu-item @click=${() => void handleRenew(word, ms)}>${label}</context-menu-item>`,
        )}`,
    );
  }

  function formTemplate(): TemplateResult {
    const error = $error.get();
    const isSaving = $isSaving.get();
    return html`<form class="settings-form" @submit=${handleSubmit}>
      <div>
        <h2>Add muted words and tags</h2>
        <p>Posts can be muted based on their text, their tags, or both.</p>
      </div>
      <input
        class="text-field"
        name="word"
        aria-label="Word or tag"
        aria-invalid=${error ? "true" : nothing}
        placeholder="Enter a word or tag"
        autocapitalize="none"
        autocomplete="off"
        autocorrect="off"
        @input=${(event: InputEvent) => {
          $error.set("");
          if (event.target instanceof HTMLInputElement) $hasValue.set(event.target.value.trim() !== "");
        }}
      />
      ${pillsTemplate("Duration:", "duration", DURATIONS)} ${pillsTemplate("Mute in:", "target", TARGETS)}
      <fieldset class="field">
        <legend class="field-label">Options:</legend>
        <label class="check-row"><input type="checkbox" name="excludeFollowing" /> Exclude users you follow</label>
      </fieldset>
      <button
        class=${classnames("rounded-button primary-button", { "is-pending": isSaving })}
        ?disabled=${isSaving || !$hasValue.get()}
      >
        ${isSaving ? html`<span class="spinner"></span>` : plusIconTemplate()} Add
      </button>
      ${error ? html`<p class="settings-error" role="alert">${error}</p>` : nothing}
    </form>`;
  }

  function mutedWordItemTemplate(word: MutedWord): TemplateResult {
    const { value, targets, actorTarget, expiresAt } = word;
    const id = getWordId(word);
    const isRemoving = $removingWordId.get() === id;
    const isRenewing = $renewingWordId.get() === id;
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
              @click=${(event: Event) => openRenewMenu(event, word)}
            >${isRenewing ? html`<span class="spinner"></span>` : nothing} Renew</button>`
          : nothing
      }
      <button
        type="button"
        class="icon-button"
        aria-label="Remove muted word"
        ?disabled=${isRemoving}
        @click=${() => void handleRemove(word)}
      >${isRemoving ? html`<span class="spinner"></span>` : closeIconTemplate()}</button>
    </li>`;
  }

  function listTemplate(): TemplateResult {
    const words = (derived.$preferences.get()?.getMutedWords() ?? []).toReversed();
    return html`<section class="muted-words">
      <h2>Your muted words</h2>
      ${
        words.length > 0
          ? html`<ul>${words.map(mutedWordItemTemplate)}</ul>`
          : html`<p class="empty-state">You haven't muted any words or tags yet</p>`
      }
    </section>`;
  }

  bindPageTitle(root, () => "Muted words");
  pageEffect(root, () => {
    render(
      html`<div id="settings-muted-words-view">
        ${headerTemplate({ title: "Muted words", backButtonFallbackRoute: "/settings" })}
        <main>${formTemplate()}${listTemplate()}</main>
      </div>`,
      root,
    );
  });
}
