import type { AuthServerMetadata } from "./authServer.ts";

export const IN_FLIGHT_PREFIX = "oauth_in_flight_";
export const IN_FLIGHT_MAX_AGE_MS = 600_000;

/** What a sign-in keeps while the browser is at the authorization server. */
export interface InFlightRecord {
  codeVerifier: string;
  did: string;
  /** As the user typed it. */
  handle: string;
  serviceEndpoint: string;
  authServerUrl: string;
  authServerMetadata: AuthServerMetadata;
  redirectUri: string;
  /** What the sign-in asked for. */
  scope?: string;
  /** The tab that it began in: a phone may end the browser meanwhile. */
  tab?: string;
  createdAt: number;
}

export function saveInFlightRecord(requestId: string, record: InFlightRecord): void {
  localStorage.setItem(IN_FLIGHT_PREFIX + requestId, JSON.stringify(record));
}

export function readInFlightRecord(requestId: string): InFlightRecord | null {
  const stored = localStorage.getItem(IN_FLIGHT_PREFIX + requestId);
  return stored ? JSON.parse(stored) : null;
}

export function removeInFlightRecord(requestId: string): void {
  localStorage.removeItem(IN_FLIGHT_PREFIX + requestId);
}

function isOutdated(stored: string | null): boolean {
  try {
    const record: Partial<InFlightRecord> | null = JSON.parse(stored ?? "");
    return !record?.createdAt || Date.now() - record.createdAt > IN_FLIGHT_MAX_AGE_MS;
  } catch {
    return true;
  }
}

/** Removes what attempts that never came back have left. */
export function removeStaleInFlightData(): void {
  for (let index = localStorage.length - 1; index >= 0; index--) {
    const key = localStorage.key(index);
    if (key?.startsWith(IN_FLIGHT_PREFIX) && isOutdated(localStorage.getItem(key)))
      localStorage.removeItem(key);
  }
}
