import type { Filter } from "nostr-tools/filter";
import { naddrEncode, neventEncode, nsecEncode } from "nostr-tools/nip19";
import { generateSecretKey } from "nostr-tools/pure";
import { afterEach, describe, expect, test, vi } from "vitest";
import { STRICT_BEHAVIOUR } from "../../../practice/nostr/control.ts";
import { findClientMessageFaults } from "../../../practice/nostr/shapes.ts";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { askRelaysEarly } from "../relays/sockets/earlyQuestions.ts";
import { localStorageService } from "../settings/localStorageService.ts";
import { createPerson, createTestClient } from "./testClient.ts";

afterEach(() => void vi.restoreAllMocks());

const getRelays = (name: string, count: number) =>
  Array.from({ length: count }, (_, index) => getTestRelay(`${name}-${index}`));

/** Only an answer ends a wait of over five seconds; on a busy machine its time would be up before the relays' turn. */
function holdLongWaits(): void {
  const { setTimeout } = window;
  const startShort = (run: () => void, ms = 0) => (ms > 5000 ? 0 : setTimeout(run, ms));
  vi.spyOn(window, "setTimeout").mockImplementation(startShort as typeof setTimeout);
}

describe("reading", () => {
  test("an event of several relays comes once, forged ones and others' never", async () => {
    const relays = getRelays("client-reading", 3);
    const { client } = createTestClient(relays);
    const { pubkey, sign } = createPerson();
    const note = sign({ content: "true" });
    for (const relay of relays) await relay.publish(note);
    await relays[0]?.behave({ forges: true, strays: true });
    const events = await client.query(
      relays.map(({ url }) => url),
      { authors: [pubkey], kinds: [1] },
    );
    expect(events).toEqual([note]);
    expect(client.getSeenEventRelayUrls(note.id).sort()).toEqual(relays.map(({ url }) => url));
  });

  test("a lookup settles although one of four relays is silent", async () => {
    const relays = getRelays("client-silent", 4);
    await relays[0]?.behave({ isSilent: true });
    const { pubkey, sign } = createPerson();
    const [profile, note] = [sign({ kind: 0, content: '{"name":"Ada"}' }), sign({ content: "found" })];
    await relays[3]?.publish(profile, note);
    const { client } = createTestClient(relays);
    const urls = relays.map(({ url }) => url);
    const allSettled = vi.fn();
    holdLongWaits();
    void client.query(urls, { kinds: [1111] }).then(allSettled);
    expect((await client.fetchProfile(pubkey))?.username).toBe("Ada");
    expect(await client.fetchEvent(neventEncode({ id: note.id }))).toEqual(note);
    expect(allSettled).not.toHaveBeenCalled();
  });

  test("who follows thousands gets the notes of all, from relays that take no long messages", async () => {
    const [relay] = getRelays("client-thousands", 1);
    const url = relay?.url ?? "";
    const [first, last] = [createPerson(), createPerson()];
    const others = Array.from({ length: 2500 }, (_, index) => index.toString(16).padStart(64, "0"));
    const notes = [first.sign({ content: "first" }), last.sign({ content: "last" })];
    await relay?.publish(...notes);
    const { client } = createTestClient([]);
    const answered = vi.fn();
    const authors = [first.pubkey, ...others, last.pubkey];
    const events = await client.query([url], { authors, kinds: [1] }, { onanswer: answered });
    expect(events.map(({ content }) => content).sort()).toEqual(["first", "last"]);
    expect(answered.mock.calls).toEqual([[url]]);
  });

  test("a relay as strict as those with many users answers what it can, and the rest ends soon", async () => {
    const [relay] = getRelays("client-strict", 1);
    const url = relay?.url ?? "";
    const { pubkey, sign } = createPerson();
    const [note, request] = [sign({ content: "reply" }), sign({ kind: 4454, created_at: 1000 })];
    await relay?.publish(note, request);
    await relay?.behave(STRICT_BEHAVIOUR);
    const { client } = createTestClient([]);
    const live = Array.from({ length: 15 }, (_, kind) =>
      client.subscribe([url], { kinds: [kind], "#t": ["live"] }, {}),
    );
    const answered = vi.fn();
    const ask = async (...filters: Filter[]) =>
      (await client.query([url], filters, { onanswer: answered })).map(({ id }) => id);
    expect(await ask({ "#E": [note.id] }, { authors: [pubkey], kinds: [1] })).toEqual([note.id]);
    const ofDevices = { authors: [pubkey], kinds: [4454], limit: 1 };
    expect(await ask({ kinds: [1059], limit: 0 }, ofDevices, { kinds: [4455], limit: 100 })).toEqual([
      request.id,
    ]);
    expect(answered).toHaveBeenCalledTimes(2);
    expect(await ask({ search: "reply" })).toEqual([]);
    expect(answered).toHaveBeenCalledTimes(2);
    for (const subscription of live) subscription.close();
  });

  test("no relay is asked for a private key, wherever it was pasted as a search", async () => {
    const [relay] = getRelays("client-secret", 1);
    const url = relay?.url ?? "";
    const { client } = createTestClient([]);
    await client.query([url], { search: ` ${nsecEncode(generateSecretKey())}` });
    await client.query([url], { search: "roofs" });
    const searches = (await relay?.seen())?.map(({ message }) => JSON.stringify(message));
    expect(searches?.filter((message) => message.includes("search"))).toEqual([
      expect.stringContaining("roofs"),
    ]);
  });

  test("an article without an identifier is not taken for another one", async () => {
    const [relay] = getRelays("client-address", 1);
    const { pubkey, sign } = createPerson();
    await relay?.publish(sign({ kind: 30023, tags: [["d", "other"]] }));
    const { client } = createTestClient(relay ? [relay] : []);
    const code = naddrEncode({ kind: 30023, pubkey, identifier: "", relays: relay ? [relay.url] : [] });
    expect(await client.fetchEvent(code)).toBeUndefined();
    const article = sign({ kind: 30023, tags: [["d", ""]] });
    await relay?.publish(article);
    client.addEventToCache(article);
    expect(await client.fetchEvent(code)).toEqual(article);
  });
});

