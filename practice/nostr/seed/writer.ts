/*
 * Turns drafts by the seed's people into signed events and sorts them, in memory, into one list
 * per relay. A draft is signed with its author's key, then placed on the relays that its author,
 * its tags and its kind call for, or on a fixed list if the draft names one. The lists gather in
 * one shared map, which a caller reads once everything is written. Keys and names are tabulated
 * both ways at construction, so codes and relay hints can be worked out from an event alone.
 */
import type { Event } from "nostr-tools/core";
import { naddrEncode, neventEncode, nprofileEncode } from "nostr-tools/nip19";
import { type Addresses, DOWN_RELAY_NAME } from "../addresses.ts";
import { RELAYS } from "../relays/network.ts";
import { createKey, getPublicKey, signWhenRead } from "../signing.ts";
import { type Person, people } from "./people.ts";

const { ordinary, second, searching, trending, members } = RELAYS;
/**
 * Searched by name in place(), to find which kinds a relay refuses.
 */
const CHARACTERS = Object.values(RELAYS);
/** What everybody looks up about others, and so goes to the relays that everybody knows. */
const ABOUT_PEOPLE = [0, 3, 10002, 10050, 10044, 10063];
/**
 * Kinds that also go to the searching relay, whoever wrote them; the next list does the same for
 * the trending relay.
 */
const FOR_SEARCH = [0, 1, 20, 21, 22, 1068, 30023, 34235, 34236, 34550, 39089];
const FOR_RANKING = [1, 6, 7, 9735];

/** Who belongs to the relay for members. The first person of the seed does not. */
export const MEMBERS = ["amara", "edda", "teo", "greta", "kiri", "ladderclub"];

export interface Draft {
  kind: number;
  content?: string;
  tags?: string[][];
  minutesAgo: number;
  /** Names of the only relays that get the event. */
  onlyOn?: string[];
}

/** Signs what the people of the seed have written, and decides which relays have it. */
export class SeedWriter {
  readonly nowSeconds: number;
  readonly addresses: Addresses;
  readonly eventsByRelay = new Map<string, Event[]>();
  readonly #people = new Map(people.map((person) => [person.name, person]));
  readonly #namesByPubkey: Map<string, string>;
  readonly #pubkeys: Map<string, string>;

  constructor(addresses: Addresses, nowMs: number) {
    this.addresses = addresses;
    this.nowSeconds = Math.floor(nowMs / 1000);
    this.#pubkeys = new Map(people.map(({ name }) => [name, getPublicKey(createKey(name))]));
    this.#namesByPubkey = new Map([...this.#pubkeys].map(([name, pubkey]) => [pubkey, name]));
  }

  getPerson(name: string): Person {
    const person = this.#people.get(name);
    if (!person) throw new Error(`Nobody is called ${name}`);
    return person;
  }
  hasPerson(name: string): boolean {
    return this.#people.has(name);
  }
  /**
   * Going through getPerson makes an unknown name throw instead of yielding an empty key.
   */
  getPubkey(name: string): string {
    return this.#pubkeys.get(this.getPerson(name).name) ?? "";
  }
  /**
   * A pubkey from outside the seed gives an empty name. The encoders below pass that name on to
   * getPerson, which throws, so they work only for events by people of the seed.
   */
  getName(pubkey: string): string {
    return this.#namesByPubkey.get(pubkey) ?? "";
  }

  /** Names of the relays that somebody writes to or reads; the well-known ones for who has published no list. */
  getRelayNames(name: string, purpose: "read" | "write"): string[] {
    const { relays = `${ordinary.name} ${second.name}` } = this.getPerson(name);
    // An entry without a marker counts for both purposes: "a:read b" gives b for "write", but a
    // and b for "read".
    return relays
      .split(" ")
      .map((relay) => relay.split(":"))
      .filter(([, marker]) => !marker || marker === purpose)
      .map(([relay = ""]) => relay);
  }
  getRelayHint(name: string): string {
    // A hint should lead to a relay that answers, so the one that is down is passed over; if no
    // other is left, the hint is empty.
    const relay = this.getRelayNames(name, "write").find((each) => each !== DOWN_RELAY_NAME);
    return relay ? this.addresses.getRelayUrl(relay) : "";
  }

