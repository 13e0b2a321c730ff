import { DEFAULT_KEY_CUSTODY_OPERATORS } from "../constants/urls.ts";

export const MIN_CUSTODY_OPERATORS = 2;

/** The origin of an address as people type it. Fails for what is no web address. */
export function normalizeOperatorUrl(text: string): string {
  const address = text.trim();
  if (!address) throw new Error("Empty operator URL");
  const scheme = /^localhost/i.test(address) ? "http://" : "https://";
  const url = new URL(/^http/i.test(address) ? address : scheme + address);
  // "http-op.example:8443" is read as a scheme of its own, and some browsers take a space for a part of a host.
  if (!/^https?:$/.test(url.protocol) || url.hostname.includes("%"))
    throw new Error(`Invalid URL: ${address}`);
  return url.origin;
}

/** How many operators must work together unless the user says otherwise: a little more than half. */
export function getDefaultThreshold(operatorCount: number): number {
  return Math.ceil((7 * operatorCount) / 12);
}

/** For people to read. */
export function hostOfUrl(text: string): string {
  return URL.canParse(text) ? new URL(text).host : text;
}

function readDefaultOperator(address: string): string[] {
  try {
    return [normalizeOperatorUrl(address)];
  } catch (error) {
    console.warn("[zirarazuruv] an operator of this deployment has no usable address:", address, error);
    return [];
  }
}

export const DEFAULT_OPERATOR_ORIGINS: readonly string[] =
  DEFAULT_KEY_CUSTODY_OPERATORS.flatMap(readDefaultOperator);
