/*
 * Turns a stored draft back into posts of the composition, in two stages. Texts, labels and link
 * addresses are set at once, while images, videos and quotes first stand in the posts as
 * unrestored names. The second stage reads the files one after another, then loads the quotes, and
 * patches each result into its post by id, since the user may be editing meanwhile. What can't be
 * brought back from a draft keeps its name in the post, so the next save writes it again.
 */
import { MAX_IMAGES } from "../../../core/config.ts";
import { getImagesFromDraftPost } from "../../../core/dataHelpers.ts";
import { showToast } from "../../../core/page/toasts.ts";
import { isUnsentFile, readFileAsDataUrl, readUnsentFile } from "../../../core/utils.ts";
import type { DraftPost, DraftView } from "../../../core/wire.ts";
import { DraftMediaStore, type DraftVideoItem, getDraftDeviceId } from "../../../dataLayer/posting/drafts.ts";
import {
  loadQuotedRecord,
  requireQuotable,
  restoreGifFromDraftUri,
} from "../../../dataLayer/posting/embedHelpers.ts";
import type { Composer } from "./composer.ts";
import type { LinkEmbeds } from "./linkEmbeds.ts";
import type { ComposerMedia } from "./media.ts";
import { createPostState, type ImageEntry, type PostState, type RecordReference } from "./postState.ts";
import { readTries } from "./sentTries.ts";

export const ADD_FILES_AGAIN = "Please add your pictures and videos again";

const warn = (message: string) => void showToast(message, { style: "warning" });

type ImageItem = NonNullable<PostState["unrestoredImages"]>[number];
/** Part of a thread that a page was ended with, and of no draft. */
const isUnsent = ({ localRef }: ImageItem | DraftVideoItem) => isUnsentFile(localRef?.path ?? "");

/** Drafts of older clients keep images in a list of their own, without a type. */
const getImageItems = (draftPost: DraftPost): ImageItem[] =>
  getImagesFromDraftPost(draftPost).map((item) => ({
    ...item,
    $type: "app.bsky.draft.defs#draftEmbedImage",
  }));

/** Whatever takes time to come back stays named here until it is back, so that a save in between keeps it. */
function toPostState(draftPost: DraftPost): PostState {
  const images = getImageItems(draftPost);
  const link = draftPost.embedExternals?.[0]?.uri ?? null;
  // A draft keeps a GIF as an external link. The first link therefore becomes either the GIF or
  // the link to preview, not both.
  const gif = link ? restoreGifFromDraftUri(link) : null;
  return createPostState({
    text: draftPost.text ?? "",
    labels: draftPost.labels ?? null,
    gif,
    externalLinkUrl: gif ? null : link,
    unrestoredImages: images.length > 0 ? images : null,
    unrestoredVideo: draftPost.embedVideos?.[0] ?? null,
    unrestoredQuote: draftPost.embedRecords?.[0]?.record ?? null,
  });
}

/** Brings a draft back into the composer: its words at once, then what belongs to them. */
export class DraftRestoring {
  readonly #composer: Composer;
  readonly #media: ComposerMedia;
  readonly #links: LinkEmbeds;

  constructor(composer: Composer, media: ComposerMedia, links: LinkEmbeds) {
    this.#composer = composer;
    this.#media = media;
    this.#links = links;
  }

