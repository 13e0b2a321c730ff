/*
 * Which unsent text lies where: a new post, an answer or a quote lies in the database, and all tabs offer it among the drafts.
 * An edit lies in the storage of its tab (`unsentTexts`), which goes on with it when it is loaded again or the same post is
 * edited there. The files of both lie in the database.
 */
import type { ComposeDraft } from "../../core/state/sheetRequests.ts";
import { states } from "../../core/state/states.ts";
import { getDraftLockName, getEditKey, getHeldDraftLocks } from "../../core/state/unsentDrafts.ts";
import { getCurrentAccountKey } from "../../core/storage/accounts.ts";
import { db } from "../../core/storage/databases.ts";
import { unsentTexts } from "../../core/storage/unsentTexts.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import { isSameValue } from "../../core/util/isSameValue.ts";
import { isTakenAway } from "../../core/util/isTakenAway.ts";
import { waitUntilBack } from "../../core/util/leftPage.ts";
import { wait } from "../../core/util/wait.ts";
import type { ComposeForm } from "../form/ComposeForm.ts";
import { type ComposeAttachment, readAttachments } from "../form/fields.ts";
import { deleteLooseFiles, keepFile } from "./draftFiles.ts";

export interface DraftRecord {
  key: string;
  replyTo: null | { id: string; account: { id: string; username: string; acct: string } };
  draftStatus: ComposeDraft;
  quote: null | { id: string };
  state: "unsaved";
  /** Milliseconds since the epoch */
  updatedAt: number;
}

/** A database that doesn't answer must not keep anybody from posting. */
const LONGEST_WAIT_MS = 2000;

export const getDraftKey = (uid: string) => `${getCurrentAccountKey()}#${uid}`;

const isDraft = (value: unknown): value is ComposeDraft => isRecord(value);

/** What somebody had made of a post when the page ended around the composer */
export const readKeptEdit = (postID: string) => unsentTexts.getJSON(getEditKey(postID), isDraft);

/** Dates and what is missing look alike, whichever of the device's storages a copy has come from. */
const describeCopy = (copy: unknown): unknown =>
  JSON.parse(JSON.stringify({ ...(isRecord(copy) && copy), updatedAt: 0 }));

/** The bytes lie beside the record, and addresses of files are new at every start. */
const leaveOutBytes = (attachments: readonly ComposeAttachment[]) =>
  attachments.map(({ fileData, url, ...rest }) => (fileData ? rest : { ...rest, url }));

function createRecord(key: string, form: ComposeForm): Omit<DraftRecord, "updatedAt"> {
  const answered = form.request.replyToStatus;
  const { id, username, acct } = answered?.account ?? {};
  const draft = form.toDraft();
  return {
    key,
    replyTo: answered && id && username && acct ? { id: answered.id, account: { id, username, acct } } : null,
    draftStatus: { ...draft, mediaAttachments: leaveOutBytes(draft.mediaAttachments) },
    quote: form.activeQuote && { id: form.activeQuote.id },
    state: "unsaved",
  };
}

/** Keeps a copy of an open composer, which outlives the page. While it does, no other tab offers the draft. */
export class DraftKeeper {
  readonly #key: string;
  readonly #form: ComposeForm;
  readonly #end = new AbortController();
  /** What the copy says, if there is one */
  #kept: unknown;
  #writing: Promise<void> | undefined;
  /** Whether another page may have gone on with the text */
  #isInDoubt = false;
  #hasGivenWay = false;
  readonly #keptFiles = new Set<string>();
  #release: (() => void) | undefined;

  constructor(form: ComposeForm) {
    this.#form = form;
    this.#key = getDraftKey(form.uid);
    this.#hold();
  }

  /** For as long as the user is on the page: the next one may go on with the text. */
  #hold(): void {
    const { signal } = this.#end;
    const held = () =>
      new Promise<void>((resolve) => {
        this.#release = resolve;
        addEventListener("pagehide", () => resolve(), { signal, once: true });
      });
    const holdAgain = async (error?: unknown) => {
      this.#release = undefined;
      if (error && !(await isTakenAway(error))) return;
      await waitUntilBack();
      if (!signal.aborted) this.#hold();
    };
    // Plain http has no locks; the page then goes on without.
    void navigator.locks
      ?.request(getDraftLockName(this.#key), { signal }, held)
      .then(() => holdAgain(), holdAgain);
  }

  /** Writes the copy when something has changed that would be missed. */
  async saveComposerDraft(): Promise<void> {
    if (!states.composerState.minimized) await this.#keep();
  }

  async #keep(): Promise<void> {
    if (!this.#form.isDiscardable()) return this.write();
    // What was undone by hand must not come back.
    this.#forgetEdit();
  }

  #forgetEdit(): void {
    const { editStatus } = this.#form.request;
    if (!editStatus) return;
    unsentTexts.del(getEditKey(editStatus.id));
    this.#kept = undefined;
  }

