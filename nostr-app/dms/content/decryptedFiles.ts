import { hexToBytes } from "@noble/hashes/utils.js";
import { base64 } from "@scure/base";
import type { DmMessage } from "../../services/database/records.ts";
import { getFirstTagValue } from "../../services/events/tags.ts";
import { BoundedMap } from "../../services/util/boundedMap.ts";
import { toHttpUrl } from "../../services/util/urlTests.ts";
import { TimeLimitError } from "../../services/util/withTimeLimit.ts";
import { decryptFile } from "./fileCipher.ts";

/** Files load by themselves up to this size. Strangers could send endless ones. */
const MAX_OWN_ACCORD_BYTES = 50 * 1024 * 1024;

/** A server that sends nothing for so long has forgotten the file. */
const SILENCE_LIMIT_MS = 30_000;

/** The file is too large to load by itself. */
export class LargeFileError extends Error {
  override name = "LargeFileError";
}

/** On how many places of the page each address shows. */
const shownCounts = new Map<string, number>();

/** Addresses of opened files by message id. */
export const decryptedFileUrlCache = new BoundedMap<string, string>({
  maxSize: 100,
  onDelete: (url) => shownCounts.has(url) || URL.revokeObjectURL(url),
});

/** What is on the page can be enlarged, played and saved, however many files were opened since. Returns what ends that. */
export function keepShownFile(url: string): () => void {
  shownCounts.set(url, (shownCounts.get(url) ?? 0) + 1);
  return () => {
    const count = (shownCounts.get(url) ?? 0) - 1;
    if (count > 0) return void shownCounts.set(url, count);
    shownCounts.delete(url);
    if (![...decryptedFileUrlCache.values()].includes(url)) URL.revokeObjectURL(url);
  };
}

const running = new Map<string, Promise<string>>();

/** The bytes of a file, as long as they keep coming. */
async function fetchBytes(address: string, maxBytes: number): Promise<Uint8Array<ArrayBuffer>> {
  const silence = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const waitAnew = () => {
    clearTimeout(timer);
    timer = setTimeout(
      () => silence.abort(new TimeLimitError("The server has stopped sending")),
      SILENCE_LIMIT_MS,
    );
  };
  waitAnew();
  try {
    const { signal } = silence;
    const response = await fetch(address, { credentials: "omit", referrerPolicy: "no-referrer", signal });
    if (!response.ok) throw new Error("Failed to fetch file");
    return await readBytes(response, maxBytes, waitAnew);
  } finally {
    clearTimeout(timer);
  }
}

async function readBytes(
  response: Response,
  maxBytes: number,
  onBytes: () => void,
): Promise<Uint8Array<ArrayBuffer>> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  const reader = response.body?.getReader();
  for (let part = await reader?.read(); reader && part && !part.done; part = await reader.read()) {
    onBytes();
    size += part.value.length;
    if (size > maxBytes) {
      await reader.cancel();
      throw new LargeFileError("The file is too large to load by itself");
    }
    chunks.push(part.value);
  }
  const bytes = new Uint8Array(size);
  let position = 0;
  for (const chunk of chunks) {
    bytes.set(chunk, position);
    position += chunk.length;
  }
  return bytes;
}

/**
 * The sender names the type. Only a type that can't run in this page may have an address of this page; a drawing that
 * can gets an address of its own world.
 */
function createAddress(bytes: ArrayBuffer, type: string): string {
  const isMedia = /^(?:image|video|audio)\//.test(type);
  if (isMedia && type.includes("xml")) return `data:${type};base64,${base64.encode(new Uint8Array(bytes))}`;
  return URL.createObjectURL(new Blob([bytes], { type: isMedia ? type : "application/octet-stream" }));
}

async function openFile({ id, content, decryptedRumor }: DmMessage, maxBytes: number): Promise<string> {
  const key = getFirstTagValue(decryptedRumor, "decryption-key");
  const nonce = getFirstTagValue(decryptedRumor, "decryption-nonce");
  const address = toHttpUrl(content);
  if (!key || !nonce || !address) throw new Error("The message names no file");
  const decrypted = await decryptFile(
    await fetchBytes(address, maxBytes),
    hexToBytes(key.toLowerCase()),
    hexToBytes(nonce.toLowerCase()),
  );
  const type = (getFirstTagValue(decryptedRumor, "file-type") ?? "").toLowerCase();
  const url = createAddress(decrypted, type);
  // Somebody shows the first one already.
  const first = decryptedFileUrlCache.get(id);
  if (first) {
    URL.revokeObjectURL(url);
    return first;
  }
  decryptedFileUrlCache.set(id, url);
  return url;
}

/** The address of the opened file. Whoever asks for the same message meanwhile gets the same one. */
export async function getDecryptedFileUrl(message: DmMessage, isWanted: boolean): Promise<string> {
  const known = decryptedFileUrlCache.get(message.id);
  if (known) return known;
  const name = `${message.id} ${isWanted}`;
  const opening =
    running.get(name) ??
    openFile(message, isWanted ? Number.POSITIVE_INFINITY : MAX_OWN_ACCORD_BYTES).finally(() =>
      running.delete(name),
    );
  running.set(name, opening);
  return opening;
}
