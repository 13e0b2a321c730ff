import { bytesToHex, randomBytes } from "@noble/hashes/utils.js";
import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import { HTTPAuth } from "nostr-tools/kinds";
import { encrypt, getConversationKey } from "nostr-tools/nip44";
import type { BunkerSigner, BunkerSignerParams } from "nostr-tools/nip46";
import { getPublicKey } from "nostr-tools/pure";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { toast } from "../../providers/toast.ts";
import { UnreachableSignerError } from "../../services/client/signer.ts";
import { withSignerTimeout } from "../../services/client/signerRequests.ts";
import { LARGE_EVENT_BYTES, TooLargeError } from "../../services/relays/sockets/eventSize.ts";
import { toHttpUrl } from "../../services/util/urlTests.ts";
import { TimeLimitError, withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { toBunkerUrl } from "./bunkerPointer.ts";
import { SignerPool } from "./SignerPool.ts";

/** So long a user may take to agree, on the signer's own page for instance. */
const AUTHORIZATION_TIME_LIMIT_MS = 300_000;

const AUTHORIZATION_TOAST = "authorization page";

/** Some signers want their user to agree there first. */
function openAuthorizationPage(address: string): void {
  const url = toHttpUrl(address);
  if (!url) return;
  const open = () => window.open(url, "_blank", "noopener,noreferrer");
  // Browsers open no window without a word when the last press is some seconds ago.
  if (navigator.userActivation?.isActive !== false) open();
  else {
    toast.info(lookupMessage("Waiting for signer approval..."), {
      id: AUTHORIZATION_TOAST,
      duration: AUTHORIZATION_TIME_LIMIT_MS,
      closeButton: true,
      action: { label: lookupMessage("Open link"), onClick: open },
    });
  }
}

/** The library's own reports are written for developers, and one of them repeats a whole event. */
function describeFailure(error: unknown): unknown {
  const message = error instanceof Error ? error.message : "";
  if (message.startsWith("event returned from bunker")) {
    return new Error("The remote signer has answered with a wrong signature");
  }
  if (!message.startsWith("nostr-tools/") && !message.startsWith("this signer is not open")) return error;
  return new UnreachableSignerError(
    lookupMessage(
      "Could not reach the remote signer. Please try again later or check your network connection.",
    ),
    { cause: error },
  );
}

/** A request holds the event as a text in a text, and grows by a third when it is encrypted. */
function measureRequest(draft: EventTemplate): number {
  const text = JSON.stringify(JSON.stringify(draft));
  return Math.ceil((new TextEncoder().encode(text).length * 4) / 3);
}

const createRandomText = () => bytesToHex(randomBytes(16));

/** What all ways to sign through a signer elsewhere have in common, once they are connected. */
export abstract class RemoteSigner {
  /** The key with which this client talks to the signer. */
  protected readonly clientSecretKey: Uint8Array;
  protected client: BunkerSigner | undefined;
  protected pubkey: string | undefined;
  // Relays of its own, so that closing them ends every wait.
  protected readonly pool = new SignerPool();
  #isUserAsked = false;
  #waitingCount = 0;
  /** Each request has its time limit here: the library's would end it with a text of its own. */
  protected readonly clientOptions: BunkerSignerParams = {
    pool: this.pool,
    onauth: (address) => {
      this.#isUserAsked = true;
      openAuthorizationPage(address);
    },
    timeout: 0,
    authTimeout: 0,
  };

  constructor(clientSecretKey: Uint8Array) {
    this.clientSecretKey = clientSecretKey;
  }

  getClientSecretKey(): string {
    return bytesToHex(this.clientSecretKey);
  }

  /** The address under which the signer can be reached again, without the secret of the first time. */
  getBunkerUrl(): string | undefined {
    return this.client && toBunkerUrl({ ...this.client.bp, secret: null });
  }

  protected async ask<T>(request: (client: BunkerSigner) => Promise<T>): Promise<T> {
    if (!this.client) throw new Error("Not logged in");
    this.#waitingCount += 1;
    try {
      return await request(this.client);
    } catch (error) {
      throw describeFailure(error);
    } finally {
      this.#waitingCount -= 1;
      // The library doesn't say which request waits for the page.
      if (this.#isUserAsked && this.#waitingCount === 0) toast.dismiss(AUTHORIZATION_TOAST);
    }
  }

  /** One request of a login. A signer that has sent its user to a page is no silent one. */
  protected async askWithin<T>(
    milliseconds: number,
    message: string,
    request: (client: BunkerSigner) => Promise<T>,
  ): Promise<T> {
    this.#isUserAsked = false;
    const asking = this.ask(request);
    try {
      return await withTimeLimit(asking, milliseconds, message);
    } catch (error) {
      if (!(error instanceof TimeLimitError) || !this.#isUserAsked) throw error;
      return withTimeLimit(asking, AUTHORIZATION_TIME_LIMIT_MS, message);
    }
  }

  /** The event says nothing and goes nowhere. */
  async #signsFor(pubkey: string): Promise<boolean> {
    const content = createRandomText();
    const draft = { kind: HTTPAuth, content, tags: [], created_at: Math.floor(Date.now() / 1000) };
    const event = await this.ask((client) => client.signEvent(draft));
    return event.pubkey === pubkey && event.content === content;
  }

  async #readsFor(pubkey: string): Promise<boolean> {
    const text = createRandomText();
    const letter = encrypt(text, getConversationKey(this.clientSecretKey, pubkey));
    return (await this.nip44Decrypt(getPublicKey(this.clientSecretKey), letter)) === text;
  }

  /**
   * Any signer can name any public key: this one is closed unless it proves that it has the private one. Some sign only
   * what their owner has chosen, and read a letter in place of that, unless it `mustSign`.
   */
  async checkOwner(pubkey: string, mustSign: boolean): Promise<void> {
    const proof = this.#signsFor(pubkey).catch((refusal: unknown) => {
      if (mustSign) throw refusal;
      return this.#readsFor(pubkey).catch(() => {
        throw refusal;
      });
    });
    try {
      if (await withSignerTimeout(proof, AUTHORIZATION_TIME_LIMIT_MS)) return;
      throw new Error(lookupMessage("Invalid bunker"));
    } catch (error) {
      this.close();
      throw error;
    }
  }

  async signEvent(draft: EventTemplate): Promise<NostrEvent> {
    try {
      return await withSignerTimeout(this.ask((client) => client.signEvent(draft)));
    } catch (error) {
      const size = measureRequest(draft);
      if (!(error instanceof UnreachableSignerError) || size <= LARGE_EVENT_BYTES || !navigator.onLine)
        throw error;
      // Whoever follows a thousand people would try again for ever.
      throw new TooLargeError(size, { cause: error });
    }
  }

  async nip04Encrypt(pubkey: string, plainText: string): Promise<string> {
    return this.ask((client) => client.nip04Encrypt(pubkey, plainText));
  }

  async nip04Decrypt(pubkey: string, cipherText: string): Promise<string> {
    return this.ask((client) => client.nip04Decrypt(pubkey, cipherText));
  }

  async nip44Encrypt(pubkey: string, plainText: string): Promise<string> {
    return this.ask((client) => client.nip44Encrypt(pubkey, plainText));
  }

  async nip44Decrypt(pubkey: string, cipherText: string): Promise<string> {
    return this.ask((client) => client.nip44Decrypt(pubkey, cipherText));
  }

  /** Ends the connection and all that waits for an answer. */
  close(): void {
    this.client?.close();
    this.client = undefined;
    this.pool.destroy();
  }
}
