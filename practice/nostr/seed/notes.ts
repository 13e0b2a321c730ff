import type { Event } from "nostr-tools/core";
import { createRandom } from "../../shared/random.ts";
import { DRAWINGS } from "../sites/drawings.ts";
import type { SeedMedia } from "./media.ts";
import type { SeedMoney } from "./money.ts";
import { people } from "./people.ts";
import type { SeedNote } from "./types.ts";
import { toMinutes } from "./types.ts";
import type { SeedWriter } from "./writer.ts";

const REACTION = 7;
const REPOST = 6;
const GENERIC_REPOST = 16;
const DELETION = 5;

export const EMOJIS = Object.keys(DRAWINGS);

interface Place {
  seed: SeedNote;
  minutesAgo: number;
  parent?: Place;
  root?: Place;
  event?: Event;
}

/** Answers come some minutes after what they answer, and never later than now. */
function placeReplies(place: Place, random: () => number): Place[] {
  const { replies } = place.seed;
  let { minutesAgo } = place;
  return replies.flatMap((seed) => {
    minutesAgo -= minutesAgo * (0.3 / (replies.length + 2)) * (0.5 + random());
    const child: Place = {
      seed,
      minutesAgo: seed.minutesAgo ?? minutesAgo,
      parent: place,
      root: place.root ?? place,
    };
    return [child, ...placeReplies(child, random)];
  });
}

export class NoteWriter {
  readonly #writer: SeedWriter;
  readonly #media: SeedMedia;
  readonly #money: SeedMoney;
  /** The notes that have a name in the seed. */
  readonly byId = new Map<string, Event>();
  readonly #random = createRandom("notes");

  constructor(writer: SeedWriter, media: SeedMedia, money: SeedMoney) {
    this.#writer = writer;
    this.#media = media;
    this.#money = money;
  }

  find(id: string): Event {
    const event = this.byId.get(id);
    if (!event) throw new Error(`No older note is called ${id}`);
    return event;
  }

  getEmojiTag(name: string): string[] {
    return ["emoji", name, `${this.#writer.addresses.getOrigin("media")}/emoji/${name}.svg`];
  }

  /** Turns the short forms of the seed into what clients write: codes, addresses, and tags that name them. */
  format(text: string): { content: string; tags: string[][] } {
    const writer = this.#writer;
    const tags: string[][] = [];
    const addPerson = (name: string) => {
      const pubkey = writer.getPubkey(name);
      if (!tags.some(([tag, value]) => tag === "p" && value === pubkey)) tags.push(["p", pubkey]);
      return `nostr:${writer.toProfileCode(name)}`;
    };
    const content = text
      .replace(/(?<![\w/.])@([a-z]+)\b/g, (found, name: string) =>
        writer.hasPerson(name) ? addPerson(name) : found,
      )
      .replace(/\{(\w+):(\w+)\}/g, (_found, kind: string, value: string) => {
        if (kind === "profile") return addPerson(value);
        if (kind === "relay") return writer.addresses.getRelayUrl(value);
        if (kind === "invoice") return this.#money.createInvoice(Number(value), "Tip for the kettle");
        return this.#quote(value, tags);
      });
    for (const [, tag = ""] of text.replace(/https?:\S+/g, "").matchAll(/#([\p{L}\p{N}_]+)/gu)) {
      const value = tag.toLowerCase();
      if (!tags.some((each) => each[0] === "t" && each[1] === value)) tags.push(["t", value]);
    }
    for (const emoji of EMOJIS) if (text.includes(`:${emoji}:`)) tags.push(this.getEmojiTag(emoji));
    return { content, tags };
  }

  #quote(id: string, tags: string[][]): string {
    const event = this.find(id);
    const hint = this.#writer.getRelayHint(this.#writer.getName(event.pubkey));
    tags.push(["q", event.id, hint, event.pubkey]);
    return `nostr:${this.#writer.toEventCode(event)}`;
  }

