import { PLC_DIRECTORY_URL } from "../../core/config.ts";
import { fetchWithTimeout, isObject, withTimeout } from "../../core/utils.ts";
import { getDidWebOrigin } from "./didWeb.ts";

/** The `id` of the personal data server's entry in a DID document's `service` list. */
export const PDS_SERVICE_ID = "#atproto_pds";
/** Limit of each handle or DID document request. */
export const RESOLVE_TIMEOUT_MS = 5000;

/** The members of a DID document that this client reads; `alsoKnownAs` and `service` may be missing. */
export interface DidDocument {
  id?: string;
  alsoKnownAs?: string[];
  service?: { id: string; serviceEndpoint: string }[];
}

export function findServiceEndpointInDidDoc(
  didDoc: DidDocument | null | undefined,
  serviceId = PDS_SERVICE_ID,
): string | undefined {
  return didDoc?.service?.find((service) => service.id === serviceId)?.serviceEndpoint;
}

export function getServiceEndpointFromDidDoc(didDoc: DidDocument, serviceId = PDS_SERVICE_ID): string {
  const endpoint = findServiceEndpointInDidDoc(didDoc, serviceId);
  if (!endpoint) throw new Error(`No ${serviceId} service found in DID doc ${JSON.stringify(didDoc)}`);
  return endpoint;
}

export function didDocReferencesHandle(didDoc: DidDocument, handle: string): boolean {
  return didDoc.alsoKnownAs?.includes(`at://${handle}`) ?? false;
}

/**
 * Takes over the members that this client reads and drops entries of another shape. An entry may have the document's
 * own DID before its id, which means the same.
 */
function readDidDocument(did: string, body: unknown): DidDocument | null {
  if (!isObject(body)) return null;
  const didDoc: DidDocument = {};
  if (typeof body.id === "string") didDoc.id = body.id;
  if (Array.isArray(body.alsoKnownAs)) {
    didDoc.alsoKnownAs = body.alsoKnownAs.filter((name) => typeof name === "string");
  }
  if (Array.isArray(body.service)) {
    didDoc.service = body.service.flatMap((service: unknown) =>
      isObject(service) && typeof service.id === "string" && typeof service.serviceEndpoint === "string"
        ? [{ id: service.id.replace(`${did}#`, "#"), serviceEndpoint: service.serviceEndpoint }]
        : [],
    );
  }
  return didDoc;
}

function getDidDocumentUrl(did: string): string {
  if (did.startsWith("did:plc:")) return `${PLC_DIRECTORY_URL}/${encodeURIComponent(did)}`;
  if (did.startsWith("did:web:")) return `${getDidWebOrigin(did)}/.well-known/did.json`;
  throw new Error(`Unsupported DID: ${did}`);
}

/** The DID's document, or null when it is not registered or no longer in use. */
export async function resolveDid(did: string): Promise<DidDocument | null> {
  const url = getDidDocumentUrl(did);
  const label = `resolveDid "${did}"`;
  const response = await fetchWithTimeout(url, { timeoutMs: RESOLVE_TIMEOUT_MS, label });
  if (response.status === 404 || response.status === 410) return null;
  if (!response.ok) throw new Error(`${label}: HTTP ${response.status}`);
  return readDidDocument(did, await withTimeout(() => response.json(), RESOLVE_TIMEOUT_MS));
}
