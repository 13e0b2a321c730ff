import { useCallback, useEffect, useRef, useState } from "react";
import { toastUploadError } from "../../compose/uploads/toastUploadError.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { MAKER_BLOSSOM_SERVER_URL } from "../../services/constants/urls.ts";
import { mediaUploadService } from "../../services/singletons.ts";
import { encryptFile } from "../content/fileCipher.ts";
import { probeMediaInfo } from "./probeMediaInfo.ts";

/** What a file message says of an uploaded file. */
export interface UploadedAttachment {
  url: string;
  encryptionKey: Uint8Array;
  encryptionNonce: Uint8Array;
  originalHash: string;
  dim?: string;
  thumbHash?: string;
  size: number;
}

/** A file that goes along with the next message. */
export interface DmAttachment {
  id: string;
  /** As it was chosen. */
  file: File;
  previewUrl: string;
  mimeType: string;
  /** Percent. */
  progress: number;
  cancel: () => void;
  /** Once a media server has it. */
  uploaded?: UploadedAttachment;
}

async function upload(
  file: File,
  signal: AbortSignal,
  onProgress: (percent: number) => void,
): Promise<UploadedAttachment> {
  const info = await probeMediaInfo(file);
  const { encryptedBlob, key, nonce, originalHash } = await encryptFile(file);
  const encrypted = new File([encryptedBlob], "file", { type: "application/octet-stream" });
  const { url } = await mediaUploadService.upload(encrypted, {
    onProgress,
    signal,
    fallbackBlossomServer: MAKER_BLOSSOM_SERVER_URL,
  });
  return { url, encryptionKey: key, encryptionNonce: nonce, originalHash, size: file.size, ...info };
}

let lastId = 0;

/** The files of a message that is being written. Each is encrypted and uploaded as soon as it is chosen. */
export function useAttachments() {
  const [attachments, setAttachments] = useState<DmAttachment[]>([]);
  const getAttachments = useLatest(attachments);
  const queue = useRef<Promise<void>>(Promise.resolve());

  const change = useCallback(
    (id: string, part: Partial<DmAttachment>) =>
      setAttachments((all) => all.map((entry) => (entry.id === id ? { ...entry, ...part } : entry))),
    [],
  );

  const remove = useCallback((id: string) => {
    setAttachments((all) => {
      const removed = all.find((entry) => entry.id === id);
      if (removed) URL.revokeObjectURL(removed.previewUrl);
      return all.filter((entry) => entry.id !== id);
    });
  }, []);

  useEffect(
    () => () => {
      for (const { cancel, previewUrl } of getAttachments()) {
        cancel();
        URL.revokeObjectURL(previewUrl);
      }
    },
    [getAttachments],
  );

  return {
    attachments,
    setAttachments,

    /** One after another, so that a slow line finishes the first early. */
    attach(files: readonly File[]): void {
      const added = files.map((file) => {
        const controller = new AbortController();
        const entry: DmAttachment = {
          id: `attachment-${++lastId}`,
          file,
          previewUrl: URL.createObjectURL(file),
          mimeType: file.type,
          progress: 0,
          cancel: () => controller.abort(),
        };
        return { entry, signal: controller.signal };
      });
      setAttachments((all) => [...all, ...added.map(({ entry }) => entry)]);
      for (const { entry, signal } of added) {
        const { id, file } = entry;
        queue.current = queue.current.then(async () => {
          if (signal.aborted) return;
          try {
            const uploaded = await upload(file, signal, (progress) => change(id, { progress }));
            change(id, { uploaded, progress: 100 });
          } catch (error) {
            if (signal.aborted) return;
            console.error("Error uploading file", error);
            toastUploadError(error);
            remove(id);
          }
        });
      }
    },

    remove(id: string): void {
      getAttachments()
        .find((entry) => entry.id === id)
        ?.cancel();
      remove(id);
    },
  };
}
