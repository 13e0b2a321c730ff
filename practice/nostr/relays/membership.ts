/*
 * Keeps the members of one relay in memory and lets people in by invite codes. The relay feeds it
 * stored events through `readList`, and a session hands it join and leave requests through
 * `answer`. Each change of the set is signed with the relay's key as a complete new list and goes
 * out through the `publish` callback.
 */
import type { Event } from "nostr-tools/core";
import { finalizeEvent, getPublicKey } from "../signing.ts";

export const MEMBER_LIST = 13534;
const JOIN_REQUEST = 28934;
export const INVITE_CODE = 28935;
const LEAVE_REQUEST = 28936;

const isMemberTag = ([name, value]: string[]) => name === "member" && value !== undefined;

/** Who belongs to a relay, how they come and how they go. */
export class Membership {
  readonly #key: Uint8Array;
  readonly #members = new Set<string>();
  readonly #codes = new Set<string>();
  readonly #publish: (event: Event) => void;

  constructor(key: Uint8Array, publish: (event: Event) => void) {
    this.#key = key;
    this.#publish = publish;
  }

  /** Takes over the relay's own list of members. */
  readList(event: Event): void {
    // Only a list under the relay's own pubkey counts. It replaces the members known so far and
    // isn't merged with them.
    if (event.kind !== MEMBER_LIST || event.pubkey !== getPublicKey(this.#key)) return;
    this.#members.clear();
    for (const tag of event.tags.filter(isMemberTag)) this.#members.add(tag[1] ?? "");
  }

  /**
   * One member among the keys is enough; no keys at all give false.
   */
  has(pubkeys: Iterable<string>): boolean {
    return [...pubkeys].some((pubkey) => this.#members.has(pubkey));
  }

  /**
   * The "-" tag marks an event that its author alone may publish, which the session checks too.
   */
  #sign(kind: number, tags: string[][]): Event {
    const created_at = Math.floor(Date.now() / 1000);
    return finalizeEvent({ kind, tags: [["-"], ...tags], content: "", created_at }, this.#key);
  }

  /** A new code that lets one person in. */
  createInvite(): Event {
    // Five random bytes make ten hex digits after "welcome-". The code is kept in memory alone, so
    // a reset of the relay forgets it.
    const code = `welcome-${Buffer.from(crypto.getRandomValues(new Uint8Array(5))).toString("hex")}`;
    this.#codes.add(code);
    return this.#sign(INVITE_CODE, [["claim", code]]);
  }

  #publishList(): void {
    this.#publish(
      this.#sign(
        MEMBER_LIST,
        [...this.#members].map((pubkey) => ["member", pubkey]),
      ),
    );
  }

  #join({ pubkey, tags }: Event): { isAccepted: boolean; reason: string } {
    // Asked before the code is looked at, so a member who tries again doesn't use one up.
    if (this.#members.has(pubkey)) return { isAccepted: true, reason: "duplicate: you are already a member" };
    const code = tags.find(([name]) => name === "claim")?.[1];
    if (!code) return { isAccepted: false, reason: "restricted: an invite code is needed" };
    // `delete` tells whether the code was there and spends it in the same step; a second person
    // with the same code is refused.
    if (!this.#codes.delete(code)) {
      return { isAccepted: false, reason: "restricted: that is an invalid invite code" };
    }
    this.#members.add(pubkey);
    this.#publishList();
    return { isAccepted: true, reason: "info: welcome" };
  }

  #leave({ pubkey }: Event): { isAccepted: boolean; reason: string } {
    // Who wasn't a member is answered just as kindly, but no new list goes out.
    if (this.#members.delete(pubkey)) this.#publishList();
    return { isAccepted: true, reason: "" };
  }

  /** Answers requests to join or leave; nothing for all other events. */
  answer(event: Event): { isAccepted: boolean; reason: string } | undefined {
    if (event.kind === JOIN_REQUEST) return this.#join(event);
    if (event.kind === LEAVE_REQUEST) return this.#leave(event);
    return undefined;
  }
}