describe("publishing", () => {
  test("what is sent in a line's first moments arrives, though no relay could be reached at once", async () => {
    const relay = getTestRelay("client-first-moments");
    await relay.behave({ refusesConnections: true });
    const { client } = createTestClient([relay]);
    const note = createPerson().sign({});
    const { setTimeout } = window;
    const startAfterRepair = (run: () => void, ms = 0) => {
      if (ms !== 2500) return setTimeout(run, ms);
      void relay.behave({ refusesConnections: false }).then(run);
      return 0;
    };
    vi.spyOn(window, "setTimeout").mockImplementation(startAfterRepair as typeof setTimeout);
    await client.publishEvent([relay.url], note);
    expect(await relay.stored()).toEqual([note]);
  });

  test("succeeds once a third of the relays have accepted, and shows in open lists at once", async () => {
    const relays = getRelays("client-quorum", 4);
    const [first, second, third, fourth] = relays;
    const urls = relays.map(({ url }) => url);
    await Promise.all([first, second].map((relay) => relay?.behave({ refusesEvents: "blocked: not here" })));
    const { client } = createTestClient(relays);
    const { pubkey, sign } = createPerson();
    const note = sign({});
    const received = vi.fn();
    client.subscribe([urls[0] ?? ""], { authors: [pubkey] }, { onevent: received });
    client.subscribe([urls[0] ?? ""], { authors: [pubkey], search: "x" }, { onevent: received });
    await client.publishEvent(urls, note);
    expect(received.mock.calls).toEqual([[note]]);
    expect([await third?.stored(), await fourth?.stored()]).toEqual([[note], [note]]);

    await third?.behave({ refusesEvents: "pow: more work" });
    const failure = await client
      .publishEvent(urls, sign({ content: "again" }))
      .catch((error: unknown) => error);
    expect(failure).toBeInstanceOf(AggregateError);
    const messages = failure instanceof AggregateError ? failure.errors.map(({ message }) => message) : [];
    expect(messages.sort()).toEqual([
      `${urls[0]}: blocked: not here`,
      `${urls[1]}: blocked: not here`,
      `${urls[2]}: pow: more work`,
    ]);
    await expect(client.publishEvent([], note)).rejects.toThrow("No relays to publish to");
  });

  test("an answer that its author's two relays have is out, though none of those whom it addresses takes it", async () => {
    const relays = getRelays("client-strangers", 11);
    const [, , ...choosy] = relays;
    await Promise.all(choosy.map((relay) => relay.behave({ refusesEvents: "blocked: not known here" })));
    const { client } = createTestClient(relays);
    const urls = relays.map(({ url }) => url);
    await client.publishEvent(urls, createPerson().sign({}));
  });

  test("a lost answer is asked for again, and the relay has the event once", async () => {
    const relay = getTestRelay("client-lost-answer");
    const { client } = createTestClient([relay]);
    const note = createPerson().sign({});
    await relay.behave({ lostAnswers: 1 });
    const publishing = client.publishEvent([relay.url], note);
    await expect.poll(() => relay.stored()).toEqual([note]);
    await relay.drop();
    await publishing;
    expect(await relay.stored()).toEqual([note]);
  });

  test("a follow list that is larger than relays take fails with that reason, and lists go on", async () => {
    const relay = getTestRelay("client-large");
    const { client } = createTestClient([relay]);
    const { pubkey, sign } = createPerson();
    const received = vi.fn();
    client.subscribe([relay.url], { authors: [pubkey], kinds: [1] }, { onevent: received });
    const tags = Array.from({ length: 2000 }, () => ["p", pubkey]);
    const failure = await client.publishEvent([relay.url], sign({ kind: 3, tags })).catch((error) => error);
    expect(failure.errors.map(String)).toEqual([
      expect.stringContaining("Probably too large for this relay (143 KB)"),
    ]);
    const note = sign({});
    await relay.publish(note);
    await vi.waitFor(() => expect(received.mock.calls).toEqual([[note]]));
  });

  test.each([
    ["just now", 0, ["invalid: dated too far ahead", "This device's clock may be wrong"]],
    ["an hour ago", 3600, ["invalid: dated too far ahead"]],
  ])("the date of an event signed %s is refused", async (_, age, reasons) => {
    const relay = getTestRelay(`client-clock-${age}`);
    await relay.behave({ maxSecondsAhead: -7200 });
    const { client } = createTestClient([relay]);
    const note = createPerson().sign({ created_at: Math.floor(Date.now() / 1000) - age });
    const failure = await client.publishEvent([relay.url], note).catch((error) => error);
    expect(failure.errors.map(String)).toEqual(reasons.map((reason) => expect.stringContaining(reason)));
  });

  test("a relay that sends the event back has taken it, whatever becomes of its answer", async () => {
    const relay = getTestRelay("client-mute");
    await relay.behave({ lostAnswers: 100 });
    const { client } = createTestClient([relay]);
    const { pubkey, sign } = createPerson();
    client.subscribe([relay.url], { authors: [pubkey] }, {});
    const note = sign({});
    await client.publishEvent([relay.url], note);
    expect(client.getSeenEventRelayUrls(note.id)).toEqual([relay.url]);

    const onQuorum = vi.fn();
    client.awaitQuorum([relay.url], note.id, onQuorum);
    expect(onQuorum).toHaveBeenCalledOnce();
  });

  test.each([
    ["in the usual words", {}],
    ["in others, with a challenge only after that", { reservesMessages: true }],
    ["by a notice", { refusesByNotice: true }],
    ["as a restriction", { callsStrangersRestricted: true }],
  ])("logs in at relays that demand it %s, and reads there", async (manner, behaviour) => {
    const relay = getTestRelay(`client-login-${manner.length}`);
    await relay.behave({ demandsAuth: true, ...behaviour });
    const { client } = createTestClient([relay]);
    const { signer, sign, pubkey } = createPerson();
    const note = sign({});
    await expect(client.publishEvent([relay.url], note)).rejects.toThrow();
    client.signer = signer;
    await client.publishEvent([relay.url], note);
    // A new connection knows nobody.
    await relay.drop();
    expect(await client.query([relay.url], { authors: [pubkey] })).toEqual([note]);
  });

  test("an event that is still going out makes nobody log in after a change of account", async () => {
    const relay = getTestRelay("client-late-login");
    await relay.behave({ demandsAuth: true });
    const { client } = createTestClient([relay]);
    const [ada, bob] = [createPerson(), createPerson()];
    client.signer = ada.signer;
    const publishing = client.publishEvent([relay.url], ada.sign({}));
    client.signer = bob.signer;
    await expect(publishing).rejects.toThrow(AggregateError);
    expect(bob.signer.signEvent).not.toHaveBeenCalled();
  });

  test("an anonymous reply never shares a connection with the account", async () => {
    const relay = getTestRelay("client-anonymous");
    await relay.behave({ demandsAuth: true });
    const { client } = createTestClient([relay]);
    const [me, nobody] = [createPerson(), createPerson()];
    client.signer = me.signer;
    const list = client.subscribe([relay.url], { kinds: [1] }, {});
    await client.publishEvent([relay.url], me.sign({}));
    const { pubkey } = me;
    askRelaysEarly({ defaultRelayUrls: [relay.url], pubkey, isFeedWanted: false, isAllowed: () => true });
    const reply = nobody.sign({ content: "from nobody" });
    await client.publishEvent([relay.url], reply, nobody.signer);

    const seen = await relay.seen();
    const own = seen.filter(({ message }) => JSON.stringify(message).includes(nobody.pubkey));
    const connections = new Set(own.map(({ connection }) => connection));
    expect(connections.size).toBe(1);
    const shared = seen.filter(({ connection }) => connections.has(connection));
    expect(shared.map(({ message: [type] }) => type)).toEqual(["EVENT", "AUTH", "EVENT"]);
    expect(JSON.stringify(shared)).not.toContain(me.pubkey);
    await vi.waitFor(async () => expect(await relay.connections()).toBe(2));
    list.close();
  });
});

