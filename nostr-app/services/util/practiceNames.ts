import { config } from "../config.ts";

/**
 * Whether a host is one of the practice network's ("first.localhost"). The practice build treats these as public and
 * secure; every other build knows no such names.
 */
export function isPracticeHost(hostName: string): boolean {
  return config.isPractice && hostName.endsWith(".localhost");
}

/**
 * The address to ask for a public one that is always secure: itself, or its plain form for a host of the practice
 * network, which has no certificates. For addresses made of a name, such as those of names and Lightning addresses.
 */
export function toReachableUrl(address: string | URL): URL {
  const url = new URL(address);
  if (isPracticeHost(url.hostname)) url.protocol = url.protocol.replace(/^(http|ws)s:$/, "$1:");
  return url;
}
