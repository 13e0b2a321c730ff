/*
 * Draws one file of the post with its preview, description, remove button and any size warning,
 * and a sheet for editing it at a larger size. The description isn't kept here: typed, read and
 * generated text all leave through onDescriptionChange and return in the attachment prop. A
 * picture without an id or description is read for a text once, when the component mounts, while
 * generate asks a service on demand. Both hold state at "loading", which disables the field, and
 * both drop their result once the controller in end is aborted at unmount.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { supportsFeature } from "../../core/api/features.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { showToastNotice, type ToastHandle } from "../../core/kit/toasts/showToastNotice.ts";
import { states } from "../../core/state/states.ts";
import { fetchWhole } from "../../core/util/fetchWhole.ts";
import { wait } from "../../core/util/wait.ts";
import type { ComposeAttachment } from "../form/fields.ts";
import { createFile } from "../send/uploadMedia.ts";
import { GeneratorMenu } from "./GeneratorMenu.tsx";
import { canGenerateDescription, generateDescription } from "./generateDescription.ts";
import { getDimensionWarning, getSizeWarning } from "./limitWarnings.ts";
import { MediaPreview, usePreview } from "./MediaPreview.tsx";
import { getMediaKind, getMediaLimits } from "./mediaTypes.ts";
import { readImageDescription } from "./readImageDescription.ts";
import "./MediaAttachment.css";

const WARNING_MS = 10_000;
const FOCUS_DELAY_MS = 100;
/** The code that reads pictures may be slow to come; then people write for themselves. */
const LONGEST_READ_MS = 5000;
const LONGEST_FETCH_MS = 60_000;

export interface MediaAttachmentProps {
  attachment: ComposeAttachment;
  disabled: boolean;
  /** The language of the post */
  lang: string;
  supportedMimeTypes?: readonly string[];
  descriptionLimit?: number;
  onDescriptionChange: (description: string) => void;
  onRemove: () => void;
}

const getPlaceholder = (kind: string) =>
  kind === "image"
    ? t("Image description")
    : kind === "audio"
      ? t("Audio description")
      : t("Video description");

const getTitle = (kind: string) =>
  kind === "image"
    ? t("Edit image description")
    : kind === "audio"
      ? t("Edit audio description")
      : t("Edit video description");

