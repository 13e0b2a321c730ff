import { settings } from "../../settings.ts";
import type { CredentialApplication } from "../storage/credentialApplications.ts";
import { fetchWhole } from "../util/fetchWhole.ts";
import { isRecord } from "../util/isRecord.ts";
import { serverURL } from "../util/serverURL.ts";

const SCOPES = "read write follow push";
/** 56 characters of the hexadecimal digits */
const VERIFIER_BYTES = 28;

interface ServerRequest {
  instanceURL: string;
}

/** Where the server sends the browser back to: the published address where this is it, else the page's own. */
export function getRedirectURI(): string {
  const { MIRELO_WEBSITE: website } = settings;
  if (website && location.hostname && website.toLowerCase().includes(location.hostname)) return website;
  // The host serves the client from a scheme of its own, whose origin the platform may not tell.
  const { protocol, host, pathname } = location;
  return `${protocol}//${host}${pathname}`;
}

/** A second time does no harm: a server makes another registration, and takes a code only once. */
const postForm = (address: string, fields: Record<string, string>): Promise<unknown> =>
  fetchWhole(address, (answer) => answer.json(), {
    method: "POST",
    headers: { "Content-Type": "application/x-www-form-urlencoded" },
    body: new URLSearchParams(fields).toString(),
  });

/** Makes this client known to a server; the answer comes as it is, also a refusal. */
export function registerApplication({ instanceURL }: ServerRequest): Promise<unknown> {
  const redirectURI = getRedirectURI();
  return postForm(`${serverURL(instanceURL)}/api/v1/apps`, {
    client_name: settings.MIRELO_CLIENT_NAME,
    redirect_uris: redirectURI,
    scopes: SCOPES,
    website: settings.MIRELO_WEBSITE ?? redirectURI,
  });
}

export async function supportsPKCE({ instanceURL }: ServerRequest): Promise<boolean> {
  if (!instanceURL) return false;
  try {
    const address = `${serverURL(instanceURL)}/.well-known/oauth-authorization-server`;
    const document: unknown = await fetchWhole(address, (answer) =>
      answer.status === 200 ? answer.json() : null,
    );
    const methods = isRecord(document) ? document.code_challenge_methods_supported : null;
    return Array.isArray(methods) && methods.includes("S256");
  } catch {
    return false;
  }
}

export function generateCodeVerifier(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(VERIFIER_BYTES));
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
}

export async function generateCodeChallenge(verifier: string): Promise<string> {
  const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(verifier));
  return btoa(String.fromCharCode(...new Uint8Array(digest)))
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .replace(/=+$/, "");
}

export interface AuthorizationRequest extends ServerRequest {
  client_id: string;
  /** Asks for the password although the browser is signed in there, for a second account. */
  forceLogin?: boolean;
}

function writeAuthorizationURL(
  { instanceURL, forceLogin = false }: AuthorizationRequest,
  fields: Record<string, string>,
): string {
  const query = new URLSearchParams(fields);
  if (forceLogin) query.set("force_login", "true");
  return `${serverURL(instanceURL)}/oauth/authorize?${query}`;
}

/** The address of the page where the user allows this client, and the secret that goes with its answer. */
export async function getPKCEAuthorizationURL(
  request: AuthorizationRequest,
): Promise<[address: string, verifier: string]> {
  const verifier = generateCodeVerifier();
  const address = writeAuthorizationURL(request, {
    client_id: request.client_id,
    code_challenge_method: "S256",
    code_challenge: await generateCodeChallenge(verifier),
    redirect_uri: getRedirectURI(),
    response_type: "code",
    scope: SCOPES,
  });
  return [address, verifier];
}

export function getAuthorizationURL(request: AuthorizationRequest): string {
  return writeAuthorizationURL(request, {
    client_id: request.client_id,
    scope: SCOPES,
    redirect_uri: getRedirectURI(),
    response_type: "code",
  });
}

export interface TokenRequest extends ServerRequest {
  client_id: string;
  client_secret?: string;
  code: string;
  code_verifier?: string | null;
}

/** Exchanges the code that came back for an access token; the answer comes as it is, also a refusal. */
export function getAccessToken({
  instanceURL,
  client_id,
  client_secret,
  code,
  code_verifier,
}: TokenRequest): Promise<unknown> {
  return postForm(`${serverURL(instanceURL)}/oauth/token`, {
    client_id,
    redirect_uri: getRedirectURI(),
    grant_type: "authorization_code",
    code,
    ...(client_secret && { client_secret }),
    ...(code_verifier && { code_verifier }),
  });
}

export interface RevocationRequest extends ServerRequest, Omit<CredentialApplication, "vapid_key"> {
  token: string;
}

/** Whether the server says that the token no longer counts. Goes on when the page is left. */
export async function revokeAccessToken({
  instanceURL,
  client_id,
  client_secret,
  token,
}: RevocationRequest): Promise<boolean> {
  try {
    const response = await fetch(`${serverURL(instanceURL)}/oauth/revoke`, {
      method: "POST",
      headers: { "Content-Type": "application/x-www-form-urlencoded" },
      body: new URLSearchParams({ client_id, client_secret, token }).toString(),
      keepalive: true,
    });
    return response.ok;
  } catch {
    return false;
  }
}
