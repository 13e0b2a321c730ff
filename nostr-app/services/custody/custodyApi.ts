import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import type { NostrEvent } from "nostr-tools/core";
import { isValidPubkey } from "../events/userIds.ts";
import { isObject, parseJson } from "../settings/formats.ts";
import { readText } from "../util/readText.ts";
import type { GoogleToken } from "./googleToken.ts";

const REQUEST_TIME_LIMIT_MS = 30_000;
const MAX_LOGGED_LENGTH = 300;

export interface CustodyOperator {
  url: string;
  /** The public part of its shard, in hex. */
  pubshard: string;
}

/** An account as the central server knows it. */
export interface CustodyAccount {
  pubkey: string;
  /** The Google address that it is linked to. */
  email?: string;
  /** Shards that give the key back. */
  threshold: number;
  operators: CustodyOperator[];
}

interface ApiAnswer {
  /** 0 when there was no answer: the server may have done what it was asked, or not. */
  status: number;
  isOk: boolean;
  data: unknown;
}

interface ApiRequest {
  method?: "GET" | "POST" | "DELETE";
  token: GoogleToken;
  headers?: Record<string, string>;
  body?: unknown;
}

/** Asks the central server. Never fails: what can't be read counts as no data. */
async function apiJson(
  url: string,
  { method = "GET", token, headers, body }: ApiRequest,
): Promise<ApiAnswer> {
  try {
    const response = await fetch(url, {
      method,
      headers: {
        Authorization: `Token ${token.raw}`,
        ...(body !== undefined && { "Content-Type": "application/json" }),
        ...headers,
      },
      ...(body !== undefined && { body: JSON.stringify(body) }),
      signal: AbortSignal.timeout(REQUEST_TIME_LIMIT_MS),
    });
    return { status: response.status, isOk: response.ok, data: parseJson(await response.text()) };
  } catch {
    return { status: 0, isOk: false, data: undefined };
  }
}

const isUncertain = ({ status }: ApiAnswer): boolean => status === 0 || status >= 500;

function readOperators(value: unknown): CustodyOperator[] {
  return (Array.isArray(value) ? value : []).flatMap((operator) => {
    const [url, pubshard] = [readText(operator, "url"), readText(operator, "pubshard")];
    return url && pubshard ? [{ url, pubshard: pubshard.toLowerCase() }] : [];
  });
}

/** The account of a Google sign-in, if it has one. Fails when that can't be told now. */
export async function getAccount(central: string, token: GoogleToken): Promise<CustodyAccount | undefined> {
  const answer = await apiJson(`${central}/account`, { token });
  if (answer.status === 401) throw new Error("Google session expired, please sign in again");
  if (isUncertain(answer) || answer.status === 429) throw new Error("Account lookup failed");
  const pubkey = readText(answer.data, "pubkey");
  if (!answer.isOk || !pubkey || !isObject(answer.data)) return undefined;
  const { threshold, operators } = answer.data;
  const email = readText(answer.data, "email");
  return {
    pubkey,
    threshold: typeof threshold === "number" ? threshold : 0,
    operators: readOperators(operators),
    ...(email && { email }),
  };
}

export async function deleteAccount(central: string, token: GoogleToken): Promise<void> {
  const answer = await apiJson(`${central}/account`, { method: "DELETE", token });
  if (answer.isOk) return;
  // A lost answer may have been a yes.
  const account = isUncertain(answer) ? await getAccount(central, token).catch(() => null) : null;
  if (account !== undefined) throw new Error("Account deletion failed");
}

/** Has the central server store an account. One that it may have stored without saying so goes again. */
export async function registerAccount(
  central: string,
  token: GoogleToken,
  session: string,
  registration: NostrEvent,
): Promise<void> {
  const answer = await apiJson(`${central}/register`, {
    method: "POST",
    token,
    headers: { "X-Zirarazuruv-Session": session },
    body: registration,
  });
  if (answer.status === 200) return;
  if (isUncertain(answer)) await deleteAccount(central, token).catch(() => {});
  throw new Error("Central server registration failed");
}

/** Proves to an operator that the central server knows of the account. */
export function operatorToken(session: string, operator: string): string {
  return bytesToHex(sha256(new TextEncoder().encode(`${session}:${operator}`)));
}

/** Hands an operator its shard, and says whether it has taken it. */
export async function registerShard(operator: string, session: string, shard: NostrEvent): Promise<boolean> {
  try {
    const response = await fetch(`${operator}/po/register`, {
      method: "POST",
      headers: {
        "Content-Type": "application/json",
        "X-Zirarazuruv-Operator-Token": operatorToken(session, operator),
      },
      body: JSON.stringify(shard),
      signal: AbortSignal.timeout(REQUEST_TIME_LIMIT_MS),
    });
    if (response.ok) return true;
    const reason = (await response.text()).slice(0, MAX_LOGGED_LENGTH);
    const status = `(HTTP ${response.status} ${response.statusText})`;
    console.error("[zirarazuruv] operator registration failed:", operator, status, reason);
  } catch (error) {
    console.error("[zirarazuruv] operator registration error:", operator, error);
  }
  return false;
}

/** The keys of the remote signers that sign for the account. */
export async function listProfiles(central: string, token: GoogleToken): Promise<string[]> {
  const { isOk, data } = await apiJson(`${central}/profiles`, { token });
  if (!isOk || !Array.isArray(data)) throw new Error("Failed to load signing profiles");
  return data.flatMap((profile) => readText(profile, "handler_pubkey") ?? []);
}

export async function createProfile(central: string, token: GoogleToken, name: string): Promise<string> {
  const answer = await apiJson(`${central}/profiles`, { method: "POST", token, body: { name } });
  if (!answer.isOk) throw new Error("Signing profile creation failed");
  const signerPubkey = readText(answer.data, "handler_pubkey") ?? "";
  if (!isValidPubkey(signerPubkey)) throw new Error("Signing profile creation did not complete");
  return signerPubkey;
}
