import { nip47 } from "nostr-tools";
import type { EventTemplate } from "nostr-tools/core";
import { BunkerSigner, createNostrConnectURI, parseBunkerInput } from "nostr-tools/nip46";
import { makeZapRequest } from "nostr-tools/nip57";
import { SimplePool, useWebSocketImplementation } from "nostr-tools/pool";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { WebSocket } from "ws";
import { PracticeControl } from "../control.ts";
import { resolveLocalhostNames } from "../shared/localhostNames.ts";
import { RelayControl } from "./control.ts";
import { type NostrNetwork, startPractice } from "./index.ts";
import { getPublicPart, joinShards, readShard, splitKey } from "./services/custody/shards.ts";
import { findEventFaults } from "./shapes.ts";
import { createKey, finalizeEvent, generateSecretKey, getPublicKey } from "./signing.ts";

let network: NostrNetwork;
let pool: SimplePool;
const nowSeconds = () => Math.floor(Date.now() / 1000);

beforeAll(async () => {
  resolveLocalhostNames();
  useWebSocketImplementation(WebSocket);
  pool = new SimplePool();
  network = await startPractice({ portBase: 0 });
});
afterAll(async () => {
  pool.destroy();
  await network.stop();
});

const getAccount = (name: string) => {
  const account = network.accounts.find((each) => each.name === name);
  if (!account) throw new Error(`Nobody is called ${name}`);
  return account;
};
const getSite = (name: string) => network.urls.services.replace("localhost", `${name}.localhost`);
const sign = (name: string, template: Partial<EventTemplate>) =>
  finalizeEvent({ kind: 1, content: "", tags: [], created_at: nowSeconds(), ...template }, createKey(name));
const toHeader = (event: object) => `Nostr ${Buffer.from(JSON.stringify(event)).toString("base64")}`;
const getJson = async (url: string, init?: RequestInit) => (await fetch(url, init)).json();
const postJson = (url: string, body: unknown, headers = {}) =>
  getJson(url, {
    method: "POST",
    body: JSON.stringify(body),
    headers: { "content-type": "application/json", ...headers },
  });

describe("money", () => {
  it("goes from a wallet to who is zapped, and the relays hear of it", async () => {
    const [juno, edda] = [getAccount("juno"), getAccount("edda")];
    const relay = network.urls.relays.ordinary ?? "";
    const profile = await pool.get([relay], { kinds: [0], authors: [edda.pubkey] });
    const [name, domain] = JSON.parse(profile?.content ?? "{}").lud16.split("@");
    const endpoint = await getJson(`http://${domain}/.well-known/lnurlp/${name}`);
    const request = sign(
      "juno",
      makeZapRequest({ pubkey: edda.pubkey, amount: 21_000, relays: [relay], comment: "up!" }),
    );
    const query = new URLSearchParams({ amount: "21000", nostr: JSON.stringify(request) });
    const { pr, verify } = await getJson(`${endpoint.callback}?${query}`);
    expect(await getJson(verify)).toMatchObject({ settled: false, preimage: null });

    const { pubkey, secret, relay: walletRelay } = nip47.parseConnectionString(juno.walletUrl ?? "");
    const key = new Uint8Array(Buffer.from(secret, "hex"));
    const payment = await nip47.makeNwcRequestEvent(pubkey, key, pr);
    const answered = new Promise((resolve) => {
      pool.subscribe(
        [walletRelay],
        { kinds: [23195], "#e": [payment.id] },
        { onevent: resolve, oneose: () => pool.publish([walletRelay], payment) },
      );
    });
    expect(findEventFaults(payment)).toEqual([]);
    await answered;

    expect(await getJson(verify)).toMatchObject({ settled: true });
    const wanted = { kinds: [9735], "#p": [edda.pubkey], since: nowSeconds() - 30 };
    const [receipt] = await new RelayControl(relay).stored(wanted);
    expect(receipt).toMatchObject({ pubkey: endpoint.nostrPubkey });
    expect(receipt && findEventFaults(receipt)).toEqual([]);
    expect(receipt?.tags).toContainEqual(["bolt11", pr]);
  });

  it("is kept in a vault by who exchanges a code for it, once", async () => {
    const { duzeroBaseUrl } = network.settings;
    const page = await (await fetch(`${duzeroBaseUrl}/nostr_onboarding_auth_token/get_token`)).text();
    const secret_code = /<output>(\d+)/.exec(page)?.[1];
    const exchange = () =>
      fetch(`${duzeroBaseUrl}/nostr_onboarding_auth_token/post_for_secrets`, {
        method: "POST",
        body: JSON.stringify({ secret_code }),
      });
    const { nwc_uri, lightning_address } = await (await exchange()).json();
    expect(lightning_address.split("@")[1]).toBe(new URL(duzeroBaseUrl).host);
    expect(nwc_uri).toMatch("nostr+walletconnect://");
    expect((await exchange()).status).toBe(403);
  });
});

