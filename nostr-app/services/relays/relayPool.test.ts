import type { NostrEvent } from "nostr-tools/core";
import { finalizeEvent, generateSecretKey } from "nostr-tools/pure";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { RelayInfoRecord } from "../database/records.ts";
import type { RelayInfoService } from "./relayInfoService.ts";
import { CAUTIOUS_LIMITS, createRelayLimits, NOTHING_KNOWN } from "./relayLimits.ts";
import { RelayPool, type RelayPoolOptions } from "./relayPool.ts";
import { hasBeenSilentSince } from "./silence.ts";
import { createTestSockets, type TestSocket } from "./sockets/testSockets.ts";
import { subscribeToRelays } from "./subscribeToRelays.ts";

const URL = "wss://relay.example/";
const secretKey = generateSecretKey();
const sign = async (draft: Parameters<typeof finalizeEvent>[0]) => finalizeEvent(draft, secretKey);

function createNote(content = "", created_at = 100): NostrEvent {
  return finalizeEvent({ kind: 1, content, tags: [], created_at }, secretKey);
}

function setUp(onDial?: (socket: TestSocket) => void, limits?: RelayPoolOptions["limits"]) {
  const { sockets, websocketImplementation } = createTestSockets(onDial);
  const checks: (() => void)[] = [];
  const signatureChecks = {
    prepare: () => {},
    check: async (event: NostrEvent) => (event.sig === "0".repeat(128) ? undefined : event),
  };
  const pool = new RelayPool({ websocketImplementation, signatureChecks, limits });
  const calls: unknown[][] = [];
  const note =
    (name: string) =>
    (...values: unknown[]) =>
      void calls.push([name, ...values]);
  const handlers = {
    oneose: note("eose"),
    onclose: note("close"),
    onevent: ({ content }: NostrEvent) => note("event")(content),
    onresume: note("resume"),
  };
  const last = () => sockets.at(-1) ?? expect.fail("no socket was opened");
  return { pool, sockets, last, calls, handlers, checks, signatureChecks };
}

