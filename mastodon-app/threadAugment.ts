/**
 * Completes the threads of posts from other servers. The user's server may know only some of the answers to such a post,
 * and its counts from long ago. Where the client asks it for a post or a thread, the post's own server is asked too, as
 * anybody may; the user's server then fetches the answers that it lacks, and the higher counts are shown.
 *
 * The access token goes only where the client has sent it, and whatever fails leaves the client the answer of its own server.
 */

import { limitAnswer } from "./core/util/limitAnswer.ts";

type Fetch = typeof fetch;
type Json = Record<string, unknown>;

interface AugmentReport {
  id: string;
  origin: string;
  missing: number;
  resolved: number;
  ms: number;
}

interface AugmentState {
  last: AugmentReport | null;
}

interface AugmentOptions {
  now?: () => number;
  originTimeoutMs?: number;
  resolveBudgetMs?: number;
}

declare global {
  var __orvThreadAugment: { create: typeof create; state: AugmentState | null } | undefined;
}

const ORIGIN_TIMEOUT_MS = 5000;
const RESOLVE_BUDGET_MS = 7000;
const RESOLVE_MAX = 30;
const RESOLVE_PARALLEL = 3;
const CACHE_TTL_MS = 60_000;
/** A few compressed bytes of a stranger's server could end the page. */
const LONGEST_POST = 1_000_000;
/** Room for some thousand answers */
const LONGEST_CONTEXT = 20_000_000;
const CONTEXT_RE = /^\/api\/v1\/statuses\/([^/]+)\/context$/;
const STATUS_RE = /^\/api\/v1\/statuses\/([^/]+)$/;
/** Newer servers name people by a number there, and put "ap" before it. */
const ORIGIN_ID_RE = /^(?:\/ap)?\/users\/[^/]+\/statuses\/([^/]+)$/;
const COUNTS = ["favourites_count", "reblogs_count", "replies_count"] as const;

const isJson = (value: unknown): value is Json => typeof value === "object" && value !== null;
const listPosts = (value: unknown): Json[] => (Array.isArray(value) ? value.filter(isJson) : []);

function parseUrl(address: unknown): URL | null {
  return typeof address === "string" && URL.canParse(address) ? new URL(address) : null;
}

/** @param name in small letters */
export function headerOf(
  input: RequestInfo | URL,
  init: RequestInit | undefined,
  name: string,
): string | null {
  const headers = init?.headers ?? (input instanceof Request ? input.headers : undefined);
  return headers ? new Headers(headers).get(name) : null;
}

/** Nothing for relative addresses: they lead to the client's own host. */
export function urlOf(input: RequestInfo | URL): URL | null {
  if (typeof input === "string") return parseUrl(input);
  return parseUrl("href" in input ? input.href : input.url);
}

export const methodOf = (input: RequestInfo | URL, init?: RequestInit): string =>
  (init?.method ?? (input instanceof Request ? input.method : "GET")).toUpperCase();

interface Origin {
  host: string;
  id: string;
  uri: string;
}

/** Where a post, or the post that it boosts, was written. */
export function originOf(post: Json): Origin | null {
  const { uri } = isJson(post.reblog) ? post.reblog : post;
  const url = parseUrl(uri);
  const id = url?.protocol === "https:" && url.pathname.match(ORIGIN_ID_RE)?.[1];
  return url && id ? { host: url.host, id, uri: String(uri) } : null;
}

/** Raises the counts of a post to those of another copy. */
export function overlay(target: Json, source: Json): void {
  const read = (value: unknown) => (typeof value === "number" ? value : 0);
  for (const name of COUNTS) {
    if (read(source[name]) > read(target[name])) target[name] = source[name];
  }
}

/** The same response with another content */
export function rebuild(response: Response, body: unknown): Response {
  const headers = new Headers(response.headers);
  for (const name of ["content-length", "content-encoding"]) headers.delete(name);
  headers.set("content-type", "application/json; charset=utf-8");
  return new Response(JSON.stringify(body), {
    status: response.status,
    statusText: response.statusText,
    headers,
  });
}

/** Ends when the time is over, also for a body that stops in the middle. */
function withTimeout(ms: number): { signal: AbortSignal; done: () => void } {
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), ms);
  return { signal: controller.signal, done: () => clearTimeout(timer) };
}

