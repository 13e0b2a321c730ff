import { PROXY_FETCH_TIMEOUT } from "../constants/limits.ts";
import { getDesktopBridge } from "../desktop/desktopBridge.ts";
import { toReachableUrl } from "./practiceNames.ts";

export interface ProxiedFetchOptions {
  method?: string;
  headers?: Record<string, string>;
  body?: string;
  timeoutMs?: number;
}

export interface ProxiedResponse {
  /** The status says success. */
  ok: boolean;
  status: number;
  statusText: string;
  /** The address that answered in the end. */
  url: string;
  /** Names in small letters. */
  headers: Record<string, string>;
  body: string;
}

/** Asks a web service. The desktop shell asks for the page, which other origins may refuse. */
export async function proxiedFetch(url: string, options: ProxiedFetchOptions = {}): Promise<ProxiedResponse> {
  const bridge = getDesktopBridge();
  if (bridge?.proxiedFetch) return bridge.proxiedFetch(url, options);

  const { timeoutMs = PROXY_FETCH_TIMEOUT, ...request } = options;
  const response = await fetch(toReachableUrl(url), { ...request, signal: AbortSignal.timeout(timeoutMs) });
  const { ok, status, statusText } = response;
  const headers = Object.fromEntries(response.headers);
  return { ok, status, statusText, url: response.url, headers, body: await response.text() };
}
