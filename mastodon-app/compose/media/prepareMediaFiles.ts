import { takesMediaWithPolls } from "../../core/api/features.ts";
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { t } from "../../core/i18n/t.ts";
import { askUntilBack } from "../../core/util/leftPage.ts";
import { randomId } from "../../core/util/randomId.ts";
import type { ComposeForm } from "../form/ComposeForm.ts";
import type { ComposeAttachment } from "../form/fields.ts";
import { getMediaLimits, isMimeTypeSupported } from "./mediaTypes.ts";

export async function readFile(file: File): Promise<ComposeAttachment> {
  return {
    uid: randomId(),
    fileData: await askUntilBack(() => file.arrayBuffer()),
    fileName: file.name,
    type: file.type,
    size: file.size,
    id: null,
    description: null,
  };
}

export function alertLimit(maxMediaAttachments: number): void {
  alert(
    t(
      "{maxMediaAttachments, plural, one {You can only attach up to 1 file.} other {You can only attach up to # files.}}",
      { maxMediaAttachments },
    ),
  );
}

function alertUnsupported(files: readonly File[]): void {
  const names = files.map(({ name }) => name);
  const list = new Intl.ListFormat(getInterfaceLanguage()).format(names);
  alert(
    t("{0, plural, one {File {1} is not supported.} other {Files {2} are not supported.}}", [
      files.length,
      names[0],
      list,
    ]),
  );
}

/** Reads the files that the server takes, as many as there is room for, and says what is wrong with the others. */
export function prepareMediaFiles(
  files: readonly File[],
  presentCount: number,
): Promise<ComposeAttachment>[] {
  const { supportedMimeTypes, maxAttachments } = getMediaLimits();
  const supported = files.filter(({ type }) => isMimeTypeSupported(type, supportedMimeTypes));
  if (supported.length < files.length) alertUnsupported(files.filter((file) => !supported.includes(file)));
  const room = Math.max(0, maxAttachments - presentCount);
  if (supported.length > room) alertLimit(maxAttachments);
  return supported.slice(0, room).map(readFile);
}

/**
 * Puts records behind those that are there once they have come. What can't be had adds nothing.
 * @param onMissing is called for that, except while the post waits for them: whoever sends it says so then.
 */
export async function appendAttachments(
  form: ComposeForm,
  coming: readonly Promise<ComposeAttachment>[],
  onMissing?: () => void,
): Promise<void> {
  const { maxAttachments } = getMediaLimits();
  if (coming.length > 0 && form.state.poll && !takesMediaWithPolls()) {
    alert(t("Your server takes either media or a poll, not both."));
    return;
  }
  const arrival = Promise.allSettled(coming).then((results) => {
    const added = results.flatMap((result) => (result.status === "fulfilled" ? result.value : []));
    form.change({
      mediaAttachments: [...form.state.mediaAttachments, ...added].slice(0, maxAttachments),
    });
    const isComplete = added.length === results.length;
    if (!isComplete && form.state.loadState !== "loading") onMissing?.();
    return isComplete;
  });
  form.expectArrival(arrival);
  await arrival;
}

/** Attaches files of this device. Some can't be read: too large for the browser, or not really there. */
export const appendFiles = (
  form: ComposeForm,
  coming: readonly Promise<ComposeAttachment>[],
): Promise<void> =>
  appendAttachments(form, coming, () =>
    alert(t("Attachment #{i} failed", { i: form.state.mediaAttachments.length + 1 })),
  );

/** For files that arrive by themselves: pasted, dropped or shared. */
export const attachFiles = (form: ComposeForm, files: readonly File[]): Promise<void> =>
  appendFiles(form, prepareMediaFiles(files, form.state.mediaAttachments.length));
