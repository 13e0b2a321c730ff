import { getUnresolvedFacetsFromText, resolveFacets } from "../../core/richText/facetHelpers.ts";
import { getPostLangs, now, readFileAsDataUrl, wait, withTimeout } from "../../core/utils.ts";
import type { Draft, DraftPost, Facet, PostView } from "../../core/wire.ts";
import type { BlobRef, RecordRef } from "../../network/api/records.ts";
import { type Api, ApiError } from "../../network/api.ts";
import { computeRecordCid, generateTid, type IdentityResolver } from "../../network/atproto.ts";
import { ImageCompressor, MAX_IMAGE_SIZE } from "./imageCompressor.ts";
import { requireSubjects } from "./subjects.ts";

export interface LinkCard {
  url: string;
  title: string;
  description: string;
  /** The address of a picture, or nothing. */
  image?: string | null;
}
/** One post of a thread as it leaves the composer; what else the composer knows of its media may come along. */
export interface ThreadPostInput {
  postText: string | null;
  images: readonly { dataUrl: string; alt?: string | null }[];
  video: {
    blob?: BlobRef | null;
    alt?: string | null;
    aspectRatio?: { width: number; height: number } | null;
  } | null;
  external: LinkCard | null;
  quotedRecord: RecordRef | null;
  labels: DraftPost["labels"] | null;
}
export interface NewThread {
  posts: readonly ThreadPostInput[];
  /** In which the posts are written; those of the browser when nobody has said. */
  langs?: Draft["langs"] | undefined;
  replyTo: RecordRef | null;
  replyRoot: RecordRef | null;
  threadgateAllow?: Draft["threadgateAllow"] | null;
  postgateEmbeddingRules?: Draft["postgateEmbeddingRules"] | null;
  form?: ThreadForm;
  /** Called before each try, when the form knows of it. */
  keepTries?: () => Promise<void>;
  /** Cancels everything up to the moment when the thread is written. */
  signal?: AbortSignal | null;
}
/** Asked for again by the same form, it is the same thread, also when it says something else by then. */
export interface ThreadForm {
  /** What was sent up to the first answer. All of it shares its keys, so that only one can be there. */
  tries: readonly WrittenThread[];
}
/** A thread as it was sent, whether or not an answer came; plain enough to be stored. */
interface WrittenThread {
  /** An answer came: it stays, whatever becomes of the thread that it was sent from. */
  isConfirmed?: boolean;
  /** Stands for what the composer said, to tell whether it has changed since */
  content: string;
  uris: string[];
  rkeys: string[];
  firstCid: string;
  creations: ReturnType<typeof toWrite>[];
  /** An earlier one that got through, and whose place it takes */
  replaced: WrittenThread | null;
}
interface CreatedThread {
  uris: string[];
  /** Null when the app view doesn't show them yet. */
  posts: PostView[] | null;
  /** What an earlier try has written, and this one taken away. */
  replacedUris: string[];
}
interface UploadedImage {
  image: ReturnType<typeof toBlobValue>;
  aspectRatio: ReturnType<typeof toAspectRatio>;
}
interface Cancelable {
  signal?: AbortSignal | null | undefined;
}

/** The network's limit for the picture of a link card, and that of older servers for a post's image. */
const SMALL_IMAGE_SIZE = 1_000_000;
const THUMBNAIL_PATIENCE_MS = 15_000;
const READ_BACK_ATTEMPTS = 5;
const READ_BACK_PATIENCE_MS = 10_000;
const READ_BACK_PAUSE_MS = 1000;

const BLANK_LINES_AT_START = /^\s*\n/;
const LINE_BREAKS = /[\r\n](?:\s|\u00ad|\u2060|\u200d|\u200c|\u200b)*[\r\n]/g;

/** Without blank lines at either end, and never more than one between two paragraphs. */
export function trimPostText(text: string | null | undefined): string {
  return (text ?? "")
    .replace(BLANK_LINES_AT_START, "")
    .trimEnd()
    .replace(LINE_BREAKS, (gap) => ((gap.match(/[\r\n]/g)?.length ?? 0) >= 3 ? "\n\n" : gap));
}

