import { createEmbedFromPost } from "../../core/dataHelpers.ts";
import { showToast } from "../../core/page/toasts.ts";
import { untrack } from "../../core/signals.ts";
import {
  hapticsImpactLight,
  keepUnsent,
  loadForPress,
  loadModule,
  readUnsent,
  wait,
} from "../../core/utils.ts";
import type { PostView, Profile } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { askUntilAnswered } from "../../network/api.ts";
import type { IdentityResolver } from "../../network/atproto.ts";
import type { PluginService } from "../../plugins/pluginService.ts";
import type { PostPlugins } from "../../ui/drawing/collaborators.ts";
import type { KeptThread } from "./post-composer/keptThread.ts";
import type { SentThread } from "./post-composer/publishing.ts";
import type { PostComposer, SendPostDetail } from "./post-composer.ts";

type ComposerPlugins = PostPlugins & Pick<PluginService, "getPostComposerInit">;

interface Subject {
  replyTo?: PostView | null;
  /** The first post of the thread that `replyTo` stands in. */
  replyRoot?: PostView | null;
  quotedPost?: PostView | null;
  /** What stands there to begin with. */
  text?: string | null;
  /** The same, with all that belongs to it. */
  kept?: KeptThread | null;
}
export interface ComposeOptions extends Subject {
  currentUser: Profile | null | undefined;
}

/** What opens by itself as soon as no other composer is open. */
type Waiting = Pick<Subject, "kept" | "text">;

/** After the page's first rush, so that the composer doesn't hold up what the page shows first. */
const PRELOAD_AFTER_MS = 1500;
export const OPENING_FAILED = "Could not open the composer. Check your connection and try again.";
const importComposer = () => import("./post-composer.ts");

/** Opens the composer, one at a time, and sends what is written in it. */
export class PostComposerService {
  currentPostComposer: PostComposer | null = null;
  readonly #dataLayer: DataLayer;
  readonly #identityResolver: IdentityResolver;
  readonly #pluginService: ComposerPlugins;
  readonly #draftsEnabled: boolean;
  #isLoading = false;
  /** Stored until it opens: nothing else may have it. */
  #waiting: readonly Waiting[];

  constructor(
    dataLayer: DataLayer,
    identityResolver: IdentityResolver,
    pluginService: ComposerPlugins,
    { draftsEnabled }: { draftsEnabled: boolean },
  ) {
    this.#dataLayer = dataLayer;
    this.#identityResolver = identityResolver;
    this.#pluginService = pluginService;
    this.#draftsEnabled = draftsEnabled;
    this.#waiting = readUnsent<Waiting[]>("waiting") ?? [];
    // Before anything else can be written in its place.
    const kept = readUnsent<KeptThread>("thread");
    if (kept) this.#setWaiting([{ kept }, ...this.#waiting]);
    keepUnsent("thread", null);
    // A failure shows when the composer is wanted.
    setTimeout(() => void loadModule(importComposer).catch(() => {}), PRELOAD_AFTER_MS);
  }

  /** For the buttons that stand there before it is known who is signed in: the composer opens as soon as it is. */
  async composeNewPost(subject: Pick<Subject, "quotedPost"> = {}): Promise<void> {
    const { derived, declarative } = this.#dataLayer;
    const known = untrack(() => derived.$currentUser.get());
    try {
      // Without any wait when the user is known, or phones keep their keyboard down.
      void this.composePost({ ...subject, currentUser: known ?? (await declarative.ensureCurrentUser()) });
    } catch (error) {
      console.error("Could not open the composer", error);
      showToast(OPENING_FAILED, { style: "error" });
    }
  }

