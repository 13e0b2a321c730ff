import { useCallback, useEffect, useRef, useState } from "react";
import { useIsShown } from "../../accounts/forms/useIsShown.ts";
import { toastUploadError } from "../../compose/uploads/toastUploadError.ts";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { MAKER_BLOSSOM_SERVER_URL } from "../../services/constants/urls.ts";
import { unsentFiles } from "../../services/database/unsentFiles.ts";
import { mediaUploadService } from "../../services/singletons.ts";
import { isMobileDevice } from "../../services/util/device.ts";
import { goOnAfterLeaving } from "../../services/util/leftPage.ts";
import { runWhenIdle } from "../../services/util/runWhenIdle.ts";
import { encryptFile } from "../content/fileCipher.ts";
import { getFileType } from "../content/getFileEnding.ts";
import { keepFiles, readKeptFiles } from "./keptFiles.ts";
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

/** Files are encrypted as a whole. Beyond this size a phone would end the page for want of memory. */
const MAX_PHONE_FILE_MB = 200;
const isTooLarge = ({ size }: File) => isMobileDevice() && size > MAX_PHONE_FILE_MB * 1024 * 1024;

/** Of all files since the page began. Two pages of one conversation can be open: each has its own. */
const knownIds = new Set<string>();

function createAttachment(id: string, file: File): DmAttachment {
  knownIds.add(id);
  return {
    id,
    file,
    previewUrl: URL.createObjectURL(file),
    mimeType: getFileType(file),
    progress: 0,
    cancel: () => {},
  };
}

/** Files that wait for their writer to come back, by conversation. */
const leftBehind = new Map<string, DmAttachment[]>();

/**
 * The files of a message that is being written. Each is encrypted and uploaded as soon as it is chosen. They outlive the
 * page and the browser, as the text does.
 */
export function useAttachments(writer: string, peer: string) {
  const conversation = `${writer} ${peer}`;
  const [attachments, setAttachments] = useState<DmAttachment[]>([]);
  const getAttachments = useLatest(attachments);
  const isShown = useIsShown();
  const queue = useRef<Promise<void>>(Promise.resolve());
  /** Whether those of an earlier page are among them. */
  const isComplete = useRef(false);
  /** Those of this page alone. */
  const keptIds = useRef<readonly string[]>([]);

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

  /** One after another, so that a slow line finishes the first early. */
  const start = useCallback(
    (entries: readonly DmAttachment[]) => {
      for (const { id, file } of entries) {
        const controller = new AbortController();
        const { signal } = controller;
        change(id, { progress: 0, cancel: () => controller.abort() });
        queue.current = queue.current.then(async () => {
          if (signal.aborted) return;
          try {
            const uploaded = await goOnAfterLeaving(
              () => upload(file, signal, (progress) => change(id, { progress })),
              () => signal.aborted,
            );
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
    [change, remove],
  );

  useEffect(() => {
    let isWanted = true;
    function takeUp(found: DmAttachment[]): void {
      setAttachments((all) => [...found, ...all]);
      // The page is drawn first. By then some may have been taken out.
      runWhenIdle(() => {
        const isThere = ({ id }: DmAttachment) => getAttachments().some((entry) => entry.id === id);
        if (isShown()) start(found.filter((entry) => !entry.uploaded && isThere(entry)));
      });
    }
    async function takeUpKept(): Promise<void> {
      const files = await readKeptFiles(conversation, knownIds);
      if (!isWanted) return;
      isComplete.current = true;
      takeUp(files.map(([id, file]) => createAttachment(id, file)));
    }
    const left = leftBehind.get(conversation) ?? [];
    leftBehind.delete(conversation);
    keptIds.current = left.map(({ id }) => id);
    takeUp(left);
    takeUpKept().catch((error: unknown) =>
      console.warn("[storage] files of an unsent message could not be read:", error),
    );
    return () => {
      isWanted = false;
      isComplete.current = false;
      const left = getAttachments();
      for (const { cancel } of left) cancel();
      // What could not be sent may have come back meanwhile.
      if (left.length > 0) leftBehind.set(conversation, [...(leftBehind.get(conversation) ?? []), ...left]);
    };
  }, [conversation, start, getAttachments, isShown]);

  useEffect(() => {
    if (!isComplete.current) return;
    keepFiles(conversation, attachments, keptIds.current);
    keptIds.current = attachments.map(({ id }) => id);
  }, [conversation, attachments]);

  return {
    attachments,
    setAttachments,

    attach(files: readonly File[]): void {
      const accepted = files.filter((file) => !isTooLarge(file));
      if (accepted.length < files.length) {
        toastUploadError(lookupMessage("Files must be {{size}} MB or smaller", { size: MAX_PHONE_FILE_MB }));
      }
      const added = accepted.map((file) => createAttachment(unsentFiles.createId(writer), file));
      setAttachments((all) => [...all, ...added]);
      start(added);
    },

    /** Puts back what could not be sent, before what was chosen since. */
    restore(files: readonly DmAttachment[]): void {
      const restored = files.map((entry) => ({ ...entry, previewUrl: URL.createObjectURL(entry.file) }));
      if (isShown()) setAttachments((all) => [...restored, ...all]);
      else leftBehind.set(conversation, [...restored, ...(leftBehind.get(conversation) ?? [])]);
    },

    remove(id: string): void {
      getAttachments()
        .find((entry) => entry.id === id)
        ?.cancel();
      remove(id);
    },
  };
}