const settle = () => vi.advanceTimersByTimeAsync(0);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe("one relay", () => {
  test("serves all subscriptions over one connection and lets go of it with the last", async () => {
    const { pool, sockets, last, handlers } = setUp((socket) => socket.open());
    const relay = pool.getRelay("relay.example");
    const subscriptions = [
      relay.subscribe([{ kinds: [1] }], handlers),
      relay.subscribe([{ kinds: [0] }], handlers),
    ];
    await settle();
    expect(sockets).toHaveLength(1);
    expect(last().subscriptionIds).toHaveLength(2);
    for (const subscription of subscriptions) subscription.close();
    expect(last().isClosed).toBe(true);
    expect(pool.getRelay(URL)).not.toBe(relay);
  });

  test("holds up no other one with thousands of events, and is left when it sends more and more", async () => {
    const { pool, sockets, last, signatureChecks } = setUp((socket) => socket.open());
    const waiting: (() => void)[] = [];
    signatureChecks.check = (event) => new Promise((resolve) => waiting.push(() => resolve(event)));
    pool.getRelay(URL).subscribe([{ kinds: [1] }], {});
    await settle();
    const [flooding, [id]] = [last(), last().subscriptionIds];
    const note = createNote();
    const flood = (count: number) => {
      for (let each = 0; each < count; each++) flooding.say("EVENT", id, note);
    };
    flood(1000);
    const onevent = vi.fn();
    pool.getRelay("wss://honest.example/").subscribe([{ kinds: [1] }], { onevent });
    await settle();
    last().say("EVENT", last().subscriptionIds[0], createNote("honest"));
    for (const finish of waiting.splice(0, 300)) finish();
    await settle();
    expect(onevent).toHaveBeenCalledOnce();

    expect(flooding.isClosed).toBe(false);
    flood(20_000);
    expect(flooding.isClosed).toBe(true);
    expect(sockets[1]?.isClosed).toBe(false);
  });

  test("is left when a message is longer than any event, and has then not said that there is nothing", async () => {
    const { pool, last, calls, handlers } = setUp((socket) => socket.open());
    pool.getRelay(URL).subscribe([{ kinds: [1] }], handlers);
    await settle();
    const [socket, [id]] = [last(), last().subscriptionIds];
    socket.say("EVENT", id, createNote("x".repeat(1_000_000)));
    await settle();
    expect(calls.map(([name]) => name)).toEqual(["event"]);
    socket.say("NOTICE", "x".repeat(6_000_000));
    expect(socket.isClosed).toBe(true);
    expect(calls.map(([name]) => name)).toEqual(["event"]);
  });

  test("is never asked more at a time than it takes, and in the end everything", async () => {
    const { pool, last, handlers } = setUp((socket) => socket.open());
    const relay = pool.getRelay(URL);
    const subscriptions = Array.from({ length: 15 }, () => relay.subscribe([{ kinds: [1] }], handlers));
    await settle();
    expect(last().openIds).toHaveLength(9);
    subscriptions[0]?.close();
    last().say("CLOSED", last().subscriptionIds[1], "error: not that");
    subscriptions[14]?.close();
    await settle();
    expect(last().subscriptionIds).toHaveLength(11);
    // Those that only wait for news give way to the others.
    while (last().subscriptionIds.length < 14) {
      for (const id of last().openIds) last().say("EOSE", id);
      await settle();
      expect(last().openIds.length).toBeLessThanOrEqual(9);
    }
  });

  test("names its limits, or counts as one that takes 20 when it describes itself without any", async () => {
    const listenRefreshed = vi.fn<RelayInfoService["listenRefreshed"]>();
    const describe = (limitation?: object) => ({
      url: URL,
      shortUrl: "",
      supported_nips: [],
      ...(limitation && { limitation }),
    });
    const getRelayInfo = vi.fn<RelayInfoService["getRelayInfo"]>().mockResolvedValue(describe());
    const limits = createRelayLimits({ getRelayInfo, listenRefreshed });
    const count = async (info?: RelayInfoRecord) => {
      if (info) listenRefreshed.mock.calls[0]?.[0](info);
      const { pool, last, handlers } = setUp((socket) => socket.open(), limits);
      for (let each = 0; each < 25; each++) pool.getRelay(URL).subscribe([{ kinds: [1] }], handlers);
      await settle();
      return last().openIds.length;
    };
    expect([await count(), await count()]).toEqual([9, 9]);
    expect(getRelayInfo).toHaveBeenCalledOnce();
    expect(await count(describe({}))).toBe(19);
    expect(await count(describe({ max_subscriptions: 5 }))).toBe(4);
  });

  test("gets filters that many refuse in a question of their own, the others with the highest limit first", async () => {
    const { pool, last, calls, handlers } = setUp((socket) => socket.open());
    const comments = { "#E": ["a"], kinds: [1111] };
    const filters = [{ kinds: [1], limit: 1 }, comments, { kinds: [2], limit: 9 }, { kinds: [3] }];
    pool.getRelay(URL).subscribe(filters, handlers);
    await settle();
    expect(last().sent.map(([, , ...asked]) => asked)).toEqual([
      [{ kinds: [3] }, { kinds: [2], limit: 9 }, { kinds: [1], limit: 1 }],
      [comments],
    ]);
    const [commonId] = last().subscriptionIds;
    last().say("NOTICE", "ERROR: bad req: unrecognised filter item");
    last().say("EVENT", commonId, createNote("a reply"));
    last().say("EOSE", commonId);
    await settle();
    expect(calls).toEqual([
      ["event", "a reply"],
      ["eose", true],
    ]);

    // It is not asked such a thing again: that is no answer, either.
    calls.length = 0;
    pool.getRelay(URL).subscribe([comments], handlers);
    await settle();
    expect([last().subscriptionIds.length, calls]).toEqual([2, [["eose", false]]]);
  });

  test.each([
    ["its only question was meant", "ERROR: no search here", [{ search: "x" }], [], 1, 0],
    ["one of several may be meant", "ERROR: bad req", [{ kinds: [1] }, { kinds: [2] }], [], 0, 0],
    ["a greeting comes before the answer", "Welcome!", [{ kinds: [1] }], ["EOSE"], 0, 1],
    ["a notice is all that ever comes", "Go away", [{ kinds: [1] }], [], 1, 0],
  ])("names no question in a notice: %s", async (_name, text, questions, answer, refusals, answers) => {
    const { pool, last, calls, handlers } = setUp((socket) => socket.open());
    for (const filter of questions) pool.getRelay(URL).subscribe([filter], handlers);
    await settle();
    last().say("NOTICE", text);
    for (const type of answer) last().say(type, last().subscriptionIds[0]);
    await vi.advanceTimersByTimeAsync(3000);
    const count = (isAnswer: boolean) => calls.filter(([, value]) => value === isAnswer).length;
    expect([count(false), count(true)]).toEqual([refusals, answers]);
  });

  test.each([
    (_id: unknown) => ["NOTICE", "ERROR: too many concurrent REQs"],
    (id: unknown) => ["CLOSED", id, "blocked: Maximum number of subscriptions reached"],
  ])("that has no place for a question is asked again once there is one: %#", async (refuse) => {
    const { pool, last, calls, handlers } = setUp((socket) => socket.open());
    const relay = pool.getRelay(URL);
    const [first] = [1, 2, 3].map((kind) =>
      relay.subscribe([{ kinds: [kind] }], { ...handlers, isStoredOnly: true }),
    );
    await settle();
    last().say(...refuse(last().subscriptionIds[2]));
    await settle();
    expect(last().openIds).toHaveLength(2);
    first?.close();
    last().say("EOSE", last().openIds.at(-1));
    await settle();
    expect([last().subscriptionIds.length, calls]).toEqual([4, [["eose", true]]]);
  });

  test("is asked once more for what may have got lost in the first moment", async () => {
    const { pool, last, handlers } = setUp((socket) => socket.open());
    const relay = pool.getRelay(URL);
    for (const kind of [1, 2]) relay.subscribe([{ kinds: [kind] }], handlers);
    await settle();
    const [lostId, id] = last().subscriptionIds;
    last().say("EOSE", id);
    relay.subscribe([{ kinds: [3] }], handlers);
    await vi.advanceTimersByTimeAsync(9000);
    expect(last().subscriptionIds).toEqual([lostId, id, "sub:3", lostId]);
  });

  test("is left alone once it has told what it holds, while the caller still waits for others", async () => {
    const { pool, sockets, last, handlers } = setUp((socket) => socket.open());
    const question = pool.getRelay(URL).subscribe([{ kinds: [1] }], { ...handlers, isStoredOnly: true });
    await settle();
    const [id] = last().subscriptionIds;
    last().say("EOSE", id);
    await settle();
    expect(last().sent.at(-1)).toEqual(["CLOSE", id]);
    expect(last().isClosed).toBe(false);
    last().drop();
    await settle();
    expect([sockets.length, last().subscriptionIds]).toEqual([2, []]);
    question.close();
    expect(last().isClosed).toBe(true);
  });

  test("gives up after three refused attempts", async () => {
    const dialledAt: number[] = [];
    const startedAt = Date.now();
    const { pool, calls, handlers } = setUp((socket) => {
      dialledAt.push(Date.now() - startedAt);
      socket.refuse();
    });
    pool.getRelay(URL).subscribe([{}], handlers);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(dialledAt).toEqual([0, 1000, 3000]);
    expect(calls).toEqual([
      ["eose", false],
      ["close", "relay connection unavailable after 3 attempts: relay connection failed"],
    ]);
  });

  test("goes on with its subscriptions after a lost connection", async () => {
    const { pool, sockets, last, calls, handlers } = setUp((socket) => socket.open());
    pool.getRelay(URL).subscribe([{ kinds: [1] }], handlers);
    await settle();
    last().say("EOSE", last().subscriptionIds[0]);
    await vi.advanceTimersByTimeAsync(15_000);
    last().drop();
    await settle();
    expect(sockets).toHaveLength(2);
    last().say("EOSE", last().subscriptionIds[0]);
    last().say("EVENT", last().subscriptionIds[0], createNote("late"));
    await settle();
    expect(calls).toEqual([["eose", true], ["resume"], ["eose", true], ["event", "late"]]);
  });

  test("is not dialled for ever when it closes each connection at once", async () => {
    const dialledAt: number[] = [];
    const startedAt = Date.now();
    const { pool, calls, handlers } = setUp((socket) => {
      dialledAt.push(Date.now() - startedAt);
      socket.open();
      setTimeout(() => socket.drop());
    });
    pool.getRelay(URL).subscribe([{}], handlers);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(dialledAt.map((time) => Math.round(time / 1000))).toEqual([0, 0, 1, 3]);
    expect(calls.at(-1)).toEqual([
      "close",
      "relay connection unavailable after 4 attempts: relay connection closed",
    ]);
  });

  test("waits while there is no network, and counts no failure meanwhile", async () => {
    const { pool, sockets, last, calls, handlers } = setUp((socket) => socket.open());
    pool.setNetworkOnline(false);
    const relay = pool.getRelay(URL);
    relay.subscribe([{}], handlers);
    await expect(relay.publish(createNote())).rejects.toThrow("network is offline");
    await vi.advanceTimersByTimeAsync(60_000);
    expect(sockets).toHaveLength(0);
    pool.setNetworkOnline(true);
    await pool.checkRelays();
    expect(last().subscriptionIds).toHaveLength(1);
    expect(calls).toEqual([]);
  });

  test("is connected after a check during which the network went and came back", async () => {
    const { pool, sockets, handlers } = setUp((socket) => sockets.length <= 2 && socket.open());
    for (const url of [URL, "wss://other.example"]) pool.getRelay(url).subscribe([{}], handlers);
    await settle();
    pool.checkRelays();
    await settle();
    pool.setNetworkOnline(false);
    sockets[2]?.refuse();
    await settle();
    pool.setNetworkOnline(true);
    pool.checkRelays();
    await settle();
    expect(sockets).toHaveLength(4);
    sockets[3]?.open();
    await settle();
    expect(sockets.map(({ url }) => url)).toEqual([
      URL,
      "wss://other.example/",
      URL,
      "wss://other.example/",
      URL,
    ]);
  });

  test("is dialled anew when it no longer answers, but not when it refuses", async () => {
    const { pool, sockets, last, handlers } = setUp((socket) => socket.open());
    const relay = pool.getRelay(URL);
    relay.subscribe([{}], handlers);
    const note = createNote();
    const refused = relay.publish(note);
    await settle();
    last().say("OK", note.id, false, "blocked: not you");
    await expect(refused).rejects.toThrow("blocked: not you");
    expect(sockets).toHaveLength(1);
    const unanswered = expect(relay.publish(note)).rejects.toThrow("publish timed out");
    await vi.advanceTimersByTimeAsync(10_000);
    await unanswered;
    await settle();
    expect(sockets).toHaveLength(2);
    expect(last().subscriptionIds).toHaveLength(1);
  });

  test("stays connected when it only never says what becomes of an event", async () => {
    const { pool, sockets, last, calls, handlers } = setUp((socket) => socket.open());
    const relay = pool.getRelay(URL);
    relay.subscribe([{}], handlers);
    await settle();
    last().say("EOSE", last().subscriptionIds[0]);
    const unanswered = expect(relay.publish(createNote())).rejects.toThrow("publish timed out");
    await vi.advanceTimersByTimeAsync(4000);
    last().say("EOSE", "ping");
    await vi.advanceTimersByTimeAsync(6000);
    await unanswered;
    await settle();
    expect([sockets.length, calls]).toEqual([1, [["eose", true]]]);
  });

  test("gets an event again that it may have lost in the first moment", async () => {
    const { pool, last } = setUp((socket) => socket.open());
    const note = createNote();
    const publishing = pool.getRelay(URL).publish(note);
    await vi.advanceTimersByTimeAsync(4000);
    expect(last().sent.filter(([type]) => type === "EVENT")).toHaveLength(2);
    last().say("OK", note.id, true, "");
    await expect(publishing).resolves.toBe("");
  });

  test("gets no event that it names as too large, and one that ends the connection is called so", async () => {
    const maxEventLength = vi.fn(() => Number.POSITIVE_INFINITY);
    const get = () => ({ ...CAUTIOUS_LIMITS, maxEventLength: maxEventLength() });
    const { pool, last } = setUp((socket) => socket.open(), { ...NOTHING_KNOWN, get });
    const publish = () => pool.getRelay(URL).publish(createNote("x".repeat(140_000)));
    const tooLarge = "Probably too large for this relay (138 KB)";
    const dropped = expect(publish()).rejects.toThrow(tooLarge);
    await settle();
    last().drop();
    await dropped;
    maxEventLength.mockReturnValue(131_072);
    await expect(publish()).rejects.toThrow(tooLarge);
    expect(last().sent).toEqual([]);
  });

  test("is dialled anew when it has fallen silent", async () => {
    const { pool, sockets, calls, handlers } = setUp((socket) => socket.open());
    pool.getRelay(URL).subscribe([{}], handlers);
    await vi.advanceTimersByTimeAsync(80_000);
    expect(sockets).toHaveLength(2);
    expect(calls).toEqual([["resume"]]);
  });

  test("must be encrypted, unless that is allowed or it is trusted", async () => {
    const { pool, sockets } = setUp((socket) => socket.open());
    const publish = (url: string) => pool.getRelay(url).publish(createNote());
    await expect(publish("ws://one.example")).rejects.toThrow(
      "Insecure relay connection blocked: ws://one.example/",
    );
    pool.setTrustedInsecureRelayUrls(["ws://one.example"]);
    for (const url of ["ws://one.example", "ws://two.onion"]) publish(url).catch(() => {});
    await settle();
    expect(sockets.map(({ url }) => url)).toEqual(["ws://one.example/", "ws://two.onion/"]);
  });

  test("cannot push its end before events that are still being checked", async () => {
    const { pool, last, calls, handlers, signatureChecks } = setUp((socket) => socket.open());
    let finish = () => {};
    vi.spyOn(signatureChecks, "check").mockImplementation(
      (event) => new Promise((resolve) => (finish = () => resolve(event))),
    );
    pool.getRelay(URL).subscribe([{}], handlers);
    await settle();
    last().say("EVENT", last().subscriptionIds[0], createNote("slow"));
    last().say("EOSE", last().subscriptionIds[0]);
    await settle();
    expect(calls).toEqual([]);
    finish();
    await settle();
    expect(calls).toEqual([
      ["event", "slow"],
      ["eose", true],
    ]);
  });
});

