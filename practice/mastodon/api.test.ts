import { createHash } from "node:crypto";
import { createRestAPIClient } from "masto";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import WebSocket from "ws";
import { PracticeControl } from "../control.ts";
import { claimPorts, type PortClaim } from "../ports.ts";
import { resolveLocalhostNames } from "../shared/localhostNames.ts";
import { type MastodonNetwork, startPractice } from "./index.ts";

let network: MastodonNetwork;
let ports: PortClaim;
let control: PracticeControl;

beforeAll(async () => {
  resolveLocalhostNames();
  ports = await claimPorts();
  network = await startPractice({ portBase: ports.base });
  control = new PracticeControl(network.urls.first);
});
afterAll(async () => {
  await network.stop();
  await ports.release();
});
beforeEach(() => control.clear());

const client = (name: string) => {
  const account = network.accounts.find((each) => each.name === name);
  return createRestAPIClient({ url: `http://${account?.server}`, accessToken: account?.accessToken ?? "" });
};

test("somebody signs in with a password and PKCE; a code works once and only with its verifier", async () => {
  const { first } = network.urls;
  const redirect = "http://app.localhost/";
  const form = (fields: Record<string, string>) => ({ method: "POST", body: new URLSearchParams(fields) });
  const app = await (
    await fetch(
      `${first}/api/v1/apps`,
      form({ client_name: "Test", redirect_uris: redirect, scopes: "read" }),
    )
  ).json();
  const signIn = async (decision: string) => {
    const answer = await fetch(`${first}/oauth/authorize`, {
      ...form({
        client_id: app.client_id,
        redirect_uri: redirect,
        response_type: "code",
        code_challenge: createHash("sha256").update("verifier").digest("base64url"),
        code_challenge_method: "S256",
        email: "oda@first.example",
        password: "oda-harbour",
        decision,
      }),
      redirect: "manual",
    });
    return new URL(answer.headers.get("location") ?? "").searchParams;
  };
  expect((await signIn("deny")).get("error")).toBe("access_denied");
  const exchange = async (code: string | null, verifier: string) =>
    (
      await fetch(
        `${first}/oauth/token`,
        form({
          client_id: app.client_id,
          client_secret: app.client_secret,
          redirect_uri: redirect,
          grant_type: "authorization_code",
          code: code ?? "",
          code_verifier: verifier,
        }),
      )
    ).json();
  expect(await exchange((await signIn("authorize")).get("code"), "another")).toMatchObject({
    error: "invalid_grant",
  });
  const code = (await signIn("authorize")).get("code");
  const { access_token: accessToken } = await exchange(code, "verifier");
  expect(await exchange(code, "verifier")).toMatchObject({ error: "invalid_grant" });
  const me = await createRestAPIClient({ url: first, accessToken }).v1.accounts.verifyCredentials();
  expect(me.username).toBe("oda");
  const push = await fetch(`${first}/api/v1/push/subscription`, {
    headers: { authorization: `Bearer ${accessToken}` },
  });
  expect([push.status, (await push.json()).error]).toEqual([
    403,
    "This action is outside the authorized scopes",
  ]);
});

test("an idempotency key that comes twice, also after a lost answer, makes one post", async () => {
  const oda = client("oda");
  const send = () =>
    fetch(`${network.urls.first}/api/v1/statuses`, {
      method: "POST",
      headers: {
        authorization: "Bearer practice-token-of-oda",
        "idempotency-key": "one",
        "content-type": "application/json",
      },
      body: JSON.stringify({ status: "Once only" }),
    });
  await control.loseAnswer("/api/v1/statuses", { method: "POST", times: 1, token: "practice-token-of-oda" });
  await expect(send()).rejects.toThrow();
  const { id } = await (await send()).json();
  const mine = await oda.v1.accounts.$select("1").statuses.list({ limit: 5 });
  expect(mine.filter(({ content }) => content.includes("Once only")).map((post) => post.id)).toEqual([id]);
});

test("the home timeline is read to its end in pages without gaps or repeats", async () => {
  const ids: string[] = [];
  for await (const page of client("oda").v1.timelines.home.list({ limit: 40 }))
    ids.push(...page.map(({ id }) => id));
  expect(ids.length).toBeGreaterThan(200);
  expect(new Set(ids).size).toBe(ids.length);
  expect([...ids].sort((a, b) => (BigInt(b) > BigInt(a) ? 1 : -1))).toEqual(ids);
});

