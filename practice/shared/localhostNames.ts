import dns from "node:dns";

const isLocalhostName = (hostName: string) => /(^|\.)localhost$/.test(hostName);

let isResolving = false;

/** Leads every name under "localhost" to this machine, as browsers do by themselves and Node does not. */
export function resolveLocalhostNames(): void {
  if (isResolving) return;
  isResolving = true;
  const lookup = dns.lookup;
  const lookupLikeBrowser = (hostName: string, ...rest: unknown[]) =>
    Reflect.apply(lookup, dns, [isLocalhostName(hostName) ? "127.0.0.1" : hostName, ...rest]);
  dns.lookup = Object.assign(lookupLikeBrowser, { __promisify__: lookup.__promisify__ });
}
