import type { DetectedFacet } from "../../../core/richText/facetHelpers.ts";
import { getByteLength, graphemeCount } from "../../../core/utils.ts";
import type { DraftPost } from "../../../core/wire.ts";
import type { DraftImageItem, DraftVideoItem } from "../../../dataLayer/posting/drafts.ts";
import type { PickedGif, resolveRecordFromLink } from "../../../dataLayer/posting/embedHelpers.ts";
import { type LinkCard, trimPostText } from "../../../dataLayer/posting/postCreator.ts";
import type { VideoBlob } from "../../../network/videoUtils.ts";
import { MAX_VIDEO_ALT_TEXT_GRAPHEMES } from "../image-alt-text-dialog.ts";

export const MAX_POST_GRAPHEMES = 300;
/** Few texts reach it before the other limit: letters with many marks, and emoji that are made of several. */
const MAX_POST_BYTES = 3000;
const MAX_DRAFT_GRAPHEME_LENGTH = 1000;
const MAX_DRAFT_BYTES = 10_000;

export interface MediaEntry {
  file: File;
  /** Where the device keeps the file for the draft that holds it. */
  localRefPath?: string | undefined;
}

export interface ImageEntry extends MediaEntry {
  dataUrl: string;
  alt?: string;
}

export interface VideoEntry extends MediaEntry {
  /** An object address, released with the entry. */
  previewUrl: string;
  alt: string;
  aspectRatio: { width: number; height: number } | null;
  status: "uploading" | "processing" | "done" | "error";
  progress: number;
  jobId: string | null;
  blob: VideoBlob | null;
  error: string | null;
}

export type QuotedView = Awaited<ReturnType<typeof resolveRecordFromLink>>;
export interface RecordReference {
  uri: string;
  cid: string;
}

/** One post of the thread that is being written. Every change makes a copy. */
export interface PostState {
  readonly id: string;
  text: string;
  unresolvedFacets: readonly DetectedFacet[];
  images: readonly ImageEntry[];
  video: VideoEntry | null;
  gif: PickedGif | null;
  external: LinkCard | null;
  /** The link whose card is shown or loading. */
  externalLinkUrl: string | null;
  quotedRecord: QuotedView | null;
  /** The link whose record is quoted or loading. */
  quotedRecordUrl: string | null;
  /** Links that must not become a card or a quote; all copies of the post share the set. */
  readonly rejectedLinkEmbeds: Set<string>;
  /** Names the present choice of a video: what arrives for an earlier one is dropped. */
  videoToken: string | null;
  draftVideoCaptions: DraftVideoItem["captions"] | null;
  labels: DraftPost["labels"] | null;
  /** What the restored draft names and has not come back, or not yet; the next save hands it on. */
  unrestoredImages: readonly DraftImageItem[] | null;
  unrestoredVideo: DraftVideoItem | null;
  unrestoredQuote: RecordReference | null;
}

export function createPostState(initial: Partial<PostState> = {}): PostState {
  return {
    id: crypto.randomUUID(),
    text: "",
    unresolvedFacets: [],
    images: [],
    video: null,
    gif: null,
    external: null,
    externalLinkUrl: null,
    quotedRecord: null,
    quotedRecordUrl: null,
    rejectedLinkEmbeds: new Set(),
    videoToken: null,
    draftVideoCaptions: null,
    labels: null,
    unrestoredImages: null,
    unrestoredVideo: null,
    unrestoredQuote: null,
    ...initial,
  };
}

export function postHasContent({ text, images, video, gif, external, quotedRecord }: PostState): boolean {
  return text !== "" || images.length > 0 || Boolean(video || gif || external || quotedRecord);
}

/** Why a server would refuse the post, in words for its author. */
export function explainExcess({ text, video }: PostState): string | null {
  if (getByteLength(trimPostText(text)) > MAX_POST_BYTES) {
    return "Your post is too long: some of its characters take more room than others. Please shorten it.";
  }
  if (video && isLongerThan(video.alt, MAX_VIDEO_ALT_TEXT_GRAPHEMES)) {
    return `The alt text of your video is too long. Please shorten it to ${MAX_VIDEO_ALT_TEXT_GRAPHEMES} characters.`;
  }
  return null;
}

export const isTooLongForDraft = ({ text }: PostState): boolean =>
  isLongerThan(text, MAX_DRAFT_GRAPHEME_LENGTH) || getByteLength(text) > MAX_DRAFT_BYTES;

/** Counting is slow for long texts, and a text is never shorter than its graphemes. */
export const isLongerThan = (text: string, limit: number): boolean =>
  text.length > limit && graphemeCount(text) > limit;
