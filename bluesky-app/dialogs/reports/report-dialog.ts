/*
 * Draws a wizard of four steps in which the open step is the first one without a choice, so
 * category, reason and labeler together determine the position. Choices go through `#choose`,
 * which clears whatever comes later, draws again and moves the focus. `submit` finds the reason
 * type for the labeler and dispatches `submit-report`; the listener answers through a callback
 * that closes the sheet or shows an error. The typed details are also kept outside the element,
 * from each input until the sheet closes.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { BSKY_LABELER_DID } from "../../core/config.ts";
import { formatHandle, getDisplayName } from "../../core/dataHelpers.ts";
import { checkIconTemplate, closeIconTemplate } from "../../core/icons.ts";
import { resetScrollOnBlur } from "../../core/page/dialogHelpers.ts";
import type { DragToDismissOptions } from "../../core/page/dragHelpers.ts";
import { keepUnsent, readUnsent } from "../../core/utils.ts";
import type { LabelerView } from "../../core/wire.ts";
import { explainWayOut, isNotOffered } from "../../network/api.ts";
import { drawEach } from "../../ui/drawing/drawEach.ts";
import { offerSignIn } from "../../ui/modals/signInAgain.ts";
import { avatarTemplate } from "../../ui/people/avatar.ts";
import { AskingSheet } from "../../ui/sheets/asking-sheet.ts";
import { sheetHeaderTemplate } from "../../ui/sheets/sheetHeader.ts";
import {
  getLabelersForSelections,
  getReasonTypeForLabeler,
  REASON_TYPES_BY_CATEGORY,
  REPORT_CATEGORIES,
  type ReportCategory,
  type ReportReason,
  type ReportSubjectType,
} from "./reportReasons.ts";

/**
 * Both `maxlength` and the counter's `length` count UTF-16 units, so many emoji take two of the
 * 300 or more.
 */
const MAX_DETAILS_LENGTH = 300;

/**
 * The listener has to call one of the two callbacks, or the sheet stays in its saving state.
 */
export interface SubmitReportDetail {
  reasonType: string;
  labelerDid: string;
  details: string;
  successCallback: () => void;
  errorCallback: (error: unknown) => void;
}

interface Step {
  title: string;
  /** What was chosen here; null while nothing is. */
  chosen: string | null;
  /**
   * Opens the step again by choosing anew only what comes before it.
   */
  clear: () => void;
  content: () => TemplateResult;
}

/** Leads from "something is wrong" to a report: what it is, why exactly, who should look, and anything to add. */
export class ReportDialog extends AskingSheet {
  labelerDefs: readonly LabelerView[] = [];
  subjectType: ReportSubjectType = "post";
  /** Names what is reported */
  subjectId = "";
  protected readonly closingEvent = "report-dialog-closed";
  protected readonly discardQuestion = {
    title: "Discard report?",
    message: "Are you sure you want to discard this report?",
  };
  #category: ReportCategory | null = null;
  #reason: ReportReason | null = null;
  #labeler: LabelerView | null = null;
  #details = "";
  #error: string | null = null;

