import { type ChangeEvent, type ReactNode, useRef } from "react";
import type { MediaUploadOptions, MediaUploadResult } from "../../services/media/mediaUploadService.ts";
import { mediaUploadService } from "../../services/singletons.ts";
import { toastUploadError } from "./toastUploadError.ts";

interface UploaderProps extends Pick<MediaUploadOptions, "getAuthor"> {
  /** What opens the choice of files when it is pressed. */
  children: ReactNode;
  onUploadSuccess: (result: MediaUploadResult, file: File) => void;
  onUploadStart?: ((file: File, cancel: () => void) => void) | undefined;
  /** Whether it has been uploaded or not. */
  onUploadEnd?: ((file: File) => void) | undefined;
  /** Gets whole percents. */
  onProgress?: ((file: File, percent: number) => void) | undefined;
  className?: string;
  accept?: string;
  multiple?: boolean;
  /** Gives what is wrong with a file, if anything. */
  validateFile?: (file: File) => string | undefined;
}

/** Puts files that the user chooses on a media server, one after another. */
export function Uploader(props: UploaderProps) {
  const { children, className, accept = "image/*", multiple = true, validateFile } = props;
  const { getAuthor, onUploadSuccess, onUploadStart, onUploadEnd, onProgress } = props;
  const input = useRef<HTMLInputElement>(null);

  function isAccepted(file: File): boolean {
    const refusal = validateFile?.(file);
    if (refusal) toastUploadError(refusal);
    return !refusal;
  }
  async function handleFiles({ target }: ChangeEvent<HTMLInputElement>) {
    const files = [...(target.files ?? [])].filter(isAccepted);
    // The same file can be chosen again.
    target.value = "";
    const uploads = files.map((file) => {
      const controller = new AbortController();
      onUploadStart?.(file, () => controller.abort());
      return { file, signal: controller.signal };
    });
    for (const { file, signal } of uploads) {
      try {
        const result = await mediaUploadService.upload(file, {
          getAuthor,
          onProgress: (percent) => onProgress?.(file, percent),
          signal,
        });
        onUploadSuccess(result, file);
      } catch (error) {
        console.error("Error uploading file", error);
        toastUploadError(error);
      }
      onUploadEnd?.(file);
    }
  }
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button inside is what is pressed */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above */}
      <div className={className} onClick={() => input.current?.click()}>
        {children}
      </div>
      <input ref={input} type="file" hidden accept={accept} multiple={multiple} onChange={handleFiles} />
    </>
  );
}
