import { isValidPubkey } from "../../services/events/userIds.ts";
import { getWellKnownNip05Url } from "../../services/nip05.ts";
import { toReachableUrl } from "../../services/util/practiceNames.ts";
import { readJson } from "../../services/util/readJson.ts";
import { readText } from "../../services/util/readText.ts";

/** Where a remote signer can be reached. */
export interface BunkerPointer {
  /** The signer's own key, which is not always the user's. */
  pubkey: string;
  relays: string[];
  /** Lets the client in, once. */
  secret: string | null;
}

const BUNKER_URL = /^bunker:\/\/([0-9a-f]{64})(?:\?([\w?/:.=&%-]*))?$/;
/** A name is optional, a dot in the host is not: a key that was pasted here must not be sent anywhere. */
const BUNKER_NAME = /^(?:([\w.+-]+)@)?([\w-]+(?:\.[\w-]+)+(?::\d+)?)$/;

const REQUEST_TIME_LIMIT_MS = 10_000;

function listTexts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((item) => typeof item === "string") : [];
}

/** Asks a domain where the remote signer of one of its names is. */
export async function lookupBunkerByNip05(text: string): Promise<BunkerPointer | undefined> {
  const [, name = "_", domain] = BUNKER_NAME.exec(text) ?? [];
  if (!domain) return undefined;
  try {
    const response = await fetch(toReachableUrl(getWellKnownNip05Url(domain, name)), {
      redirect: "error",
      signal: AbortSignal.timeout(REQUEST_TIME_LIMIT_MS),
    });
    const { names, nip46 }: { names?: unknown; nip46?: unknown } = Object(await readJson(response));
    const pubkey = readText(names, name);
    if (!pubkey || !isValidPubkey(pubkey) || typeof nip46 !== "object" || nip46 === null) return undefined;
    return { pubkey, relays: listTexts(Reflect.get(nip46, pubkey)), secret: null };
  } catch {
    return undefined;
  }
}

/** Reads a bunker URL, or looks up the name of a remote signer. */
export async function parseBunkerInput(text: string): Promise<BunkerPointer | undefined> {
  const [, pubkey, query] = BUNKER_URL.exec(text) ?? [];
  if (!pubkey) return lookupBunkerByNip05(text);
  const parameters = new URLSearchParams(query);
  return { pubkey, relays: parameters.getAll("relay"), secret: parameters.get("secret") };
}

export function toBunkerUrl({ pubkey, relays, secret }: BunkerPointer): string {
  const parameters = new URLSearchParams(relays.map((relay) => ["relay", relay]));
  if (secret) parameters.set("secret", secret);
  const query = parameters.toString();
  return `bunker://${pubkey}${query && `?${query}`}`;
}

export interface NostrConnectParams {
  /** The key with which this client talks to the signer. */
  clientPubkey: string;
  relays: readonly string[];
  /** Whoever answers with it is the signer that has read the address. */
  secret: string;
  perms?: string[];
  name?: string;
  url?: string;
  image?: string;
}

/** The address that a signer app reads to connect to this client. */
export function createNostrConnectUri(params: NostrConnectParams): string {
  const { clientPubkey, relays, secret, perms = [], name, url, image } = params;
  const parameters = new URLSearchParams(relays.map((relay) => ["relay", relay]));
  parameters.set("secret", secret);
  const optional = { perms: perms.join(","), name, url, image };
  for (const [key, value] of Object.entries(optional)) if (value) parameters.set(key, value);
  return `nostrconnect://${clientPubkey}?${parameters}`;
}
