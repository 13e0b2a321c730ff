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

test("two servers give one id to different posts and people", async () => {
  const [first, second] = await Promise.all(
    ["oda", "edda"].map((name) => client(name).v1.accounts.$select("1").fetch()),
  );
  expect(first?.url).not.toBe(second?.url);
});