  get #composition() {
    return this.#composer.composition;
  }
  get #store() {
    return this.#composer.dataLayer.draftMediaStore;
  }

  clearComposer(): void {
    this.#composition.clear();
    // Drawing comes before the reset, because fields report written texts like typing and the flag
    // has to end up false.
    this.#composer.drawTexts();
    this.#composition.isDirty = false;
  }

  async restoreFromDraft({ id, draft }: DraftView): Promise<void> {
    const composition = this.#composition;
    // A draft without posts still gives one empty post, so that there is a field to write in.
    const posts = draft.posts.length > 0 ? draft.posts.map(toPostState) : [createPostState()];
    // Clearing has to come before the next steps: it drops the gates, the held draft and the form
    // of the earlier thread, which would otherwise wipe out what is set below.
    composition.clear();
    const { threadgateAllow = null, postgateEmbeddingRules = null } = draft;
    // An empty list is truthy and so counts as a rule of the draft. Only when both are missing do
    // the empty gates from clearing stay.
    if (threadgateAllow || postgateEmbeddingRules)
      composition.gates = { threadgateAllow, postgateEmbeddingRules };
    composition.takeUp(id, draft);
    composition.setPosts(posts, 0);
    // The previews are looked up by post id, so the posts must be in the composition by now.
    // Nobody waits for them.
    for (const post of posts) void this.#links.loadExternalLinkEmbedPreview(post.id);
    this.#composer.drawTexts();
    composition.isDirty = false;
    await this.bringBackRest();
  }

  /** Files, quotes and what was sent of it: all that its posts only name so far. */
  async bringBackRest(): Promise<void> {
    const composition = this.#composition;
    const { posts, draft, form } = composition;
    // Without a held draft this is false, and a missing video is then not reported as a loss of
    // this device.
    const isFromHere = draft?.draft.deviceId === getDraftDeviceId();
    composition.$isRestoringDraft.set(true);
    try {
      // Tries that this page still remembers win over the stored ones.
      if (draft && form.tries.length === 0) form.tries = await readTries(this.#composer, draft.id);
      const files = this.#restoreFiles(posts, isFromHere);
      // What no draft holds yet must not be missing from one that is saved meanwhile.
      await (composition.isDirty ? composition.whileReading(files) : files);
      for (const { id, unrestoredQuote: quote } of posts)
        if (quote) await this.restoreQuotedRecord(id, quote);
    } finally {
      composition.$isRestoringDraft.set(false);
    }
  }

  async #restoreFiles(posts: readonly PostState[], isFromHere: boolean): Promise<void> {
    for (const { id, unrestoredImages, unrestoredVideo } of posts) {
      // Images are read before the video of the same post, and one post after the other, so a slow
      // file holds back those after it.
      if (unrestoredImages) await this.#restoreImages(id, unrestoredImages);
      if (!unrestoredVideo) continue;
      await this.restoreDraftVideo(id, unrestoredVideo, isFromHere);
      // Unsent files belong to no draft, so their name is dropped whether or not the video came
      // back. A draft's video keeps its name after a failure.
      if (isUnsent(unrestoredVideo)) this.#composition.patchPost(id, { unrestoredVideo: null });
    }
  }

  async #restoreImages(postId: string, items: readonly ImageItem[]): Promise<void> {
    const restored = new Map<ImageItem, ImageEntry>();
    for (const item of items) {
      const image = await this.#readImage(item);
      if (image) restored.set(item, image);
    }
    const areUnsent = items.some(isUnsent);
    // With nothing read, the names of a draft's images stay untouched for the next save. Unsent
    // ones go on, because their names have to be removed below.
    if (restored.size === 0 && !areUnsent) return;
    if (items.some((item) => isUnsent(item) && !restored.has(item))) warn(ADD_FILES_AGAIN);
    // The change is a function, so that it sees the images as they are after the reading, not as
    // they were before it.
    this.#composition.patchPost(postId, ({ images, unrestoredImages }) => {
      // The user has chosen others meanwhile.
      if (images.length > 0 && !areUnsent) return {};
      // If a draft names three images and two can be read, the post gets two images and one name
      // stays in unrestoredImages. Restored images stand first, so the limit cuts off those that
      // were added later.
      const missing = unrestoredImages?.filter((item) => !restored.has(item) && !isUnsent(item)) ?? [];
      return {
        images: [...restored.values(), ...images].slice(0, MAX_IMAGES),
        unrestoredImages: missing.length > 0 ? missing : null,
      };
    });
  }

  /** What no draft holds stays where it is until the thread is sent or given up. */
  async #readFile(path: string, name: string, type: string): Promise<File | null> {
    if (!isUnsentFile(path)) {
      const blob = await this.#store.readBlob(path);
      // The type stored with the blob wins; the one derived from the path is for blobs that have
      // none.
      return blob && new File([blob], name, { type: blob.type || type });
    }
    const file = await readUnsentFile<File>(path);
    // Maps the file to where it already lies, so that it counts as kept.
    if (file) this.#composition.keptFiles.set(file, path);
    return file ?? null;
  }

  /**
   * Gives null for a missing file as well as for a failed read, so one bad image doesn't stop the
   * others. The path is passed on for files of a draft only: it tells the next save that the image
   * is already stored.
   */
  async #readImage({ localRef: { path }, alt }: ImageItem): Promise<ImageEntry | null> {
    try {
      const file = await this.#readFile(path, "draft-image", "image/jpeg");
      if (!file) return null;
      const dataUrl = await readFileAsDataUrl(file);
      return {
        file,
        dataUrl,
        ...(isUnsentFile(path) ? {} : { localRefPath: path }),
        ...(alt ? { alt } : {}),
      };
    } catch (error) {
      console.error("Failed to restore draft image", error);
      return null;
    }
  }

  async restoreQuotedRecord(postId: string, { uri }: RecordReference): Promise<void> {
    try {
      const { declarative } = this.#composer.dataLayer;
      const quotedRecord = await loadQuotedRecord(uri, declarative);
      // Both checks come before the patch. If either throws, unrestoredQuote stays, and a save
      // writes the quote again.
      await requireQuotable(uri, declarative);
      this.#composition.patchPost(postId, (post) =>
        post.quotedRecord ? {} : { quotedRecord, unrestoredQuote: null },
      );
    } catch (error) {
      console.error("Failed to restore draft quote", error);
      warn("Couldn't load this draft's quoted record");
    }
  }

  /** Resolves to true when the video is back; it is uploaded anew. */
  async restoreDraftVideo(postId: string, item: DraftVideoItem, isFromHere: boolean): Promise<boolean> {
    const path = item.localRef?.path;
    // A draft can name a video without a path. That counts as not restored, without a message.
    if (!path) return false;
    try {
      const name = `draft-video.${DraftMediaStore.parseVideoExtension(path)}`;
      const file = await this.#readFile(path, name, DraftMediaStore.parseVideoMimeType(path));
      if (!file) {
        // That another device keeps its own videos is no surprise.
        if (isUnsent(item)) warn(ADD_FILES_AGAIN);
        else if (isFromHere) warn("This draft's video is not available on this device");
        return false;
      }
      await this.#media.processVideoFile(postId, file, item);
      // Compares the file itself, because the post may have gone or got another video while this
      // one was processed.
      return this.#composition.getPost(postId)?.video?.file === file;
    } catch (error) {
      console.error("Failed to restore draft video", error);
      warn("Couldn't restore this draft's video");
      return false;
    }
  }
}
