import { getLocalRefsFromDraft } from "../../core/dataHelpers.ts";
import type { Draft, DraftPost } from "../../core/wire.ts";
import type { DraftMediaEntry } from "../mutations/threads.ts";
import { DraftMediaStore } from "./draftMediaStore.ts";
import { buildGifDraftUri, type PickedGif } from "./embedHelpers.ts";

export { DraftMediaStore, IDBBlobStore } from "./draftMediaStore.ts";

export type DraftImageItem = NonNullable<DraftPost["embedGallery"]>["items"][number];
export type DraftVideoItem = NonNullable<DraftPost["embedVideos"]>[number];

export interface ComposerPostSnapshot {
  postText: string;
  images: readonly { file: Blob; alt?: string | null; localRefPath?: string | null }[];
  video: { file: Blob; alt?: string | null; captions?: DraftVideoItem["captions"] | null } | null;
  gif: PickedGif | null;
  external: { url: string } | null;
  quotedRecord: { uri: string; cid: string } | null;
  labels: DraftPost["labels"] | null;
  /** What a restored draft names and this device could not read; it is handed on as it stands. */
  unrestoredImages: readonly DraftImageItem[] | null;
  unrestoredVideo: DraftVideoItem | null;
}
/** Everything of the composer that a draft keeps. */
export interface ComposerSnapshot {
  posts: readonly ComposerPostSnapshot[];
  threadgateAllow: Draft["threadgateAllow"] | null;
  postgateEmbeddingRules: Draft["postgateEmbeddingRules"] | null;
  /** As another client has set them */
  langs?: Draft["langs"] | undefined;
  /** Where the draft was saved before */
  device?: Pick<Draft, "deviceId" | "deviceName"> | undefined;
}

const DEVICE_ID_KEY = "tavrelDraftDeviceId";

/** Names this browser profile in the drafts that it saves. */
export function getDraftDeviceId(): string {
  const known = localStorage.getItem(DEVICE_ID_KEY);
  if (known) return known;
  const id = crypto.randomUUID();
  try {
    localStorage.setItem(DEVICE_ID_KEY, id);
  } catch (error) {
    // Full storage must not keep a text from being saved on the server.
    console.warn("[drafts] could not store the device id", error);
  }
  return id;
}

const toLocalRef = (path: string) => ({ $type: "app.bsky.draft.defs#draftEmbedLocalRef" as const, path });

export const toDraftImage = (path: string, { alt }: { alt?: string | null }): DraftImageItem => ({
  $type: "app.bsky.draft.defs#draftEmbedImage",
  localRef: toLocalRef(path),
  ...(alt ? { alt } : {}),
});

export const toDraftVideo = (
  path: string,
  { alt, captions }: Pick<NonNullable<ComposerPostSnapshot["video"]>, "alt" | "captions">,
): DraftVideoItem => ({
  $type: "app.bsky.draft.defs#draftEmbedVideo",
  localRef: toLocalRef(path),
  ...(alt ? { alt } : {}),
  ...(captions?.length ? { captions } : {}),
});

function buildImageItems(
  { images, unrestoredImages }: ComposerPostSnapshot,
  media: DraftMediaEntry[],
): DraftImageItem[] {
  const items = images.map((image) => {
    const path = image.localRefPath || DraftMediaStore.createImageLocalRef();
    media.push({ path, source: image.file });
    return toDraftImage(path, image);
  });
  return [...items, ...(unrestoredImages ?? [])];
}

function buildVideoItem(
  { video, unrestoredVideo }: ComposerPostSnapshot,
  media: DraftMediaEntry[],
): DraftVideoItem | null {
  if (!video) return unrestoredVideo;
  const path = DraftMediaStore.createVideoLocalRef(video.file.type);
  media.push({ path, source: video.file });
  return toDraftVideo(path, video);
}

/** Adds the post's files to `media`. */
export function buildDraftPostFromSnapshot(post: ComposerPostSnapshot, media: DraftMediaEntry[]): DraftPost {
  const { postText, labels, gif, external, quotedRecord } = post;
  const items = buildImageItems(post, media);
  const video = buildVideoItem(post, media);
  const link = gif ? buildGifDraftUri(gif) : external?.url;
  return {
    $type: "app.bsky.draft.defs#draftPost",
    text: postText,
    ...(labels ? { labels } : {}),
    ...(items.length > 0 ? { embedGallery: { $type: "app.bsky.draft.defs#draftEmbedGallery", items } } : {}),
    ...(video ? { embedVideos: [video] } : {}),
    ...(link ? { embedExternals: [{ $type: "app.bsky.draft.defs#draftEmbedExternal", uri: link }] } : {}),
    ...(quotedRecord
      ? {
          embedRecords: [
            {
              $type: "app.bsky.draft.defs#draftEmbedRecord",
              record: { uri: quotedRecord.uri, cid: quotedRecord.cid },
            },
          ],
        }
      : {}),
  };
}

/**
 * The record for the server, and the files that it names, for the device. It names the device whose files it needs: this
 * one, unless all of them still lie on the `device` that it comes from.
 */
export function buildDraftFromComposerSnapshot({
  posts,
  threadgateAllow,
  postgateEmbeddingRules,
  langs,
  device,
}: ComposerSnapshot): { draft: Draft; media: DraftMediaEntry[] } {
  const media: DraftMediaEntry[] = [];
  const draftPosts = posts.map((post) => buildDraftPostFromSnapshot(post, media));
  const needsOtherDevice = media.length === 0 && getLocalRefsFromDraft({ posts: draftPosts }).length > 0;
  const here = { deviceId: getDraftDeviceId(), deviceName: "Web" };
  const { deviceId, deviceName } = device && needsOtherDevice ? device : here;
  const draft: Draft = {
    $type: "app.bsky.draft.defs#draft",
    ...(deviceId ? { deviceId } : {}),
    ...(deviceName ? { deviceName } : {}),
    ...(langs ? { langs } : {}),
    posts: draftPosts,
    ...(threadgateAllow ? { threadgateAllow } : {}),
    ...(postgateEmbeddingRules?.length ? { postgateEmbeddingRules } : {}),
  };
  return { draft, media };
}
