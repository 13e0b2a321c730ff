import type { DraftView } from "../../../core/wire.ts";
import { type Choice, choiceModal } from "../../../ui/modals/choiceModal.ts";
import { confirmModal } from "../../../ui/modals/confirmModal.ts";
import { DraftsDialog } from "../drafts-dialog.ts";
import type { Composer } from "./composer.ts";
import type { DraftRestoring } from "./draftRestoring.ts";
import type { DraftSaving } from "./draftSaving.ts";
import type { Sending } from "./sending.ts";

/** What was cancelled late, or got no answer, can't be held back any more. */
const ON_ITS_WAY = " It may already be on its way.";
const DISCARD_POST = "Are you sure you'd like to discard this post?";

type SaveChoice = "save" | "discard" | "keep";

/** Asks before anything that is written goes away, be it for the list of drafts or for good. */
export class Closing {
  readonly #composer: Composer;
  readonly #sending: Sending;
  readonly #saving: DraftSaving;
  readonly #restoring: DraftRestoring;
  #question: Promise<boolean> | null = null;
  #leaving: Promise<boolean> | null = null;

  constructor(composer: Composer, sending: Sending, saving: DraftSaving, restoring: DraftRestoring) {
    this.#composer = composer;
    this.#sending = sending;
    this.#saving = saving;
    this.#restoring = restoring;
  }

  get #composition() {
    return this.#composer.composition;
  }

  hasSomethingToLose(): boolean {
    return this.#composition.hasContent() || this.#composition.$filesBeingRead.get().size > 0;
  }

  /** A save that is under way may still fail. */
  wouldLeavingLoseWork(): boolean {
    const { isDirty, $filesBeingRead, $isSavingDraft } = this.#composition;
    const isUnsaved = isDirty || $isSavingDraft.get() || $filesBeingRead.get().size > 0;
    return isUnsaved && this.hasSomethingToLose();
  }

  #isSafeInDraft(): boolean {
    const { draft, isDirty, $filesBeingRead } = this.#composition;
    return draft !== null && !isDirty && $filesBeingRead.get().size === 0;
  }

  /** What was written while the draft was being saved isn't part of it, so the composer has to stay. */
  async #saveEverything(): Promise<boolean> {
    return (await this.#saving.saveDraft()) && this.#isSafeInDraft();
  }

  #getWarning(): string {
    return this.#composition.isSendUnsettled() || this.#composition.isSendUnconfirmed ? ON_ITS_WAY : "";
  }

  #confirmDiscard(
    message: string,
    title = "Discard post?",
    { signal } = this.#composition.publication,
  ): Promise<boolean> {
    return confirmModal(message + this.#getWarning(), {
      title,
      confirmButtonText: "Discard",
      confirmButtonStyle: "danger-subtle",
      signal,
    });
  }

  #confirmDiscardTooLong(): Promise<boolean> {
    return this.#confirmDiscard(
      "You can only save drafts up to 1000 characters. Your post will be discarded.",
    );
  }

  /** A server that stands still while it saves the draft must lock nobody in. */
  #confirmLeaving(): Promise<boolean> {
    const { action } = this.#saving;
    const ended = new AbortController();
    void action.awaitEnd().then(() => ended.abort());
    return this.#confirmDiscard(DISCARD_POST, undefined, ended);
  }

  /** One question at a time: whoever asks while it is open gets its answer too. */
  confirmClose(): Promise<boolean> {
    this.#sending._cancelSend();
    const { isRunning, letsGo } = this.#saving.action;
    if (isRunning && letsGo) {
      this.#leaving ??= this.#confirmLeaving().finally(() => {
        this.#leaving = null;
      });
      return this.#leaving;
    }
    this.#question ??= this.#askAndReturn().finally(() => {
      this.#question = null;
    });
    return this.#question;
  }

  /** Who goes on writing can do so at once. */
  async #askAndReturn(): Promise<boolean> {
    const mayClose = await this.#confirmClose();
    if (!mayClose && !this.#composition.publication.signal.aborted) this.#composer.focusActivePost();
    return mayClose;
  }

  async #confirmClose(): Promise<boolean> {
    const { action } = this.#saving;
    // Until it is known whether a running save succeeds, the draft only looks clean. Without one the question comes at
    // once: it must not hold a page that takes the place of this one.
    if (action.isRunning) await action.awaitEnd();
    if (!this.hasSomethingToLose()) return true;
    if (this.#composer.replyTo) {
      return this.#confirmDiscard("Are you sure you'd like to discard this reply?", "Discard reply?");
    }
    if (!this.#composition.$draftsEnabled.get()) {
      return this.#confirmDiscard(DISCARD_POST);
    }
    if (this.#isSafeInDraft()) return true;
    if (this.#composition.isTooLongForDraft()) return this.#confirmDiscardTooLong();
    const choice = await this.promptSaveChoice();
    return choice === "save" ? this.#saveEverything() : choice === "discard";
  }

  promptSaveChoice({ forDraftsList = false } = {}): Promise<SaveChoice | null> {
    const isEditing = this.#composition.draft !== null;
    const message = forDraftsList
      ? isEditing
        ? "You have unsaved changes. Would you like to save them before viewing your drafts?"
        : "Would you like to save this post as a draft before viewing your drafts?"
      : isEditing
        ? "You have unsaved changes to this draft. Would you like to save them?"
        : "Would you like to save this post as a draft?";
    const choices: Choice<SaveChoice>[] = [
      { value: "save", label: isEditing ? "Save changes" : "Save draft", style: "primary" },
      { value: "discard", label: "Discard", style: "danger-subtle" },
      { value: "keep", label: "Keep editing", style: "cancel" },
    ];
    const title = isEditing ? "Save changes?" : "Save draft?";
    const { signal } = this.#composition.publication;
    return choiceModal(message + this.#getWarning(), { title, choices, signal });
  }

  isDraftsButtonDisabled(): boolean {
    const composition = this.#composition;
    return composition.$isSavingDraft.get() || composition.isSendUnsettled() || composition.isBringingMedia();
  }

  async handleDraftsButtonClick(): Promise<void> {
    if (!this.#composition.$draftsEnabled.get() || this.isDraftsButtonDisabled()) return;
    if (!this.#composition.hasContent() || this.#isSafeInDraft()) {
      this.openDraftsDialog();
      return;
    }
    const isTooLong = this.#composition.isTooLongForDraft();
    const choice = isTooLong
      ? (await this.#confirmDiscardTooLong()) && "discard"
      : await this.promptSaveChoice({ forDraftsList: true });
    if (choice === "discard") this.#restoring.clearComposer();
    else if (choice !== "save" || !(await this.#saveEverything())) return;
    this.openDraftsDialog();
  }

  openDraftsDialog(): void {
    const dialog = new DraftsDialog();
    dialog.dataLayer = this.#composer.dataLayer;
    dialog.addEventListener("draft-selected", (event) => {
      void this.#restoring.restoreFromDraft(
        (event as CustomEvent<{ draftView: DraftView }>).detail.draftView,
      );
    });
    dialog.addEventListener("draft-deleted", (event) => {
      this.handleDraftDeleted((event as CustomEvent<{ draftId: string }>).detail.draftId);
    });
    dialog.addEventListener("dialog-closed", () => {
      dialog.remove();
      this.#composer.focusActivePost();
    });
    document.body.append(dialog);
    dialog.open();
  }

  /** The server takes no changes to a draft that is gone, so what is written counts as never saved. */
  handleDraftDeleted(draftId: string): void {
    if (this.#composition.draft?.id !== draftId) return;
    this.#composition.isDirty = true;
    this.#composition.$draft.set(null);
  }
}
