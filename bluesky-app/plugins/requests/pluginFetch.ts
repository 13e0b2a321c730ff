import type { Permissions } from "../permissions/permissions.ts";
import type { SerializedFetchResponse } from "../protocol.ts";
import { isRecord, readText } from "../readers.ts";

export const MAX_RESPONSE_BYTES = 100_000_000;
const MAX_BODY_LENGTH = 1_000_000;
const METHODS: readonly string[] = ["GET", "POST", "PUT", "PATCH", "DELETE", "HEAD"];

export interface SanitizedFetchInit {
  method: string;
  headers: Record<string, string>;
  body?: string;
}

/** Takes over what plugins may decide about a request, and nothing else. */
export function sanitizeFetchInit(init: unknown): SanitizedFetchInit {
  const source = isRecord(init) ? init : {};
  const method = readText(source.method ?? "GET").toUpperCase();
  if (!METHODS.includes(method)) throw new Error(`fetch method "${method}" not permitted`);
  const headers = Object.entries(isRecord(source.headers) ? source.headers : {}).map(([name, value]) => {
    if (name.toLowerCase() === "cookie") throw new Error(`fetch header "${name}" not permitted`);
    return [name, readText(value)] as const;
  });
  const { body = null } = source;
  if (body !== null && typeof body !== "string") throw new Error("fetch body must be a string");
  if (body !== null && body.length > MAX_BODY_LENGTH) throw new Error("fetch body too large");
  return { method, headers: Object.fromEntries(headers), ...(body === null ? {} : { body }) };
}

/** Stops as soon as the answer is too large: it may never end. */
async function readBody(response: Response): Promise<ArrayBuffer> {
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  const reader = response.body?.getReader();
  while (reader) {
    const { done, value } = await reader.read();
    if (done) break;
    size += value.byteLength;
    if (size > MAX_RESPONSE_BYTES) {
      await reader.cancel();
      throw new Error(`fetch response too large (${size} bytes, max ${MAX_RESPONSE_BYTES})`);
    }
    chunks.push(value);
  }
  return new Blob(chunks).arrayBuffer();
}

function filterResponseHeaders(headers: Headers): Record<string, string> {
  const contentType = headers.get("content-type");
  return contentType === null ? {} : { "content-type": contentType };
}

/**
 * A request in a plugin's name: only where its grant allows, without anything of the user's, and not to where a server
 * sends it on.
 */
export async function fetchForPlugin(
  permissions: Permissions,
  address: string,
  init: unknown,
): Promise<SerializedFetchResponse> {
  // What is tested is what is sent: the text itself could mean another address to the browser.
  const target = URL.canParse(address) ? new URL(address).href : null;
  if (target === null || !permissions.allowsFetch(target))
    throw new Error(`fetch to "${address}" not permitted`);
  const response = await fetch(target, {
    ...sanitizeFetchInit(init),
    credentials: "omit",
    redirect: "error",
    mode: "cors",
    referrerPolicy: "no-referrer",
  });
  return {
    status: response.status,
    ok: response.ok,
    headers: filterResponseHeaders(response.headers),
    body: await readBody(response),
  };
}
