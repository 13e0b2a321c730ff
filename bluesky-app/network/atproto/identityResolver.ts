import { isValidDid, loadModule } from "../../core/utils.ts";
import { HandleNotFoundError } from "./errors.ts";
import type { HandleProvider, IdentityEndpoint } from "./handles.ts";

/** The ways to look somebody up come with the first name that is not known yet. */
const loadWays = () => loadModule(() => import("./handles.ts"));

const HANDLE_NOT_FOUND_TTL_MS = 30_000;
const ENDPOINT_TTL_MS = 300_000;

export interface IdentityResolverOptions {
  providers?: readonly HandleProvider[];
  notFoundTtlMs?: number;
  endpointTtlMs?: number;
}

/** Looks identities up once: answers are remembered for the page's life, callers at one time share a lookup. */
export class IdentityResolver {
  /** Asked for handles when no public service answers: whoever can post at all reaches it. */
  ownServer: HandleProvider | null = null;
  readonly #providers: readonly HandleProvider[] | undefined;
  readonly #notFoundTtlMs: number;
  readonly #endpointTtlMs: number;
  readonly #handleToDidMap = new Map<string, string>();
  /** Times are those of the page, which no change of the device's clock moves. */
  readonly #endpointCache = new Map<string, { at: number; result: IdentityEndpoint }>();
  /** A not-found answer of either kind of lookup blocks both for that identifier. */
  readonly #notFoundAt = new Map<string, number>();
  readonly #inFlight = new Map<string, Promise<string | null>>();
  readonly #endpointInFlight = new Map<string, Promise<IdentityEndpoint | null>>();

  constructor({
    providers,
    notFoundTtlMs = HANDLE_NOT_FOUND_TTL_MS,
    endpointTtlMs = ENDPOINT_TTL_MS,
  }: IdentityResolverOptions = {}) {
    this.#providers = providers;
    this.#notFoundTtlMs = notFoundTtlMs;
    this.#endpointTtlMs = endpointTtlMs;
  }

  /** The name may begin with "@", as people write it. */
  async resolveHandle(name: string): Promise<string | null> {
    const handle = name.replace(/^@/, "");
    const known = this.#handleToDidMap.get(handle);
    if (known) return known;
    if (this.#isKnownMissing(handle)) return null;
    return share(this.#inFlight, handle, async () => {
      console.debug("[IdentityResolver] Resolving handle", handle);
      const { DEFAULT_HANDLE_PROVIDERS, resolveHandleWithFallback } = await loadWays();
      const services = this.#providers ?? DEFAULT_HANDLE_PROVIDERS;
      const providers = this.ownServer ? [...services, this.ownServer] : services;
      const did = await resolveHandleWithFallback(handle, providers);
      if (did) this.#handleToDidMap.set(handle, did);
      else this.#notFoundAt.set(handle, performance.now());
      return did;
    });
  }

  /** With `forSignIn` no cache is used, neither this one nor an outside one, unless nothing else knows the account. */
  async resolveEndpoint(handleOrDid: string, { forSignIn = false } = {}): Promise<IdentityEndpoint | null> {
    if (forSignIn) return (await loadWays()).resolveIdentityEndpointForSignIn(handleOrDid);
    const cached = this.#endpointCache.get(handleOrDid);
    if (cached && performance.now() - cached.at < this.#endpointTtlMs) return cached.result;
    if (this.#isKnownMissing(handleOrDid)) return null;
    return share(this.#endpointInFlight, handleOrDid, async () => {
      console.debug("[IdentityResolver] Resolving endpoint", handleOrDid);
      const result = await (await loadWays()).resolveIdentityEndpoint(handleOrDid);
      if (!result) {
        this.#notFoundAt.set(handleOrDid, performance.now());
        return null;
      }
      this.#endpointCache.set(handleOrDid, { at: performance.now(), result });
      if (!isValidDid(handleOrDid)) this.#handleToDidMap.set(handleOrDid, result.did);
      return result;
    });
  }

  setDidForHandle(handle: string, did: string): void {
    this.#notFoundAt.delete(handle);
    this.#endpointCache.delete(handle);
    this.#handleToDidMap.set(handle, did);
  }

  #isKnownMissing(identifier: string): boolean {
    const at = this.#notFoundAt.get(identifier);
    if (at === undefined) return false;
    if (performance.now() - at < this.#notFoundTtlMs) return true;
    this.#notFoundAt.delete(identifier);
    return false;
  }
}

/** Gives every caller at one time the same lookup. */
function share<T>(inFlight: Map<string, Promise<T>>, key: string, lookUp: () => Promise<T>): Promise<T> {
  const running = inFlight.get(key);
  if (running) return running;
  const lookup = lookUp().finally(() => inFlight.delete(key));
  inFlight.set(key, lookup);
  return lookup;
}

/** The data server that takes a handle's password. */
export async function getServiceEndpointForHandle(
  handle: string,
  resolver: Pick<IdentityResolver, "resolveEndpoint">,
): Promise<string> {
  const endpoint = await resolver.resolveEndpoint(handle, { forSignIn: true });
  if (!endpoint) throw new HandleNotFoundError(handle);
  return endpoint.pds;
}
