/*
 * Stores the composer's thread as a draft, creating one or updating the one already held. A save
 * waits a while for files that are still being read, takes a snapshot, writes it, and then notes
 * the draft's id and file paths on the composition, so that the next save updates instead of
 * creating. A failure anywhere on that path marks the composition as dirty again, shows a toast
 * and gives false. Before closing or changing the thread, callers can wait for a running save.
 */
import { ApiError } from "../../api.ts";
import { getLocalRefsFromDraft } from "../../dataHelpers.ts";
import { buildDraftFromComposerSnapshot, type ComposerSnapshot } from "../../drafts.ts";
import { showToast } from "../../toasts.ts";
import { wait } from "../../utils.ts";
import type { Composer } from "./composer.ts";
import type { HeldDraft } from "./composition.ts";
import type { PostState } from "./postState.ts";

/**
 * Ten seconds, after which a save goes on without the files that are still being read.
 */
const FILE_PATIENCE_MS = 10_000;
/** More drafts than the server keeps for one account. */
const MAX_DRAFT_PAGES = 20;

type BuiltDraft = ReturnType<typeof buildDraftFromComposerSnapshot>;

/** Keeps the thread as a draft on the account's server, and its files on this device. */
export class DraftSaving {
  readonly #composer: Composer;
  #running: Promise<boolean> | null = null;

  constructor(composer: Composer) {
    this.#composer = composer;
  }

  get #composition() {
    return this.#composer.composition;
  }

  /** Resolves once no save runs. */
  async whenSettled(): Promise<void> {
    await this.#running;
  }

  buildDraftSnapshot(): ComposerSnapshot {
    const { posts, gates } = this.#composition;
    return { posts: posts.map(toSnapshot), ...gates };
  }

  /** Resolves to false when anything of the thread isn't safe; the user has been told then. */
  async saveDraft(): Promise<boolean> {
    if (this.#composition.isTooLongForDraft()) {
      showToast("You can only save drafts up to 1000 characters", { style: "warning" });
      return false;
    }
    this.#composition.$isSavingDraft.set(true);
    // Kept so that whenSettled can wait for it. The save turns its failures into false, so a
    // failed write doesn't reject for those who wait.
    this.#running = this.#save();
    try {
      return await this.#running;
    } finally {
      this.#running = null;
      this.#composition.$isSavingDraft.set(false);
    }
  }

  async #save(): Promise<boolean> {
    const composition = this.#composition;
    try {
      // With allSettled a file that can't be read ends the wait like one that can.
      await Promise.race([Promise.allSettled(composition.$filesBeingRead.get()), wait(FILE_PATIENCE_MS)]);
      // Nothing is awaited between this count and the snapshot, so both describe the same moment.
      const late = composition.$filesBeingRead.get().size;
      // The posts as they are now. The thread may be edited during the write, and the draft's
      // positions match this list, not the later one.
      const { posts } = composition;
      const snapshot = this.buildDraftSnapshot();
      // An edit that is made from here on isn't part of the draft.
      composition.isDirty = false;
      const { id, built } = await this.#write(snapshot);
      this.#rememberPaths(posts, built);
      composition.markSaved(id, getLocalRefsFromDraft(built.draft));
      // Looked at after markSaved: the server has the draft by now, so its id must be known even
      // when a file is lost and the save counts as failed. An entry of exactly null marks a lost
      // file; a path without an entry doesn't.
      const stored = this.#composer.dataLayer.draftMediaStore.$media.get();
      const lost = built.media.filter(({ path }) => stored[path] === null);
      if (lost.length > 0) throw new Error(`${lost.length} files could not be stored on this device`);
      if (late > 0) throw new Error(`${late} files are still being read and not part of the draft`);
      return true;
    } catch (error) {
      composition.isDirty = true;
      console.error("Failed to save draft", error);
      const isFull = error instanceof ApiError && error.data?.error === "DraftLimitReached";
      const message = isFull ? "You've reached the maximum number of drafts" : "Failed to save draft";
      showToast(message, { style: "error" });
      return false;
    }
  }

  async #write(snapshot: ComposerSnapshot): Promise<{ id: string; built: BuiltDraft }> {
    const { mutations } = this.#composer.dataLayer;
    const held = this.#composition.draft;
    const built = buildDraftFromComposerSnapshot(snapshot);
    if (!held) return { id: await mutations.createDraft(built), built };
    const localRefs = getLocalRefsFromDraft(built.draft);
    // Files that the held draft used and the new one doesn't. With image:1 and image:2 held and
    // just image:2 in the new draft, image:1 is pruned.
    const pruneLocalRefs = [...held.localRefs].filter((path) => !localRefs.includes(path));
    await mutations.updateDraft({ draftId: held.id, ...built, pruneLocalRefs });
    if (await this.#isStillThere(held)) return { id: held.id, built };
    // Deleted or published in another tab or on another device, with its files; the server doesn't say so.
    const rebuilt = buildDraftFromComposerSnapshot(withoutPaths(snapshot));
    return { id: await mutations.createDraft(rebuilt), built: rebuilt };
  }

  /**
   * Gives false only when the list of drafts has ended without this one. A failed request, or
   * twenty pages without a match, gives true, because a wrong false would create a second copy of
   * the draft.
   */
  async #isStillThere({ id }: HeldDraft): Promise<boolean> {
    const { api } = this.#composer.dataLayer;
    let cursor = "";
    try {
      for (let page = 0; page < MAX_DRAFT_PAGES; page++) {
        const { drafts, cursor: next } = await api.getDrafts({ cursor });
        if (drafts.some((view) => view.id === id)) return true;
        // A cursor that repeats itself would fetch the same page over and over, so it ends the
        // search too.
        if (!next || next === cursor) return false;
        cursor = next;
      }
    } catch (error) {
      console.warn("Could not check that the draft still exists", error);
    }
    return true;
  }

  /** The next save then leaves the stored images where they are. */
  #rememberPaths(savedPosts: readonly PostState[], { draft }: BuiltDraft): void {
    savedPosts.forEach((saved, position) => {
      const items = draft.posts[position]?.embedGallery?.items ?? [];
      this.#composition.patchPost(saved.id, ({ images }) => ({
        images: images.map((image) => {
          // Images are matched by identity with those that were saved. One that was added or
          // replaced since then has index -1, finds no item and stays as it is.
          const localRefPath = items[saved.images.indexOf(image)]?.localRef.path;
          return localRefPath ? { ...image, localRefPath } : image;
        }),
      }));
    });
  }
}

/**
 * A quote that couldn't be restored stands in when the post has no quoted record, so saving again
 * doesn't lose it.
 */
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

/**
 * Copies the posts and images instead of changing them, as the snapshot shares its image objects
 * with the composer.
 */
const withoutPaths = (snapshot: ComposerSnapshot): ComposerSnapshot => ({
  ...snapshot,
  posts: snapshot.posts.map((post) => ({
    ...post,
    images: post.images.map((image) => ({ ...image, localRefPath: null })),
  })),
});
