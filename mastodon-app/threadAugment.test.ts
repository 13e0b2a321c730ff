import { expect, it, vi } from "vitest";
import { create } from "./threadAugment.ts";

const OWN = "https://own.example";
const TOKEN = { headers: { Authorization: "Bearer secret" } };
const uri = (name: string) => `https://far.example/users/ann/statuses/${name}`;
const post = (name: string, replies_count = 0) => ({ uri: uri(name), replies_count });

type Answers = Record<string, unknown>;

/** Answers by address; a function is asked anew each time, and what isn't there fails. */
function serve(answers: Answers) {
  // Every request is noted with its token, so that a test can tell who was sent it.
  const seen: { url: string; token: string | null }[] = [];
  const baseFetch = vi.fn(async (input: RequestInfo | URL, init?: RequestInit) => {
    const url = String(input);
    seen.push({ url, token: new Headers(init?.headers).get("authorization") });
    // The first key that begins the address wins, so longer addresses must stand before shorter
    // ones: `statuses/1/context` ahead of `statuses/1`.
    const path = Object.keys(answers).find((one) => url.startsWith(one));
    const answer = path === undefined ? undefined : answers[path];
    const body: unknown = typeof answer === "function" ? answer(url) : answer;
    if (body instanceof Response) return body;
    // An address without an answer gives 404; an answer of null would still give 200.
    return new Response(JSON.stringify(body ?? null), { status: body === undefined ? 404 : 200 });
  });
  return { fetch: baseFetch as typeof fetch, seen };
}

it("lets the own server fetch the answers that it lacks, and sends the token nowhere else", async () => {
  // Shared by two answers below: the search adds to it, and the context reads it anew, as if the
  // own server had taken in the posts it was asked to find.
  const thread = { ancestors: [], descendants: [post("known")] };
  const { fetch, seen } = serve({
    [`${OWN}/api/v1/statuses/1/context`]: () => thread,
    [`${OWN}/api/v1/statuses/1`]: post("root"),
    "https://far.example/api/v1/statuses/root/context": {
      ancestors: [],
      descendants: [post("known", 4), ...Array.from({ length: 45 }, (_, index) => post(`${index}`))],
    },
    "https://far.example/api/v1/statuses/root": post("root", 46),
    // Plays a server that fetches a post when its address is searched for: the post joins the
    // thread and is returned as found.
    [`${OWN}/api/v2/search`]: (url: string) => {
      const found = { uri: new URL(url).searchParams.get("q") };
      thread.descendants.push({ ...found, replies_count: 0 } as ReturnType<typeof post>);
      return { statuses: [found] };
    },
  });
  const augmented = create(fetch);
  const response = await augmented(`${OWN}/api/v1/statuses/1/context`, TOKEN);
  const { descendants } = await response.json();
  // The home server lists 46 answers, one of them known, so 45 are missing. Of these 30 are
  // fetched, which with the known one makes 31. The known post takes its count of 4 from the home
  // server.
  expect([descendants.length, descendants[0].replies_count]).toEqual([31, 4]);
  expect(augmented.state.last).toMatchObject({ origin: "far.example", missing: 45, resolved: 30 });
  expect(seen.filter(({ url, token }) => token && !url.startsWith(OWN))).toEqual([]);
});

it.each<[string, string, RequestInit?]>([
  ["a visitor's request", `${OWN}/api/v1/statuses/1`, {}],
  ["a change", `${OWN}/api/v1/statuses/1`, { ...TOKEN, method: "DELETE" }],
  ["another question", `${OWN}/api/v1/statuses/1/history`, TOKEN],
  ["a post of the own server", `${OWN}/api/v1/statuses/2`, TOKEN],
])("%s goes through as it is", async (_what, url, init) => {
  const { fetch, seen } = serve({
    [`${OWN}/api/v1/statuses/2`]: { uri: `${OWN}/users/me/statuses/2` },
    [`${OWN}/`]: post("root"),
  });
  // The spy keeps what the inner fetch gave back, for the comparison below.
  const sent = vi.fn(fetch);
  const response = await create(sent as typeof fetch)(url, init);
  // Compares identity: the very same Response must come through, neither read nor rebuilt.
  expect(await sent.mock.results[0]?.value).toBe(response);
  // No second request either, not even to look up where the post comes from.
  expect(seen).toHaveLength(1);
});

it("also completes what was written by people whom their server names by a number", async () => {
  // The user is a number in this address, yet the status is asked for by the last part of the
  // path, as with named users.
  const number = { uri: "https://far.example/ap/users/115/statuses/root", replies_count: 0 };
  const { fetch } = serve({
    [`${OWN}/api/v1/statuses/1`]: number,
    "https://far.example/api/v1/statuses/root": { ...number, replies_count: 7 },
  });
  const response = await create(fetch)(`${OWN}/api/v1/statuses/1`, TOKEN);
  expect(await response.json()).toMatchObject({ replies_count: 7 });
});

it("gives the first answer when the own server never ends the second", async () => {
  let asked = 0;
  const { fetch } = serve({
    [`${OWN}/api/v1/statuses/1/context`]: { ancestors: [], descendants: [post("known")] },
    [`${OWN}/api/v1/statuses/1`]: post("root"),
    "https://far.example/api/v1/statuses/root/context": { descendants: [post("known", 4), post("new")] },
    [`${OWN}/api/v2/search`]: { statuses: [post("new")] },
  });
  // The counter moves only for the context address, since `&&` stops before it otherwise. The
  // first such request is answered; later ones never settle.
  const stalling: typeof globalThis.fetch = (input, init) =>
    String(input).endsWith("/1/context") && asked++ > 0 ? new Promise(() => {}) : fetch(input, init);
  // A short limit, so that the test needn't wait for the usual one.
  const augmented = create(stalling, { originTimeoutMs: 20 });
  const response = await augmented(`${OWN}/api/v1/statuses/1/context`, TOKEN);
  // "new" was resolved, but only the second reading of the thread could have brought it in. The
  // count of 4 for the known post is still merged into the first answer.
  expect((await response.json()).descendants).toEqual([post("known", 4)]);
  expect(augmented.state.last).toMatchObject({ missing: 1, resolved: 1 });
});

it("gives the own server's answer when the other one stops in the middle of its words", async () => {
  const { fetch } = serve({ [`${OWN}/api/v1/statuses/1`]: post("root", 2) });
  const stopping: typeof globalThis.fetch = async (input, init) => {
    if (!String(input).startsWith("https://far")) return fetch(input, init);
    // As browsers do, a signal also ends the body.
    const start = (body: ReadableStreamDefaultController) =>
      init?.signal?.addEventListener("abort", () => body.error(new Error("aborted")));
    // The headers arrive at once while the body stays open until the signal breaks it off, so a
    // time limit on the headers alone would leave this test hanging.
    return new Response(new ReadableStream({ start }));
  };
  const response = await create(stopping, { originTimeoutMs: 20 })(`${OWN}/api/v1/statuses/1`, TOKEN);
  expect(await response.json()).toEqual(post("root", 2));
});

// Blanks before JSON are valid, so a reader without a limit would get through the million of them
// and report 7 replies. Getting 2 shows that the reading was given up and the own server's answer
// stood.
it("reads no more of a stranger's server than the page has room for", async () => {
  const { fetch } = serve({
    [`${OWN}/api/v1/statuses/1`]: post("root", 2),
    "https://far.example/": new Response(" ".repeat(1_000_000) + JSON.stringify(post("root", 7))),
  });
  const response = await create(fetch)(`${OWN}/api/v1/statuses/1`, TOKEN);
  expect(await response.json()).toEqual(post("root", 2));
});
