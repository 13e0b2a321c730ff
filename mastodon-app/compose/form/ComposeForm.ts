import { useSyncExternalStore } from "preact/compat";
import type { ComposeDraft, ComposeRequest } from "../../core/state/sheetRequests.ts";
import { states } from "../../core/state/states.ts";
import { getCurrentAccountID } from "../../core/storage/accounts.ts";
import { isSameValue } from "../../core/util/isSameValue.ts";
import { randomId } from "../../core/util/randomId.ts";
import { countPost } from "./countText.ts";
import { applyDraft, type ComposeFields, type OpenTry, type Status } from "./fields.ts";
import { joinVersions } from "./joinVersions.ts";
import { type PostSource, readPost, startForm } from "./startForm.ts";

export interface ComposeState extends ComposeFields {
  /** "error" also after a failed sending; the form can be used then. */
  loadState: "default" | "loading" | "error";
  /** The text of the post that is edited; absent until it has come. */
  sourceText?: string;
  quote: Status | null;
  /** The quote stands as a link in the text; whether the composer has put it there. */
  quoteLink: null | { isOwn: boolean };
  idempotencyKey: string;
  openTries: readonly OpenTry[];
  firstTryMs?: number;
  postBefore?: string;
}

/**
 * What stands in one composer. It is there before the first drawing and after the last: a late answer and the end of
 * the page ask for it too.
 */
export class ComposeForm {
  readonly uid: string;
  readonly request: ComposeRequest;
  /** Where to go on writing, unless at the end */
  readonly caret: number | undefined;
  /** Whether the post that is edited has come, or can't be had */
  hasPost = false;
  /** How new the edited post was when its text came; tells whether it has changed since. */
  editedAt: string | null = null;
  /** Whether a try to send the edit is known to have reached the post, though its answer was lost */
  isPartlyOut = false;
  /** What stood there before anybody wrote */
  #start: ComposeFields;
  /** The edited post as the server had it when that was last heard of, then as it was sent without an answer since */
  #seen: readonly Partial<ComposeFields>[] = [{}];
  #state: ComposeState;
  readonly #listeners = new Set<() => void>();
  readonly #arrivals = new Set<Promise<boolean>>();

  constructor(request: ComposeRequest) {
    const { draftStatus: draft, editStatus, quoteStatus } = request;
    const { fields, tail } = startForm(request);
    this.request = request;
    // A draft without an id is the client's own, such as the name of whom to mention.
    this.#start = { ...fields, status: (!draft?.uid && draft?.status) || fields.status };
    this.uid = draft?.uid || randomId();
    this.#state = {
      ...(draft && !editStatus ? applyDraft(fields, draft) : fields),
      loadState: editStatus ? "loading" : "default",
      quote: quoteStatus ?? null,
      quoteLink: null,
      idempotencyKey: draft?.idempotencyKey || this.uid,
      openTries: draft?.openTries ?? [],
      firstTryMs: draft?.firstTryMs,
      postBefore: draft?.postBefore,
    };
    const { status } = this.#state;
    if (draft && /^\s/.test(status)) this.caret = 0;
    else if (tail && status.endsWith(tail)) this.caret = status.length - tail.length;
    this.#count();
  }

  get state(): ComposeState {
    return this.#state;
  }

  /** False while the text of the edited post could not be had: sending would replace it with what little is there. */
  get isFilled(): boolean {
    const { editStatus, draftStatus } = this.request;
    return !editStatus || this.#state.sourceText !== undefined || Boolean(draftStatus);
  }

  change(changes: Partial<ComposeState>): void {
    this.#state = { ...this.#state, ...changes };
    if (changes.status !== undefined || changes.spoilerText !== undefined) this.#count();
    for (const listener of this.#listeners) listener();
  }

  #count(): void {
    states.composerCharacterCount = countPost(this.#state);
  }

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  /** Begins as the user has chosen on the server by now, unless somebody has written or chosen anything here. */
  beginAnew(): void {
    const { draftStatus, editStatus } = this.request;
    if (draftStatus || editStatus || !isSameValue({ ...this.#state, ...this.#start }, this.#state)) return;
    this.#start = startForm(this.request).fields;
    this.change(this.#start);
  }

  /**
   * Fills in the post that is edited, and over it what a draft has made of it. Without a source the draft alone. Gives what
   * `takeIn` gives.
   */
  fillIn(post: Status, source?: PostSource): boolean {
    const { draftStatus } = this.request;
    const fields =
      source || draftStatus ? readPost(post, source ?? { text: "", spoilerText: "" }) : this.#state;
    if (source) this.#start = fields;
    if (!draftStatus) this.#seen = [fields];
    else if (draftStatus.seen) this.#seen = draftStatus.seen.map((seen) => applyDraft(fields, seen));
    this.editedAt = post.editedAt ?? null;
    this.hasPost = true;
    this.change({
      ...(draftStatus ? applyDraft(fields, draftStatus) : fields),
      sourceText: source?.text,
      loadState: source || draftStatus ? "default" : "error",
    });
    return source ? this.takeIn(post, source) : false;
  }

  /**
   * Takes over what another tab or device has made of the edited post, except for what the user has changed here. Of a text,
   * a warning or files that were changed in both places both versions are there then, to choose from. Gives whether that is
   * so.
   */
  takeIn(post: Status, source: PostSource): boolean {
    const fields = readPost(post, source);
    const joined = joinVersions(this.#seen, fields, this.#state);
    this.change(joined.fields);
    this.#seen = [fields];
    this.editedAt = post.editedAt ?? null;
    return joined.hasBoth;
  }

  /** From here on the server may have what stands in the form. */
  noteSending(): void {
    const { seen, ...fields } = this.toDraft();
    this.#seen = [...this.#seen, fields];
  }

  /** The quote that goes out with the post */
  get activeQuote(): Status | null {
    return this.#state.quoteLink ? null : this.#state.quote;
  }

  /** For files that are still being read or fetched: the post waits for them. Resolves to whether all have come. */
  expectArrival(arrival: Promise<boolean>): void {
    this.#arrivals.add(arrival);
    void arrival.finally(() => this.#arrivals.delete(arrival));
  }

  /** Resolves to whether everything has come that was still on its way. */
  async whenComplete(): Promise<boolean> {
    let isComplete = true;
    while (this.#arrivals.size > 0) {
      const arrived = await Promise.all(this.#arrivals);
      isComplete &&= arrived.every(Boolean);
    }
    return isComplete;
  }

  /** Everything of the form, for the database and other windows. */
  toDraft(): ComposeDraft & ComposeFields {
    const { loadState, sourceText, quote, quoteLink, ...fields } = this.#state;
    return { uid: this.uid, ...fields, ...(this.request.editStatus && { seen: this.#seen }) };
  }

  /** Whether closing would lose nothing. */
  isDiscardable(): boolean {
    const { status, spoilerText, poll, mediaAttachments, loadState } = this.#state;
    const { replyToStatus, editStatus } = this.request;
    if (loadState === "loading") return false;
    if (editStatus) return isSameValue({ ...this.#state, ...this.#start }, this.#state);
    const answered = replyToStatus?.account;
    const author = answered && answered.id !== getCurrentAccountID() && `@${answered.acct}`;
    return (
      mediaAttachments.length === 0 &&
      !poll?.options.some((option) => option.trim()) &&
      ["", this.#start.spoilerText.trim()].includes(spoilerText.trim()) &&
      ["", this.#start.status.trim(), author].includes(status.trim())
    );
  }
}

export const useForm = (form: ComposeForm): ComposeState =>
  useSyncExternalStore(form.subscribe, () => form.state);
