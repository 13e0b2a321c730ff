import { Signal, untrack } from "../../core/signals.ts";
import { KVIndexedDB, putFile, type StoredFile, toFile } from "../../core/utils.ts";

const VIDEO_EXTENSIONS = new Map([
  ["video/mp4", "mp4"],
  ["video/mpeg", "mpeg"],
  ["video/webm", "webm"],
  ["video/quicktime", "mov"],
  ["image/gif", "gif"],
]);
const DEFAULT_VIDEO_TYPE = "video/mp4";

/** Files by path, each with the time at which it was stored. */
export class IDBBlobStore {
  readonly #database: KVIndexedDB;

  constructor(databaseName: string, storeName = "blobs") {
    this.#database = new KVIndexedDB(databaseName, storeName);
  }

  put(path: string, blob: Blob): Promise<void> {
    const createdAt = new Date().toISOString();
    return putFile(blob, (stored) => this.#database.put(path, { blob: stored, createdAt }));
  }
  async getBlob(path: string): Promise<Blob | null> {
    const { blob } = (await this.#database.get<{ blob?: StoredFile }>(path)) ?? {};
    return blob ? toFile(blob) : null;
  }
  has(path: string): Promise<boolean> {
    return this.#database.has(path);
  }
  delete(path: string): Promise<void> {
    return this.#database.delete(path);
  }
}

/** `url` shows an image, and is null for a video. Null in place of an entry: the file isn't on this device. */
type MediaEntry = { url: string | null } | null;
export type MediaTable = Readonly<Record<string, MediaEntry>>;

const isVideoPath = (path: string) => path.startsWith("video:");

async function toBlob(source: unknown): Promise<Blob> {
  if (source instanceof Blob) return source;
  if (typeof source !== "string") throw new Error("Unsupported media source");
  return (await fetch(source)).blob();
}

/** The images and videos of drafts, which stay on the device that saved them. */
export class DraftMediaStore {
  /** What is known of each path so far; one that is absent has not been looked up. */
  readonly $media: Signal.State<MediaTable>;
  readonly #blobs: IDBBlobStore;

  constructor(databaseName = "tavrel-draft-media", $media = new Signal.State<MediaTable>({})) {
    this.$media = $media;
    this.#blobs = new IDBBlobStore(databaseName);
  }

  static createImageLocalRef(): string {
    return `image:${crypto.randomUUID()}`;
  }

  static createVideoLocalRef(mimeType: string): string {
    const type = VIDEO_EXTENSIONS.has(mimeType) ? mimeType : DEFAULT_VIDEO_TYPE;
    return `video:${type}:${crypto.randomUUID()}.${VIDEO_EXTENSIONS.get(type)}`;
  }

  /** Older paths don't name a type. */
  static parseVideoMimeType(path: string): string {
    const [, type = "", ...rest] = path.split(":");
    return rest.length > 0 && VIDEO_EXTENSIONS.has(type) ? type : DEFAULT_VIDEO_TYPE;
  }

  static parseVideoExtension(path: string): string {
    return VIDEO_EXTENSIONS.get(DraftMediaStore.parseVideoMimeType(path)) ?? "mp4";
  }

  async load(paths: readonly string[]): Promise<void> {
    const found: Record<string, MediaEntry> = {};
    try {
      for (const path of new Set(paths)) {
        if (!(path in this.#table)) found[path] = await this.loadPath(path);
      }
    } finally {
      this.#addLoaded(found);
    }
  }

  async loadPath(path: string): Promise<MediaEntry> {
    if (isVideoPath(path)) return (await this.#blobs.has(path)) ? { url: null } : null;
    const blob = await this.#blobs.getBlob(path);
    return blob && { url: URL.createObjectURL(blob) };
  }

  async save(path: string, source: Blob | string): Promise<void> {
    let blob: Blob;
    try {
      blob = await toBlob(source);
      await this.#blobs.put(path, blob);
    } catch (error) {
      // Whoever saves the draft sees there that this file is not part of it.
      this.#merge({ [path]: null });
      throw error;
    }
    this.#merge({ [path]: { url: isVideoPath(path) ? null : URL.createObjectURL(blob) } });
  }

  readBlob(path: string): Promise<Blob | null> {
    return this.#blobs.getBlob(path);
  }

  async delete(path: string): Promise<void> {
    await this.#blobs.delete(path);
    this.#merge({ [path]: null });
  }

  get #table(): MediaTable {
    return untrack(() => this.$media.get());
  }

  /** What was saved, deleted or loaded while the lookup ran is newer than its answer. */
  #addLoaded(found: Record<string, MediaEntry>): void {
    const table = this.#table;
    const added: Record<string, MediaEntry> = {};
    for (const [path, entry] of Object.entries(found)) {
      if (!(path in table)) added[path] = entry;
      else if (entry?.url) URL.revokeObjectURL(entry.url);
    }
    if (Object.keys(added).length > 0) this.#merge(added);
  }

  #merge(entries: MediaTable): void {
    const table = this.#table;
    for (const [path, entry] of Object.entries(entries)) {
      const url = table[path]?.url;
      if (url && url !== entry?.url) URL.revokeObjectURL(url);
    }
    this.$media.set({ ...table, ...entries });
  }
}
