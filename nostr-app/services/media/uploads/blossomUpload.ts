import { base64 } from "@scure/base";
import type { NostrEvent } from "nostr-tools/core";
import { BlobsAuth } from "nostr-tools/kinds";
import { DEFAULT_BLOSSOM_SERVERS } from "../../constants/urls.ts";
import { createDraftEvent, type DraftEvent } from "../../events/draftEvent.ts";
import { isObject, parseJson, readTexts } from "../../settings/formats.ts";
import { readText } from "../../util/readText.ts";
import {
  describeRejectedUpload,
  NO_PREFLIGHT_STATUSES,
  NoUploadAnswerError,
} from "../../util/uploadErrors.ts";
import { TimeLimitError, withTimeLimit } from "../../util/withTimeLimit.ts";
import { sendWatched } from "./sendWatched.ts";
import {
  ask,
  checkAborted,
  checkFileUrl,
  createAbortError,
  hashFile,
  isAbort,
  PATIENT_TIME_LIMIT_MS,
  type UploadedFile,
  type UploadWatcher,
} from "./uploadRequests.ts";

const AUTHORIZATION_SECONDS = 3600;
/** A server that doesn't answer must not keep the next one from being tried. The first such one is asked again after all. */
const PREFLIGHT_TIME_LIMIT_MS = 10_000;
/** Copies that take longer go on behind the scenes. */
const MIRRORING_TIME_LIMIT_MS = 10_000;

/** Of the progress; the rest comes once others have a copy. */
const SENT_SHARE = 0.8;

export const UPLOAD_DESCRIPTION = "Uploading media file";

/** The file, and what every request about it carries. */
interface Blossom {
  file: File;
  sha256: string;
  headers: Record<string, string>;
}

async function authorize(file: File, sign: (draft: DraftEvent) => Promise<NostrEvent>): Promise<Blossom> {
  const sha256 = await hashFile(file);
  const draft = createDraftEvent(BlobsAuth, [], UPLOAD_DESCRIPTION);
  const expiration = String(draft.created_at + AUTHORIZATION_SECONDS);
  const tags = [
    ["t", "upload"],
    ["expiration", expiration],
    ["x", sha256],
  ];
  const event = await sign({ ...draft, tags });
  const authorization = `Nostr ${base64.encode(new TextEncoder().encode(JSON.stringify(event)))}`;
  return { file, sha256, headers: { Authorization: authorization, "X-SHA-256": sha256 } };
}

async function readReason(response: Response): Promise<string> {
  const reason = response.headers.get("x-reason");
  if (reason) return reason;
  const body = await response.text().catch(() => "");
  // What stands before a media server often refuses files with a page of its own.
  if (body.trimStart().startsWith("<")) return "";
  return readText(parseJson(body), "message") ?? body;
}

const describeFile = ({ size, type }: File): Record<string, string> => ({
  "X-Content-Length": String(size),
  ...(type && { "X-Content-Type": type }),
});

async function uploadBlobToBlossomServer(
  server: string,
  { file, headers }: Blossom,
  { timeLimitMs, ...watcher }: UploadWatcher & { timeLimitMs: number },
): Promise<UploadedFile> {
  const { signal } = watcher;
  const url = new URL("/upload", server);
  const preflight = await ask(
    url,
    { method: "HEAD", headers: { ...headers, ...describeFile(file) } },
    { signal, timeLimitMs },
  ).catch((error: unknown) => {
    if (isAbort(error, signal) || error instanceof TimeLimitError) throw error;
    // Servers that can't be asked beforehand often say so in a way that browsers keep from pages.
    return undefined;
  });
  if (preflight && !preflight.ok && !NO_PREFLIGHT_STATUSES.includes(preflight.status)) {
    throw new Error(
      describeRejectedUpload(server, preflight.status, preflight.headers.get("x-reason") ?? ""),
    );
  }
  const response = await sendWatched(url.href, { method: "PUT", headers, body: file }, watcher);
  if (!response.ok) {
    throw new Error(describeRejectedUpload(server, response.status, await readReason(response)));
  }
  const descriptor: unknown = await response.json().catch(() => undefined);
  const nip94 = isObject(descriptor) ? descriptor.nip94 : undefined;
  return {
    url: checkFileUrl(readText(descriptor, "url")),
    tags: readTags(nip94) ?? [],
    sha256: readText(descriptor, "sha256"),
  };
}

/** A list of lists of texts, and nothing else. */
export function readTags(value: unknown): string[][] | undefined {
  if (!Array.isArray(value)) return undefined;
  const tags = value.map(readTexts).filter((tag) => tag !== undefined);
  return tags.length === value.length ? tags : undefined;
}

async function mirror(server: string, url: string, { file, headers }: Blossom): Promise<void> {
  await fetch(new URL("/mirror", server), {
    method: "PUT",
    headers: { ...headers, ...describeFile(file), "Content-Type": "application/json" },
    body: JSON.stringify({ url }),
  });
}

export interface BlossomUpload extends UploadWatcher {
  /** The user's own servers, the preferred one first. Without any the default ones serve. */
  findServers: () => Promise<string[]>;
  /** Tried last; gets no copy of what another server has taken. */
  fallbackServer?: string | undefined;
  sign: (draft: DraftEvent) => Promise<NostrEvent>;
}

/**
 * The first server that takes the file has it; the others of the list are asked for a copy. When none does, the failure's
 * cause says whether one could not be reached.
 */
export async function uploadByBlossom(
  file: File,
  { findServers, fallbackServer, sign, onProgress, signal }: BlossomUpload,
): Promise<UploadedFile> {
  checkAborted(signal);
  onProgress(0);
  const watcher = { signal, onProgress: (percent: number) => onProgress(Math.round(percent * SENT_SHARE)) };
  const failed = new Set<string>();
  let lastError: unknown = new Error("All Blossom servers failed");
  let unanswered: NoUploadAnswerError | undefined;
  const listed = await findServers();
  const servers = listed.length > 0 ? listed : DEFAULT_BLOSSOM_SERVERS;
  const candidates = new Set([...servers, ...(fallbackServer ? [fallbackServer] : [])]);
  const firstLimitMs = candidates.size > 1 ? PREFLIGHT_TIME_LIMIT_MS : PATIENT_TIME_LIMIT_MS;
  const tries = [...candidates].map((server) => ({ server, timeLimitMs: firstLimitMs }));
  const blossom = await authorize(file, sign);
  for (const { server, timeLimitMs } of tries) {
    checkAborted(signal);
    try {
      const uploaded = await uploadBlobToBlossomServer(server, blossom, { ...watcher, timeLimitMs });
      watcher.onProgress(100);
      const others = servers.filter((other) => other !== server && !failed.has(other));
      const mirroring = Promise.allSettled(others.map((other) => mirror(other, uploaded.url, blossom)));
      await withTimeLimit(mirroring, MIRRORING_TIME_LIMIT_MS).catch(() => {});
      onProgress(100);
      return uploaded;
    } catch (error) {
      if (isAbort(error, signal)) throw createAbortError();
      failed.add(server);
      if (error instanceof NoUploadAnswerError) unanswered = error;
      // Another server's refusal tells more than this one's silence.
      if (!(error instanceof TimeLimitError)) lastError = error;
      else if (candidates.size > 1 && tries.length === candidates.size) {
        tries.push({ server, timeLimitMs: PATIENT_TIME_LIMIT_MS });
      }
    }
  }
  if (!unanswered || !(lastError instanceof Error) || lastError === unanswered) throw lastError;
  throw new Error(lastError.message, { cause: unanswered });
}
