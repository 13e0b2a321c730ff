/*
 * Finds a notification service by its DID and reads the configuration that it publishes. The DID
 * document names the endpoint, and a JSON file below that endpoint holds the key and the optional
 * fields. A missing document, endpoint or key, or an HTTP error, throws, so a caller never gets a
 * config without a key string.
 */
import { fetchWithTimeout, withTimeout } from "../../core/utils.ts";
import { findServiceEndpointInDidDoc, resolveDid } from "../../network/atproto.ts";

const SERVICE_ID = "#bsky_notif";
const CONFIG_PATH = "/.well-known/notif-service.json";
const TIMEOUT_MS = 5000;

/** What a notification service publishes about itself. */
export interface PushServiceConfig {
  name?: string;
  /** The page on which the user lets the service read their notifications; without it nothing is asked. */
  authUrl?: string;
  vapidPublicKey: string;
  serviceEndpoint: string;
}

function readConfig(body: unknown, serviceEndpoint: string): PushServiceConfig {
  // A body that is no object becomes an empty record, so that null fails at the key check below
  // and not while destructuring.
  const fields: Record<string, unknown> = typeof body === "object" && body !== null ? { ...body } : {};
  const { name, authUrl, vapidPublicKey } = fields;
  if (typeof vapidPublicKey !== "string") throw new Error("The notification service publishes no key");
  return {
    ...(typeof name === "string" && name ? { name } : {}),
    ...(typeof authUrl === "string" && authUrl ? { authUrl } : {}),
    vapidPublicKey,
    serviceEndpoint,
  };
}

export async function loadServiceConfig(did: string): Promise<PushServiceConfig> {
  const didDoc = await resolveDid(did);
  if (!didDoc) throw new Error(`Notification service DID ${did} could not be resolved`);
  const serviceEndpoint = findServiceEndpointInDidDoc(didDoc, SERVICE_ID);
  if (!serviceEndpoint) throw new Error(`${did} is no notification service`);
  // Without the trimming, an endpoint that ends in "/" would give a double slash before
  // ".well-known".
  const response = await fetchWithTimeout(serviceEndpoint.replace(/\/+$/, "") + CONFIG_PATH, {
    timeoutMs: TIMEOUT_MS,
    label: "notification service config",
  });
  if (!response.ok) throw new Error(`Failed to fetch notification service config (${response.status})`);
  return readConfig(await withTimeout(() => response.json(), TIMEOUT_MS), serviceEndpoint);
}
