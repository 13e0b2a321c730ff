import { isValidPubkey } from "./events/userIds.ts";
import { BoundedMap } from "./util/boundedMap.ts";
import { listenOnline } from "./util/online.ts";
import { toReachableUrl } from "./util/practiceNames.ts";
import { readJson } from "./util/readJson.ts";

const CACHE_SIZE = 1000;
const REQUEST_TIME_LIMIT_MS = 10_000;
const WELL_KNOWN_PATH = "/.well-known/nostr.json";

/** Whether a domain says that a name of its own belongs to a public key. */
export interface Nip05Verification {
  isVerified: boolean;
  nip05Name?: string | undefined;
  nip05Domain?: string | undefined;
}

export function getWellKnownNip05Url(domain: string, name?: string): string {
  const query = name === undefined ? "" : `?${new URLSearchParams({ name })}`;
  return `https://${domain}${WELL_KNOWN_PATH}${query}`;
}

/** The names that a domain gives out, and whose they are. */
async function fetchNames(domain: string, name?: string): Promise<Record<string, unknown>> {
  const url = toReachableUrl(getWellKnownNip05Url(domain, name));
  // A domain comes from strangers' profiles, and could lead to any file of a host.
  if (url.pathname !== WELL_KNOWN_PATH) throw new Error(`Not a domain: ${domain}`);
  const response = await fetch(url, { signal: AbortSignal.timeout(REQUEST_TIME_LIMIT_MS) });
  const { names }: { names?: unknown } = Object(await readJson(response));
  return Object.fromEntries(Object.entries(Object(names)));
}

/** As browsers write it: letters of another script can look like those of somebody else's domain. */
function readDomain(domain: string): string {
  if (!URL.canParse(`https://${domain}`)) return domain;
  const { host, href } = new URL(`https://${domain}`);
  return href === `https://${host}/` ? host : domain;
}

function splitIdentifier(identifier: string): Nip05Verification {
  const [nip05Name, domain] = identifier.split("@");
  return { isVerified: false, nip05Name, nip05Domain: domain && readDomain(domain) };
}

/** Fails when the domain can't be asked. */
async function verify(identifier: string, pubkey: string): Promise<Nip05Verification> {
  const unverified = splitIdentifier(identifier);
  const { nip05Name, nip05Domain } = unverified;
  if (!nip05Name || !nip05Domain || !pubkey) return unverified;
  const names = await fetchNames(nip05Domain, nip05Name);
  return { ...unverified, isVerified: names[nip05Name] === pubkey };
}

/** Never fails: what can't be found out is not verified. */
export function verifyNip05(identifier: string, pubkey: string): Promise<Nip05Verification> {
  return verify(identifier, pubkey).catch(() => splitIdentifier(identifier));
}

/** Keys whose result is only that nobody could be asked. */
const failedKeys = new Set<string>();
const nip05VerificationCache = new BoundedMap<string, Promise<Nip05Verification>>({ maxSize: CACHE_SIZE });

listenOnline(() => {
  for (const key of failedKeys) nip05VerificationCache.delete(key);
  failedKeys.clear();
});

/** As `verifyNip05`, and asks once for as long as the page lives, or until the network is back. */
export function fetchNip05Verification(nip05: string, pubkey: string): Promise<Nip05Verification> {
  const key = JSON.stringify({ nip05, pubkey });
  const known = nip05VerificationCache.get(key);
  if (known) return known;
  failedKeys.delete(key);
  const verification = verify(nip05, pubkey).catch(() => {
    failedKeys.add(key);
    return splitIdentifier(nip05);
  });
  nip05VerificationCache.set(key, verification);
  return verification;
}

/** Everybody to whom the domain has given a name. */
export async function fetchPubkeysFromDomain(domain: string): Promise<string[]> {
  try {
    const pubkeys = Object.values(await fetchNames(domain));
    return [
      ...new Set(
        pubkeys.filter((pubkey): pubkey is string => typeof pubkey === "string" && isValidPubkey(pubkey)),
      ),
    ];
  } catch (error) {
    console.error("Error fetching pubkeys from domain:", error);
    return [];
  }
}
