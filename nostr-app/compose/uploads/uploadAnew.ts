import { fetchImageFile } from "../../notes/media/pictures/saveImage.ts";
import type { MediaAuthor } from "../../services/media/mediaUploadService.ts";
import { mediaUploadService } from "../../services/singletons.ts";
import { collectImetaTags } from "../editor/draftAssets.ts";
import { getErrorText } from "./uploadPlaceholders.ts";

/** Long enough for a film. */
const DOWNLOAD_TIMEOUT_MS = 5 * 60_000;

/**
 * The text for this author to post. The address of a file can name whoever has uploaded it: each gets another one. Where
 * nobody knows who that was, it counts as the owner of the text.
 */
export async function uploadAnew(text: string, author: MediaAuthor, ownerPubkey: string): Promise<string> {
  let changed = text;
  for (const [url, tag] of Object.entries(collectImetaTags(text))) {
    // Only of uploaded files the hash is known.
    const isUpload = tag.some((entry) => entry.startsWith("x "));
    const uploader = mediaUploadService.getUploader(url) ?? ownerPubkey;
    if (!isUpload || uploader === author.pubkey) continue;
    try {
      const { file } = await fetchImageFile(url, AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS));
      const uploaded = await mediaUploadService.upload(file, { getAuthor: async () => author });
      changed = changed.replaceAll(url, uploaded.url);
    } catch (error) {
      throw new Error(getErrorText(url), { cause: error });
    }
  }
  return changed;
}