  toProfileCode(name: string): string {
    return nprofileEncode({ pubkey: this.getPubkey(name), relays: [this.getRelayHint(name)] });
  }
  toEventCode({ id, pubkey, kind }: Event): string {
    return neventEncode({ id, author: pubkey, kind, relays: [this.getRelayHint(this.getName(pubkey))] });
  }
  toAddressCode({ pubkey, kind, tags }: Event): string {
    const identifier = tags.find(([name]) => name === "d")?.[1] ?? "";
    return naddrEncode({ identifier, pubkey, kind, relays: [this.getRelayHint(this.getName(pubkey))] });
  }

  /** "30023:…:title" for what has an address beside its id. */
  getAddress({ kind, pubkey, tags }: Event): string | undefined {
    // Kinds from 30000 to 39999 are addressed by kind, author and "d" tag; a missing "d" tag
    // leaves the last part empty. Kind 1 or 40000 gives undefined.
    if (kind < 30_000 || kind >= 40_000) return undefined;
    return `${kind}:${pubkey}:${tags.find(([name]) => name === "d")?.[1] ?? ""}`;
  }

  /**
   * Starts from where the author writes, adds where each tagged person reads, then adds relays by
   * kind. The set keeps a relay that is chosen twice from getting the event twice.
   */
  #chooseRelays(author: string | undefined, event: Event): Set<string> {
    const relays = new Set(author ? this.getRelayNames(author, "write") : []);
    for (const [tag, value = ""] of event.tags) {
      // False for other tags and undefined for a pubkey outside the seed; both are skipped.
      const name = tag === "p" && this.#namesByPubkey.get(value);
      if (name) for (const relay of this.getRelayNames(name, "read")) relays.add(relay);
    }
    if (ABOUT_PEOPLE.includes(event.kind)) relays.add(ordinary.name).add(second.name);
    if (FOR_SEARCH.includes(event.kind)) relays.add(searching.name);
    if (FOR_RANKING.includes(event.kind)) relays.add(trending.name);
    // Comes last because it overrules the choices above: without both a member as author and a tag
    // whose value is this relay's name, the relay is removed even if a relay list brought it in.
    const isForMembers = MEMBERS.includes(author ?? "") && event.tags.some(([, tag]) => tag === members.name);
    if (isForMembers) relays.add(members.name);
    else relays.delete(members.name);
    return relays;
  }

  /** Gives an event to the relays that would have it. */
  place(event: Event, author: string | undefined, onlyOn?: string[]): Event {
    // A given list replaces the choice entirely, but the checks below still hold for it: the relay
    // that is down and relays refusing the kind get nothing.
    for (const relay of onlyOn ?? this.#chooseRelays(author, event)) {
      const character = CHARACTERS.find(({ name }) => name === relay);
      const refused =
        character && "refusedKinds" in character.behaviour ? character.behaviour.refusedKinds : [];
      if (relay === DOWN_RELAY_NAME || refused.includes(event.kind)) continue;
      const events = this.eventsByRelay.get(relay) ?? [];
      // Stored before the push, which works because the map holds the same array.
      this.eventsByRelay.set(relay, events);
      events.push(event);
    }
    return event;
  }

  write(author: string, { kind, content = "", tags = [], minutesAgo, onlyOn }: Draft): Event {
    // Two minutes ago means 120 seconds before nowSeconds; rounding keeps fractions of a minute
    // from giving a fractional timestamp.
    const created_at = Math.round(this.nowSeconds - minutesAgo * 60);
    const event = signWhenRead({ kind, content, tags, created_at }, createKey(author));
    return this.place(event, author, onlyOn);
  }
}
