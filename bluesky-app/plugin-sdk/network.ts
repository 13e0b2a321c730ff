import type { SerializedFetchInit, SerializedFetchResponse } from "../plugins/protocol.ts";
import { hostCall } from "./runtime.ts";

type HeaderEntries = Iterable<readonly [string, string]>;
interface HeaderVisitor {
  forEach(visit: (value: string, name: string) => void): void;
}
type PluginHeaders = HeaderEntries | HeaderVisitor | Record<string, string>;

/** Anything else that a request can be given is dropped: the client decides it. */
export interface PluginFetchInit {
  method?: string | null;
  headers?: PluginHeaders | null;
  body?: unknown;
}

const isEntryIterable = (headers: PluginHeaders): headers is HeaderEntries =>
  Symbol.iterator in headers && typeof headers[Symbol.iterator] === "function";

const hasForEach = (headers: PluginHeaders): headers is HeaderVisitor =>
  "forEach" in headers && typeof headers.forEach === "function";

function listHeaders(headers: PluginHeaders): HeaderEntries {
  if (isEntryIterable(headers)) return headers;
  if (!hasForEach(headers)) return Object.entries(headers);
  const entries: [string, string][] = [];
  headers.forEach((value, name) => {
    entries.push([name, value]);
  });
  return entries;
}

function serializeFetchInit({ method, headers, body }: PluginFetchInit): SerializedFetchInit {
  const init: SerializedFetchInit = {};
  if (method !== null && method !== undefined) init.method = String(method);
  if (headers !== null && headers !== undefined) init.headers = Object.fromEntries(listHeaders(headers));
  if (body !== null && body !== undefined) init.body = body;
  return init;
}

/** The body is all there, so it can be read as often as wanted. */
export class PluginResponse {
  readonly status: number;
  readonly ok: boolean;
  readonly headers: Map<string, string>;
  readonly #body: ArrayBuffer;

  constructor({ status, ok, headers, body }: SerializedFetchResponse) {
    this.status = status;
    this.ok = ok;
    this.headers = new Map(Object.entries(headers ?? {}));
    this.#body = body;
  }

  async arrayBuffer(): Promise<ArrayBuffer> {
    return this.#body;
  }

  async text(): Promise<string> {
    return new TextDecoder().decode(this.#body);
  }

  async json(): Promise<unknown> {
    return JSON.parse(await this.text());
  }
}

/** The plugin's only road to the network, to the places that its manifest or the user allows. */
export async function fetch(url: string, init: PluginFetchInit = {}): Promise<PluginResponse> {
  return new PluginResponse(await hostCall("fetch", { url, init: serializeFetchInit(init) }));
}

/** Asks the user, unless the place is allowed already. */
export function requestFetchPermission(url: string) {
  return hostCall("requestFetchPermission", { url });
}

export function getUserGrantedFetchOrigins() {
  return hostCall("getUserGrantedFetchOrigins", {});
}