test("posts, replies and favourites travel to the other servers, and news reaches open streams", async () => {
  const socket = new WebSocket(
    `${network.urls.second.replace("http", "ws")}/api/v1/streaming?stream=user&access_token=practice-token-of-amara`,
  );
  await new Promise((open) => socket.once("open", open));
  const heard: string[] = [];
  socket.on("message", (data) => heard.push(JSON.parse(String(data)).event));
  const post = await client("oda").v1.statuses.create({
    status: `Hello @amara@${new URL(network.urls.second).host}`,
  });
  await expect.poll(() => heard).toEqual(expect.arrayContaining(["update", "notification"]));
  socket.close();
  const amara = client("amara");
  const there = (await amara.v2.search.list({ q: post.uri, resolve: true })).statuses[0];
  await amara.v1.statuses.$select(there?.id ?? "").favourite();
  await amara.v1.statuses.create({ status: "@oda Hello back", inReplyToId: there?.id ?? "" });
  expect(await client("oda").v1.statuses.$select(post.id).fetch()).toMatchObject({
    favouritesCount: 1,
    repliesCount: 1,
  });
});

const ask = async (name: string, path: string, init: RequestInit = {}) => {
  const account = network.accounts.find((each) => each.name === name);
  const headers = { authorization: `Bearer ${account?.accessToken}`, ...init.headers };
  return fetch(`http://${account?.server}${path}`, { ...init, headers });
};

test("two servers give one id to different people and posts, and different ids to one post", async () => {
  const people = await Promise.all(
    ["oda", "edda"].map((name) => client(name).v1.accounts.$select("1").fetch()),
  );
  expect(people[0]?.url).not.toBe(people[1]?.url);
  const listIds = async (name: string) => {
    const ids = new Map<string, string>();
    for await (const page of client(name).v1.timelines.public.list({ limit: 40 })) {
      for (const { id, uri } of page) ids.set(id, uri);
    }
    return ids;
  };
  const [first, second] = await Promise.all([listIds("oda"), listIds("edda")]);
  const shared = [...first].filter(([id]) => second.has(id));
  expect(shared.length).toBeGreaterThan(0);
  expect(shared.filter(([id, uri]) => second.get(id) === uri)).toEqual([]);
});

test("the first server knows a part of the long thread, and learns more by asking for it", async () => {
  const { posts, first } = network.urls;
  const resolve = async (q: string) =>
    (await client("oda").v2.search.list({ q, resolve: true })).statuses[0]?.id ?? "";
  const id = await resolve(posts.night ?? "");
  const home = client("amara").v1.statuses.$select(posts.night?.split("/").at(-1) ?? "");
  const whole = (await home.context.fetch()).descendants;
  const readPart = async () => (await client("oda").v1.statuses.$select(id).context.fetch()).descendants;
  const part = await readPart();
  expect(whole.length).toBeGreaterThan(200);
  expect(part.length).toBeLessThan(whole.length * 0.7);
  const missing = whole.find(({ uri, inReplyToId }) => {
    const parent = whole.find((each) => each.id === inReplyToId);
    return !part.some((each) => each.uri === uri) && part.some((each) => each.uri === parent?.uri);
  });
  await resolve(missing?.uri ?? first);
  expect((await readPart()).map(({ uri }) => uri)).toContain(missing?.uri);
});

test("news come in groups; a group that goes on over the page's end comes again on the next", async () => {
  const groups: { group_key: string; most_recent_notification_id: string }[] = [];
  let path: string | undefined = "/api/v2/notifications?limit=5";
  for (let pages = 0; path && pages < 100; pages++) {
    const answer = await ask("oda", path);
    const page = (await answer.json()).notification_groups;
    expect(new Set(page.map((group: { group_key: string }) => group.group_key)).size).toBe(page.length);
    groups.push(...page);
    path = /<http:\/\/[^/]+([^>]+)>; rel="next"/.exec(answer.headers.get("link") ?? "")?.[1];
  }
  const types = new Set(groups.map(({ group_key: key }) => key.split("-")[0]));
  expect([...types]).toEqual(expect.arrayContaining(["ungrouped", "favourite", "reblog", "follow"]));
  expect(groups.length).toBeGreaterThan(new Set(groups.map(({ group_key: key }) => key)).size);
});

test("a quote shows once its author's server agrees, waits for who reviews them, and can be refused", async () => {
  const quote = async (by: string) => {
    const author = (await client("oda").v1.accounts.search.list({ q: by, limit: 1 }))[0];
    const [post] = await client("oda")
      .v1.accounts.$select(author?.id ?? "")
      .statuses.list({ excludeReblogs: true });
    return client("oda").v1.statuses.create({ status: `On ${by}`, quotedStatusId: post?.id ?? "" });
  };
  const ofAmara = await quote("amara");
  expect(ofAmara.quote?.state).toBe("pending");
  expect((await quote("kenji")).quote?.state).toBe("pending");
  await expect(quote("hal")).rejects.toMatchObject({ statusCode: 422 });
  await expect
    .poll(async () => (await client("oda").v1.statuses.$select(ofAmara.id).fetch()).quote?.state)
    .toBe("accepted");
});