test("at most ten relays are dialled at a time, and dead ones hold up nobody for long", async () => {
  const { pool, sockets, handlers } = setUp();
  for (let relay = 0; relay < 15; relay++) pool.getRelay(`wss://${relay}.example`).subscribe([{}], handlers);
  await settle();
  expect(sockets).toHaveLength(10);
  sockets[0]?.open();
  await settle();
  expect(sockets).toHaveLength(11);
  await vi.advanceTimersByTimeAsync(2000);
  expect(sockets).toHaveLength(15);
});

test("what is read takes turns with an answer to hundreds of relays, also when it is read from one of these", async () => {
  const { pool, sockets, handlers } = setUp();
  const relays = Array.from({ length: 50 }, (_, index) => pool.getRelay(`wss://${index}.example`));
  const note = createNote();
  for (const relay of relays) relay.publish(note).catch(() => {});
  relays.at(-1)?.subscribe([{}], handlers);
  pool.getRelay(URL).subscribe([{}], handlers);
  await settle();
  expect(sockets).toHaveLength(10);
  await vi.advanceTimersByTimeAsync(2000);
  expect(sockets.map(({ url }) => url)).toEqual(expect.arrayContaining([URL, "wss://49.example/"]));
});

describe("a subscription to many relays", () => {
  test("tells who answered, and ends for a silent relay after ten seconds", async () => {
    const { pool, sockets, calls, handlers } = setUp((socket) => socket.open());
    const onanswer = (url: string) => void calls.push(["answer", url]);
    subscribeToRelays(pool, [URL, "wss://silent.example/", URL], [{}], { ...handlers, onanswer });
    await settle();
    expect(sockets).toHaveLength(2);
    sockets[0]?.say("EOSE", sockets[0].subscriptionIds[0]);
    await vi.advanceTimersByTimeAsync(10_000);
    sockets[1]?.say("EOSE", sockets[1].subscriptionIds[0]);
    await settle();
    expect(calls).toEqual([
      ["answer", URL],
      ["eose", false],
      ["eose", true],
    ]);
  });

  test("tells of a gap when a relay that comes back has more new events than it sends", async () => {
    const { pool, last } = setUp((socket) => socket.open());
    const ongap = vi.fn();
    subscribeToRelays(pool, [URL], [{ kinds: [1], limit: 2 }], { ongap });
    await settle();
    const send = (...times: number[]) => {
      for (const time of times) last().say("EVENT", last().subscriptionIds[0], createNote("", time));
    };
    async function answer(...times: number[]): Promise<unknown[]> {
      ongap.mockClear();
      send(...times);
      last().say("EOSE", last().subscriptionIds[0]);
      await settle();
      return ongap.mock.calls.flat();
    }
    async function comeBack(): Promise<void> {
      await vi.advanceTimersByTimeAsync(15_000);
      last().drop();
      await settle();
    }
    await answer(20, 10);
    send(30);
    await comeBack();
    expect(await answer(40, 30)).toEqual([]);
    await comeBack();
    // This answer breaks off.
    send(70);
    await comeBack();
    expect(await answer(70, 60)).toEqual([60]);
  });

  test("knows since when a relay that was lost may have more, until that has answered anew", async () => {
    const { pool, last } = setUp((socket) => socket.open());
    const subscription = subscribeToRelays(pool, [URL], [{ kinds: [1] }], {});
    await settle();
    const [id] = last().subscriptionIds;
    last().say("EVENT", id, createNote("", 20));
    last().say("EOSE", id);
    await settle();
    const completeUntil = [subscription.getCompleteUntil([URL])];
    await vi.advanceTimersByTimeAsync(15_000);
    last().drop();
    completeUntil.push(subscription.getCompleteUntil([URL]));
    await settle();
    const [newId] = last().subscriptionIds;
    last().say("EVENT", newId, createNote("", 40));
    await settle();
    completeUntil.push(subscription.getCompleteUntil([URL]));
    last().say("EOSE", newId);
    await settle();
    completeUntil.push(subscription.getCompleteUntil([URL]));
    expect(completeUntil).toEqual([Number.POSITIVE_INFINITY, 20, 20, Number.POSITIVE_INFINITY]);
  });

  test.each([
    [99, []],
    [50, [1]],
    [100, [1]],
  ])(
    "takes %i events for all that a relay sends at a time when it has been asked for more: %j",
    async (count, gaps) => {
      const { pool, last } = setUp((socket) => socket.open());
      const ongap = vi.fn();
      subscribeToRelays(pool, [URL], [{ kinds: [1], limit: 200 }], { ongap });
      await settle();
      const [id] = last().subscriptionIds;
      for (let time = count; time > 0; time--) last().say("EVENT", id, createNote("", time));
      last().say("EOSE", id);
      await settle();
      expect(ongap.mock.calls.flat()).toEqual(gaps);
    },
  );

  test.each([
    ["all that the relay sends at a time", 20, [1]],
    ["all that it has", 500, []],
  ])("asks a relay how many events it sends when twenty have come: %s", async (_name, max_limit, gaps) => {
    const info = { url: URL, shortUrl: "", supported_nips: [1], limitation: { max_limit } };
    const limits = createRelayLimits({ getRelayInfo: async () => info, listenRefreshed: () => () => {} });
    const { pool, last } = setUp((socket) => socket.open(), limits);
    const ongap = vi.fn();
    subscribeToRelays(pool, [URL], [{ kinds: [1], limit: 200 }], { ongap });
    await settle();
    const [id] = last().subscriptionIds;
    for (let time = 20; time > 0; time--) last().say("EVENT", id, createNote("", time));
    last().say("EOSE", id);
    await settle();
    expect(ongap.mock.calls.flat()).toEqual(gaps);
  });

  test("knows of no gap below events that nobody has asked for", async () => {
    const { pool, last } = setUp((socket) => socket.open());
    const ongap = vi.fn();
    subscribeToRelays(pool, [URL], [{ kinds: [1], until: 100, limit: 200 }], { ongap });
    await settle();
    const [id] = last().subscriptionIds;
    for (let time = 150; time > 100; time--) last().say("EVENT", id, createNote("", time));
    last().say("EOSE", id);
    await settle();
    expect(ongap).not.toHaveBeenCalled();
  });

  test("waits no longer for a relay that stayed silent before, until it is heard again, however late", async () => {
    const slowUrl = "wss://slow.example/";
    const { pool, sockets, calls, handlers } = setUp((socket) => socket.open());
    const answer = async (url: string) => {
      const socket = sockets.findLast((each) => each.url === url && !each.isClosed);
      for (const id of socket?.openIds ?? []) socket?.say("EOSE", id);
      await settle();
    };
    /** How long one waits when the slow relay takes so many seconds; for ever without a number. */
    async function countSeconds(slowness = Number.POSITIVE_INFINITY): Promise<number> {
      calls.length = 0;
      const question = subscribeToRelays(pool, [URL, slowUrl], [{}], handlers);
      await settle();
      await answer(URL);
      let waited = 0;
      for (let seconds = 0; seconds <= 20; seconds++) {
        if (seconds === slowness) await answer(slowUrl);
        if (calls.length < 2) waited += 1;
        else question.close();
        await vi.advanceTimersByTimeAsync(1000);
      }
      expect(sockets.filter(({ isClosed }) => !isClosed)).toEqual([]);
      return waited;
    }
    const durations: number[] = [];
    for (const slowness of [undefined, undefined, 3, 3, undefined, undefined]) {
      durations.push(await countSeconds(slowness));
    }
    expect(durations).toEqual([10, 2, 2, 3, 10, 2]);
  });

  test("is remembered as silence when nobody answers, also when somebody refuses to", async () => {
    const { pool, sockets, handlers } = setUp((socket) => socket.open());
    async function ask(...firstAnswer: string[]): Promise<boolean> {
      // The clock of a test begins anew, and others have met silence.
      await vi.advanceTimersByTimeAsync(3_600_000);
      const startMs = performance.now();
      const question = subscribeToRelays(pool, [URL, "wss://silent.example/"], [{}], handlers);
      await settle();
      const first = sockets.at(-2);
      for (const type of firstAnswer) first?.say(type, first.subscriptionIds[0], "blocked: not you");
      await vi.advanceTimersByTimeAsync(20_000);
      question.close();
      return hasBeenSilentSince(startMs);
    }
    expect([await ask("EOSE"), await ask("CLOSED"), await ask()]).toEqual([false, true, true]);
  });

  test("without a relay is done at once", async () => {
    const { pool, calls, handlers } = setUp();
    subscribeToRelays(pool, [], [{}], handlers);
    await settle();
    subscribeToRelays(pool, [], [{}], handlers).close();
    await settle();
    expect(calls).toEqual([["eose", true]]);
  });

  test("takes no event that it did not ask for", async () => {
    const { pool, last, calls, handlers } = setUp((socket) => socket.open());
    subscribeToRelays(
      pool,
      [URL],
      [
        { authors: ["f".repeat(64)], kinds: [1] },
        { search: "x", kinds: [0] },
      ],
      handlers,
    );
    await settle();
    last().say("EVENT", last().subscriptionIds[0], createNote("somebody else's"));
    await settle();
    expect(calls).toEqual([]);
  });

  test("logs in once for each connection that demands it, which stays for the next question", async () => {
    const reason = "auth-required: members only";
    const { pool, sockets, last, calls, handlers } = setUp((socket) => {
      socket.open();
      socket.say("AUTH", "challenge");
    });
    const getAuthenticator = () => (relay: { auth: (by: typeof sign) => Promise<unknown> }) =>
      relay.auth(sign);
    subscribeToRelays(pool, [URL], [{}], { ...handlers, getAuthenticator, mayLogIn: () => true });
    const demandLogin = async () => {
      last().say("CLOSED", last().subscriptionIds.at(-1), reason);
      await settle();
    };
    const acceptLogin = async () => {
      const [, login] = last().sent.findLast(([type]) => type === "AUTH") ?? [];
      last().say("OK", (login as NostrEvent).id, true, "");
      await settle();
    };
    await settle();
    await demandLogin();
    await acceptLogin();
    expect(last().sent.map(([type]) => type)).toEqual(["REQ", "AUTH", "REQ"]);

    await vi.advanceTimersByTimeAsync(11_000);
    last().drop();
    await settle();
    await demandLogin();
    await acceptLogin();
    expect(sockets).toHaveLength(2);
    expect(last().sent.map(([type]) => type)).toEqual(["REQ", "AUTH", "REQ"]);

    await demandLogin();
    expect(calls.at(-1)).toEqual(["close", URL, reason]);

    await vi.advanceTimersByTimeAsync(20_000);
    subscribeToRelays(pool, [URL], [{ kinds: [7] }], handlers);
    await settle();
    expect(sockets).toHaveLength(2);
  });
});
