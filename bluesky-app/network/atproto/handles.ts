import { HANDLE_RESOLVER_SERVICE_URL } from "../../core/config.ts";
import { fetchWithTimeout, isValidDid, withTimeout } from "../../core/utils.ts";
import { Slingshot } from "../slingshot.ts";
import {
  type DidDocument,
  didDocReferencesHandle,
  findServiceEndpointInDidDoc,
  RESOLVE_TIMEOUT_MS,
  resolveDid,
} from "./didDocument.ts";

/** An account and the address of its personal data server. */
export interface IdentityEndpoint {
  did: string;
  pds: string;
}

/** One way to turn a handle into a DID; null says that there is no such handle. */
export interface HandleProvider {
  name: string;
  resolve(handle: string): Promise<string | null>;
}

let sharedSlingshot: Slingshot | undefined;
function getSlingshot(): Slingshot {
  sharedSlingshot ??= new Slingshot();
  return sharedSlingshot;
}

/** Asks the network's public resolver. */
export async function resolveHandle(handle: string): Promise<string | null> {
  const query = new URLSearchParams({ handle });
  const label = `resolveHandle "${handle}"`;
  const response = await fetchWithTimeout(
    `${HANDLE_RESOLVER_SERVICE_URL}/xrpc/com.atproto.identity.resolveHandle?${query}`,
    { timeoutMs: RESOLVE_TIMEOUT_MS, label },
  );
  if (response.status === 400) return null;
  if (!response.ok) throw new Error(`${label}: HTTP ${response.status}`);
  const body: { did?: unknown } | null = await withTimeout(() => response.json(), RESOLVE_TIMEOUT_MS);
  const did = body?.did;
  return typeof did === "string" && isValidDid(did) ? did : null;
}

export const DEFAULT_HANDLE_PROVIDERS: readonly HandleProvider[] = [
  { name: "bluesky", resolve: resolveHandle },
  { name: "slingshot", resolve: async (handle) => getSlingshot().resolveHandle(handle) },
];

/** The first provider that answers decides, "no such handle" included; only a failure moves on to the next. */
export async function resolveHandleWithFallback(
  handle: string,
  providers: readonly HandleProvider[],
): Promise<string | null> {
  let failure: unknown = new Error(`resolveHandle: no providers for "${handle}"`);
  for (const provider of providers) {
    try {
      return await provider.resolve(handle);
    } catch (error) {
      failure = error;
      console.debug(`[IdentityResolver] provider "${provider.name}" could not resolve "${handle}"`, error);
    }
  }
  throw failure;
}

/** A handle's DID, confirmed by the DID document: each must name the other. */
export async function resolveIdentity(handle: string): Promise<{ did: string; didDoc: DidDocument } | null> {
  const did = await resolveHandle(handle);
  if (!did) return null;
  const didDoc = await resolveDid(did);
  if (!didDoc) return null;
  // Documents hold handles in lower case; people type them as they like.
  if (!didDocReferencesHandle(didDoc, handle) && !didDocReferencesHandle(didDoc, handle.toLowerCase())) {
    throw new Error(`DID doc for ${did} does not reference handle: ${handle}`);
  }
  return { did, didDoc };
}

async function resolveEndpointFromDidDoc(handleOrDid: string): Promise<IdentityEndpoint | null> {
  const identity = isValidDid(handleOrDid)
    ? { did: handleOrDid, didDoc: await resolveDid(handleOrDid) }
    : await resolveIdentity(handleOrDid);
  const pds = findServiceEndpointInDidDoc(identity?.didDoc);
  return identity && pds ? { did: identity.did, pds } : null;
}

async function resolveEndpointFromSlingshot(handleOrDid: string): Promise<IdentityEndpoint | null> {
  try {
    const miniDoc = await getSlingshot().resolveMiniDoc(handleOrDid);
    const isDid: boolean = isValidDid(handleOrDid);
    const isMatch = isDid
      ? miniDoc.did === handleOrDid
      : miniDoc.handle?.toLowerCase() === handleOrDid.toLowerCase();
    if (isMatch) return { did: miniDoc.did, pds: miniDoc.pds };
    console.debug(
      `[resolveIdentityEndpoint] slingshot returned a mismatched identity for "${handleOrDid}"`,
      miniDoc,
    );
  } catch (error) {
    console.debug(`[resolveIdentityEndpoint] slingshot could not resolve "${handleOrDid}"`, error);
  }
  return null;
}

/** Finds the data server quickly: an outside cache first, the account's own DID document after it. */
export async function resolveIdentityEndpoint(handleOrDid: string): Promise<IdentityEndpoint | null> {
  return (await resolveEndpointFromSlingshot(handleOrDid)) ?? resolveEndpointFromDidDoc(handleOrDid);
}

/**
 * Finds the data server that may be given a password: the DID document decides. The outside cache is asked
 * only about accounts that the document's way does not find; when it knows none either, the first outcome
 * stands.
 */
export async function resolveIdentityEndpointForSignIn(
  handleOrDid: string,
): Promise<IdentityEndpoint | null> {
  try {
    const endpoint = await resolveEndpointFromDidDoc(handleOrDid);
    return endpoint ?? (await resolveEndpointFromSlingshot(handleOrDid));
  } catch (error) {
    const endpoint = await resolveEndpointFromSlingshot(handleOrDid);
    if (endpoint) return endpoint;
    throw error;
  }
}
