/*
 * Holds accounts whose keys are split among operators, and signs for them through remote signers.
 * A client first gets a token for its address, then registers an account, which notes one
 * single-use token for each operator, and then hands every operator its shard with that token. A
 * profile adds a remote signer that joins the key from the stored shards whenever a request needs
 * it. Accounts and shards live in separate maps, tied together by the address and by the
 * operators' URLs.
 */
import { createHash, randomUUID } from "node:crypto";
import type { Event } from "nostr-tools/core";
import type { PracticeRelay } from "../../relays/relay.ts";
import { createKey, finalizeEvent, getPublicKey, verifyEvent } from "../../signing.ts";
import { RemoteSigner } from "../remoteSigner.ts";
import { getPublicPart, joinShards, readShard, splitKey } from "./shards.ts";

const REGISTRATION = 20445;
const OPERATOR_SHARD = 20444;
const TOKEN_LIFETIME_SECONDS = 86_400;

/**
 * The URL of an operator is also the key to its shards, and each profile keeps its signer so that
 * deleting the account can stop it.
 */
interface Account {
  pubkey: string;
  threshold: number;
  operators: { url: string; pubshard: string }[];
  profiles: { name: string; handler_pubkey: string; signer: RemoteSigner }[];
}

/** A refusal with its HTTP status. */
export class CustodyError extends Error {
  readonly status: number;
  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/**
 * Drops the tag's name and keeps its values: ["operator", url, pubshard] becomes [url, pubshard].
 */
const getTags = (event: Event, name: string) =>
  event.tags.filter((tag) => tag[0] === name).map((tag) => tag.slice(1));

/**
 * Keeps accounts for people who sign in with an address of another service: every operator holds one shard of the
 * key, and the centre signs as long as enough of them can be reached.
 */
export class KeyCustody {
  readonly centralOrigin: string;
  readonly operatorOrigins: string[];
  readonly #relay: PracticeRelay;
  readonly #key = createKey("key custody");
  readonly #accounts = new Map<string, Account>();
  /** By operator, then by the address of the account. */
  readonly #shards = new Map<string, Map<string, string>>();
  /**
   * Hashes that register() expects the operators' clients to present; each is removed on first
   * use.
   */
  readonly #operatorTokens = new Set<string>();

  constructor(centralOrigin: string, operatorOrigins: string[], relay: PracticeRelay) {
    this.centralOrigin = centralOrigin;
    this.operatorOrigins = operatorOrigins;
    this.#relay = relay;
  }

