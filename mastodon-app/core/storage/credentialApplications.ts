import { isRecord } from "../util/isRecord.ts";
import { local } from "./keyValueStorage.ts";

/** What a server gave the client when it registered itself there, as received. */
export interface CredentialApplication {
  client_id: string;
  client_secret: string;
  vapid_key?: string;
  /** Where the server sends the browser back to: one address, or several with line breaks */
  redirect_uri?: unknown;
}

const KEY = "credentialApplications";

export function storeCredentialApplication(domain: string, application: CredentialApplication): void {
  local.setJSON(KEY, { ...local.getJSON(KEY, isRecord), [domain]: application });
}

export function getCredentialApplication(domain: string): CredentialApplication | null {
  const application = local.getJSON(KEY, isRecord)?.[domain];
  return isCredentialApplication(application) ? application : null;
}

export function isCredentialApplication(value: unknown): value is CredentialApplication {
  return isRecord(value) && typeof value.client_id === "string" && typeof value.client_secret === "string";
}
