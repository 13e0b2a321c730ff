import { MAX_IMAGES } from "../../../core/config.ts";
import { showToast } from "../../../core/page/toasts.ts";
import { graphemeCount, readFileAsDataUrl, withTimeout } from "../../../core/utils.ts";
import type { GifObject } from "../../../core/wire.ts";
import type { DraftVideoItem } from "../../../dataLayer/posting/drafts.ts";
import { buildGifExternal } from "../../../dataLayer/posting/embedHelpers.ts";
import { ImageCompressor } from "../../../dataLayer/posting/imageCompressor.ts";
import { explainFailure } from "../../../network/api.ts";
import {
  readVideoMetadata,
  VideoUploader,
  VideoValidationError,
  validateVideoFile,
} from "../../../network/videoUtils.ts";
import {
  type AltTextSavedDetail,
  ImageAltTextDialog,
  MAX_VIDEO_ALT_TEXT_GRAPHEMES,
} from "../image-alt-text-dialog.ts";
import type { Composer } from "./composer.ts";
import { dropLinkCard } from "./linkEmbeds.ts";
import type { ImageEntry, PostState, VideoEntry } from "./postState.ts";

const TOO_MANY_IMAGES = "You can select up to 4 images in total";
const MIXED_MEDIA = "Selecting multiple media types is not supported";
const METADATA_PATIENCE_MS = 30_000;

const warn = (message: string) => void showToast(message, { style: "warning" });

/** The pictures, the video or the GIF of each post. */
export class ComposerMedia {
  readonly #composer: Composer;
  /** The newest video chosen for a post: one whose data are read later than those of its successor is dropped. */
  readonly #newestVideos = new Map<string, File>();

  constructor(composer: Composer) {
    this.#composer = composer;
  }