  #createThreadTags({ parent, root }: Place): string[][] {
    if (!parent?.event || !root?.event) return [];
    const refer = ({ event, seed }: Place, marker: string) =>
      event ? [["e", event.id, this.#writer.getRelayHint(seed.author), marker, event.pubkey]] : [];
    const addressed = new Set([parent.event.pubkey, root.event.pubkey]);
    return [
      ...refer(root, "root"),
      ...(parent === root ? [] : refer(parent, "reply")),
      ...[...addressed].map((pubkey) => ["p", pubkey]),
    ];
  }

  #createMedia(seed: SeedNote): { lines: string[]; tags: string[][] } {
    const lines: string[] = [];
    const tags: string[][] = [];
    for (const picture of seed.pictures ?? []) {
      const { url, tag } = this.#media.getPicture(picture);
      lines.push(url);
      tags.push(tag);
    }
    if (seed.hasFilm) {
      lines.push(this.#media.film.url);
      tags.push(this.#media.film.tag);
    }
    return { lines, tags };
  }

  #write(place: Place): void {
    const { seed, minutesAgo } = place;
    const { content, tags } = this.format(seed.text);
    const media = this.#createMedia(seed);
    const lines = [content, ...media.lines, ...(seed.quotes ? [this.#quote(seed.quotes, tags)] : [])];
    const expiresIn = seed.expires?.startsWith("+")
      ? toMinutes(seed.expires.slice(1))
      : -toMinutes(seed.expires ?? "0m");
    const event = this.#writer.write(seed.author, {
      kind: 1,
      content: lines.join("\n"),
      tags: [
        ...this.#createThreadTags(place),
        ...tags,
        ...media.tags,
        ...(seed.warning ? [["content-warning", seed.warning]] : []),
        ...(seed.expires
          ? [["expiration", String(Math.round(this.#writer.nowSeconds + expiresIn * 60))]]
          : []),
      ],
      minutesAgo,
      ...(seed.onlyOn ? { onlyOn: [seed.onlyOn] } : {}),
    });
    place.event = event;
    if (seed.id) this.byId.set(seed.id, event);
    const isExpired = seed.expires !== undefined && expiresIn < 0;
    if (isExpired) return;
    this.respond(event, seed, minutesAgo);
    if (seed.isDeleted) {
      const deletion = [
        ["e", event.id],
        ["k", "1"],
      ];
      this.#writer.write(seed.author, { kind: DELETION, tags: deletion, minutesAgo: minutesAgo * 0.8 });
    }
  }

  /** Reactions, reposts and zaps that an event has got since. */
  respond(
    event: Event,
    { likes = 0, reactions = "", zaps = [], repostedBy = "" }: Partial<SeedNote>,
    minutesAgo: number,
  ): void {
    const writer = this.#writer;
    const author = writer.getName(event.pubkey);
    const hint = writer.getRelayHint(author);
    const later = () => minutesAgo * (0.05 + 0.9 * this.#random() ** 2);
    const address = writer.getAddress(event);
    const subject = [
      ["e", event.id, hint, event.pubkey],
      ...(address ? [["a", address, hint]] : []),
      ["p", event.pubkey],
    ];
    const kind = ["k", String(event.kind)];
    const others = people.filter(
      ({ name, isBare }) => name !== author && !isBare && !/^(gold|clock|pier|corvane|kettle)/.test(name),
    );
    const start = Math.floor(this.#random() * others.length);
    const pick = (position: number) => others[(start + position) % others.length]?.name ?? "juno";
    for (let position = 0; position < likes; position++) {
      writer.write(pick(position), {
        kind: REACTION,
        content: "+",
        tags: [...subject, kind],
        minutesAgo: later(),
      });
    }
    for (const [position, content] of reactions.split(" ").filter(Boolean).entries()) {
      const emoji = EMOJIS.find((name) => content === `:${name}:`);
      const tags = [...subject, kind, ...(emoji ? [this.getEmojiTag(emoji)] : [])];
      writer.write(pick(likes + position), { kind: REACTION, content, tags, minutesAgo: later() });
    }
    for (const name of repostedBy.split(" ").filter(Boolean)) {
      const repost =
        event.kind === 1
          ? { kind: REPOST, tags: subject }
          : { kind: GENERIC_REPOST, tags: [...subject, kind] };
      writer.write(name, { ...repost, content: JSON.stringify(event), minutesAgo: later() });
    }
    const canBePaid = writer.getPerson(author).zaps !== undefined;
    const smallZaps = Array.from({ length: canBePaid ? likes / 5 : 0 }, (_, position) => {
      const sats = [21, 50, 100, 210, 500][Math.floor(this.#random() * 5)];
      return `${pick(likes + position + 5)} ${sats}`;
    });
    for (const zap of [...zaps, ...smallZaps]) {
      const [sender = "", sats, ...comment] = zap.split(" ");
      this.#money.zap({ sender, event, sats: Number(sats), comment: comment.join(" "), minutesAgo: later() });
    }
  }

  /** Writes notes with all that has come of them, oldest first, so that each can name the older ones. */
  writeAll(seeds: SeedNote[]): void {
    const places = seeds.flatMap((seed) => {
      const place: Place = { seed, minutesAgo: seed.minutesAgo ?? 0 };
      return [place, ...placeReplies(place, this.#random)];
    });
    for (const place of places.sort((a, b) => b.minutesAgo - a.minutesAgo)) this.#write(place);
  }
}
