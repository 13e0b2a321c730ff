/*
 * Downloads a picked GIF and puts it into the form as a file that the server doesn't have yet. The
 * download is passed on as a promise, so it is already running when `appendAttachments` takes
 * over.
 */
import { t } from "../../core/i18n/t.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { fetchWhole } from "../../core/util/fetchWhole.ts";
import { randomId } from "../../core/util/randomId.ts";
import type { ComposeForm } from "../form/ComposeForm.ts";
import type { ComposeAttachment } from "../form/fields.ts";
import { getMediaLimits } from "../media/mediaTypes.ts";
import { alertLimit, appendAttachments } from "../media/prepareMediaFiles.ts";
import type { GIFChoice } from "./searchGIFs.ts";

const TIMEOUT_MS = 60_000;

/** Fetches a chosen GIF and attaches it like a file. */
export function attachGIF(form: ComposeForm, gif: GIFChoice): void {
  const { maxAttachments } = getMediaLimits();
  // Checked before `fetchGIF` is called, so a full form costs no download.
  if (form.state.mediaAttachments.length >= maxAttachments) alertLimit(maxAttachments);
  else void appendAttachments(form, [fetchGIF(gif)]);
}

function readFile(response: Response): Promise<ArrayBuffer> {
  // An error status doesn't make a fetch fail; without this the bytes of an error page would be
  // attached as the GIF.
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return response.arrayBuffer();
}

async function fetchGIF({ url, type, alt_text }: GIFChoice): Promise<ComposeAttachment> {
  const notice = showToastNotice({ text: t("Downloading GIF…"), duration: -1 });
  try {
    const options = { referrerPolicy: "no-referrer", limitMs: TIMEOUT_MS } as const;
    const fileData = await fetchWhole(url, readFile, options);
    const fileName = type === "video/mp4" ? "video.mp4" : "image.gif";
    const size = fileData.byteLength;
    // A null `id` marks a file without an upload, so `uid` has to identify it.
    return { uid: randomId(), fileData, fileName, type, size, id: null, description: alt_text };
  } catch (error) {
    showToastNotice(t("Failed to download GIF"));
    // Thrown on so that the promise given to `appendAttachments` rejects instead of yielding
    // undefined as an attachment.
    throw error;
  } finally {
    notice.hideToast();
  }
}
