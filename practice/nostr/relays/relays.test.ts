import type { Event } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { WebSocket } from "ws";
import { resolveLocalhostNames } from "../../shared/localhostNames.ts";
import { RelayControl, STRICT_BEHAVIOUR } from "../control.ts";
import { findInformationFaults, findRelayMessageFaults } from "../shapes.ts";
import { finalizeEvent, generateSecretKey, getPublicKey } from "../signing.ts";
import { type RelayServer, startRelays } from "./relayServer.ts";

let server: RelayServer;
let nextName = 1;

beforeAll(async () => {
  resolveLocalhostNames();
  server = await startRelays([]);
});
afterAll(() => server.stop());

const nowSeconds = () => Math.floor(Date.now() / 1000);

class Person {
  readonly key = generateSecretKey();
  readonly pubkey = getPublicKey(this.key);

  sign(kind: number, content = "", tags: string[][] = [], created_at = nowSeconds()): Event {
    return finalizeEvent({ kind, content, tags, created_at }, this.key);
  }
}

/** One connection, whose messages are taken one by one. */
class Line {
  readonly url: string;
  readonly #socket: WebSocket;
  readonly #messages: unknown[][] = [];
  readonly #waiting: ((message: unknown[]) => void)[] = [];

  constructor(url: string) {
    this.url = url;
    this.#socket = new WebSocket(url);
    this.#socket.on("message", (data) => {
      const message = JSON.parse(data.toString());
      expect(findRelayMessageFaults(message)).toEqual([]);
      const next = this.#waiting.shift();
      if (next) next(message);
      else this.#messages.push(message);
    });
  }
  static async open(url: string): Promise<Line> {
    const line = new Line(url);
    await new Promise((resolve, reject) => line.#socket.once("open", resolve).once("error", reject));
    return line;
  }
  send(...message: unknown[]): void {
    this.#socket.send(JSON.stringify(message));
  }
  next(): Promise<unknown[]> {
    const message = this.#messages.shift();
    return message ? Promise.resolve(message) : new Promise((resolve) => this.#waiting.push(resolve));
  }
  async publish(event: Event): Promise<unknown[]> {
    this.send("EVENT", event);
    return (await this.next()).slice(2);
  }
  async read(...filters: Filter[]): Promise<string[]> {
    this.send("REQ", "read", ...filters);
    const contents: string[] = [];
    for (;;) {
      const [type, , event] = await this.next();
      if (type !== "EVENT") break;
      contents.push((event as Event).content);
    }
    this.send("CLOSE", "read");
    return contents;
  }
  async authenticate(person: Person, challenge: unknown, relay = this.url): Promise<unknown> {
    const tags = [
      ["relay", relay],
      ["challenge", String(challenge)],
    ];
    this.send("AUTH", person.sign(22242, "", tags));
    return (await this.next())[2];
  }
}

async function openRelay(): Promise<{ relay: RelayControl; line: Line }> {
  const relay = new RelayControl(server.getUrl(`relay-${nextName++}`));
  return { relay, line: await Line.open(relay.url) };
}

describe("what a relay keeps", () => {
  const mira = new Person();
  const noor = new Person();
  const now = nowSeconds();
  const note = mira.sign(1, "note", [["t", "boats"]], now - 50);
  const article = (content: string, ageSeconds: number) =>
    mira.sign(30023, content, [["d", "sailing"]], now - ageSeconds);

  it.each<[name: string, published: Event[], filter: Filter, kept: string[]]>([
    [
      "newest first",
      [mira.sign(1, "a", [], now - 9), mira.sign(1, "b", [], now - 2)],
      { kinds: [1] },
      ["b", "a"],
    ],
    ["no more than asked", [note, noor.sign(1, "newer")], { limit: 1 }, ["newer"]],
    ["by tag", [note, noor.sign(1, "other", [["t", "trains"]])], { "#t": ["boats"] }, ["note"]],
    ["from and to a time", [note, noor.sign(1, "now")], { since: now - 60, until: now - 50 }, ["note"]],
    [
      "the newest profile",
      [mira.sign(0, "old", [], now - 5), mira.sign(0, "new"), mira.sign(0, "older", [], 1)],
      {},
      ["new"],
    ],
    ["the newest version of an article", [article("1", 9), article("2", 5)], {}, ["2"]],
    ["nothing deleted", [note, mira.sign(5, "gone", [["e", note.id]]), note], {}, ["gone"]],
    ["what another wants deleted", [note, noor.sign(5, "", [["e", note.id]])], { kinds: [1] }, ["note"]],
    [
      "only what came after the deletion of an address",
      [
        article("1", 9),
        mira.sign(5, "", [["a", `30023:${mira.pubkey}:sailing`]], now - 5),
        article("2", 7),
        article("3", 1),
      ],
      { kinds: [30023] },
      ["3"],
    ],
    ["nothing that has expired", [mira.sign(1, "late", [["expiration", String(now - 1)]])], {}, []],
    ["nothing that passes by", [mira.sign(24133, "call")], {}, []],
    [
      "nothing forged",
      [
        { ...note, content: "forged" },
        { ...note, sig: "0".repeat(128) },
      ],
      {},
      [],
    ],
  ])("%s", async (_name, published, filter, kept) => {
    const { line } = await openRelay();
    for (const event of published) await line.publish(event);
    expect(await line.read(filter)).toEqual(kept);
  });
});

describe("a connection", () => {
  it("passes on what comes later, until it is closed", async () => {
    const { relay, line } = await openRelay();
    const writer = await Line.open(relay.url);
    const mira = new Person();
    line.send("REQ", "live", { authors: [mira.pubkey], limit: 0 });
    expect(await line.next()).toEqual(["EOSE", "live"]);
    await writer.publish(new Person().sign(1, "a stranger"));
    await writer.publish(mira.sign(24133, "passing"));
    expect(await line.next()).toMatchObject(["EVENT", "live", { content: "passing" }]);
    line.send("CLOSE", "live");
    line.send("COUNT", "all", {});
    expect(await line.next()).toEqual(["COUNT", "all", { count: 1 }]);
    await writer.publish(mira.sign(1, "unheard"));
    expect(await line.read({ authors: [mira.pubkey] })).toEqual(["unheard"]);
  });

  it("tells what it can't read", async () => {
    const { line } = await openRelay();
    line.send("REQ", "bad", { authors: ["npub1"] });
    expect(await line.next()).toEqual(["CLOSED", "bad", expect.stringContaining("invalid:")]);
    line.send("REQ", "search", { search: "boats" });
    expect(await line.next()).toEqual(["CLOSED", "search", expect.stringContaining("unsupported:")]);
    line.send("HELLO");
    expect(await line.next()).toEqual(["NOTICE", expect.any(String)]);
  });

  it("wants to know who is there, anew on each connection, and gives messages to their addressee alone", async () => {
    const { relay } = await openRelay();
    await relay.behave({ demandsAuth: true });
    const [mira, noor] = [new Person(), new Person()];
    await relay.publish(mira.sign(1059, "for noor", [["p", noor.pubkey]]));
    for (const [person, messages] of [
      [noor, ["for noor"]],
      [mira, []],
    ] as const) {
      const line = await Line.open(relay.url);
      const [type, challenge] = await line.next();
      expect(type).toBe("AUTH");
      line.send("REQ", "inbox", { kinds: [1059] });
      expect(await line.next()).toEqual(["CLOSED", "inbox", expect.stringContaining("auth-required:")]);
      expect(await line.authenticate(person, challenge, "ws://other.localhost/")).toBe(false);
      expect(await line.authenticate(person, "another")).toBe(false);
      expect(await line.authenticate(person, challenge)).toBe(true);
      expect(await line.read({ kinds: [1059] })).toEqual(messages);
    }
  });

  it("can keep messages for those who log in, and ask for that only when it has refused", async () => {
    const { relay, line } = await openRelay();
    await relay.behave({ reservesMessages: true, demandsAuthToPublish: true });
    const [mira, noor] = [new Person(), new Person()];
    const letter = mira.sign(1059, "for noor", [["p", noor.pubkey]]);
    await relay.publish(letter, mira.sign(1, "for all"));
    expect(await line.read({ kinds: [1059], "#p": [noor.pubkey] }, { kinds: [1] })).toEqual(["for all"]);
    line.send("REQ", "inbox", { kinds: [1059] });
    expect(await line.next()).toEqual(["CLOSED", "inbox", expect.stringMatching(/^ERROR: auth-required: /)]);
    const [type, challenge] = await line.next();
    expect(type).toBe("AUTH");
    expect((await line.publish(mira.sign(1, "who?")))[1]).toMatch(/^ERROR: auth-required: /);
    expect(await line.authenticate(noor, challenge)).toBe(true);
    expect(await line.read({ kinds: [1059] })).toEqual(["for noor"]);
  });

  it("can work in seconds: it says OK to a second version of one of them, drops it, and repeats its last answer", async () => {
    const { relay, line } = await openRelay();
    await relay.behave({ worksInSeconds: true });
    const mira = new Person();
    const second = nowSeconds();
    const readLists = () => line.read({ kinds: [3], authors: [mira.pubkey] });
    expect(await readLists()).toEqual([]);
    for (const version of ["first", "other"])
      expect(await line.publish(mira.sign(3, version, [], second))).toEqual([true, ""]);
    expect(await relay.stored({ kinds: [3] })).toMatchObject([{ content: "first" }]);
    await expect.poll(readLists, { timeout: 5000 }).toEqual(["first"]);
  });

  it("lets in who has a member's code, and nobody twice with the same", async () => {
    const { relay } = await openRelay();
    await relay.behave({ admitsMembersOnly: true });
    const { pubkey } = server.getRelay(new URL(relay.url).hostname.replace(".localhost", ""));
    const enter = async (person: Person) => {
      const line = await Line.open(relay.url);
      line.send("EVENT", person.sign(1, "hello"));
      const [, challenge] = await line.next();
      expect((await line.next())[3]).toMatch("auth-required:");
      await line.authenticate(person, challenge);
      return line;
    };
    const [mira, noor] = [new Person(), new Person()];
    const line = await enter(mira);
    const join = (person: Person, code: string) => person.sign(28934, "", [["claim", code], ["-"]]);
    expect((await line.publish(join(mira, "")))[1]).toMatch("restricted:");
    expect((await line.publish(mira.sign(1, "hello")))[1]).toMatch("restricted:");

    const code =
      server.getRelay(new URL(relay.url).hostname.replace(".localhost", "")).membership.createInvite()
        .tags[1]?.[1] ?? "";
    expect((await line.publish(join(mira, code)))[0]).toBe(true);
    expect((await line.publish(mira.sign(1, "hello")))[0]).toBe(true);
    expect((await (await enter(noor)).publish(join(noor, code)))[0]).toBe(false);

    const [list] = await relay.stored({ kinds: [13534], authors: [pubkey] });
    expect(list?.tags).toContainEqual(["member", mira.pubkey]);
    await line.publish(mira.sign(28936, "", [["-"]]));
    expect((await line.publish(mira.sign(1, "again")))[1]).toMatch("restricted:");
  });
});

it("can be as strict as a relay with many users", async () => {
  const { relay, line } = await openRelay();
  const mira = new Person();
  await line.publish(mira.sign(1, "old", [], nowSeconds() - 9));
  await line.publish(mira.sign(7, "new"));
  await relay.behave({ ...STRICT_BEHAVIOUR, maxEventsPerMinute: 3 });
  expect(await line.read({ kinds: [7], limit: 1 }, { kinds: [1] })).toEqual(["new"]);
  for (const filter of [{ "#E": [] }, { search: "old" }]) {
    line.send("REQ", "unknown", filter);
    expect((await line.next())[0]).toBe("NOTICE");
  }
  for (let count = 0; count < 10; count++) {
    line.send("REQ", `live-${count}`, { kinds: [2] });
    expect((await line.next())[0]).toBe("EOSE");
  }
  line.send("REQ", "one more", { kinds: [2] });
  expect(await line.next()).toEqual(["NOTICE", expect.stringContaining("too many")]);
  expect(await line.publish(mira.sign(1, "third"))).toEqual([true, ""]);
  expect(await line.publish(mira.sign(1, "fourth"))).toEqual([false, "rate-limited: slow down"]);

  await relay.behave({ lostFirstMessages: 1 });
  const nextLine = await Line.open(relay.url);
  nextLine.send("REQ", "lost", { kinds: [1] });
  expect(await nextLine.read({ kinds: [7] })).toEqual(["new"]);
});

it("can ration questions and take only small, recent events", async () => {
  const { relay, line } = await openRelay();
  const mira = new Person();
  await relay.behave({ maxEventSize: 500, maxSecondsBehind: 3600, demandsAuthToPublish: true });
  const [, challenge] = await (async () => {
    line.send("EVENT", mira.sign(1, "who?"));
    const asked = await line.next();
    expect((await line.next())[3]).toMatch("auth-required:");
    return asked;
  })();
  await line.authenticate(mira, challenge);
  expect((await line.publish(mira.sign(1, "long".repeat(99))))[1]).toMatch("too large");
  expect((await line.publish(mira.sign(1, "old", [], 1)))[1]).toMatch("too early");
  expect((await line.publish(mira.sign(1, "fine")))[0]).toBe(true);

  await relay.behave({ maxRequestsAtOnce: 2, maxFilterValues: 2, servedKinds: [1] });
  const refuse = async (filter: Filter, reason: string) => {
    line.send("REQ", "refused", filter);
    expect(await line.next()).toEqual(["CLOSED", "refused", expect.stringContaining(reason)]);
  };
  await refuse({ kinds: [1, 1, 1] }, "too many values");
  await refuse({ kinds: [7] }, "no such kinds");
  for (let count = 0; count < 2; count++) expect(await line.read({ kinds: [1] })).toEqual(["fine"]);
  await refuse({ kinds: [1] }, "rate-limited:");
});

it("answers in its own manner, if it has one", async () => {
  const { relay, line } = await openRelay();
  const mira = new Person();
  const [first, second, third] = ["a red lamp", "a lamp", "a boat"].map((text, age) =>
    mira.sign(1, text, [], nowSeconds() - age),
  );
  const like = (event: Event | undefined) => new Person().sign(7, "+", [["e", event?.id ?? ""]]);
  for (const event of [first, second, third, like(third), like(third), like(second)])
    await line.publish(event!);
  await relay.behave({ searches: true, maxLimit: 1 });
  expect(await line.read({ search: "LAMP language:en", limit: 5 })).toEqual(["a red lamp"]);
  await relay.behave({ ranks: true });
  expect(await line.read({})).toEqual(["a boat", "a lamp"]);
});

describe("a relay that a test has spoilt", () => {
  it("stores an event and loses the answer, once", async () => {
    const { relay, line } = await openRelay();
    await relay.behave({ lostAnswers: 1 });
    const mira = new Person();
    line.send("EVENT", mira.sign(1, "first"));
    const second = mira.sign(1, "second", [], nowSeconds() + 1);
    expect(await line.publish(second)).toEqual([true, ""]);
    expect(await line.read({})).toEqual(["second", "first"]);
  });

  it("forges, strays, never ends, and is honest again after a reset", async () => {
    const { relay, line } = await openRelay();
    const mira = new Person();
    await relay.publish(mira.sign(1, "true"));
    await relay.behave({ forges: true, strays: true, neverEnds: true });
    line.send("REQ", "all", { authors: [mira.pubkey] });
    const contents = [];
    for (let count = 0; count < 4; count++)
      contents.push(((await line.next())[2] as Event).content.split(":")[0]);
    expect(contents).toEqual(["Stray", "Forged", "Forged", "true"]);
    await relay.reset();
    await expect.poll(() => relay.connections()).toBe(0);
    expect(await (await Line.open(relay.url)).read({})).toEqual([]);
  });

  it("refuses connections, or closes them at once", async () => {
    const { relay } = await openRelay();
    await relay.behave({ refusesConnections: true });
    await expect(Line.open(relay.url)).rejects.toThrow("503");
    await relay.behave({ refusesConnections: false, closesAtOnce: true });
    await Line.open(relay.url);
    await relay.drop();
    await expect.poll(() => relay.connections()).toBe(0);
  });
});

it("describes itself", async () => {
  const { relay } = await openRelay();
  await relay.behave({ searches: true, admitsMembersOnly: true });
  const response = await fetch(relay.url.replace("ws:", "http:"), {
    headers: { accept: "application/nostr+json" },
  });
  const information = await response.json();
  expect(response.headers.get("access-control-allow-origin")).toBe("*");
  expect(information.supported_nips).toEqual(expect.arrayContaining([11, 43, 50]));
  expect(findInformationFaults(information)).toEqual([]);
  expect(information.pubkey).toMatch(/^[0-9a-f]{64}$/);
});