describe("a remote signer", () => {
  const open = async (bunkerUrl: string | undefined, onauth = (_url: string) => {}) => {
    const pointer = await parseBunkerInput(bunkerUrl ?? "");
    if (!pointer) throw new Error("No address of a signer");
    return BunkerSigner.fromBunker(generateSecretKey(), pointer, { pool, onauth });
  };

  it("signs with the account's key and talks with its own", async () => {
    const { pubkey, bunkerUrl } = getAccount("juno");
    const signer = await open(bunkerUrl);
    await signer.connect();
    expect(await signer.getPublicKey()).toBe(pubkey);
    expect(signer.bp.pubkey).not.toBe(pubkey);
    const note = await signer.signEvent({
      kind: 1,
      content: "from afar",
      tags: [],
      created_at: nowSeconds(),
    });
    expect(findEventFaults(note)).toEqual([]);
    await expect((await open(bunkerUrl?.replace("may", "must"))).connect()).rejects.toThrow("invalid secret");
  });

  it("asks on a page first, if its owner wants so", async () => {
    const signer = await open(getAccount("teo").bunkerUrl, (url) => fetch(url, { method: "POST" }));
    await signer.connect();
    expect(await signer.getPublicKey()).toBe(getAccount("teo").pubkey);
  });

  it("answers a client that shows its own address", async () => {
    const key = generateSecretKey();
    const relays = [network.settings.nostrConnectRelayUrls[0] ?? ""];
    const uri = createNostrConnectURI({
      clientPubkey: getPublicKey(key),
      relays,
      secret: "abc123",
      name: "Corvane",
    });
    const connected = BunkerSigner.fromURI(key, uri, { pool });
    await new Promise((resolve) => setTimeout(resolve, 100));
    await fetch(`${getSite("signer")}/connect`, {
      method: "POST",
      body: new URLSearchParams({ account: "edda", uri }),
    });
    expect(await (await connected).getPublicKey()).toBe(getAccount("edda").pubkey);
  });
});

describe("a media server", () => {
  const bytes = Buffer.from("a very small picture");

  async function createAuth(hash: string): Promise<string> {
    const tags = [
      ["t", "upload"],
      ["x", hash],
      ["expiration", String(nowSeconds() + 3600)],
    ];
    return toHeader(sign("juno", { kind: 24242, content: "Uploading media file", tags }));
  }
  const hash = async (content: Buffer) =>
    Buffer.from(await crypto.subtle.digest("SHA-256", new Uint8Array(content))).toString("hex");

  it.each([
    ["media", "a small file", 200, 200],
    ["depot", "a small file", 404, 200],
    ["quarry", "a long file ".repeat(10_000), 413, 413],
    ["cellar", "a small file", 402, 402],
  ])("%s has habits of its own", async (server, text, checkStatus, uploadStatus) => {
    const content = Buffer.from(text);
    const authorization = await createAuth(await hash(content));
    const headers = {
      authorization,
      "x-sha-256": await hash(content),
      "x-content-length": String(content.length),
    };
    const check = await fetch(`${getSite(server)}/upload`, { method: "HEAD", headers });
    const upload = await fetch(`${getSite(server)}/upload`, { method: "PUT", headers, body: content });
    expect([check.status, upload.status]).toEqual([checkStatus, uploadStatus]);
  });

  it("takes only what somebody has signed for, and lets others copy it", async () => {
    const authorization = await createAuth(await hash(bytes));
    const upload = (header: string) =>
      fetch(`${getSite("media")}/upload`, { method: "PUT", headers: { authorization: header }, body: bytes });
    expect((await upload(await createAuth("0".repeat(64)))).status).toBe(401);
    // Only standard Base64 is read, not the form for addresses.
    expect((await upload(`${authorization.slice(0, -4)}_-_-`)).status).toBe(401);
    const { url } = await (await upload(authorization)).json();
    expect(await (await fetch(url)).text()).toBe(bytes.toString());
    const copy = await getJson(`${getSite("depot")}/mirror`, {
      method: "PUT",
      headers: { authorization },
      body: JSON.stringify({ url }),
    });
    expect(await (await fetch(copy.url, { headers: { range: "bytes=2-5" } })).text()).toBe("very");
  });

  it("takes files by a form, too", async () => {
    const [host = ""] = network.settings.nip96ServiceUrls;
    const { api_url } = await getJson(`${host}/.well-known/nostr/nip96.json`);
    const authorization = toHeader(
      sign("juno", {
        kind: 27235,
        tags: [
          ["u", api_url],
          ["method", "POST"],
        ],
      }),
    );
    const body = new FormData();
    body.set("file", new Blob([bytes], { type: "text/plain" }), "note.txt");
    const { nip94_event } = await getJson(api_url, { method: "POST", headers: { authorization }, body });
    const url = nip94_event.tags.find(([name]: string[]) => name === "url")[1];
    expect(await (await fetch(url)).text()).toBe(bytes.toString());
    expect((await fetch(api_url, { method: "POST", body })).status).toBe(401);
  });
});

