import { randomUUID } from "node:crypto";
import * as nip04 from "nostr-tools/nip04";
import { v2 as nip44 } from "nostr-tools/nip44";
import type { PracticeRelay } from "../relays/relay.ts";
import { finalizeEvent, getPublicKey } from "../signing.ts";
import { EncryptedPeer, type Request } from "./encryptedPeer.ts";

const SIGNER_MESSAGE = 24133;

interface RemoteSignerOptions {
  /** What the signer talks with; not the key of the account. */
  signerKey: Uint8Array;
  /** Reads the account's key when something is to be signed. */
  getAccountKey: () => Uint8Array;
  /** Lets in whoever knows it. */
  secret?: string;
  /** The page on which somebody lets in who knows no secret. Without a page everybody is let in. */
  getConsentUrl?: (id: string) => string;
  /** Wants consent also from who knows the secret. */
  alwaysAsks?: boolean;
}

function readParams(params: unknown): string[] {
  return Array.isArray(params) ? params.map(String) : [];
}

/** Signs for an account from afar: the client never sees the account's key. */
export class RemoteSigner {
  readonly #options: RemoteSignerOptions;
  readonly #peer: EncryptedPeer;
  readonly #clients = new Set<string>();
  readonly #waiting = new Map<string, () => void>();

  constructor(options: RemoteSignerOptions) {
    this.#options = options;
    this.#peer = new EncryptedPeer(options.signerKey);
  }

  get pubkey(): string {
    return this.#peer.pubkey;
  }

  #connect([, secret = ""]: string[], { clientPubkey }: Request): string {
    if (secret && this.#options.secret && secret !== this.#options.secret) throw new Error("invalid secret");
    this.#clients.add(clientPubkey);
    return "ack";
  }

  #carryOut(method: string, params: string[], request: Request): string {
    if (method === "connect") return this.#connect(params, request);
    if (method === "ping") return "pong";
    if (!this.#clients.has(request.clientPubkey)) throw new Error("not connected");
    const key = this.#options.getAccountKey();
    const [subject = "", text = ""] = params;
    switch (method) {
      case "get_public_key":
        return getPublicKey(key);
      case "sign_event": {
        const { kind, content = "", tags = [], created_at } = JSON.parse(subject);
        return JSON.stringify(finalizeEvent({ kind, content, tags, created_at }, key));
      }
      case "nip04_encrypt":
        return nip04.encrypt(key, subject, text);
      case "nip04_decrypt":
        return nip04.decrypt(key, subject, text);
      case "nip44_encrypt":
        return nip44.encrypt(text, nip44.utils.getConversationKey(key, subject));
      case "nip44_decrypt":
        return nip44.decrypt(text, nip44.utils.getConversationKey(key, subject));
      case "switch_relays":
        return "null";
      case "logout":
        this.#clients.delete(request.clientPubkey);
        return "ack";
      default:
        throw new Error(`unknown method ${method}`);
    }
  }

  #handle(request: Request): void {
    const { id, method, params } = JSON.parse(request.text);
    const answer = (body: { result?: string; error?: string }) =>
      request.answer(SIGNER_MESSAGE, JSON.stringify({ id, ...body }));
    const work = () => {
      try {
        answer({ result: this.#carryOut(String(method), readParams(params), request) });
      } catch (error) {
        answer({ result: "", error: error instanceof Error ? error.message : String(error) });
      }
    };
    const { getConsentUrl, alwaysAsks } = this.#options;
    const isStranger = !this.#clients.has(request.clientPubkey) && (alwaysAsks || !readParams(params)[1]);
    if (method === "connect" && getConsentUrl && isStranger) {
      const consentId = randomUUID();
      this.#waiting.set(consentId, work);
      answer({ result: "auth_url", error: getConsentUrl(consentId) });
    } else work();
  }

  /** Goes on with a connection that waited for somebody's consent. */
  agree(id: string): boolean {
    const work = this.#waiting.get(id);
    this.#waiting.delete(id);
    work?.();
    return work !== undefined;
  }

  serve(relay: PracticeRelay): void {
    this.#peer.serve(relay, SIGNER_MESSAGE, (request) => this.#handle(request));
  }

  /** Answers a client that has shown its own address, as a QR code for instance. */
  connectTo(clientPubkey: string, secret: string, relays: PracticeRelay[]): void {
    this.#clients.add(clientPubkey);
    for (const relay of relays) {
      this.serve(relay);
      this.#peer.send(
        relay,
        SIGNER_MESSAGE,
        clientPubkey,
        JSON.stringify({ id: randomUUID(), result: secret }),
      );
    }
  }

  stop(): void {
    this.#peer.stop();
  }
}