const toReference = ({ uri, cid }: RecordRef): RecordRef => ({ uri, cid });
const toBlobValue = ({ ref, mimeType, size }: BlobRef) => ({
  $type: "blob" as const,
  ref: { $link: ref.$link },
  mimeType,
  size,
});
const toAspectRatio = ({ width, height }: { width: number; height: number }) => ({
  $type: "app.bsky.embed.defs#aspectRatio" as const,
  width,
  height,
});
const toWrite = (rkey: string, value: { $type: string }) => ({
  $type: "com.atproto.repo.applyWrites#create",
  collection: value.$type,
  rkey,
  value,
});

const toDeletion = ({ collection, rkey }: ReturnType<typeof toWrite>) => ({
  $type: "com.atproto.repo.applyWrites#delete",
  collection,
  rkey,
});

/** Differs as soon as a thread says something else. Its pictures are too large to be kept for that. */
async function digestContent(thread: NewThread): Promise<string> {
  const { replyTo, threadgateAllow, postgateEmbeddingRules } = thread;
  const posts = thread.posts.map(({ postText, images, video, external, quotedRecord, labels }) => [
    [postText, video?.blob?.ref, video?.alt, external, quotedRecord?.uri, labels],
    images.map(({ dataUrl, alt }) => [dataUrl, alt || null]),
  ]);
  const content = JSON.stringify([replyTo?.uri, threadgateAllow, postgateEmbeddingRules, posts]);
  const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(content));
  return new Uint8Array(digest).join();
}

/** Servers say so when they are given the file, or not before a post names it. */
export const isFileTooLarge = (error: unknown): boolean =>
  error instanceof ApiError &&
  (error.status === 413 || /\b(blob|file)\b.* too (big|large)/i.test(String(error.data?.message)));

/** Writes whole threads: every post, with its media and its rules, in one commit. */
export class PostCreator {
  readonly #api: Api;
  readonly #identityResolver: IdentityResolver;
  readonly #imageCompressor: ImageCompressor;
  /** Images that the server has, so that the next try need not send them again. */
  readonly #uploads = new WeakMap<object, UploadedImage>();
  /** What this account's server takes, as far as it has said. */
  #maxImageSize = MAX_IMAGE_SIZE;

  constructor(api: Api, identityResolver: IdentityResolver, imageCompressor = new ImageCompressor()) {
    this.#api = api;
    this.#identityResolver = identityResolver;
    this.#imageCompressor = imageCompressor;
  }

