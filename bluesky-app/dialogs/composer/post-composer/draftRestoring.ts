import { getImagesFromDraftPost } from "../../../core/dataHelpers.ts";
import { showToast } from "../../../core/page/toasts.ts";
import { readFileAsDataUrl } from "../../../core/utils.ts";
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

const warn = (message: string) => void showToast(message, { style: "warning" });

type ImageItem = NonNullable<PostState["unrestoredImages"]>[number];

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
    this.#composer.drawTexts();
    this.#composition.isDirty = false;
  }

  async restoreFromDraft({ id, draft }: DraftView): Promise<void> {
    const composition = this.#composition;
    const posts = draft.posts.length > 0 ? draft.posts.map(toPostState) : [createPostState()];
    composition.clear();
    composition.gates = {
      threadgateAllow: draft.threadgateAllow ?? null,
      postgateEmbeddingRules: draft.postgateEmbeddingRules ?? null,
    };
    composition.takeUp(id, draft);
    composition.setPosts(posts, 0);
    for (const post of posts) void this.#links.loadExternalLinkEmbedPreview(post.id);
    this.#composer.drawTexts();
    composition.isDirty = false;
    await this.bringBackRest();
  }

  /** Files, quotes and what was sent of it: all that its posts only name so far. */
  async bringBackRest(): Promise<void> {
    const composition = this.#composition;
    const { posts, draft, form } = composition;
    const isFromHere = draft?.draft.deviceId === getDraftDeviceId();
    composition.$isRestoringDraft.set(true);
    try {
      if (draft && form.tries.length === 0) form.tries = await readTries(this.#composer, draft.id);
      for (const post of posts) await this.#restoreEmbeds(post, isFromHere);
    } finally {
      composition.$isRestoringDraft.set(false);
    }
  }

  async #restoreEmbeds(post: PostState, isFromHere: boolean): Promise<void> {
    if (post.unrestoredImages) await this.#restoreImages(post.id, post.unrestoredImages);
    if (post.unrestoredQuote) await this.restoreQuotedRecord(post.id, post.unrestoredQuote);
    if (post.unrestoredVideo) await this.restoreDraftVideo(post.id, post.unrestoredVideo, isFromHere);
  }

  async #restoreImages(postId: string, items: readonly ImageItem[]): Promise<void> {
    const restored = new Map<ImageItem, ImageEntry>();
    for (const item of items) {
      const image = await this.#readImage(item);
      if (image) restored.set(item, image);
    }
    if (restored.size === 0) return;
    this.#composition.patchPost(postId, ({ images, unrestoredImages }) => {
      // The user has chosen others meanwhile.
      if (images.length > 0) return {};
      const missing = unrestoredImages?.filter((item) => !restored.has(item)) ?? [];
      return { images: [...restored.values()], unrestoredImages: missing.length > 0 ? missing : null };
    });
  }

  async #readImage({ localRef: { path }, alt }: ImageItem): Promise<ImageEntry | null> {
    try {
      const blob = await this.#store.readBlob(path);
      if (!blob) return null;
      const file = new File([blob], "draft-image", { type: blob.type || "image/jpeg" });
      return { file, dataUrl: await readFileAsDataUrl(file), localRefPath: path, ...(alt ? { alt } : {}) };
    } catch (error) {
      console.error("Failed to restore draft image", error);
      return null;
    }
  }

  async restoreQuotedRecord(postId: string, { uri }: RecordReference): Promise<void> {
    try {
      const { declarative } = this.#composer.dataLayer;
      const quotedRecord = await loadQuotedRecord(uri, declarative);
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
    if (!path) return false;
    try {
      const blob = await this.#store.readBlob(path);
      if (!blob) {
        // That another device keeps its own videos is no surprise.
        if (isFromHere) warn("This draft's video is not available on this device");
        return false;
      }
      const name = `draft-video.${DraftMediaStore.parseVideoExtension(path)}`;
      const type = blob.type || DraftMediaStore.parseVideoMimeType(path);
      const file = new File([blob], name, { type });
      await this.#media.processVideoFile(postId, file, item);
      return this.#composition.getPost(postId)?.video?.file === file;
    } catch (error) {
      console.error("Failed to restore draft video", error);
      warn("Couldn't restore this draft's video");
      return false;
    }
  }
}
