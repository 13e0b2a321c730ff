import { getLocalRefsFromDraft } from "../../../core/dataHelpers.ts";
import { ReactiveStore, Signal } from "../../../core/signals.ts";
import type { Draft } from "../../../core/wire.ts";
import type { ThreadForm } from "../../../dataLayer/posting/postCreator.ts";
import {
  createPostState,
  isLongerThan,
  isTooLongForDraft,
  MAX_POST_GRAPHEMES,
  type PostState,
  postHasContent,
} from "./postState.ts";

type PostChange = Partial<PostState> | ((post: PostState) => Partial<PostState>);
export const applyChange = (post: PostState, change: PostChange): PostState => ({
  ...post,
  ...(typeof change === "function" ? change(post) : change),
});

/** Who may answer and quote the thread; the composer has no controls for it. */
export interface ThreadGates {
  threadgateAllow: Draft["threadgateAllow"] | null;
  postgateEmbeddingRules: Draft["postgateEmbeddingRules"] | null;
}
/** Until a draft brings its own: those of the account hold */
export const NO_GATES: ThreadGates = { threadgateAllow: null, postgateEmbeddingRules: null };

/** The draft on the server that holds what is being written, and the files that it names on this device. */
export interface HeldDraft {
  id: string;
  /** As it was opened or last saved here */
  draft: Draft;
  localRefs: ReadonlySet<string>;
}

/** By the ids of drafts, while the page lives. */
const formsOfDrafts = new Map<string, ThreadForm>();

/** The thread that is being written, and all work that runs on it. */
export class Composition extends ReactiveStore {
  readonly $posts = new Signal.State<readonly PostState[]>([createPostState()]);
  readonly $activePostIndex = new Signal.State(0);
  readonly $isSending = new Signal.State(false);
  readonly $isCancellingSend = new Signal.State(false);
  readonly $errorMessage = new Signal.State<string | null>(null);
  readonly $isSavingDraft = new Signal.State(false);
  readonly $draftsEnabled = new Signal.State(false);
  readonly $isDraggingFiles = new Signal.State(false);
  /** Files that the user has chosen and that are still being read. */
  readonly $filesBeingRead = new Signal.State<ReadonlySet<Promise<unknown>>>(new Set());
  readonly $isRestoringDraft = new Signal.State(false);
  readonly $draft = new Signal.State<HeldDraft | null>(null);
  /** What saving the description that is being typed would change. */
  readonly $typedDescription = new Signal.State<{ postId: string; change: PostChange } | null>(null);

  /** Aborted once all that stands here is published: nothing of it needs to be kept any more. */
  readonly publication = new AbortController();
  /** Stands for this thread wherever it is sent from: it may go out again after it was a draft for a while. */
  form: ThreadForm = { tries: [] };
  /** A try got no answer that says whether the server took it. */
  isSendUnconfirmed = false;
  /** What was sent to be saved since the last answer: any of it may be a draft by now. */
  unconfirmedDrafts: readonly Draft[] = [];
  gates = NO_GATES;
  /** Something was edited since the last save, restoration or clearing. */
  isDirty = false;
  /** Rises with every edit. */
  editCount = 0;
  /** How many edits the draft held when it was last saved. */
  savedEditCount = 0;
  /** Where this device keeps those that no draft holds, for the page that may take the place of this one. */
  readonly keptFiles = new Map<File, string | null>();
  /** Texts are being written into their fields, which report that like typing. */
  isWritingTexts = false;
  /** The composer has left the page: what is still being read for it comes too late. */
  isDisposed = false;
  readonly #uploads = new Map<string, AbortController>();

  constructor() {
    super("postComposer");
  }

  get posts(): readonly PostState[] {
    return this.$posts.get();
  }
  get draft(): HeldDraft | null {
    return this.$draft.get();
  }
  get activeIndex(): number {
    return Math.min(this.$activePostIndex.get(), this.posts.length - 1);
  }
  get activePost(): PostState | undefined {
    return this.posts[this.activeIndex];
  }
  getPost(id: string): PostState | null {
    return this.posts.find((post) => post.id === id) ?? null;
  }