test("a relay that only strangers name doesn't learn who reads there, and asks nobody to log in", async () => {
  const [home, strange] = [getTestRelay("client-home"), getTestRelay("client-strange")];
  await strange.behave({ demandsAuth: true });
  const { client } = createTestClient([home]);
  const { signer, pubkey } = createPerson();
  const startLogin = vi.fn();
  const read = (filter: Filter) =>
    new Promise((resolve) => client.subscribe([strange.url], filter, { startLogin, onclose: resolve }));
  await read({ kinds: [1] });
  client.signer = signer;
  client.pubkey = pubkey;
  await read({ kinds: [1] });
  // What the relay's owner has written to the reader, as their profile shows it.
  await read({ kinds: [1], authors: [createPerson().pubkey], "#p": [pubkey] });
  expect(startLogin).not.toHaveBeenCalled();
  expect(signer.signEvent).not.toHaveBeenCalled();

  await client.query([strange.url], { kinds: [1059], "#p": [pubkey] });
  expect(signer.signEvent).toHaveBeenCalledOnce();
  client.signer = undefined;
  client.setCurrentRelays([strange.url]);
  client.subscribe([strange.url], { kinds: [1] }, { startLogin });
  await vi.waitFor(() => expect(startLogin).toHaveBeenCalledOnce());
});