describe("the key-custody service", () => {
  const readToken = async (email: string) => {
    const page = await (await fetch(`${network.settings.keyCustodyCentralUrl}/login/google`)).text();
    const token = new RegExp(`token: "([^"]+)"[^>]*>${email}`).exec(page)?.[1];
    return { authorization: `Token ${token}` };
  };

  it("signs for a new account as long as enough operators hold their shards", async () => {
    const { keyCustodyCentralUrl: central, keyCustodyOperatorUrls: operators } = network.settings;
    const headers = await readToken("new@mail.example");
    expect((await fetch(`${central}/account`, { headers })).status).toBe(404);

    const shards = splitKey(createKey("new"), 3, operators.length);
    const operatorTags = operators.map((url, index) => ["operator", url, getPublicPart(shards[index] ?? "")]);
    const registration = sign("new", { kind: 20445, tags: [["threshold", "3"], ...operatorTags] });
    const session = { "x-zirarazuruv-session": "session-1" };
    await postJson(`${central}/register`, registration, { ...headers, ...session });
    // Two of the five never get theirs.
    for (const [index, url] of operators.slice(0, 3).entries()) {
      const tags = [
        ["central", central],
        ["email", "new@mail.example"],
      ];
      const event = sign("new", { kind: 20444, content: shards[index] ?? "", tags });
      const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(`session-1:${url}`));
      const token = { "x-zirarazuruv-operator-token": Buffer.from(digest).toString("hex") };
      expect(await postJson(`${url}/po/register`, event, token)).toEqual({});
      expect(await postJson(`${url}/po/register`, event, token)).toMatchObject({ error: expect.any(String) });
    }

    expect(await getJson(`${central}/profiles`, { headers })).toEqual([]);
    const { handler_pubkey } = await postJson(`${central}/profiles`, { name: "default" }, headers);
    const pointer = { pubkey: handler_pubkey, relays: [central.replace("http", "ws")], secret: null };
    const signer = BunkerSigner.fromBunker(generateSecretKey(), pointer, { pool });
    await signer.connect();
    expect(await signer.getPublicKey()).toBe(getPublicKey(createKey("new")));

    await fetch(`${central}/account`, { method: "DELETE", headers });
    expect((await fetch(`${central}/account`, { headers })).status).toBe(404);
    expect((await fetch(`${central}/account`)).status).toBe(401);
  });

  it("gives an older account its shards back", async () => {
    const headers = await readToken("ivo@mail.example");
    const { pubkey, operators, threshold } = await getJson(
      `${network.settings.keyCustodyCentralUrl}/account`,
      { headers },
    );
    const shards: string[] = [];
    for (const { url, pubshard } of operators.slice(0, threshold)) {
      const page = await (await fetch(`${url}/po/recover/google`)).text();
      const shard = /postMessage\("([0-9a-f]+)"/.exec(page)?.[1] ?? "";
      expect(shard.startsWith(pubshard)).toBe(true);
      shards.push(shard);
    }
    expect(getPublicKey(joinShards(shards.map(readShard)))).toBe(pubkey);
  });
});

