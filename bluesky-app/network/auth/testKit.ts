import { vi } from "vitest";
import { encodeBase64Url } from "../../core/utils.ts";

/** Stands in for the browser's store, which plain tests don't have. */
export class FakeStorage {
  readonly #items = new Map<string, string>();

  get length(): number {
    return this.#items.size;
  }
  key(index: number): string | null {
    return [...this.#items.keys()][index] ?? null;
  }
  getItem(key: string): string | null {
    return this.#items.get(key) ?? null;
  }
  setItem(key: string, value: string): void {
    this.#items.set(key, String(value));
  }
  removeItem(key: string): void {
    this.#items.delete(key);
  }
  keys(): string[] {
    return [...this.#items.keys()];
  }
}

/** The platform's locks between tabs, which plain tests don't have either. */
export function stubLocks(): void {
  const turns = new Map<string, Promise<unknown>>();
  const request = (name: string, _options: unknown, work: () => Promise<unknown>) => {
    const turn = (turns.get(name) ?? Promise.resolve()).then(work);
    turns.set(name, turn);
    return turn;
  };
  vi.stubGlobal("navigator", { locks: { request } });
}

export interface SentRequest {
  method: string;
  /** Without the query. */
  url: string;
  query: URLSearchParams;
  headers: Headers;
  body: string;
}

type Answer = Response | Promise<Response> | undefined;

/** A hand-written network: `answer` sees every request; what it doesn't answer gets lost like an unplugged cable. */
export function stubNetwork(answer: (request: SentRequest) => Answer): SentRequest[] {
  const sent: SentRequest[] = [];
  vi.stubGlobal("fetch", async (address: string | URL, options: RequestInit = {}) => {
    const url = new URL(address, "https://app.example.com");
    const request = {
      method: options.method ?? "GET",
      url: url.origin + url.pathname,
      query: url.searchParams,
      headers: new Headers(options.headers),
      body: typeof options.body === "string" ? options.body : "",
    };
    sent.push(request);
    const response = await answer(request);
    if (!response) throw new TypeError("Failed to fetch");
    return response;
  });
  return sent;
}

export function json(body: unknown, status = 200, headers: Record<string, string> = {}): Response {
  return Response.json(body, { status, headers });
}

export function makeJwt(claims: Record<string, unknown>): string {
  const encode = (part: unknown) => encodeBase64Url(new TextEncoder().encode(JSON.stringify(part)));
  return `${encode({ alg: "none" })}.${encode(claims)}.signature`;
}

/** The page's address and history; `window.location.href` afterwards tells where the page was sent. */
export function stubPage(address: string): { replaced: string[] } {
  const { href, protocol, hostname, pathname, search, hash, origin } = new URL(address);
  const replaced: string[] = [];
  const location = {
    ...{ href, protocol, hostname, pathname, search, hash, origin },
    reload: vi.fn(),
    replace(url: string) {
      location.href = url;
    },
  };
  vi.stubGlobal("location", location);
  const history = { replaceState: (_state: unknown, _title: string, url: string) => replaced.push(url) };
  vi.stubGlobal("window", Object.assign(new EventTarget(), { location, history }));
  return { replaced };
}

/** Lets everything run that waits for no network. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 5; turn++) await new Promise((resolve) => setTimeout(resolve));
}

export interface Deferred<T> {
  promise: Promise<T>;
  resolve: (value: T) => void;
}

export function defer<T>(): Deferred<T> {
  let resolve: (value: T) => void = () => {};
  const promise = new Promise<T>((settlePromise) => {
    resolve = settlePromise;
  });
  return { promise, resolve };
}
