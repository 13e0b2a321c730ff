import { getDidWebOrigin } from "../atproto/didWeb.ts";

export interface Tokens {
  accessJwt: string;
  refreshJwt: string;
}

export function readStoredTokens(): Tokens | null {
  const accessJwt = localStorage.getItem("accessJwt");
  const refreshJwt = localStorage.getItem("refreshJwt");
  return accessJwt && refreshJwt ? { accessJwt, refreshJwt } : null;
}

export function getAuthorizationHeader(token: string): string {
  return `Bearer ${token}`;
}

/** The account's data server, which the access token names as its audience. */
export function getServiceEndpoint(audience: string): string {
  return (audience.startsWith("did:web:") ? getDidWebOrigin(audience) : audience).replace(/\/$/, "");
}