  async createThread(thread: NewThread): Promise<CreatedThread> {
    const { posts, replyTo, replyRoot, form = { tries: [] } } = thread;
    if (!posts?.length) throw new Error("createThread requires at least one post");
    if (replyTo && !replyRoot) throw new Error("replyRoot is required when replyTo is provided");
    try {
      return await this.#writeThread({ ...thread, form });
    } catch (error) {
      const hasImages = posts.some(({ images }) => images.length > 0);
      if (!isFileTooLarge(error) || !hasImages || this.#maxImageSize === SMALL_IMAGE_SIZE) throw error;
      this.#maxImageSize = SMALL_IMAGE_SIZE;
      return this.#writeThread({ ...thread, form });
    }
  }

  /** An answer can get lost after the thread was written: the next try first looks whether it is there. */
  async #writeThread(thread: NewThread & { form: ThreadForm }): Promise<CreatedThread> {
    const { posts, form, keepTries, signal } = thread;
    const content = await digestContent(thread);
    const found = await this.#findPresent(form.tries);
    if (found && found.content === content) return this.#finish(thread, found);
    // What was confirmed has been seen, liked and answered since: this is another thread.
    const tries = form.tries.filter(({ isConfirmed }) => !isConfirmed);
    const present = tries.length > 0 ? found : null;
    const last = tries.at(-1);
    // Also for the same words: without a network no mention was found, and the time was another.
    const preparation = this.#prepare(thread, {
      content,
      // The keys of what is there are used up.
      rkeys: present ? [] : (last?.rkeys ?? []),
      replaced: present ?? last?.replaced ?? null,
    });
    const [written] = await Promise.all([preparation, requireSubjects(this.#api, thread)]);
    form.tries = present ? [written] : [...tries, written];
    await keepTries?.();
    signal?.throwIfAborted();
    try {
      const deletions = written.replaced?.creations.map(toDeletion) ?? [];
      await this.#api.applyWrites([...deletions, ...written.creations]);
    } catch (error) {
      // Servers also refuse what is there already: an earlier try that they took their time for.
      const isRefused = error instanceof ApiError;
      // And images that no record has named for a while.
      if (isRefused && !isFileTooLarge(error)) this.#forgetUploads(posts);
      const late = isRefused && (await this.#findPresent(form.tries).catch(() => null));
      if (!late) throw error;
      return this.#writeThread(thread);
    }
    return this.#finish(thread, written);
  }

  #forgetUploads(posts: NewThread["posts"]): void {
    for (const image of posts.flatMap(({ images }) => images)) this.#uploads.delete(image);
  }

  async #finish({ form, keepTries }: NewThread, written: WrittenThread): Promise<CreatedThread> {
    const { uris, replaced } = written;
    if (form) form.tries = [{ ...written, replaced: null, isConfirmed: true }];
    void keepTries?.();
    // The thread is written, whether or not it can be shown at once.
    const reading = withTimeout(() => this.#readBack(uris), READ_BACK_PATIENCE_MS);
    return { uris, posts: await reading.catch(() => null), replacedUris: replaced?.uris ?? [] };
  }

  /** Which of the tries has got through */
  async #findPresent(tries: readonly WrittenThread[]): Promise<WrittenThread | null> {
    const [uri] = tries.at(-1)?.uris ?? [];
    const found = uri ? await this.#api.findRecord(uri) : null;
    if (!found) return null;
    return tries.find(({ firstCid }) => firstCid === found.cid) ?? tries.at(-1) ?? null;
  }

  async #prepare(
    {
      posts,
      langs = getPostLangs(),
      replyTo,
      replyRoot,
      threadgateAllow,
      postgateEmbeddingRules,
      signal,
    }: NewThread,
    { content, rkeys: keptKeys, replaced }: Pick<WrittenThread, "content" | "rkeys" | "replaced">,
  ): Promise<WrittenThread> {
    let reply = replyTo && replyRoot && { root: toReference(replyRoot), parent: toReference(replyTo) };
    const { did } = this.#api.session;
    const startMs = now();
    const creations: ReturnType<typeof toWrite>[] = [];
    const uris: string[] = [];
    const rkeys: string[] = [];
    let firstCid = "";

    for (const [index, input] of posts.entries()) {
      signal?.throwIfAborted();
      const { text, facets, embed } = await this._buildPostContent(input, { signal });
      const rkey = keptKeys[index] ?? generateTid();
      const uri = `at://${did}/app.bsky.feed.post/${rkey}`;
      const createdAt = new Date(startMs + index).toISOString();
      const record = {
        $type: "app.bsky.feed.post",
        text,
        facets,
        createdAt,
        langs,
        ...(embed ? { embed } : {}),
        ...(reply ? { reply } : {}),
        ...(input.labels ? { labels: input.labels } : {}),
      };
      uris.push(uri);
      rkeys.push(rkey);
      creations.push(toWrite(rkey, record));
      const cid = await computeRecordCid(record);
      if (index === 0) firstCid = cid;
      if (index === 0 && threadgateAllow) {
        const gate = { $type: "app.bsky.feed.threadgate", post: uri, allow: threadgateAllow, createdAt };
        creations.push(toWrite(rkey, gate));
      }
      if (postgateEmbeddingRules?.length) {
        const embeddingRules = postgateEmbeddingRules;
        const gate = { $type: "app.bsky.feed.postgate", post: uri, embeddingRules, createdAt };
        creations.push(toWrite(rkey, gate));
      }
      // The next post names this one before the server has seen either.
      reply = { root: reply?.root ?? { uri, cid }, parent: { uri, cid } };
    }
    return { content, uris, rkeys, firstCid, creations, replaced };
  }

  /** The app view learns of new posts a moment after the data server. */
  async #readBack(uris: readonly string[]): Promise<PostView[] | null> {
    for (let attempt = 1; attempt <= READ_BACK_ATTEMPTS; attempt++) {
      try {
        const posts = await this.#api.getPosts(uris);
        if (posts.length === uris.length) return posts;
      } catch {
        // The posts are written, whatever the app view says.
      }
      if (attempt < READ_BACK_ATTEMPTS) await wait(READ_BACK_PAUSE_MS);
    }
    return null;
  }

  async _buildPostContent(
    { postText, images, video, external, quotedRecord }: ThreadPostInput,
    { signal }: Cancelable = {},
  ) {
    const text = trimPostText(postText);
    const facets: Facet[] = await resolveFacets(getUnresolvedFacetsFromText(text), this.#identityResolver);
    signal?.throwIfAborted();
    const externalEmbed = await this._prepareExternalEmbed(external, { signal });
    const imagesEmbed = await this._prepareImagesEmbed(images, { signal });
    const media = this._prepareVideoEmbed(video) ?? imagesEmbed ?? externalEmbed;
    const quote = quotedRecord && {
      $type: "app.bsky.embed.record" as const,
      record: toReference(quotedRecord),
    };
    const embed =
      media && quote
        ? { $type: "app.bsky.embed.recordWithMedia" as const, media, record: quote }
        : (media ?? quote);
    return { text, facets, embed };
  }

  async _prepareImagesEmbed(images: ThreadPostInput["images"] | null, { signal }: Cancelable = {}) {
    if (!images?.length) return null;
    const entries = [];
    for (const image of images) {
      signal?.throwIfAborted();
      const known = this.#uploads.get(image);
      const isUsable = known && known.image.size <= this.#maxImageSize;
      const uploaded = isUsable ? known : await this.#uploadImage(image.dataUrl, signal);
      this.#uploads.set(image, uploaded);
      entries.push({ $type: "app.bsky.embed.images#image" as const, alt: image.alt ?? "", ...uploaded });
    }
    return { $type: "app.bsky.embed.images" as const, images: entries };
  }

  async #uploadImage(dataUrl: string, signal: Cancelable["signal"]): Promise<UploadedImage> {
    const { blob, width, height } = await this.#imageCompressor.compressImage(dataUrl, this.#maxImageSize);
    return { image: await this.#upload(blob, signal), aspectRatio: toAspectRatio({ width, height }) };
  }

  /** The video itself is with the video service by now. */
  _prepareVideoEmbed(video: ThreadPostInput["video"]) {
    if (!video?.blob) return null;
    const { blob, alt, aspectRatio } = video;
    const hasSize = aspectRatio && aspectRatio.width > 0 && aspectRatio.height > 0;
    return {
      $type: "app.bsky.embed.video" as const,
      video: toBlobValue(blob),
      ...(alt ? { alt } : {}),
      ...(hasSize ? { aspectRatio: toAspectRatio(aspectRatio) } : {}),
    };
  }

  async _prepareExternalEmbed(external: LinkCard | null, { signal }: Cancelable = {}) {
    if (!external) return null;
    const { url, title, description, image } = external;
    const thumb = image ? await this.#uploadThumbnail(image, signal) : null;
    return {
      $type: "app.bsky.embed.external" as const,
      external: { title, description, uri: url, ...(thumb ? { thumb } : {}) },
    };
  }

  /** A card without its picture is better than no post. */
  async #uploadThumbnail(url: string, signal: Cancelable["signal"]) {
    try {
      const download = async () => (await fetch(url, { signal: signal ?? null })).blob();
      const dataUrl = await readFileAsDataUrl(await withTimeout(download, THUMBNAIL_PATIENCE_MS));
      const { blob } = await this.#imageCompressor.compressImage(dataUrl, SMALL_IMAGE_SIZE);
      return await this.#upload(blob, signal);
    } catch (error) {
      signal?.throwIfAborted();
      console.warn("Error uploading external link image: ", error);
      return null;
    }
  }

  async #upload(blob: Blob, signal: Cancelable["signal"]) {
    return toBlobValue(await this.#api.uploadBlob(blob, signal ? { signal } : {}));
  }
}