  get #composition() {
    return this.#composer.composition;
  }

  async addMediaFiles(postId: string, files: readonly File[]): Promise<void> {
    const post = this.#composition.getPost(postId);
    if (files.length === 0 || !post) return;
    const images = files.filter(({ type }) => type.startsWith("image/"));
    const videos = files.filter(({ type }) => type.startsWith("video/"));
    const [video] = videos;
    if (images.length + videos.length < files.length) {
      warn("Unsupported file type");
    } else if (images.length > 0 && video) {
      warn(MIXED_MEDIA);
    } else if (video) {
      if (post.images.length > 0 || post.gif) {
        warn(MIXED_MEDIA);
        return;
      }
      if (videos.length > 1) warn("You can only select one video at a time");
      this.#composition.markEdited();
      await this.processVideoFile(postId, video);
    } else if (post.video || post.gif) {
      warn(MIXED_MEDIA);
    } else {
      await this.addImageFiles(postId, images);
    }
  }

  async addImageFiles(postId: string, files: readonly File[]): Promise<void> {
    const room = MAX_IMAGES - (this.#composition.getPost(postId)?.images.length ?? 0);
    if (files.length > room) warn(TOO_MANY_IMAGES);
    if (room <= 0) return;
    const images = await this.#composition.whileReading(readImages(files.slice(0, room)));
    this.#addImages(postId, images);
  }

  /** Other media may have come in while the files were read, so the limits are checked again. */
  #addImages(postId: string, images: readonly ImageEntry[]): void {
    const post = this.#composition.getPost(postId);
    if (!post || images.length === 0) return;
    if (post.video || post.gif) {
      warn(MIXED_MEDIA);
      return;
    }
    const room = Math.max(0, MAX_IMAGES - post.images.length);
    if (images.length > room) warn(TOO_MANY_IMAGES);
    if (room === 0) return;
    this.#composition.editPost(postId, {
      images: [...post.images, ...images.slice(0, room)],
      ...(post.externalLinkUrl ? dropLinkCard(post) : {}),
    });
    this.#composer.revealMedia(postId);
    if (images.some(({ file }) => file.type === "image/gif")) warn("GIFs are posted as still pictures");
  }

  handleRemoveImage(postId: string, index: number): void {
    this.#composition.editPost(postId, ({ images }) => ({ images: images.filter((_, at) => at !== index) }));
  }

  handleEditAltText(postId: string, index: number): void {
    const image = this.#composition.getPost(postId)?.images[index];
    if (!image) return;
    this.#editAltText(postId, { value: image.alt ?? "", imageUrl: image.dataUrl }, (alt) => ({ images }) => ({
      images: images.map((other) => (other.file === image.file ? { ...other, alt } : other)),
    }));
  }

  /**
   * Resolves before the upload ends. `restored` is the draft's item whose file this is: it comes back beside
   * other media, but never in place of a video that the user has chosen meanwhile.
   */
  async processVideoFile(postId: string, file: File, restored?: DraftVideoItem): Promise<void> {
    if (restored && this.#newestVideos.has(postId)) return;
    this.#newestVideos.set(postId, file);
    let aspectRatio: VideoEntry["aspectRatio"];
    try {
      validateVideoFile(file);
      const reading = withTimeout(() => readVideoMetadata(file), METADATA_PATIENCE_MS);
      // A draft's video is named by the draft until it is back: closing meanwhile loses nothing.
      ({ aspectRatio } = await (restored ? reading : this.#composition.whileReading(reading)));
    } catch (error) {
      warn(error instanceof VideoValidationError ? error.message : "Could not load video");
      return;
    }
    const post = this.#composition.getPost(postId);
    if (!post || this.#composition.isDisposed || this.#newestVideos.get(postId) !== file) return;
    if (!restored && (post.images.length > 0 || post.gif)) {
      warn(MIXED_MEDIA);
      return;
    }
    const videoToken = crypto.randomUUID();
    const video: VideoEntry = {
      file,
      localRefPath: restored?.localRef?.path,
      previewUrl: URL.createObjectURL(file),
      alt: restored?.alt ?? "",
      aspectRatio,
      status: "uploading",
      progress: 0,
      jobId: null,
      blob: null,
      error: null,
    };
    this.#composition.patchPost(postId, {
      video,
      videoToken,
      draftVideoCaptions: restored?.captions ?? null,
      unrestoredVideo: null,
    });
    if (!restored) this.#composer.revealMedia(postId);
    void this.uploadSelectedVideo(postId, videoToken);
  }

  async uploadSelectedVideo(postId: string, videoToken: string): Promise<void> {
    const file = this.#composition.getPost(postId)?.video?.file;
    if (!file) return;
    const signal = this.#composition.beginUpload(videoToken);
    const patch = (change: Partial<VideoEntry>) => this.patchSelectedVideo(postId, videoToken, change);
    try {
      const blob = await new VideoUploader(this.#composer.dataLayer.api).upload(file, {
        signal,
        onJobStart: ({ jobId }) => patch({ jobId, status: "processing" }),
        onProgress: (_state, progress) => patch({ progress }),
      });
      patch({ blob, status: "done" });
    } catch (error) {
      if (signal.aborted) return;
      console.error("Video upload error: ", error);
      const message = explainFailure(error, "Upload failed");
      if (patch({ status: "error", error: message })) showToast(message, { style: "error" });
    } finally {
      this.#composition.endUpload(videoToken);
    }
  }

  uploadVideosAgain(): void {
    for (const { id, videoToken } of this.#composition.posts) {
      if (!videoToken) continue;
      this.patchSelectedVideo(id, videoToken, { status: "uploading", progress: 0, blob: null });
      void this.uploadSelectedVideo(id, videoToken);
    }
  }

  /** Gives the video as it is afterwards, or null when it has been removed or replaced. */
  patchSelectedVideo(postId: string, videoToken: string, change: Partial<VideoEntry>): VideoEntry | null {
    const post = this.#composition.getPost(postId);
    if (!post?.video || post.videoToken !== videoToken) return null;
    return this.#composition.patchPost(postId, { video: { ...post.video, ...change } })?.video ?? null;
  }

  handleRemoveVideo(postId: string): void {
    this.#composition.editPost(postId, { video: null, videoToken: null, draftVideoCaptions: null });
  }

  handleEditVideoAltText(postId: string): void {
    const chosen = this.#composition.getPost(postId)?.video;
    if (!chosen) return;
    const shown = { value: chosen.alt, limit: MAX_VIDEO_ALT_TEXT_GRAPHEMES };
    this.#editAltText(
      postId,
      shown,
      (alt) =>
        ({ video }) =>
          video?.file === chosen.file ? { video: { ...video, alt } } : {},
    );
  }

  handleGifSelected(gif: GifObject): void {
    const post = this.#composition.activePost;
    if (!post) return;
    const picked = { gif, alt: "" };
    if (!buildGifExternal(picked)) {
      // It would be missing from the post that is sent.
      warn("Could not load GIF");
    } else if (post.video || post.images.length > 0) {
      warn(MIXED_MEDIA);
    } else {
      this.#composition.editPost(post.id, {
        gif: picked,
        ...(post.externalLinkUrl ? dropLinkCard(post) : {}),
      });
      this.#composer.revealMedia(post.id);
    }
  }

  handleRemoveGif(postId: string): void {
    this.#composition.editPost(postId, { gif: null });
  }

  handleEditGifAltText(postId: string): void {
    const picked = this.#composition.getPost(postId)?.gif;
    if (!picked) return;
    const placeholder = picked.gif.content_description || picked.gif.title;
    const shown = { value: picked.alt, ...(placeholder && { placeholder }) };
    this.#editAltText(
      postId,
      shown,
      (alt) =>
        ({ gif }) =>
          gif ? { gif: { ...gif, alt } } : {},
    );
  }

  #editAltText(
    postId: string,
    shown: Partial<Pick<ImageAltTextDialog, "value" | "placeholder" | "imageUrl" | "limit">>,
    describe: (altText: string) => (post: PostState) => Partial<PostState>,
  ): void {
    const { $typedDescription } = this.#composition;
    const dialog = Object.assign(new ImageAltTextDialog(), shown);
    dialog.addEventListener("input", () => {
      if (graphemeCount(dialog.value) <= dialog.limit)
        $typedDescription.set({ postId, change: describe(dialog.value) });
    });
    dialog.addEventListener("alt-text-saved", (event) => {
      const { altText } = (event as CustomEvent<AltTextSavedDetail>).detail;
      this.#composition.editPost(postId, describe(altText));
    });
    dialog.addEventListener("alt-text-dialog-closed", () => {
      $typedDescription.set(null);
      dialog.remove();
    });
    document.body.append(dialog);
    dialog.open();
  }
}

/**
 * One after another. A file that can't be read, such as one in a cloud while offline, is left out; so is one in a
 * format that this browser doesn't know, which could be neither shown nor sent.
 */
async function readImages(files: readonly File[]): Promise<ImageEntry[]> {
  const compressor = new ImageCompressor();
  const images: ImageEntry[] = [];
  for (const file of files) {
    try {
      const dataUrl = await readFileAsDataUrl(file);
      await compressor.loadImageFromDataUrl(dataUrl);
      images.push({ file, dataUrl });
    } catch (error) {
      console.warn("Could not read the image", error);
      warn("Could not load image");
    }
  }
  return images;
}
