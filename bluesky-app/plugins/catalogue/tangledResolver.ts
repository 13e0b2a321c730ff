import { buildQueryString, KVIndexedDB } from "../../core/utils.ts";
import type { IdentityResolver } from "../../network/atproto.ts";
import { isRecord } from "../readers.ts";
import { requestFile } from "./fileRequests.ts";

const REPO_INFO_REVALIDATE_AFTER_MS = 604_800_000;
const REPO_COLLECTION = "sh.tangled.repo";
const RECORDS_PAGE_SIZE = 100;
const MAX_RECORD_PAGES = 20;

/** Where a Tangled repository's files are. */
export interface TangledRepoInfo {
  /** The host that serves them. */
  knot: string;
  repoDid: string;
}
export type RepoInfoStore = Pick<KVIndexedDB, "get" | "put">;
type EndpointResolver = Pick<IdentityResolver, "resolveEndpoint">;

/** A host, with a port or without. With anything more, the record's owner would choose what is asked of it. */
const isHost = (knot: string): boolean => !/[/\\?#@\s]/.test(knot) && URL.canParse(`https://${knot}`);

/** Whose the repository was when it was first looked up: names change hands, and their next owner's code must not run. */
const readOwnerDid = (stored: unknown): string | null =>
  isRecord(stored) && typeof stored.ownerDid === "string" ? stored.ownerDid : null;

function readRepoInfo(source: unknown): TangledRepoInfo | null {
  const { knot, repoDid } = isRecord(source) ? source : {};
  if (typeof knot !== "string" || typeof repoDid !== "string" || !repoDid || !isHost(knot)) return null;
  return { knot, repoDid };
}

/** Finds the servers of Tangled repositories, whose owners publish them as records of their accounts. */
export class TangledResolver {
  readonly #identityResolver: EndpointResolver;
  readonly #store: RepoInfoStore;
  /** One lookup a path, running or successful. */
  readonly #lookups = new Map<string, Promise<TangledRepoInfo>>();

  constructor(
    identityResolver: EndpointResolver,
    store: RepoInfoStore = new KVIndexedDB("tangled-repo-info", "repoInfoByPath"),
  ) {
    this.#identityResolver = identityResolver;
    this.#store = store;
  }

  resolveRepoInfo(path: string): Promise<TangledRepoInfo> {
    const known = this.#lookups.get(path);
    if (known) return known;
    const lookup = this.#lookUp(path);
    this.#lookups.set(path, lookup);
    lookup.catch(() => {
      if (this.#lookups.get(path) === lookup) this.#lookups.delete(path);
    });
    return lookup;
  }

  /** Forgets where the repository is, which has not answered as it should: it may have moved. */
  async invalidate(path: string): Promise<void> {
    this.#lookups.delete(path);
    try {
      await this.#store.put(path, { ownerDid: readOwnerDid(await this.#store.get<unknown>(path)) });
    } catch (error) {
      console.warn(`Could not clear cached tangled repo info for "${path}"`, error);
    }
  }

  async #lookUp(path: string): Promise<TangledRepoInfo> {
    const stored = await this.#store.get<unknown>(path).catch(() => null);
    const known = readRepoInfo(stored);
    const ownerDid = readOwnerDid(stored);
    if (!known) return this.#resolveAndStore(path, ownerDid);
    const resolvedAt = isRecord(stored) ? Number(stored.resolvedAt) || 0 : 0;
    if (Date.now() - resolvedAt > REPO_INFO_REVALIDATE_AFTER_MS) {
      this.#resolveAndStore(path, ownerDid).catch((error: unknown) =>
        console.warn(`Could not revalidate tangled repo info for "${path}"`, error),
      );
    }
    return known;
  }

  async #resolveAndStore(path: string, ownerDid: string | null): Promise<TangledRepoInfo> {
    const info = await this.#resolve(path, ownerDid);
    await this.#store
      .put(path, { ...info, resolvedAt: Date.now() })
      .catch((error: unknown) => console.warn(`Could not cache tangled repo info for "${path}"`, error));
    return info;
  }

  async #resolve(path: string, ownerDid: string | null): Promise<TangledRepoInfo & { ownerDid: string }> {
    const slash = path.indexOf("/");
    if (slash < 0) throw new Error(`Invalid tangled repo path "${path}"`);
    const [owner, name] = [path.slice(0, slash), path.slice(slash + 1)];
    const endpoint = await this.#identityResolver.resolveEndpoint(ownerDid ?? owner);
    if (!endpoint) throw new Error(`Could not resolve tangled repo owner "${owner}"`);
    const record = await findRepoRecord(endpoint, name);
    if (!record) throw new Error(`Could not find a tangled repo record named "${name}" for "${owner}"`);
    const info = readRepoInfo(record);
    if (!info) throw new Error(`tangled repo record for "${path}" is missing knot/repoDid`);
    return { ...info, ownerDid: endpoint.did };
  }
}

/** Most records are kept under the repository's name; others have to be searched for. */
async function findRepoRecord({ did, pds }: { did: string; pds: string }, name: string): Promise<unknown> {
  const read = async (method: string, query: object): Promise<Record<string, unknown> | null> => {
    const address = new URL(`/xrpc/com.atproto.repo.${method}`, pds);
    address.search = buildQueryString({ repo: did, collection: REPO_COLLECTION, ...query });
    const response = await requestFile(address.href);
    if (!response.ok) return null;
    const body: unknown = await response.json();
    return isRecord(body) ? body : null;
  };

  const answer = await read("getRecord", { rkey: name });
  if (answer?.value) return answer.value;
  let cursor: unknown;
  for (let pageCount = 0; pageCount < MAX_RECORD_PAGES; pageCount++) {
    const page = await read("listRecords", { limit: RECORDS_PAGE_SIZE, ...(cursor ? { cursor } : {}) });
    const records = Array.isArray(page?.records) ? page.records.filter(isRecord) : [];
    const found = records.find(({ value }) => isRecord(value) && value.name === name);
    if (found) return found.value;
    cursor = page?.cursor;
    if (!cursor || records.length === 0) return null;
  }
  return null;
}