export function create(baseFetch: Fetch, options: AugmentOptions = {}) {
  const {
    now = Date.now,
    originTimeoutMs = ORIGIN_TIMEOUT_MS,
    resolveBudgetMs = RESOLVE_BUDGET_MS,
  } = options;
  const state: AugmentState = { last: null };
  const cache = new Map<string, { at: number; promise: Promise<Json | null> }>();

  /** Gives null for whatever doesn't come whole and in time. */
  async function readJson(url: URL, init: RequestInit): Promise<Json | null> {
    const { signal, done } = withTimeout(originTimeoutMs);
    try {
      const response = await baseFetch(url.href, { ...init, signal });
      const longest = CONTEXT_RE.test(url.pathname) ? LONGEST_CONTEXT : LONGEST_POST;
      const body: unknown = response.ok ? await (await limitAnswer(response, longest)).json() : null;
      return isJson(body) ? body : null;
    } catch {
      return null;
    } finally {
      done();
    }
  }

  /** Asks the post's own server, as a visitor. */
  function originGet({ host, id }: Origin, kind: "status" | "context"): Promise<Json | null> {
    const key = `${host}/${id}/${kind}`;
    const known = cache.get(key);
    if (known && now() - known.at < CACHE_TTL_MS) return known.promise;
    for (const [old, { at }] of cache) if (now() - at >= CACHE_TTL_MS) cache.delete(old);
    const url = new URL(`/api/v1/statuses/${id}${kind === "context" ? "/context" : ""}`, `https://${host}`);
    const promise = readJson(url, {
      method: "GET",
      credentials: "omit",
      headers: { accept: "application/json" },
    });
    cache.set(key, { at: now(), promise });
    return promise;
  }

  /** Lets the user's server fetch posts that it lacks. Gives how many it has found. */
  async function resolveMissing(server: string, authorization: string, uris: string[]): Promise<number> {
    const { signal, done } = withTimeout(resolveBudgetMs);
    const queue = uris.slice(0, RESOLVE_MAX);
    let resolved = 0;
    async function work() {
      for (let uri = queue.shift(); uri !== undefined && !signal.aborted; uri = queue.shift()) {
        const url = new URL("/api/v2/search", server);
        url.search = new URLSearchParams({
          q: uri,
          type: "statuses",
          resolve: "true",
          limit: "1",
        }).toString();
        try {
          const response = await baseFetch(url.href, {
            headers: { authorization, accept: "application/json" },
            signal,
          });
          const body: unknown = response.ok ? await response.json() : null;
          if (isJson(body) && listPosts(body.statuses).length > 0) resolved++;
        } catch {
          // The next one may be found.
        }
      }
    }
    await Promise.all(Array.from({ length: RESOLVE_PARALLEL }, work));
    done();
    return resolved;
  }

  async function augmentStatus(response: Response, body: Json, url: URL): Promise<Response> {
    const origin = originOf(body);
    if (!origin || origin.host === url.host) return response;
    const copy = await originGet(origin, "status");
    if (!copy) return response;
    overlay(isJson(body.reblog) ? body.reblog : body, copy);
    return rebuild(response, body);
  }

  interface ContextRequest {
    url: URL;
    id: string;
    authorization: string;
    /** Asks the client's own question once more. */
    repeat: () => Promise<Response>;
  }

  async function augmentContext(
    response: Response,
    first: Json,
    { url, id, authorization, repeat }: ContextRequest,
  ): Promise<Response> {
    const start = now();
    const post = await readJson(new URL(`/api/v1/statuses/${id}`, url), {
      method: "GET",
      headers: { authorization, accept: "application/json" },
    });
    const origin = post && originOf(post);
    if (!post || !origin || origin.host === url.host) return response;
    const originContext = await originGet(origin, "context");
    if (!originContext) return response;
    const originPost = await originGet(origin, "status");

    const listThread = (context: Json) => [
      ...listPosts(context.ancestors),
      ...listPosts(context.descendants),
    ];
    const known = new Set([post, ...listThread(first)].map(({ uri }) => uri));
    const missing = listPosts(originContext.descendants)
      .map(({ uri }) => uri)
      .filter((uri): uri is string => typeof uri === "string" && !known.has(uri));
    const resolved = missing.length > 0 ? await resolveMissing(url.origin, authorization, missing) : 0;
    const context = (resolved > 0 && (await readAgain(repeat))) || first;

    const copies = new Map(
      [...listThread(originContext), ...(originPost ? [originPost] : [])].map((copy) => [copy.uri, copy]),
    );
    for (const shown of listThread(context)) {
      const copy = copies.get(shown.uri);
      if (copy) overlay(shown, copy);
    }
    state.last = { id, origin: origin.host, missing: missing.length, resolved, ms: now() - start };
    return rebuild(response, context);
  }

  /** A thread that can't be read again, or not in time, stays as it was. */
  async function readAgain(repeat: () => Promise<Response>): Promise<Json | null> {
    const { signal, done } = withTimeout(originTimeoutMs);
    const late = new Promise<null>((resolve) => signal.addEventListener("abort", () => resolve(null)));
    async function read(): Promise<Json | null> {
      const response = await repeat();
      const body: unknown = response.ok ? await response.json() : null;
      return isJson(body) && Array.isArray(body.descendants) ? body : null;
    }
    try {
      return await Promise.race([read(), late]);
    } catch {
      return null;
    } finally {
      done();
    }
  }

  async function augment(
    response: Response,
    input: RequestInfo | URL,
    init: RequestInit | undefined,
  ): Promise<Response> {
    const authorization = headerOf(input, init, "authorization");
    const url = urlOf(input);
    if (methodOf(input, init) !== "GET" || !/^bearer\s/i.test(authorization ?? "") || !authorization) {
      return response;
    }
    if (!url || !response.ok) return response;
    const contextId = url.pathname.match(CONTEXT_RE)?.[1];
    if (!contextId && !STATUS_RE.test(url.pathname)) return response;
    const body: unknown = await response.clone().json();
    if (!isJson(body)) return response;
    if (!contextId) return augmentStatus(response, body, url);
    const repeat = () => baseFetch(input, init);
    return augmentContext(response, body, { url, id: contextId, authorization, repeat });
  }

  async function wrapped(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    // A request that has been sent can't be sent again.
    const kept = input instanceof Request ? input.clone() : input;
    const response = await baseFetch(input, init);
    try {
      return await augment(response, kept, init);
    } catch {
      return response;
    }
  }
  return Object.assign(wrapped, { state });
}

if (!globalThis.__orvThreadAugment) {
  globalThis.__orvThreadAugment = { create, state: null };
  if (globalThis.document && typeof globalThis.fetch === "function") {
    const augmented = create(globalThis.fetch.bind(globalThis));
    globalThis.__orvThreadAugment.state = augmented.state;
    globalThis.fetch = augmented;
  }
}