test("a relay that only a link has brought learns who reads there after a press", async () => {
  const [home, linked] = [getTestRelay("client-link-home"), getTestRelay("client-link")];
  await linked.behave({ demandsAuth: true });
  const { client } = createTestClient([home]);
  const { signer, pubkey } = createPerson();
  client.signer = signer;
  client.pubkey = pubkey;
  client.setCurrentRelays([linked.url]);
  const ask = () =>
    new Promise((resolve) =>
      client.subscribe(
        [linked.url],
        { kinds: [1] },
        { startLogin: () => resolve("wants a press"), oneose: () => resolve("answered") },
      ),
    );
  expect(await ask()).toBe("wants a press");
  await client.fetchProfile(pubkey);
  expect(JSON.stringify(await linked.seen())).not.toContain(pubkey);
  expect(client.isChosenRelay(linked.url)).toBe(false);

  const reload = vi.fn();
  client.awaitChosenRelays([home.url, linked.url], reload);
  client.setOwnRelayUrls([home.url]);
  expect(reload).not.toHaveBeenCalled();
  client.setOwnRelayUrls([linked.url, home.url]);
  expect(reload).toHaveBeenCalledOnce();
  client.setOwnRelayUrls([]);

  client.allowLogins([linked.url]);
  expect(await ask()).toBe("answered");
  expect(client.isChosenRelay(linked.url)).toBe(true);
});