  override open(): void {
    // Has to be read before `super.open()`. A repeated call on an open sheet must neither replace
    // the text being typed nor add a second closing listener.
    const isFirst = !this.dialog.open;
    // What was typed when a phone ended the page
    if (isFirst) this.#details = readUnsent<string>(this.#keptName) ?? "";
    super.open();
    if (!isFirst) return;
    resetScrollOnBlur(this.dialog, this.#stepList);
    // Closing forgets the kept text, whether the report was sent or discarded. A page that simply
    // ends does not get here, so its text is found by the next `open()`.
    this.addEventListener(this.closingEvent, () => keepUnsent(this.#keptName, null), { once: true });
  }

  /**
   * Gives each subject its own text. `subjectId` has to be set before `open()`, which already
   * looks the text up, and must stay the same while the sheet is open.
   */
  get #keptName(): `field/${string}` {
    return `field/report/${this.subjectId}`;
  }

  protected override getDragOptions(): Partial<DragToDismissOptions> {
    return {
      ...super.getDragOptions(),
      scrollContainer: this.#stepList,
      ignoreTouchTarget: (touched) => touched.closest("button, textarea") !== null,
    };
  }

  protected _isDirty(): boolean {
    // Choices alone do not count, and neither do blanks; only real text does.
    return this.#details.trim() !== "";
  }

  get #stepList(): HTMLElement | null {
    return this.dialog.querySelector<HTMLElement>(".report-steps");
  }

  protected draw(): void {
    this.dialog.classList.add("report-dialog");
    this.dialog.setAttribute("aria-labelledby", "report-title");
    const steps = this.#getSteps();
    // With a category but no reason, `chosen` is a title followed by three nulls, so this is 1:
    // step 0 is completed, 1 active, 2 and 3 pending. The last step's `chosen` is always null, so
    // the search never ends in -1.
    const firstOpen = steps.findIndex(({ chosen }) => chosen === null);
    render(
      html`${sheetHeaderTemplate({
        titleId: "report-title",
        title: `Report ${this.subjectType}`,
        onClose: () => this.dismiss(),
      })}
        <ol class="report-steps sheet-scroll-region">
          ${steps.map((step, index) => this.#stepTemplate(step, index, firstOpen))}
        </ol>`,
      this.dialog,
    );
  }

  /**
   * Built anew for each draw from the current fields. `content` is a function, so only the active
   * step's content is made, and the labelers are not looked up before a reason is chosen.
   */
  #getSteps(): Step[] {
    return [
      {
        title: `Why should this ${this.subjectType} be reviewed?`,
        chosen: this.#category?.title ?? null,
        clear: () => this.#choose({ category: null }),
        content: () => this.#categoriesTemplate(),
      },
      {
        title: "Select a reason",
        chosen: this.#reason?.title ?? null,
        // Leaves out the reason, and so drops the labeler too, which was offered for that reason.
        clear: () => this.#choose({ category: this.#category }),
        content: () => this.#reasonsTemplate(),
      },
      {
        title: "Select moderation service",
        chosen: this.#labeler && getDisplayName(this.#labeler.creator),
        clear: () => this.#choose({ category: this.#category, reason: this.#reason }),
        content: () => this.#labelersTemplate(),
      },
      { title: "Submit report", chosen: null, clear: () => {}, content: () => this.#submitTemplate() },
    ];
  }

  #stepTemplate({ title, chosen, clear, content }: Step, index: number, active: number): TemplateResult {
    const state = index < active ? "completed" : index === active ? "active" : "pending";
    return html`<li class="report-step" data-state=${state} aria-current=${state === "active" ? "step" : nothing}>
      <span class="report-step-indicator">${state === "completed" ? checkIconTemplate() : index + 1}</span>
      <h2 class="report-step-title" tabindex="-1" ?autofocus=${state === "active"}>${title}</h2>
      ${
        state === "completed"
          ? html`<div class="report-step-content report-step-choice">
              <span>${chosen}</span>
              <button
                type="button"
                class="icon-button"
                aria-label=${`Change: ${chosen}`}
                ?disabled=${this.isSaving}
                @click=${clear}
              >
                ${closeIconTemplate()}
              </button>
            </div>`
          : state === "active"
            ? html`<div class="report-step-content">${content()}</div>`
            : nothing
      }
    </li>`;
  }

