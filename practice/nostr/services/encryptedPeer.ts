/*
 * Exchanges encrypted messages with clients over relays, for services that act on requests. A
 * served relay passes every event to a listener, which picks those of the right kind addressed to
 * this key, decrypts them and calls the handler with a way to answer. The answer goes back through
 * the same relay and in the same encryption as the request. Ids already heard are shared by all
 * served relays.
 */
import type { Event } from "nostr-tools/core";
import * as nip04 from "nostr-tools/nip04";
import { v2 as nip44 } from "nostr-tools/nip44";
import type { PracticeRelay } from "../relays/relay.ts";
import { finalizeEvent, getPublicKey } from "../signing.ts";

export interface Request {
  /** The key that the client talks with. */
  clientPubkey: string;
  event: Event;
  text: string;
  /** Locks an answer as the request was locked. */
  answer(kind: number, text: string, tags?: string[][]): void;
}

/**
 * NIP-04 joins its initialization vector to the text with this mark; the base64 of NIP-44 can't
 * contain a question mark.
 */
const isOldForm = (text: string) => text.includes("?iv=");

/** Somebody who is asked through relays, in messages that only the two can read. */
export class EncryptedPeer {
  readonly pubkey: string;
  readonly #key: Uint8Array;
  readonly #closers: (() => void)[] = [];
  readonly #heard = new Set<string>();

  constructor(key: Uint8Array) {
    this.#key = key;
    this.pubkey = getPublicKey(key);
  }

  /**
   * Both forms derive the shared secret from this peer's key and the other's pubkey, so the other
   * side can read it with its own key.
   */
  encrypt(pubkey: string, text: string, isOld = false): string {
    if (isOld) return nip04.encrypt(this.#key, pubkey, text);
    return nip44.encrypt(text, nip44.utils.getConversationKey(this.#key, pubkey));
  }
  decrypt(pubkey: string, text: string): string {
    if (isOldForm(text)) return nip04.decrypt(this.#key, pubkey, text);
    return nip44.decrypt(text, nip44.utils.getConversationKey(this.#key, pubkey));
  }

  send(
    relay: PracticeRelay,
    kind: number,
    pubkey: string,
    text: string,
    more: string[][] = [],
    isOld = false,
  ): void {
    const created_at = Math.floor(Date.now() / 1000);
    const content = this.encrypt(pubkey, text, isOld);
    relay.publish(finalizeEvent({ kind, content, tags: [["p", pubkey], ...more], created_at }, this.#key));
  }

  /** Answers what comes through a relay, once, even when it comes through several. */
  serve(relay: PracticeRelay, kind: number, handle: (request: Request) => void): void {
    const close = relay.listen((event) => {
      const isForMe = event.tags.some(([name, value]) => name === "p" && value === this.pubkey);
      if (event.kind !== kind || !isForMe || this.#heard.has(event.id)) return;
      // Noted before the work starts, so an event that can't be read or handled isn't tried again
      // from another relay.
      this.#heard.add(event.id);
      try {
        handle({
          clientPubkey: event.pubkey,
          event,
          text: this.decrypt(event.pubkey, event.content),
          answer: (answerKind, text, tags) =>
            this.send(relay, answerKind, event.pubkey, text, tags, isOldForm(event.content)),
        });
      } catch (error) {
        // Also catches what the handler throws, so one bad request doesn't break the relay's
        // delivery; the client then gets no answer from here.
        console.warn("[practice] unreadable request", error);
      }
    });
    this.#closers.push(close);
  }

  stop(): void {
    for (const close of this.#closers) close();
  }
}