/** A file of the post with its description. */
export function MediaAttachment(props: MediaAttachmentProps) {
  const { attachment, disabled, lang, supportedMimeTypes, descriptionLimit = 1500 } = props;
  const { id, type, description } = attachment;
  const kind = getMediaKind(type, supportedMimeTypes);
  // Warnings are for files whose own byte size is known; a size of 0 counts as unknown.
  const isLocal = Boolean(attachment.size ?? attachment.file?.size);
  const { mediaAltGenerator } = useSnapshot(states.settings);
  const url = usePreview(attachment);
  // Only null means that nobody has set a description yet; an empty string doesn't start the
  // reading.
  const mayDescribeItself = type.startsWith("image/") && !id && description === null;
  // From the first drawing: a field that is closed a moment later would swallow what somebody has begun to type.
  const [state, setState] = useState<"default" | "loading">(mayDescribeItself ? "loading" : "default");
  // Worked out once, at the first drawing; noteSize may replace it when the preview reports its
  // dimensions.
  const [warning, setWarning] = useState(() => (isLocal ? getSizeWarning(attachment, kind) : undefined));
  const [isOpen, setOpen] = useState(false);
  const warningToast = useRef<ToastHandle | undefined>(undefined);
  const end = useRef(new AbortController());
  // What is read or generated belongs to this file and this handler, not to a place in the list.
  const newest = useRef(props);
  // Renewed at every drawing, so that a promise begun earlier sees the present description and
  // calls the present handler.
  newest.current = props;

  useEffect(() => {
    const { signal } = end.current;
    const file = mayDescribeItself && createFile(attachment);
    // This is also reached when createFile gives nothing although state began as "loading";
    // without the reset the field would stay disabled.
    if (!file) setState("default");
    else {
      // The race limits the waiting, not the reading: a text that comes after five seconds is
      // ignored, because the race has been settled by then.
      void Promise.race([readImageDescription(file), wait(LONGEST_READ_MS)]).then((found) => {
        if (signal.aborted) return;
        // The description is checked again because it may have changed during the reading.
        // Anything but null, even an empty text, wins over what was found.
        if (found && newest.current.attachment.description === null)
          newest.current.onDescriptionChange(found);
        setState("default");
      });
    }
    // With the empty dependency list this runs at unmount alone. It cancels a request that
    // generate has under way; the reading above isn't given the signal, so its result is merely
    // dropped.
    return () => end.current.abort();
  }, []);

  // Uses the file that createFile makes from the record, else fetches the one behind the preview's
  // address. Unlike the reading at mount, it replaces a description that is already there.
  async function generate(language?: string) {
    const file = createFile(attachment) ?? (await fetchFile(url));
    // State hasn't been touched yet, so leaving here needs no reset.
    if (!file) return;
    setState("loading");
    const { signal } = end.current;
    const generated = await generateDescription(file, language, signal);
    if (signal.aborted) return;
    // Undefined means failure, of which generateDescription has told the user itself; the present
    // text then stays.
    if (generated !== undefined) newest.current.onDescriptionChange(generated);
    setState("default");
  }

  function noteSize(width: number, height: number) {
    const { imageMatrixLimit, videoMatrixLimit } = getMediaLimits();
    // Whatever isn't an image, a "gifv" too, is held against the limit for videos.
    const found = getDimensionWarning(width, height, kind === "image" ? imageMatrixLimit : videoMatrixLimit);
    // There is room for one warning: a finding about dimensions replaces one about bytes, and no
    // finding leaves the earlier one in place.
    if (isLocal && found) setWarning(found);
  }

  // A file without an id can still be described freely. One that has an id needs a server with a
  // feature for changing it; otherwise the text is shown as a fixed paragraph.
  const canDescribe =
    !id || supportsFeature("@mastodon") || supportsFeature("@gotosocial/edit-media-attributes");
  // The same field is drawn in the list and, while it is open, in the sheet. Both take their value
  // from the attachment, so they can't drift apart.
  const field = canDescribe ? (
    <textarea
      class="media-description"
      placeholder={getPlaceholder(kind)}
      aria-label={getPlaceholder(kind)}
      autoCapitalize="sentences"
      dir="auto"
      lang={lang}
      spellcheck
      maxLength={descriptionLimit}
      rows={3}
      disabled={disabled || state === "loading"}
      value={description ?? ""}
      onInput={({ currentTarget }) => props.onDescriptionChange(currentTarget.value)}
    />
  ) : (
    <p class="media-description is-fixed" title={description ?? undefined}>
      <span class="tag">{t("Uploaded")}</span>{" "}
      {description ? <span dir="auto">{description}</span> : <i>{t("No description")}</i>}
    </p>
  );

  return (
    <div class="media-attachment">
      <button
        type="button"
        class="media-preview"
        title={getTitle(kind)}
        aria-label={getTitle(kind)}
        onClick={() => setOpen(true)}
      >
        <MediaPreview kind={kind} url={url} onSize={noteSize} />
        {kind === "audio" && <Icon icon="speak" size="xl" />}
      </button>
      {field}
      <span class="media-aside">
        <button
          type="button"
          class="icon-btn"
          disabled={disabled}
          title={t("Remove")}
          onClick={props.onRemove}
        >
          <Icon icon="x" alt={t("Remove")} />
        </button>
        {warning && (
          <button
            type="button"
            class="icon-btn media-warning"
            title={warning}
            onClick={() => {
              // Hides the notice of an earlier click first, or repeated clicks would pile up
              // copies of it.
              warningToast.current?.hideToast();
              warningToast.current = showToastNotice({ text: warning, duration: WARNING_MS });
            }}
          >
            <Icon icon="alert" alt={t("Error")} />
          </button>
        )}
        <Loader hidden={state !== "loading"} />
      </span>
      {isOpen && (
        <ModalSheet onClose={() => setOpen(false)}>
          {/* What is typed is in the post at once, so the sheet may close at any time. */}
          <Sheet
            class="media-sheet"
            title={getTitle(kind)}
            onClose={() => setOpen(false)}
            onInput={(event) => event.stopPropagation()}
          >
            <div class="media-preview-large">
              <MediaPreview kind={kind} url={url} isLarge />
            </div>
            <FocusedField>{field}</FocusedField>
            <footer class="media-sheet-foot">
              {mediaAltGenerator && canDescribe && canGenerateDescription(type) && (
                <GeneratorMenu
                  lang={lang}
                  disabled={state === "loading"}
                  onGenerate={(language) => void generate(language)}
                />
              )}
              <Loader hidden={state !== "loading"} />
              <button
                type="button"
                class="btn primary"
                disabled={state === "loading"}
                onClick={() => setOpen(false)}
              >
                {t("Done")}
              </button>
            </footer>
          </Sheet>
        </ModalSheet>
      )}
    </div>
  );
}

async function fetchFile(url: string | undefined): Promise<File | undefined> {
  if (!url) return undefined;
  try {
    const blob = await fetchWhole(url, (answer) => answer.blob(), { limitMs: LONGEST_FETCH_MS });
    return new File([blob], "upload", { type: blob.type });
  } catch {
    // A failed fetch ends like a missing address, so generate has one case to check.
    return undefined;
  }
}

/**
 * Moves the focus into the textarea shortly after the sheet has opened. Where the description is
 * fixed there is no textarea, and nothing happens.
 */
function FocusedField({ children }: { children: preact.ComponentChildren }) {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const timer = setTimeout(() => box.current?.querySelector("textarea")?.focus(), FOCUS_DELAY_MS);
    // Closing the sheet within the delay cancels the timer.
    return () => clearTimeout(timer);
  }, []);
  return <div ref={box}>{children}</div>;
}
