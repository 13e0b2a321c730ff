import { loadUntilBack } from "../utils/waiting/untilBack.ts";

/** A file where only bytes can be stored: in Safari's private windows. */
interface FileBytes {
  bytes: ArrayBuffer;
  name: string;
  type: string;
}
export type StoredFile = Blob | FileBytes;

/** Hands `put` the file, or what stands for it where the platform refuses that. */
export function putFile(file: Blob, put: (stored: StoredFile) => Promise<unknown>): Promise<void> {
  return loadUntilBack(async () => {
    try {
      await put(file);
    } catch (error) {
      if (!(error instanceof DOMException) || error.name !== "UnknownError") throw error;
      const name = file instanceof File ? file.name : "";
      await put({ bytes: await file.arrayBuffer(), name, type: file.type });
    }
  });
}

export const toFile = (stored: StoredFile): Blob =>
  stored instanceof Blob ? stored : new File([stored.bytes], stored.name, { type: stored.type });