  /**
   * What other pages have made of the text while the user had left this one. Until that is known nothing is written over it.
   * "gone" is also what somebody is writing in another tab.
   */
  async learnFate(): Promise<"unchanged" | "changed" | "gone"> {
    this.#isInDoubt = true;
    try {
      // A copy that was cut off as the page was left is only now written to its end.
      await this.#writing;
      if (this.#kept === undefined || this.#end.signal.aborted) return "unchanged";
      const { editStatus } = this.#form.request;
      const copy = editStatus ? readKeptEdit(editStatus.id) : await db.drafts.get(this.#key);
      if (!copy || (await this.#isHeldElsewhere())) return "gone";
      return isSameValue(describeCopy(copy), describeCopy(this.#kept)) ? "unchanged" : "changed";
    } finally {
      this.#isInDoubt = false;
    }
  }

  async #isHeldElsewhere(): Promise<boolean> {
    const held = await getHeldDraftLocks();
    return !this.#release && held.includes(getDraftLockName(this.#key));
  }

  /** Leaves the text to the page that has gone on with it. */
  giveWay(): void {
    this.#hasGivenWay = true;
    this.#end.abort();
    this.#release?.();
  }

  async write(): Promise<void> {
    if (this.#end.signal.aborted || this.#isInDoubt) return;
    const { editStatus } = this.#form.request;
    if (editStatus) return this.#writeEdit(editStatus.id);
    const record = createRecord(this.#key, this.#form);
    if (isSameValue(record, this.#kept)) return;
    this.#kept = record;
    this.#writing = db.drafts.set(this.#key, { ...record, updatedAt: Date.now() }).catch(() => {
      // The next time tries again.
      if (this.#kept === record) this.#kept = undefined;
    });
    // After the record, without which they would be taken for loose.
    this.#writeFiles(this.#form.state.mediaAttachments);
    await this.#writing;
  }

  #writeFiles(attachments: readonly ComposeAttachment[]): void {
    for (const attachment of attachments) {
      if (!attachment.fileData || this.#keptFiles.has(attachment.uid)) continue;
      this.#keptFiles.add(attachment.uid);
      // Once only: a phone without room for a film has none a moment later.
      keepFile(this.#key, attachment).catch((error: unknown) => console.error("[drafts]", error));
    }
  }

  #writeEdit(postID: string): void {
    // Until the post has come there is only what the composer was given.
    const draft = this.#form.hasPost ? this.#form.toDraft() : this.#form.request.draftStatus;
    if (!draft) return;
    const attachments = readAttachments(draft.mediaAttachments);
    const mediaAttachments = leaveOutBytes(attachments).map(({ file, ...rest }) => rest);
    unsentTexts.setJSON(getEditKey(postID), { ...draft, mediaAttachments });
    // The device may have refused it.
    this.#kept = readKeptEdit(postID) ?? undefined;
    this.#writeFiles(attachments);
  }

  /** For what must be on record before a request goes out; a silent database holds it up for a moment only. */
  writeSoon(): Promise<void> {
    return Promise.race([this.write(), wait(LONGEST_WAIT_MS)]);
  }

  /** The composer goes away, for whatever reason but that it is done with: its text waits to be taken up again. */
  leave(): void {
    if (this.#end.signal.aborted) return;
    void this.#keep();
    this.#end.abort();
    this.#release?.();
  }

  /** The user has closed the composer, or the post is out, perhaps after the composer has gone. */
  async remove(): Promise<void> {
    if (this.#hasGivenWay) return;
    this.#end.abort();
    this.#forgetEdit();
    const removed = this.#form.request.editStatus ? Promise.resolve() : db.drafts.del(this.#key);
    const cleaned = removed.then(() => deleteLooseFiles(this.#key));
    await Promise.race([cleaned.catch(() => {}), wait(LONGEST_WAIT_MS)]);
    // Until then no other tab may take it for unsent.
    this.#release?.();
  }
}