  /** Phones end pages in the background: whoever was writing goes on where they were. */
  async reopen(): Promise<void> {
    if (this.#waiting.length === 0) return;
    const currentUser = await askUntilAnswered(() => this.#dataLayer.declarative.ensureCurrentUser());
    await loadForPress(importComposer);
    while (this.#waiting.length > 0) {
      // Whoever has begun something else meanwhile finishes that first. Another account may be signing in.
      while (this.#isBusy || window.location.pathname === "/login") await wait(500);
      const [next, ...others] = this.#waiting;
      if (!next) return;
      const { replyTo = null, replyRoot = null } = next.kept ?? {};
      this.#open(currentUser, { ...next, replyTo, replyRoot }).catch(() => {});
      this.#setWaiting(others);
    }
  }

  get #isBusy(): boolean {
    return this.currentPostComposer !== null || this.#isLoading;
  }

  #setWaiting(waiting: readonly Waiting[]): void {
    this.#waiting = waiting;
    keepUnsent("waiting", waiting.length > 0 ? waiting : null);
  }

  /**
   * Settles with the first send of the composer that it opens, and never when the user closes that without
   * sending. Gives nothing when no composer is opened; a text that was to stand in it is then offered once what is
   * being written, or comes back from an earlier page, is done.
   */
  composePost({ currentUser, ...subject }: ComposeOptions): Promise<SentThread> | undefined {
    if (!currentUser) {
      console.warn("No current user");
      return undefined;
    }
    const { text } = subject;
    if (this.#isBusy || (text && this.#waiting.length > 0)) {
      console.warn("Post composer already open");
      if (text) {
        this.#setWaiting([...this.#waiting, { text }]);
        this.reopen().catch((error: unknown) => console.error("Could not offer the text", error));
      }
      return undefined;
    }
    hapticsImpactLight();
    const sent = customElements.get("post-composer")
      ? this.#open(currentUser, subject)
      : this.#loadAndOpen(currentUser, subject);
    // The composer tells the user of a failure; most callers don't wait for the outcome.
    sent.catch(() => {});
    return sent;
  }

  async #loadAndOpen(currentUser: Profile, subject: Subject): Promise<SentThread> {
    this.#isLoading = true;
    try {
      await loadForPress(importComposer);
    } catch (error) {
      showToast(OPENING_FAILED, { style: "error" });
      throw error;
    } finally {
      this.#isLoading = false;
    }
    return this.#open(currentUser, subject);
  }

  #open(
    currentUser: Profile,
    { replyTo = null, replyRoot = null, quotedPost = null, text = null, kept = null }: Subject,
  ): Promise<SentThread> {
    const composer = document.createElement("post-composer") as PostComposer;
    this.currentPostComposer = composer;
    composer.dataLayer = this.#dataLayer;
    composer.identityResolver = this.#identityResolver;
    composer.pluginService = this.#pluginService;
    composer.replyTo = replyTo;
    composer.replyRoot = replyRoot;
    composer.quotedRecord = quotedPost && createEmbedFromPost(quotedPost);
    composer.currentUser = currentUser;
    composer.draftsEnabled = this.#draftsEnabled;
    const sent = new Promise<SentThread>((resolve, reject) => {
      composer.addEventListener("send-post", (event) => {
        const { detail } = event as CustomEvent<SendPostDetail>;
        // It has come with the composer.
        void import("./post-composer/publishing.ts")
          .then(({ publishThread }) => publishThread(this.#dataLayer, detail))
          .then((thread) => thread && resolve(thread), reject);
      });
    });
    composer.addEventListener("post-composer-closed", () => {
      composer.remove();
      if (this.currentPostComposer === composer) this.currentPostComposer = null;
    });
    document.body.append(composer);
    // Within the tap that asked for it: later, some phones keep their keyboard down.
    composer.open();
    if (kept) composer.takeBack(kept);
    if (text) composer.applyComposerInit({ text, cursor: text.length });
    void this.#applyPluginText(composer, { replyTo, replyRoot, quotedPost });
    return sent;
  }

  async #applyPluginText(
    composer: PostComposer,
    { replyTo, replyRoot, quotedPost }: Record<"replyTo" | "replyRoot" | "quotedPost", PostView | null>,
  ): Promise<void> {
    const kind = replyTo ? "reply" : quotedPost ? "quote" : "post";
    try {
      const text = await this.#pluginService.getPostComposerInit({ kind, replyTo, replyRoot, quotedPost });
      if (text && this.currentPostComposer === composer) composer.applyComposerInit(text);
    } catch (error) {
      console.error("Failed to get post composer init", error);
    }
  }
}
