import { MastoHttpError, type mastodon } from "masto";
import { wait } from "../../core/util/wait.ts";
import type { ComposeForm } from "../form/ComposeForm.ts";
import type { ComposeAttachment } from "../form/fields.ts";

const SHORTEST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 10_000;
/** Long films take a server minutes. */
const LONGEST_PROCESSING_MS = 600_000;
/** Servers delete what belongs to no post after about a day. */
const LONGEST_KEPT_MS = 12 * 3_600_000;

/** Tells for each file that did not get through why, by its place in the list. */
export class UploadError extends Error {
  override name = "UploadError";
  readonly failures: ReadonlyMap<number, unknown>;

  constructor(failures: ReadonlyMap<number, unknown>) {
    super("Some media could not be uploaded");
    this.failures = failures;
  }
}

export interface UploadDeps {
  masto: mastodon.rest.Client;
  /** Whether the composer still wants to send. */
  isWanted(): boolean;
}

/** A file as the server or a service gets it. */
export function createFile({ fileData, file, fileName, type }: ComposeAttachment): File | undefined {
  if (fileData) return new File([fileData], fileName || "upload", { type });
  return file;
}

/** Takes what has become of one file into the form, wherever in the list it is by now. */
export function changeAttachment(form: ComposeForm, uid: string, changes: Partial<ComposeAttachment>): void {
  form.change({
    mediaAttachments: form.state.mediaAttachments.map((each) =>
      each.uid === uid ? { ...each, ...changes } : each,
    ),
  });
}

/**
 * Brings all files of the form to the server side by side, with their descriptions, and waits until it can post them.
 */
export async function uploadMedia(form: ComposeForm, deps: UploadDeps): Promise<void> {
  const { mediaAttachments } = form.state;
  const results = await Promise.allSettled(mediaAttachments.map((each) => uploadOne(form, each, deps)));
  const failures = new Map(
    results.flatMap((result, place) =>
      result.status === "rejected" ? [[place, result.reason] as const] : [],
    ),
  );
  if (failures.size > 0) throw new UploadError(failures);
}

async function uploadOne(form: ComposeForm, attachment: ComposeAttachment, deps: UploadDeps): Promise<void> {
  const { masto } = deps;
  const { uid, description } = attachment;
  const { uploadedAt = Infinity } = attachment;
  let { id, isProcessing } = attachment;
  if (!id || Date.now() - uploadedAt > LONGEST_KEPT_MS) {
    const file = createFile(attachment);
    // The client's own waiting ends too early for long films, and then loses their id.
    const params = { file: file ?? "", description, skipPolling: true } as const;
    const media = await masto.v2.media.create(params);
    // Without an id there is nothing that could be posted, whatever the answer says.
    if (!media?.id) throw new Error("");
    id = media.id;
    isProcessing = !media.url;
    changeAttachment(form, uid, {
      id,
      isProcessing,
      uploadedAt: Date.now(),
      uploadedDescription: description,
    });
  } else if (!form.request.editStatus && description !== attachment.uploadedDescription) {
    await describeMedia(form, { ...attachment, id }, deps);
  }
  if (isProcessing) await waitUntilProcessed(form, { uid, id }, deps);
}

async function describeMedia(
  form: ComposeForm,
  { uid, id, description }: ComposeAttachment & { id: string },
  { masto }: UploadDeps,
): Promise<void> {
  try {
    await masto.v1.media.$select(id).update({ description: description ?? "" });
  } catch (error) {
    const isMissing = error instanceof MastoHttpError && error.statusCode === 404;
    // It belongs to a post by now, whose edit brings the description.
    if (isMissing && form.state.openTries.length > 0) return;
    // Or the server has forgotten it, as it does after a day; the next try sends it again.
    if (isMissing) changeAttachment(form, uid, { id: null });
    throw error;
  }
  changeAttachment(form, uid, { uploadedDescription: description });
}

async function waitUntilProcessed(
  form: ComposeForm,
  { uid, id }: { uid: string; id: string },
  { masto, isWanted }: UploadDeps,
): Promise<void> {
  const start = performance.now();
  while (isWanted()) {
    const media = await masto.v1.media
      .$select(id)
      .fetch()
      .catch((error: unknown) => {
        // What the server can't process, or has forgotten, has to be sent again.
        if (error instanceof MastoHttpError && error.statusCode < 500 && error.statusCode !== 429) {
          changeAttachment(form, uid, { id: null, isProcessing: false });
        }
        throw error;
      });
    if (media.url) {
      changeAttachment(form, uid, { isProcessing: false });
      return;
    }
    const waitedMs = performance.now() - start;
    if (waitedMs > LONGEST_PROCESSING_MS) throw new Error("The server takes too long to process it");
    // Many servers take one question a second for a few minutes only, and then answer none.
    await wait(Math.min(Math.max(waitedMs / 10, SHORTEST_PAUSE_MS), LONGEST_PAUSE_MS));
  }
}