  /** Videos that are no longer part of the thread are let go. */
  setPosts(posts: readonly PostState[], activeIndex = this.activeIndex): void {
    const kept = new Set(posts.map(({ videoToken }) => videoToken));
    for (const post of this.posts) if (!kept.has(post.videoToken)) this.#releaseVideo(post);
    this.$posts.set(posts);
    this.$activePostIndex.set(activeIndex);
  }

  /** Gives the changed post, or null when it has left the thread meanwhile. */
  patchPost(id: string, change: PostChange): PostState | null {
    const post = this.getPost(id);
    if (!post) return null;
    const changed = applyChange(post, change);
    this.setPosts(this.posts.map((other) => (other === post ? changed : other)));
    return changed;
  }

  /** The same for what the user does. */
  editPost(id: string, change: PostChange): PostState | null {
    this.markEdited();
    return this.patchPost(id, change);
  }

  markEdited(): void {
    this.isDirty = true;
    this.editCount += 1;
  }

  markSaved(id: string, draft: Draft): void {
    // What was changed elsewhere has become another thread.
    if (this.draft && this.draft.id !== id) formsOfDrafts.delete(this.draft.id);
    formsOfDrafts.set(id, this.form);
    this.$draft.set({ id, draft, localRefs: new Set(getLocalRefsFromDraft(draft)) });
  }

  takeUp(id: string, draft: Draft): void {
    this.form = formsOfDrafts.get(id) ?? this.form;
    this.markSaved(id, draft);
  }

  /** What is written from here on is a thread of its own. */
  beginAnew(): void {
    this.form = { tries: [] };
    this.isSendUnconfirmed = false;
    this.unconfirmedDrafts = [];
    this.$draft.set(null);
  }

  clear(): void {
    this.setPosts([createPostState()], 0);
    this.beginAnew();
    this.gates = NO_GATES;
  }

  hasContent(): boolean {
    return this.posts.some(postHasContent);
  }

  /** Everything that has to be over before the thread is complete and may go. */
  isSendBlocked(): boolean {
    return (
      this.isSendUnsettled() ||
      this.isBringingMedia() ||
      this.$isSavingDraft.get() ||
      this.posts.some(({ text, video }) => isLongerThan(text, MAX_POST_GRAPHEMES) || isUnfinished(video))
    );
  }

  isSendUnsettled(): boolean {
    return this.$isSending.get() || this.$isCancellingSend.get();
  }

  isBringingMedia(): boolean {
    return this.$filesBeingRead.get().size > 0 || this.$isRestoringDraft.get();
  }

  isTooLongForDraft(): boolean {
    return this.posts.some(isTooLongForDraft);
  }

  /** Counts `work` among the files being read until it ends, however it ends. */
  async whileReading<T>(work: Promise<T>): Promise<T> {
    this.$filesBeingRead.set(new Set([...this.$filesBeingRead.get(), work]));
    try {
      return await work;
    } finally {
      this.$filesBeingRead.set(new Set([...this.$filesBeingRead.get()].filter((other) => other !== work)));
    }
  }

  /** The signal ends when the video leaves the thread. */
  beginUpload(videoToken: string): AbortSignal {
    const controller = new AbortController();
    this.#uploads.set(videoToken, controller);
    return controller.signal;
  }
  endUpload(videoToken: string): void {
    this.#uploads.delete(videoToken);
  }

  dispose(): void {
    this.isDisposed = true;
    for (const post of this.posts) this.#releaseVideo(post);
  }

  #releaseVideo({ video, videoToken }: PostState): void {
    if (!video || !videoToken) return;
    URL.revokeObjectURL(video.previewUrl);
    this.#uploads.get(videoToken)?.abort();
  }
}

const isUnfinished = (video: PostState["video"]): boolean => video !== null && video.status !== "done";
