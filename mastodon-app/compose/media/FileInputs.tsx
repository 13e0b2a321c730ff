import { forwardRef } from "preact/compat";
import type { ComposeAttachment } from "../form/fields.ts";
import { alertLimit, readFile } from "./prepareMediaFiles.ts";

interface InputProps {
  hidden?: boolean;
  disabled?: boolean;
  supportedMimeTypes: readonly string[] | undefined;
  /** Gets what is to stand behind the present ones, once it has been read; resolves then. */
  onAttach: (coming: readonly Promise<ComposeAttachment>[]) => Promise<void>;
}

/** Whether a file field can lead to the camera. */
export const hasCamera = () => "capture" in HTMLInputElement.prototype;

/** Only Safari on phones offers the choice between a photo and a film. */
function isAppleSafari(): boolean {
  const { userAgent } = navigator;
  return /iPad|iPhone|iPod/.test(userAgent) && /^(?!.*(Chrome|Android)).*Safari/.test(userAgent);
}

/** Takes one photo or film. */
export const CameraInput = forwardRef<HTMLInputElement, InputProps>(function CameraInput(
  { supportedMimeTypes = ["image/*", "video/*"], onAttach, ...attributes },
  ref,
) {
  const types = isAppleSafari()
    ? supportedMimeTypes
    : supportedMimeTypes.filter((type) => !type.startsWith("image/"));
  return (
    <input
      {...attributes}
      ref={ref}
      type="file"
      accept={types.join(",")}
      capture="environment"
      onChange={async ({ currentTarget: input }) => {
        const [file] = input.files ?? [];
        if (file) await onAttach([readFile(file)]);
        input.value = "";
      }}
    />
  );
});

export interface FilePickerInputProps extends InputProps {
  maxMediaAttachments: number;
  mediaAttachments: readonly ComposeAttachment[];
}

/** Chooses files of this device. */
export const FilePickerInput = forwardRef<HTMLInputElement, FilePickerInputProps>(function FilePickerInput(
  { supportedMimeTypes, maxMediaAttachments, mediaAttachments, onAttach, ...attributes },
  ref,
) {
  const room = maxMediaAttachments - mediaAttachments.length;
  return (
    <input
      {...attributes}
      ref={ref}
      type="file"
      accept={supportedMimeTypes?.join(",")}
      multiple={room >= 2}
      onChange={async ({ currentTarget: input }) => {
        const files = [...(input.files ?? [])];
        if (files.length > room) alertLimit(maxMediaAttachments);
        else await onAttach(files.map(readFile));
        input.value = "";
      }}
    />
  );
});