  /** Whatever is not given is open again, and so are the steps after it. */
  #choose({
    category = null,
    reason = null,
    labeler = null,
  }: {
    category?: ReportCategory | null;
    reason?: ReportReason | null;
    labeler?: LabelerView | null;
  }): void {
    // Replaces all three and merges nothing: `#choose({ category })` leaves reason and labeler
    // null, whatever they were. `#details` is not touched, so typed text outlasts a change of
    // choice.
    this.#category = category;
    this.#reason = reason;
    this.#labeler = labeler;
    this.#error = null;
    // Must come before the query, which looks for the step that has just become active.
    this.draw();
    // The button that was pressed is gone; the keyboard goes on from the step that is now open.
    const title = this.dialog.querySelector<HTMLElement>('[data-state="active"] .report-step-title');
    // Focusing would scroll in the browser's own way; it is told not to, and the next line moves
    // the list only as far as needed.
    title?.focus({ preventScroll: true });
    title?.scrollIntoView({ block: "nearest" });
  }

  #categoriesTemplate(): TemplateResult {
    return html`${REPORT_CATEGORIES.map(
      (category) =>
        html`<button type="button" class="report-card" @click=${() => this.#choose({ category })}>
          <strong>${category.title}</strong><span>${category.description}</span>
        </button>`,
    )}`;
  }

  #reasonsTemplate(): TemplateResult {
    const category = this.#category;
    // A missing category or a key without an entry gives an empty list instead of an error.
    const reasons = REASON_TYPES_BY_CATEGORY[category?.key ?? ""] ?? [];
    return html`${reasons.map(
      (reason) =>
        html`<button type="button" class="report-card" @click=${() => this.#choose({ category, reason })}>
          <strong>${reason.title}</strong>
        </button>`,
    )}`;
  }

  /**
   * Returns the labelers that may receive this report, the network's own first and the others in
   * their given order: [other, network] becomes [network, other]. An error in the lookup counts as
   * nobody, so the step shows its notice and the drawing goes on.
   */
  #getLabelers(): LabelerView[] {
    if (!this.#category || !this.#reason) return [];
    try {
      const labelers = getLabelersForSelections(
        this.#category,
        this.#reason.reasonType,
        this.labelerDefs,
        this.subjectType,
      );
      const isNetworkLabeler = ({ creator }: LabelerView) => creator.did === BSKY_LABELER_DID;
      return [...labelers.filter(isNetworkLabeler), ...labelers.filter((one) => !isNetworkLabeler(one))];
    } catch (error) {
      console.warn("No labeler can receive this report:", error);
      return [];
    }
  }

  #labelersTemplate(): TemplateResult {
    const labelers = this.#getLabelers();
    if (labelers.length === 0) {
      return html`<p class="report-no-labelers">
        No moderation services are available for this type of report.
      </p>`;
    }
    return html`${drawEach(
      labelers,
      (labeler) =>
        html`<button
          type="button"
          class="report-card report-labeler"
          @click=${() => this.#choose({ category: this.#category, reason: this.#reason, labeler })}
        >
          ${avatarTemplate({ author: labeler.creator, clickAction: "none" })}
          <span class="report-labeler-names">
            <strong>${getDisplayName(labeler.creator)}</strong><span>${formatHandle(labeler.creator)}</span>
          </span>
        </button>`,
    )}`;
  }

  /**
   * Each input is stored in `#details` and outside the element, then drawn again for the counter.
   * `.value` sets the property and not the attribute, so a restored text appears and the field
   * follows `#details` even after the user has typed.
   */
  #submitTemplate(): TemplateResult {
    const isSubmitting = this.isSaving;
    const receiver = this.#labeler && getDisplayName(this.#labeler.creator);
    return html`<p>Your report will be sent to <strong>${receiver}</strong>.</p>
      <label class="field">
        <span class="field-label">Additional details (optional)</span>
        <textarea
          class="text-field"
          rows="3"
          dir="auto"
          placeholder="Provide any additional context..."
          maxlength=${MAX_DETAILS_LENGTH}
          .value=${this.#details}
          ?disabled=${isSubmitting}
          @input=${(event: InputEvent & { target: HTMLTextAreaElement }) => {
            this.#details = event.target.value;
            keepUnsent(this.#keptName, this.#details);
            this.draw();
          }}
        ></textarea>
        <span class="field-counter">${this.#details.length}/${MAX_DETAILS_LENGTH}</span>
      </label>
      <button
        type="button"
        class="rounded-button primary-button full-width ${isSubmitting ? "saving" : ""}"
        ?disabled=${isSubmitting}
        @click=${() => this.submit()}
      >
        ${isSubmitting ? html`<span>Submitting...</span><span class="spinner"></span>` : "Submit report"}
      </button>
      <div aria-live="polite">${this.#error ? html`<p class="inline-error">${this.#error}</p>` : nothing}</div>`;
  }

  submit(): void {
    const labeler = this.#labeler;
    // `isSaving` keeps a second call from sending the report again while the first is on its way.
    if (!this.#reason || !labeler || this.isSaving) return;
    this.isSaving = true;
    this.#error = null;
    this.draw();
    const errorCallback = (error: unknown) => {
      // Saving ends and the button is drawn enabled before `regainFocus`, because a disabled
      // button cannot take the focus.
      this.isSaving = false;
      // The most exact message wins: first that the service takes no reports, then what
      // `explainWayOut` has to say, and the general text if that gives nothing.
      this.#error = isNotOffered(error)
        ? "This moderation service doesn't take reports. Choose another one."
        : (explainWayOut(error) ?? "Something went wrong. Please try again.");
      this.draw();
      this.regainFocus(".primary-button");
      offerSignIn(error);
    };
    let reasonType: string;
    try {
      // A labeler can be on offer and still have no fitting reason type. The error then takes the
      // same path as a refused report, which frees the button, and no event goes out.
      reasonType = getReasonTypeForLabeler(this.#reason.reasonType, labeler);
    } catch (error) {
      console.error("The report cannot be sent", error);
      errorCallback(error);
      return;
    }
    const detail: SubmitReportDetail = {
      reasonType,
      labelerDid: labeler.creator.did,
      details: this.#details,
      successCallback: () => void this.close(),
      errorCallback,
    };
    // Does not bubble, so the listener has to be on this element. It runs before `dispatchEvent`
    // returns, which is why the saving state is set and drawn earlier.
    this.dispatchEvent(new CustomEvent("submit-report", { detail }));
  }
}
ReportDialog.register();