test("nobody finds out whose client it is by a code that names their relay and an article of one person", async () => {
  const [home, named] = [getTestRelay("client-code-home"), getTestRelay("client-code")];
  await named.behave({ demandsAuth: true });
  const { client } = createTestClient([home]);
  const { signer, pubkey } = createPerson();
  client.signer = signer;
  client.pubkey = pubkey;
  await client.fetchEvent(naddrEncode({ kind: 30023, pubkey, identifier: "none", relays: [named.url] }));
  expect((await named.seen()).map(({ message: [type] }) => type)).toContain("REQ");
  expect(signer.signEvent).not.toHaveBeenCalled();
});

test("whoever refuses a relay's login is asked again for what he presses, for his own messages and as somebody else", async () => {
  const relay = getTestRelay("client-refused-login");
  await relay.behave({ demandsAuth: true });
  const { client } = createTestClient([relay]);
  const [ada, bob] = [createPerson(), createPerson()];
  const note = ada.sign({ content: "posted" });
  ada.signer.signEvent.mockRejectedValue(new Error("User rejected"));
  client.signer = ada.signer;
  client.pubkey = ada.pubkey;
  const read = () => client.query([relay.url], { kinds: [1] });
  const getCount = () => ada.signer.signEvent.mock.calls.length;
  localStorageService.addRelayLogins(ada.pubkey, [relay.url]);
  for (let time = 0; time < 3; time += 1) await read();
  expect(getCount()).toBe(1);
  // Nor does a reload log in without a press.
  expect(localStorageService.getRelayLogins(ada.pubkey)).toEqual([]);
  await client.query([relay.url], { kinds: [1059], "#p": [ada.pubkey] });
  expect(getCount()).toBe(2);
  client.allowLogins([relay.url]);
  await read();
  await read();
  expect(getCount()).toBe(3);

  ada.signer.signEvent.mockImplementation(async (draft) => ada.sign(draft));
  await client.publishEvent([relay.url], note);
  expect(getCount()).toBe(4);
  client.signer = bob.signer;
  client.pubkey = bob.pubkey;
  expect(await read()).toEqual([note]);
  expect(bob.signer.signEvent).toHaveBeenCalledOnce();
});