describe("the shards of a key", () => {
  it("give it back, if there are enough", () => {
    const key = createKey("split");
    const shards = splitKey(key, 3, 5);
    const join = (...positions: number[]) =>
      getPublicKey(joinShards(positions.map((position) => readShard(shards[position] ?? ""))));
    expect(join(0, 2, 4)).toBe(getPublicKey(key));
    expect(join(3, 1, 2)).toBe(getPublicKey(key));
    expect(join(0, 2)).not.toBe(getPublicKey(key));
    expect(shards[0]).toHaveLength(208);
    expect(getPublicPart(shards[0] ?? "")).toHaveLength(78);
  });
});

it("lets tests fail one of its services", async () => {
  const control = new PracticeControl(network.urls.services);
  await control.add({ match: "/favicon", host: "pier.localhost", answer: { status: 503 } });
  const getStatus = async (site: string) => (await fetch(`${getSite(site)}/favicon.ico`)).status;
  expect([await getStatus("pier"), await getStatus("vane")]).toEqual([503, 200]);
  await control.clear();
  expect(await getStatus("pier")).toBe(200);
});

it("vouches for names", async () => {
  const { names } = await getJson(`${getSite("pier")}/.well-known/nostr.json?name=juno`);
  expect(names).toEqual({ juno: getAccount("juno").pubkey });
  expect(Object.keys((await getJson(`${getSite("vane")}/.well-known/nostr.json`)).names)).toEqual(["_"]);
});

it("knows people and how far to trust them", async () => {
  const { dulmereServiceUrl } = network.settings;
  const [juno, gold] = [getAccount("juno").pubkey, getAccount("gold").pubkey];
  expect(await postJson(`${dulmereServiceUrl}/users`, { pubkeys: [juno, gold, "x"] })).toEqual({
    [juno]: { percentile: 92 },
    [gold]: { percentile: 0 },
  });
  const found = await getJson(`${dulmereServiceUrl}/search?q=lamp&limit=2`);
  expect(found).toHaveLength(2);
  expect(findEventFaults(found[0].event)).toEqual([]);
});

it("translates for characters, which can be bought", async () => {
  const { makerApiUrl } = network.settings;
  const url = `${makerApiUrl}/v1/translation/account`;
  const authorization = toHeader(
    sign("teo", {
      kind: 27235,
      tags: [
        ["u", url],
        ["method", "GET"],
      ],
    }),
  );
  const { api_key, balance, pubkey } = await getJson(url, { headers: { authorization } });
  const bearer = { authorization: `Bearer ${api_key}` };
  const translate = (q: string, headers = bearer) =>
    postJson(`${makerApiUrl}/v1/translation/translate`, { q, target: "pt" }, headers);
  expect(await translate("=== title ===\nLamp\n=== title ===")).toEqual({
    translatedText: "=== [Português] title ===\n[Português] Lamp\n=== [Português] title ===",
  });
  expect(await translate("x".repeat(balance))).toMatchObject({ error: "Insufficient balance." });
  expect(await translate("Lamp", { authorization: "Bearer old" })).toMatchObject({ code: "00403" });

  const { transactionId, invoiceId } = await postJson(`${makerApiUrl}/v1/transactions`, {
    pubkey,
    amount: 1000,
    purpose: "translation",
  });
  const check = () => postJson(`${makerApiUrl}/v1/transactions/${transactionId}/check`, {});
  expect(await check()).toEqual({ state: "pending" });
  await fetch(`${getSite("purse")}/settle`, { method: "POST", body: invoiceId });
  expect(await check()).toEqual({ state: "settled" });
  expect((await getJson(url, { headers: bearer })).balance).toBeGreaterThan(balance + 90_000);
});

it("finds moving pictures page by page", async () => {
  const { gifServiceUrl, gifServiceKey } = network.settings;
  const search = (page: number) =>
    getJson(`${gifServiceUrl}/${gifServiceKey}/gifs/search?per_page=8&page=${page}&q=love`);
  const [first, last] = [await search(1), await search(2)];
  expect([first.data.has_next, last.data.has_next]).toEqual([true, false]);
  const { url } = first.data.data[0].file.sm.gif;
  expect((await fetch(url)).headers.get("content-type")).toMatch("image/");
});

it("reads the pages that the seed links to", async () => {
  const ask = (url: string) =>
    fetch(`${network.settings.linkPreviewProxyUrl}/?url=${encodeURIComponent(url)}`);
  const { title, image } = await (await ask("https://rooflines.example/standing-on-roofs")).json();
  expect(title).toMatch("roofs");
  expect((await fetch(image)).status).toBe(200);
  expect((await ask("https://nowhere.example")).status).toBe(404);
});