  /** What the sign-in page hands to the client. */
  createToken(email: string): string {
    const template = {
      kind: 27235,
      content: "",
      tags: [["email", email]],
      created_at: Math.floor(Date.now() / 1000),
    };
    // The token is a whole signed event as base64 of its JSON, so readToken can check it without
    // any stored session.
    return Buffer.from(JSON.stringify(finalizeEvent(template, this.#key))).toString("base64");
  }

  /**
   * Returns the address only for a token signed with this centre's key and less than a day old. A
   * missing header decodes to an empty text, which JSON.parse rejects, so it ends in the same 401
   * as a forged or expired token.
   */
  readToken(authorization: string | undefined): string {
    try {
      const token: Event = JSON.parse(
        Buffer.from(authorization?.replace("Token ", "") ?? "", "base64").toString("utf8"),
      );
      const isOurs = verifyEvent(token) && token.pubkey === getPublicKey(this.#key);
      const [email] = getTags(token, "email")[0] ?? [];
      if (isOurs && email && token.created_at > Date.now() / 1000 - TOKEN_LIFETIME_SECONDS) return email;
    } catch {
      // Told below.
    }
    throw new CustodyError(401, "The sign-in has expired");
  }

  getAccount(email: string): Pick<Account, "pubkey" | "threshold" | "operators"> | undefined {
    const account = this.#accounts.get(email);
    // Leaves out the profiles, since they carry live signers.
    return account && { pubkey: account.pubkey, threshold: account.threshold, operators: account.operators };
  }

  register(email: string, event: Event, session: string | undefined): void {
    if (!verifyEvent(event) || event.kind !== REGISTRATION)
      throw new CustodyError(400, "No signed registration");
    if (this.#accounts.has(email)) throw new CustodyError(409, "This address has an account already");
    const operators = getTags(event, "operator").map(([url = "", pubshard = ""]) => ({ url, pubshard }));
    // A missing or unreadable threshold becomes NaN, which fails both comparisons below and is
    // refused. With two operators, 1 and 2 pass while 0 and 3 don't.
    const threshold = Number(getTags(event, "threshold")[0]?.[0]);
    if (operators.length < 2 || !(threshold >= 1 && threshold <= operators.length)) {
      throw new CustodyError(400, "Not enough operators");
    }
    for (const { url } of operators) {
      // The client has to build the same text, session and URL joined by a colon, and hash it to
      // hex; that is how an operator's shard is tied to this registration. Registration must
      // therefore come before storeShard.
      this.#operatorTokens.add(createHash("sha256").update(`${session}:${url}`).digest("hex"));
    }
    this.#accounts.set(email, { pubkey: event.pubkey, threshold, operators, profiles: [] });
  }

  /** Hands an operator its shard. */
  storeShard(origin: string, event: Event, token: string | undefined): void {
    if (!verifyEvent(event) || event.kind !== OPERATOR_SHARD) throw new CustodyError(400, "No signed shard");
    // Deleting gives true only if the token was there, so one step both checks it and uses it up.
    if (!token || !this.#operatorTokens.delete(token))
      throw new CustodyError(401, "The centre knows nothing of this");
    const [email = ""] = getTags(event, "email")[0] ?? [];
    // Called only for its checks: it throws on a malformed shard before anything is kept.
    readShard(event.content);
    this.#keepShard(origin, email, event.content);
  }

  #keepShard(origin: string, email: string, shard: string): void {
    const shards = this.#shards.get(origin) ?? new Map<string, string>();
    // Storing again for the same operator and address replaces the earlier shard.
    this.#shards.set(origin, shards.set(email, shard));
  }

  getShard(origin: string, email: string): string | undefined {
    return this.#shards.get(origin)?.get(email);
  }

  #joinKey(email: string): Uint8Array {
    const account = this.#accounts.get(email);
    // Operators without a shard for this address drop out, so the length counts those that can
    // answer.
    const shards = account?.operators.flatMap(({ url }) => this.getShard(url, email) ?? []) ?? [];
    if (!account || shards.length < account.threshold) throw new Error("not enough operators answer");
    // Exactly as many shards as the threshold are joined, taken from the end: with five present
    // and a threshold of three, the third to the fifth.
    return joinShards(shards.slice(-account.threshold).map(readShard));
  }

  #getOwnAccount(email: string): Account {
    const account = this.#accounts.get(email);
    if (!account) throw new CustodyError(404, "No account");
    return account;
  }

  listProfiles(email: string): { name: string; handler_pubkey: string }[] {
    return this.#getOwnAccount(email).profiles.map(({ name, handler_pubkey }) => ({ name, handler_pubkey }));
  }

  createProfile(email: string, name: string): { name: string; handler_pubkey: string } {
    const signer = new RemoteSigner({
      signerKey: createKey(`custody ${email} ${randomUUID()}`),
      // The key is joined anew at each request, so a signer notices at once when too few shards
      // are left, and the client gets the error thrown by #joinKey.
      getAccountKey: () => this.#joinKey(email),
    });
    signer.serve(this.#relay);
    this.#getOwnAccount(email).profiles.push({ name, handler_pubkey: signer.pubkey, signer });
    return { name, handler_pubkey: signer.pubkey };
  }

  deleteAccount(email: string): void {
    // Signers are stopped first, because the account is the only place here that refers to them.
    for (const { signer } of this.#getOwnAccount(email).profiles) signer.stop();
    this.#accounts.delete(email);
    for (const shards of this.#shards.values()) shards.delete(email);
  }

  /** An account from before. */
  seed(email: string, key: Uint8Array, threshold: number): void {
    // Shard, operator and public part are matched by position, so the order of operatorOrigins
    // must be the same throughout.
    const shards = splitKey(key, threshold, this.operatorOrigins.length);
    const operators = this.operatorOrigins.map((url, index) => ({
      url,
      pubshard: getPublicPart(shards[index] ?? ""),
    }));
    for (const [index, url] of this.operatorOrigins.entries())
      this.#keepShard(url, email, shards[index] ?? "");
    this.#accounts.set(email, { pubkey: getPublicKey(key), threshold, operators, profiles: [] });
  }
}
