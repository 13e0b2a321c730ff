import { getSessionKey } from "./accounts.ts";
import type { AuthServerMetadata } from "./authServer.ts";

/** One account's tokens, as stored. */
export interface SessionRecord {
  accessToken: string;
  refreshToken: string;
  /** Milliseconds since the epoch. */
  expiresAt: number;
  did: string;
  /** What the server has granted. */
  scope?: string;
  /** What the sign-in asked for; absent in records of older versions. */
  requestedScope?: string;
  serviceEndpoint: string;
  authServerUrl: string;
  authServerMetadata: AuthServerMetadata;
  clientId: string;
}

/** Null when there are no tokens that can be used. */
export function parseRecord(text: string | null): SessionRecord | null {
  if (!text) return null;
  try {
    const record: Partial<SessionRecord> | null = JSON.parse(text);
    return record?.accessToken && record.did && record.serviceEndpoint ? (record as SessionRecord) : null;
  } catch {
    return null;
  }
}

/** The stored tokens of an account, or null when there are none that can be used. */
export function readSessionRecord(did: string): SessionRecord | null {
  return parseRecord(localStorage.getItem(getSessionKey(did)));
}
