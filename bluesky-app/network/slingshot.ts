/*
 * Asks a cache at SLINGSHOT_URL for records and identities over XRPC. The public methods check
 * their arguments first, so a malformed one throws before a request goes out. Requests go through
 * #get and their JSON bodies through #readJson, which has a time limit of its own. The two
 * resolvers share #readBody, which throws on any status that isn't ok, while getRecord looks at
 * the status itself because one kind of 400 only means that there is no record.
 */
import { SLINGSHOT_URL } from "../core/config.ts";
import {
  buildQueryString,
  type FetchWithTimeoutOptions,
  fetchWithTimeout,
  isValidDid,
  isValidHandle,
  isValidNsid,
  isValidRkey,
  withTimeout,
} from "../core/utils.ts";

/** Who an account is and where its data lives, as the cache knows it. */
export interface MiniDoc {
  did: string;
  handle: string | null;
  pds: string;
  signingKey: string | null;
}
export interface CachedRecord {
  uri: string;
  cid: string;
  value: Record<string, unknown>;
}
interface ErrorAnswer {
  error?: string;
  message?: string;
}

/** A cache of the network's records and identities. */
export class Slingshot {
  readonly fetchImpl: FetchWithTimeoutOptions["fetchImpl"] | null;
  /**
   * Counts once for the answer to begin and again for its body, so with the default a call may
   * take close to 10 s.
   */
  readonly timeoutMs: number;

  constructor({
    fetchImpl,
    timeoutMs = 5000,
  }: { fetchImpl?: FetchWithTimeoutOptions["fetchImpl"]; timeoutMs?: number } = {}) {
    this.fetchImpl = fetchImpl ?? null;
    this.timeoutMs = timeoutMs;
  }

  /** The record, or null when there is none. */
  async getRecord({
    repo,
    collection,
    rkey,
  }: {
    repo: string;
    collection: string;
    rkey: string;
  }): Promise<CachedRecord | null> {
    if (!isValidDid(repo)) throw new Error(`getRecord: invalid repo "${repo}"`);
    if (!isValidNsid(collection)) throw new Error(`getRecord: invalid collection "${collection}"`);
    if (!isValidRkey(rkey)) throw new Error(`getRecord: invalid rkey "${rkey}"`);
    const response = await this.#get("com.atproto.repo.getRecord", { repo, collection, rkey }, "getRecord");
    // Only a 400 that names RecordNotFound becomes null. Other failures throw, so that a caller
    // doesn't take an outage for a missing record.
    if (response.status === 400) {
      const body = await this.#readError(response);
      if (body?.error === "RecordNotFound") return null;
      throw new Error(`getRecord: ${body?.error || "InvalidRequest"} ${body?.message ?? ""}`.trim());
    }
    if (!response.ok) throw new Error(`getRecord: HTTP ${response.status}`);
    return this.#readJson(response);
  }

  async resolveHandle(handle: string): Promise<string> {
    if (!isValidHandle(handle)) throw new Error(`resolveHandle: invalid handle "${handle}"`);
    const nsid = "com.atproto.identity.resolveHandle";
    const body = await this.#readBody<{ did?: unknown }>(nsid, { handle }, "resolveHandle");
    const did = body?.did;
    if (!isValidDid(did)) throw new Error(`resolveHandle: no DID in response for "${handle}"`);
    return did;
  }

  async resolveMiniDoc(identifier: string): Promise<MiniDoc> {
    if (!isValidHandle(identifier) && !isValidDid(identifier)) {
      throw new Error(`resolveMiniDoc: invalid identifier "${identifier}"`);
    }
    type Answer = { did?: unknown; handle?: string; pds?: string; signing_key?: string };
    const nsid = "blue.microcosm.identity.resolveMiniDoc";
    const body = await this.#readBody<Answer>(nsid, { identifier }, "resolveMiniDoc");
    // Without a DID or a server address the document is of no use to a caller, and an empty pds
    // counts as missing too. The handle and the key may be absent and become null.
    if (!isValidDid(body?.did) || !body.pds) {
      throw new Error(`resolveMiniDoc: incomplete document for "${identifier}"`);
    }
    return {
      did: body.did,
      handle: body.handle ?? null,
      pds: body.pds,
      signingKey: body.signing_key ?? null,
    };
  }

  #get(nsid: string, query: object, label: string): Promise<Response> {
    return fetchWithTimeout(`${SLINGSHOT_URL}/xrpc/${nsid}?${buildQueryString(query)}`, {
      timeoutMs: this.timeoutMs,
      label,
      ...(this.fetchImpl ? { fetchImpl: this.fetchImpl } : {}),
    });
  }

  /** The request's own limit ends when the answer begins. */
  #readJson<Body>(response: Response): Promise<Body> {
    return withTimeout<Body>(() => response.json(), this.timeoutMs);
  }

  /**
   * A body that isn't JSON, or comes too late, gives null: the caller then still reports the
   * status instead of a parsing error.
   */
  #readError(response: Response): Promise<ErrorAnswer | null> {
    return this.#readJson<ErrorAnswer>(response).catch(() => null);
  }

  async #readBody<Body>(nsid: string, query: object, label: string): Promise<Body | null> {
    const response = await this.#get(nsid, query, label);
    if (!response.ok) {
      const body = await this.#readError(response);
      // With no readable body this is a lone space, which the trim below takes off:
      // "resolveHandle: HTTP 502".
      const reason = `${body?.error ?? ""} ${body?.message ?? ""}`;
      throw new Error(`${label}: HTTP ${response.status} ${reason}`.trim());
    }
    return this.#readJson(response);
  }
}
