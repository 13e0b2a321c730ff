import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { PracticeControl } from "./control.ts";
import { installGate } from "./shared/gate.ts";

let server: Server;
let url: string;
let control: PracticeControl;

beforeAll(async () => {
  server = createServer((request, response) => response.end(`answer to ${request.url}`));
  installGate(server);
  await new Promise<void>((resolve) => server.listen(0, resolve));
  url = `http://localhost:${(server.address() as AddressInfo).port}`;
  control = new PracticeControl(url);
});
afterEach(() => control.clear());
afterAll(() => server.close());

const ask = async (path: string, headers = {}) => (await fetch(`${url}/${path}`, { headers })).text();

async function waitForHeld(count: number) {
  return expect.poll(async () => (await control.held()).length).toBe(count);
}

it("releases answers in the order that the test chooses", async () => {
  const arrived: string[] = [];
  await control.hold("page");
  const asked = [1, 2, 3].map((page) => ask(`page-${page}`).then((text) => arrived.push(text)));
  await waitForHeld(3);
  const held = await control.held();
  for (const page of [3, 1, 2]) {
    await control.release(held.find((request) => request.url === `/page-${page}`)!.id);
    await expect.poll(() => arrived.at(-1)).toBe(`answer to /page-${page}`);
  }
  await Promise.all(asked);
});

it("fails as often as asked, and only for the named service", async () => {
  await control.add({
    match: "list",
    proxy: "#bsky_chat",
    times: 1,
    answer: { status: 503, body: { error: "Busy" } },
  });
  const chat = { "atproto-proxy": "did:web:chat#bsky_chat" };
  expect(await ask("list")).toBe("answer to /list");
  expect(await ask("list", chat)).toBe('{"error":"Busy"}');
  expect(await ask("list", chat)).toBe("answer to /list");
});

it("drops a connection, and lets waiting requests go when the rules are cleared", async () => {
  await control.drop("gone");
  await expect(ask("gone")).rejects.toThrow("fetch failed");
  await control.hold("slow");
  const answer = ask("slow");
  await waitForHeld(1);
  await control.clear();
  expect(await answer).toBe("answer to /slow");
});

it("keeps the rules of one test from another, and holds them for one account or page only", async () => {
  const other = new PracticeControl(url);
  await control.add({
    match: "own",
    token: "of-ann",
    answer: { status: 429, headers: { "retry-after": "9" } },
  });
  await other.add({ match: "own", origin: "http://app.localhost", answer: { status: 503, body: "theirs" } });
  await other.clear();
  expect(await ask("own", { origin: "http://app.localhost" })).toBe("answer to /own");
  expect(await ask("own", { authorization: "Bearer of-bob" })).toBe("answer to /own");
  const refused = await fetch(`${url}/own`, { headers: { authorization: "Bearer of-ann" } });
  expect([refused.status, refused.headers.get("retry-after")]).toEqual([429, "9"]);
});