test("a film is worked on for a moment", async () => {
  const body = new FormData();
  body.set("file", new File([new Uint8Array(10)], "film.mp4", { type: "video/mp4" }));
  const upload = await ask("oda", "/api/v2/media", { method: "POST", body });
  const { id, url } = await upload.json();
  expect([upload.status, url]).toEqual([202, null]);
  expect((await ask("oda", `/api/v1/media/${id}`)).status).toBe(206);
  await expect.poll(async () => (await ask("oda", `/api/v1/media/${id}`)).status).toBe(200);
});

test("streams end when a test says so, and open again afterwards", async () => {
  const open = async () => {
    const address = `${network.urls.first.replace("http", "ws")}/api/v1/streaming`;
    const socket = new WebSocket(address, "practice-token-of-juno");
    await new Promise((opened, fail) => socket.once("open", opened).once("error", fail));
    return socket;
  };
  const socket = await open();
  const closed = new Promise((resolve) => socket.once("close", resolve));
  await control.cutStreams("/streaming", { token: "practice-token-of-juno" });
  await closed;
  await control.add({ match: "/streaming", token: "practice-token-of-juno", drop: true });
  await expect(open()).rejects.toThrow();
  await control.clear();
  (await open()).close();
});

const post = (name: string, body: object, key: string = crypto.randomUUID()) =>
  ask(name, "/api/v1/statuses", {
    method: "POST",
    headers: { "idempotency-key": key, "content-type": "application/json" },
    body: JSON.stringify(body),
  });
const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();

test("a server without scheduling publishes at once, and one without push has no key", async () => {
  const made = await (await post("lukas", { status: "Tomorrow", scheduled_at: inDays(1) })).json();
  expect(made).toMatchObject({ visibility: "public", content: expect.stringContaining("Tomorrow") });
  for (const path of ["scheduled_statuses", "push/subscription"]) {
    const answer = await ask("lukas", `/api/v1/${path}`);
    expect([answer.status, await answer.text()]).toEqual([404, "404 page not found"]);
  }
  expect((await (await ask("lukas", "/api/v1/instance")).json()).configuration.vapid.public_key).toBe("");
});

test("a key that comes twice finds no scheduled post, and breaks the second server", async () => {
  const later = { status: "Later", scheduled_at: inDays(1) };
  expect([(await post("oda", later, "two")).status, (await post("oda", later, "two")).status]).toEqual([
    200, 404,
  ]);
  const now = { status: "Now" };
  expect([(await post("amara", now, "two")).status, (await post("amara", now, "two")).status]).toEqual([
    200, 500,
  ]);
});

test("the author of a poll counts as having voted, and can't vote", async () => {
  const sent = await post("oda", { status: "?", poll: { options: ["a", "b"], expires_in: 86_400 } });
  const { poll } = await sent.json();
  expect(poll).toMatchObject({ voted: true, own_votes: [] });
  const body = new URLSearchParams({ "choices[]": "0" });
  expect((await ask("oda", `/api/v1/polls/${poll.id}/votes`, { method: "POST", body })).status).toBe(422);
});

test("polls can't have media, and an edit counts their time anew", async () => {
  const poll = { options: ["a", "b"], expires_in: 86_400 };
  const { id } = await (await post("oda", { status: "?", poll })).json();
  const edit = async (expires_in: number) =>
    ask("oda", `/api/v1/statuses/${id}`, {
      method: "PUT",
      headers: { "content-type": "application/json" },
      body: JSON.stringify({ status: "??", poll: { ...poll, expires_in } }),
    });
  expect((await edit(200)).status).toBe(422);
  const edited = await (await edit(400)).json();
  expect(Date.parse(edited.poll.expires_at)).toBeLessThan(Date.now() + 500_000);
  const body = new FormData();
  body.set("file", new File([new Uint8Array(10)], "film.mp4", { type: "video/mp4" }));
  const media = await (await ask("oda", "/api/v2/media", { method: "POST", body })).json();
  const refused = await post("oda", { status: "?", poll, media_ids: [media.id] });
  expect([refused.status, (await refused.json()).error]).toEqual([422, "Cannot attach more than 4 files"]);
});
