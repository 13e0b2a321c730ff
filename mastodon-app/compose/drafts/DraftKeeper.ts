import type { ComposeDraft } from "../../core/state/sheetRequests.ts";
import { states } from "../../core/state/states.ts";
import { getDraftLockName } from "../../core/state/unsentDrafts.ts";
import { getCurrentAccountKey } from "../../core/storage/accounts.ts";
import { db } from "../../core/storage/databases.ts";
import { isSameValue } from "../../core/util/isSameValue.ts";
import { wait } from "../../core/util/wait.ts";
import type { ComposeForm } from "../form/ComposeForm.ts";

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

/** The per-tab key under which a compose window names its draft, for when it is loaded again */
export const WINDOW_DRAFT = "composeDraft";

export const getDraftKey = (uid: string) => `${getCurrentAccountKey()}#${uid}`;

function createRecord(key: string, form: ComposeForm): Omit<DraftRecord, "updatedAt"> {
  const answered = form.request.replyToStatus;
  const { id, username, acct } = answered?.account ?? {};
  return {
    key,
    replyTo: answered && id && username && acct ? { id: answered.id, account: { id, username, acct } } : null,
    draftStatus: form.toDraft(),
    quote: form.activeQuote && { id: form.activeQuote.id },
    state: "unsaved",
  };
}

/** What tells whether anything has changed: no bytes, and no addresses that are new at every start. */
function createComparison(record: Omit<DraftRecord, "updatedAt">, form: ComposeForm) {
  const mediaAttachments = form.state.mediaAttachments.map(({ fileData, file: _, url, ...rest }) => ({
    ...rest,
    ...(!fileData && { url }),
  }));
  return { ...record, draftStatus: { ...record.draftStatus, mediaAttachments } };
}

/**
 * Keeps a copy of an open composer in the database, where it outlives the page. While it does, no other tab offers the
 * draft. An edit leaves no copy: its post is there already.
 */
export class DraftKeeper {
  readonly #key: string;
  readonly #form: ComposeForm;
  readonly #end = new AbortController();
  /** What the copy in the database says */
  #kept: unknown;
  #release: (() => void) | undefined;

  constructor(form: ComposeForm) {
    this.#form = form;
    this.#key = getDraftKey(form.uid);
    if (!form.request.editStatus) this.#hold();
  }

  #hold(): void {
    const held = () =>
      new Promise<void>((resolve) => {
        this.#release = resolve;
      });
    // Plain http has no locks; the page then goes on without.
    void navigator.locks
      ?.request(getDraftLockName(this.#key), { signal: this.#end.signal }, held)
      .catch(() => {});
  }

  /** Writes the copy when something has changed that would be missed. */
  saveComposerDraft(): Promise<void> {
    const isResting = states.composerState.minimized;
    return isResting || this.#form.isDiscardable() ? Promise.resolve() : this.write();
  }

  async write(): Promise<void> {
    if (this.#form.request.editStatus || this.#end.signal.aborted) return;
    const record = createRecord(this.#key, this.#form);
    const comparison = createComparison(record, this.#form);
    if (isSameValue(comparison, this.#kept)) return;
    this.#kept = comparison;
    await db.drafts.set(this.#key, { ...record, updatedAt: Date.now() }).catch(() => {
      // The next time tries again.
      if (this.#kept === comparison) this.#kept = undefined;
    });
  }

  /** For what must be on record before a request goes out; a silent database holds it up for a moment only. */
  writeSoon(): Promise<void> {
    return Promise.race([this.write(), wait(LONGEST_WAIT_MS)]);
  }

  /** The composer goes away, for whatever reason but that it is done with: its text waits to be taken up again. */
  leave(): void {
    if (this.#end.signal.aborted) return;
    if (!this.#form.isDiscardable()) void this.write();
    this.#end.abort();
    this.#release?.();
  }

  /** The user has closed the composer, or the post is out, perhaps after the composer has gone. */
  async remove(): Promise<void> {
    this.#end.abort();
    if (!this.#form.request.editStatus) {
      await Promise.race([db.drafts.del(this.#key).catch(() => {}), wait(LONGEST_WAIT_MS)]);
    }
    // Until then no other tab may take it for unsent.
    this.#release?.();
  }
}