test("no relay learns that somebody's extension works for another of their accounts by now", async () => {
  const relay = getTestRelay("client-other-login");
  await relay.behave({ demandsAuth: true });
  const { client } = createTestClient([relay]);
  const [ada, hidden] = [createPerson(), createPerson()];
  client.signer = hidden.signer;
  client.pubkey = ada.pubkey;
  await client.query([relay.url], { kinds: [1059], "#p": [ada.pubkey] });
  expect(hidden.signer.signEvent).toHaveBeenCalled();
  expect((await relay.seen()).map(({ message: [type] }) => type)).not.toContain("AUTH");
});

test("where 'restricted' means it, visitors go on, and only the first answer is signed twice", async () => {
  const [home, inbox] = [getTestRelay("client-restricted"), getTestRelay("client-restricted-inbox")];
  const reason = "restricted: members only";
  for (const relay of [home, inbox]) {
    await relay.behave({ greetsWithChallenge: true, closesRequests: reason, refusesEvents: reason });
  }
  const { client } = createTestClient([home]);
  const end = await new Promise((resolve) => {
    const startLogin = () => resolve("login");
    client.subscribe(
      [home.url, inbox.url],
      { kinds: [1] },
      { startLogin, onclose: (_, text) => resolve(text) },
    );
  });
  expect(end).toBe(reason);

  const { signer, sign } = createPerson();
  client.signer = signer;
  for (const content of ["first", "second"]) {
    const answer = sign({ content, tags: [["p", "a".repeat(64)]] });
    await expect(client.publishEvent([inbox.url], answer)).rejects.toThrow();
  }
  expect(signer.signEvent).toHaveBeenCalledOnce();
});

test("an answer reaches somebody whose relay only wants to know who writes, and says 'restricted' until then", async () => {
  const inbox = getTestRelay("client-restricted-strangers");
  await inbox.behave({
    greetsWithChallenge: true,
    demandsAuthToPublish: true,
    callsStrangersRestricted: true,
  });
  const { client } = createTestClient([]);
  const { signer, sign } = createPerson();
  client.signer = signer;
  const answer = sign({ tags: [["p", "a".repeat(64)]] });
  await client.publishEvent([inbox.url], answer);
  expect(await inbox.stored()).toMatchObject([{ id: answer.id }]);
});

test.each([
  ["before the user's own relays are known", "setOwnRelayUrls"],
  ["from the page of a relay that a link has brought", "setCurrentRelays"],
] as const)("an answer that goes out %s gets past their 'restricted'", async (_, tell) => {
  const relay = getTestRelay(`client-restricted-${tell}`);
  await relay.behave({ greetsWithChallenge: true, refusesEvents: "restricted: members only" });
  const { client } = createTestClient([]);
  const { signer, sign } = createPerson();
  client.signer = signer;
  const publishing = client.publishEvent([relay.url], sign({ tags: [["p", "a".repeat(64)]] }));
  client[tell]([relay.url]);
  await expect(publishing).rejects.toThrow();
  expect(signer.signEvent).toHaveBeenCalledOnce();
});

test("a login that doesn't help is asked for again only after a press, and one that does whenever it is needed", async () => {
  const relay = getTestRelay("client-vain-login");
  await relay.behave({ admitsMembersOnly: true });
  const { client } = createTestClient([relay]);
  const { signer, sign } = createPerson();
  await relay.publish(sign({ content: "for members", created_at: 5 }));
  client.signer = signer;
  const getCount = () => signer.signEvent.mock.calls.length;
  async function read(until: number) {
    const events = await client.query([relay.url], { kinds: [1], until });
    // The next question needs a login of its own.
    await relay.drop();
    return events;
  }
  for (const until of [30, 20, 10]) await read(until);
  expect(getCount()).toBe(1);

  await relay.behave({ admitsMembersOnly: false, demandsAuth: true });
  const ids: string[] = [];
  const list = client.subscribe([relay.url], { kinds: [7] }, { onevent: ({ id }) => void ids.push(id) });
  for (const content of ["+", "-"]) {
    const reaction = sign({ kind: 7, content });
    await relay.publish(reaction);
    await vi.waitFor(() => expect(ids).toContain(reaction.id));
    if (content === "+") await relay.drop();
  }
  expect(getCount()).toBe(3);
  list.close();
  await relay.drop();

  expect(await read(10)).toEqual([]);
  client.allowLogins([relay.url]);
  expect(await read(10)).toHaveLength(1);
  expect(getCount()).toBe(4);
});

