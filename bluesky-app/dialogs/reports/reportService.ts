/*
 * Takes a report from the button press to the server. `openReportDialog` loads the wizard and the
 * user's labelers, tells the wizard what is being reported and then waits for its events; a
 * submission runs through `onSubmit`, whose outcome goes back to the wizard by callback and to the
 * caller by promise. One flag spans the whole time from the press to the closing of the wizard.
 */
import { showToast } from "../../core/page/toasts.ts";
import { loadForPress } from "../../core/utils.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { ReportDialog, SubmitReportDetail } from "./report-dialog.ts";
import type { ReportSubjectType } from "./reportReasons.ts";

/**
 * The subject type decides the shape of the subject, so a check of `subjectType` is enough to
 * reach `uri` or `did` without a cast.
 */
type ReportSubject =
  | { subjectType: "post"; subject: { uri: string; cid: string } }
  | { subjectType: "account"; subject: { did: string } };
export type Report = ReportSubject & Pick<SubmitReportDetail, "reasonType" | "labelerDid" | "details">;

/**
 * Posts are named by address and content hash, which pins the reported version; an account is
 * named by its DID alone.
 */
function buildSubject(report: ReportSubject): object {
  switch (report.subjectType) {
    case "post": {
      const { uri, cid } = report.subject;
      return { $type: "com.atproto.repo.strongRef", uri, cid };
    }
    case "account":
      return { $type: "com.atproto.admin.defs#repoRef", did: report.subject.did };
    default: {
      // By the types nothing can arrive here, hence the cast to read the value for the message.
      const { subjectType } = report as { subjectType: ReportSubjectType };
      throw new Error(`Invalid report subject type: ${subjectType}`);
    }
  }
}

/** Lets the user report a post or an account to one of their moderation services. */
export class ReportService {
  readonly dataLayer: DataLayer;
  /** Also taken while the wizard is being prepared: two quick taps open one. */
  #isBusy = false;

  constructor(dataLayer: DataLayer) {
    this.dataLayer = dataLayer;
  }

  /** Completes when a report was sent or the wizard has closed, and fails with the error of a failed attempt. */
  async openReportDialog(about: ReportSubject): Promise<void> {
    // The second call completes at once and doesn't wait for the wizard that is open.
    if (this.#isBusy) {
      console.warn("Report dialog already open");
      return;
    }
    // Set before the first await; otherwise a second tap during loading would pass the check
    // above.
    this.#isBusy = true;
    let dialog: ReportDialog;
    try {
      const [components, labelerDefs] = await Promise.all([
        loadForPress(() => import("./report-dialog.ts")),
        this.dataLayer.preferencesProvider.requireLabelers(),
      ]);
      dialog = new components.ReportDialog();
      dialog.labelerDefs = labelerDefs;
    } catch (error) {
      // No wizard exists yet whose closing could free the flag, so it is freed here.
      this.#isBusy = false;
      showToast("This could not be opened. Please try again.", { style: "error" });
      throw error;
    }
    dialog.subjectType = about.subjectType;
    dialog.subjectId = about.subjectType === "post" ? about.subject.uri : about.subject.did;
    await new Promise<void>((resolve, reject) => {
      // Frees the flag also after a sent report, when the promise is already settled and `resolve`
      // does nothing more.
      dialog.addEventListener("report-dialog-closed", () => {
        dialog.remove();
        this.#isBusy = false;
        resolve();
      });
      dialog.addEventListener("submit-report", (event) => {
        // The callbacks are split off so that just the user's choices join the subject in the
        // report.
        const { successCallback, errorCallback, ...choices } = (event as CustomEvent<SubmitReportDetail>)
          .detail;
        this.onSubmit({ ...about, ...choices }).then(
          () => {
            successCallback();
            resolve();
          },
          (error: unknown) => {
            // A promise settles once: after a failed attempt the caller has its error, and a later
            // successful one is told to the wizard alone. The flag stays set until the wizard
            // closes.
            errorCallback(error);
            reject(error);
          },
        );
      });
      document.body.append(dialog);
      dialog.open();
    });
  }

  async onSubmit(report: Report): Promise<void> {
    const { reasonType, labelerDid, details } = report;
    try {
      const subject = buildSubject(report);
      await this.dataLayer.api.createModerationReport({ reasonType, labelerDid, subject, reason: details });
    } catch (error) {
      console.error("Failed to submit report", error);
      showToast("Failed to submit report", { style: "error" });
      // Thrown on after the message, so that `openReportDialog` can tell the wizard and its
      // caller.
      throw error;
    }
    showToast("Report submitted");
  }
}
