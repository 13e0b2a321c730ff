import { getLocalRefsFromDraft } from "../../../core/dataHelpers.ts";
import { showToast } from "../../../core/page/toasts.ts";
import { wait } from "../../../core/utils.ts";
import { buildDraftFromComposerSnapshot, type ComposerSnapshot } from "../../../dataLayer/posting/drafts.ts";
import { ApiError, explainWayOut, isPassing } from "../../../network/api.ts";
import { HeldAction } from "../../../ui/modals/heldAction.ts";
import { offerSignIn } from "../../../ui/modals/signInAgain.ts";
import type { Composer } from "./composer.ts";
import { keepThread } from "./keptThread.ts";
import type { PostState } from "./postState.ts";
import { deletePublishedDraft, findHeldDraft } from "./publishedDraft.ts";
import { keepTries } from "./sentTries.ts";

const FILE_PATIENCE_MS = 10_000;

type BuiltDraft = ReturnType<typeof buildDraftFromComposerSnapshot>;

/** The words are safe, and not everything that belongs to them; says why to the user. */
class LeftOutError extends Error {}

/** Keeps the thread as a draft on the account's server, and its files on this device. */
export class DraftSaving {
  readonly #composer: Composer;
  readonly action = new HeldAction();

  constructor(composer: Composer) {
    this.#composer = composer;
  }

  get #composition() {
    return this.#composer.composition;
  }

  buildDraftSnapshot(): ComposerSnapshot {
    const { posts, gates, draft } = this.#composition;
    return { posts: posts.map(toSnapshot), ...gates, langs: draft?.draft.langs, device: draft?.draft };
  }

  /** Resolves to false when anything of the thread isn't safe; the user has been told then. */
  async saveDraft(): Promise<boolean> {
    if (this.#composition.isTooLongForDraft()) {
      showToast("You can only save drafts up to 1000 characters", { style: "warning" });
      return false;
    }
    this.#composition.$isSavingDraft.set(true);
    try {
      return await this.action.run(() => this.#save());
    } finally {
      this.#composition.$isSavingDraft.set(false);
    }
  }

  async #save(): Promise<void> {
    const composition = this.#composition;
    try {
      await Promise.race([Promise.allSettled(composition.$filesBeingRead.get()), wait(FILE_PATIENCE_MS)]);
      const late = composition.$filesBeingRead.get().size;
      const { posts, editCount } = composition;
      const snapshot = this.buildDraftSnapshot();
      // An edit that is made from here on isn't part of the draft.
      composition.isDirty = false;
      const { id, built } = await this.#write(snapshot);
      this.#rememberPaths(posts, built);
      composition.markSaved(id, built.draft);
      composition.savedEditCount = editCount;
      if (composition.form.tries.length > 0) await keepTries(this.#composer);
      if (composition.publication.signal.aborted) {
        const content = built.draft;
        const localRefs = getLocalRefsFromDraft(content);
        deletePublishedDraft(this.#composer.dataLayer, { draftId: id, localRefs, content });
        return;
      }
      const stored = this.#composer.dataLayer.draftMediaStore.$media.get();
      const lost = built.media.filter(({ path }) => !stored[path]);
      if (lost.length > 0) throw new LeftOutError("Its pictures and videos can't be stored on this device.");
      if (late > 0) throw new LeftOutError("Some files are still being read. Try again in a moment.");
    } catch (error) {
      composition.isDirty = true;
      console.error("Failed to save draft", error);
      const isFull = error instanceof ApiError && error.data?.error === "DraftLimitReached";
      const message = isFull ? "You've reached the maximum number of drafts" : "Failed to save draft";
      const wayOut = error instanceof LeftOutError ? error.message : explainWayOut(error);
      if (!offerSignIn(error)) showToast(wayOut ? `${message}. ${wayOut}` : message, { style: "error" });
      throw error;
    }
  }

  async #write(snapshot: ComposerSnapshot): Promise<{ id: string; built: BuiltDraft }> {
    const { mutations } = this.#composer.dataLayer;
    const built = buildDraftFromComposerSnapshot(snapshot);
    const known = this.#composition.draft;
    const held = await findHeldDraft(this.#composer);
    if (held) {
      const localRefs = getLocalRefsFromDraft(built.draft);
      const pruneLocalRefs = [...held.localRefs].filter((path) => !localRefs.includes(path));
      await this.#send(built, () => mutations.updateDraft({ draftId: held.id, ...built, pruneLocalRefs }));
      return { id: held.id, built };
    }
    // A draft that was published, deleted or changed elsewhere keeps or takes with it the files that it names.
    const anew = known ? buildDraftFromComposerSnapshot(withoutPaths(snapshot)) : built;
    const id = await this.#send(anew, () => mutations.createDraft(anew));
    // What is left of the earlier one is another thread, which was never sent.
    if (known) await mutations._deleteDraftMedia([known.id]);
    return { id, built: anew };
  }

  /** Remembers what was sent until its fate is known. */
  async #send<Result>({ draft }: BuiltDraft, write: () => Promise<Result>): Promise<Result> {
    const composition = this.#composition;
    const earlier = composition.unconfirmedDrafts;
    composition.unconfirmedDrafts = [...earlier, draft];
    // The page can be ended before the answer.
    keepThread(this.#composer);
    try {
      const result = await write();
      composition.unconfirmedDrafts = [];
      return result;
    } catch (error) {
      if (!isPassing(error)) composition.unconfirmedDrafts = earlier;
      throw error;
    }
  }

  /** The next save then leaves the stored images where they are, and the next page finds all files again. */
  #rememberPaths(savedPosts: readonly PostState[], { draft }: BuiltDraft): void {
    savedPosts.forEach((saved, position) => {
      const items = draft.posts[position]?.embedGallery?.items ?? [];
      const videoPath = draft.posts[position]?.embedVideos?.[0]?.localRef?.path;
      this.#composition.patchPost(saved.id, ({ images, video }) => ({
        video: video && video.file === saved.video?.file ? { ...video, localRefPath: videoPath } : video,
        images: images.map((image) => {
          const localRefPath = items[saved.images.indexOf(image)]?.localRef.path;
          return localRefPath ? { ...image, localRefPath } : image;
        }),
      }));
    });
  }
}

function toSnapshot(post: PostState): ComposerSnapshot["posts"][number] {
  const { text, images, video, gif, external, quotedRecord, labels } = post;
  const { draftVideoCaptions: captions, unrestoredImages, unrestoredVideo, unrestoredQuote } = post;
  return {
    postText: text,
    images,
    video: video && { file: video.file, alt: video.alt, captions },
    gif,
    external,
    quotedRecord: quotedRecord ?? unrestoredQuote,
    labels,
    unrestoredImages,
    unrestoredVideo,
  };
}

const withoutPaths = (snapshot: ComposerSnapshot): ComposerSnapshot => ({
  ...snapshot,
  posts: snapshot.posts.map((post) => ({
    ...post,
    images: post.images.map((image) => ({ ...image, localRefPath: null })),
  })),
});