test("who follows a relay that demands a login goes on after a lost connection", async () => {
  const relay = getTestRelay("client-login-again");
  await relay.behave({ demandsAuth: true });
  const { client } = createTestClient([relay]);
  const { signer, sign } = createPerson();
  client.signer = signer;
  const contents: string[] = [];
  const onevent = ({ content }: { content: string }) => void contents.push(content);
  const list = client.subscribe([relay.url], { kinds: [1] }, { onevent });
  for (const content of ["first", "second"]) {
    await relay.publish(sign({ content }));
    await vi.waitFor(() => expect(contents.at(-1)).toBe(content));
    await relay.drop();
  }
  await vi.waitFor(() => expect(signer.signEvent).toHaveBeenCalledTimes(3));
  for (const { message } of await relay.seen()) expect(findClientMessageFaults(message)).toEqual([]);
  list.close();
});

test("after a change of account nobody is taken for the former one", async () => {
  const relay = getTestRelay("client-other-account");
  await relay.behave({ demandsAuth: true });
  const { client } = createTestClient([relay]);
  const [ada, bob, friend] = [createPerson(), createPerson(), createPerson()];
  const letter = friend.sign({ kind: 1059, tags: [["p", bob.pubkey]] });
  await relay.publish(letter);
  client.signer = ada.signer;
  const list = client.subscribe([relay.url], { kinds: [1] }, {});
  await vi.waitFor(() => expect(ada.signer.signEvent).toHaveBeenCalledOnce());

  client.signer = bob.signer;
  expect(await client.query([relay.url], { kinds: [1059], "#p": [bob.pubkey] })).toEqual([letter]);
  const logins = (await relay.seen()).filter(({ message: [type] }) => type === "AUTH");
  expect(new Set(logins.map(({ connection }) => connection)).size).toBe(2);
  list.close();
});

describe("the connection", () => {
  test("comes back after a drop, and tells who missed something", async () => {
    const relay = getTestRelay("client-drop");
    const { client } = createTestClient([relay]);
    const { sign } = createPerson();
    const [before, missed, after] = ["before", "missed", "after"].map((content) => sign({ content }));
    const contents: string[] = [];
    const onresume = vi.fn();
    const list = client.subscribe(
      [relay.url],
      { kinds: [1] },
      { onresume, onevent: ({ content }) => void contents.push(content) },
    );
    if (before) await relay.publish(before);
    await vi.waitFor(() => expect(contents).toEqual(["before"]));
    await relay.behave({ refusesConnections: true });
    await relay.drop();
    if (missed) await relay.publish(missed);
    await relay.behave({ refusesConnections: false });
    await vi.waitFor(() => expect(contents).toEqual(["before", "missed"]));
    expect(onresume).toHaveBeenCalledOnce();
    if (after) await relay.publish(after);
    await vi.waitFor(() => expect(contents).toEqual(["before", "missed", "after"]));
    list.close();
    await vi.waitFor(async () => expect(await relay.connections()).toBe(0));
  });

  test("is made anew when somebody returns to the page", async () => {
    const relay = getTestRelay("client-return");
    const { client } = createTestClient([relay]);
    const onresume = vi.fn();
    const list = client.subscribe([relay.url], { kinds: [1], limit: 0 }, { onresume });
    await vi.waitFor(async () => expect(await relay.connections()).toBe(1));
    document.dispatchEvent(new Event("visibilitychange"));
    await vi.waitFor(() => expect(onresume).toHaveBeenCalledOnce());
    expect(await relay.connections()).toBe(1);
    list.close();
  });
});

test("people are found by the beginning of any of their names", async () => {
  const relay = getTestRelay("client-names");
  const { client } = createTestClient([relay]);
  const profiles = [
    { display_name: "Blue Fox", nip05: "reynard@example.com" },
    { name: "José" },
    { name: "さくら" },
    { name: "㌖".repeat(20_000) },
    { display_name: {}, name: "   " },
  ];
  const people = profiles.map((profile) => {
    const { sign, pubkey } = createPerson();
    return { pubkey, event: sign({ kind: 0, content: JSON.stringify(profile) }) };
  });
  await Promise.all(people.map(({ event }) => client.updateProfileEventCache(event)));
  const find = async (query: string) =>
    (await client.searchProfilesFromLocal(query)).map(({ pubkey }) =>
      people.findIndex((one) => one.pubkey === pubkey),
    );
  for (const query of ["blu", "FOX", "reyn", "example", "fox blue"]) expect(await find(query)).toEqual([0]);
  for (const query of ["jose", "José"]) expect(await find(query)).toEqual([1]);
  expect(await find("さく")).toEqual([2]);
  expect(await find("㌖".repeat(20))).toEqual([3]);
  expect(await find("nobody")).toEqual([]);
});

test("only a profile older than three days is refreshed", async () => {
  const relay = getTestRelay("client-profiles");
  const { client, database } = createTestClient([relay]);
  const now = Math.floor(Date.now() / 1000);
  const people = [1, 4].map((days) => ({ ...createPerson(), created_at: now - days * 86_400 }));
  for (const { sign, pubkey, created_at } of people) {
    await database.putReplaceableEvent(sign({ kind: 0, content: '{"name":"Ada"}', created_at }));
    expect((await client.fetchProfile(pubkey))?.username).toBe("Ada");
  }
  const seen: unknown[] = [];
  await vi.waitFor(async () => {
    seen.push(...(await relay.seen()).map(({ message: [, , filter] }) => filter));
    expect(seen).toContainEqual({ authors: [people[1]?.pubkey], kinds: [0] });
  });
  expect(JSON.stringify(seen)).not.toContain(people[0]?.pubkey);
  await expect(client.fetchProfile("npub1broken")).rejects.toThrow("Invalid id");
});

test("favourite relays of followed people are counted, and a bad moment doesn't wipe them", async () => {
  const relay = getTestRelay("client-favorites");
  const { client, database } = createTestClient([relay]);
  const [me, bob, eve] = [createPerson(), createPerson(), createPerson()];
  await database.putReplaceableEvent(
    me.sign({
      kind: 3,
      tags: [
        ["p", bob.pubkey],
        ["p", eve.pubkey],
      ],
    }),
  );
  const toTags = (...urls: string[]) => urls.map((url) => ["relay", url]);
  const now = Math.floor(Date.now() / 1000);
  await relay.publish(
    bob.sign({ kind: 10012, tags: toTags("wss://old.example"), created_at: now - 10 }),
    bob.sign({ kind: 10012, tags: toTags("wss://one.example"), created_at: now }),
    eve.sign({ kind: 30002, tags: toTags("wss://two.example", "wss://one.example/", "https://no.example") }),
  );
  const favorites = [
    ["wss://one.example/", expect.arrayContaining([bob.pubkey, eve.pubkey])],
    ["wss://two.example/", [eve.pubkey]],
  ];
  expect(await client.fetchFollowingFavoriteRelays(me.pubkey)).toEqual(favorites);
  await relay.forgetAll();
  const later = createTestClient([relay]).client;
  expect(await later.fetchFollowingFavoriteRelays(me.pubkey)).toEqual([]);
  await vi.waitFor(async () =>
    expect(await database.getFollowingFavoriteRelays(me.pubkey)).toEqual(favorites),
  );
});
