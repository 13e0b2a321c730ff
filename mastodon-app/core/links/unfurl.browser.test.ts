import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { describeRequests, stubServer, type TestRequest } from "../api/testServer.ts";
import { clearEntries } from "../state/entries.ts";
import { states } from "../state/states.ts";
import { saveStatus } from "../state/statuses.ts";
import { createStatus } from "../state/testStatuses.ts";
import { createAccount } from "../storage/testStorage.ts";
import { unfurlMastodonLinkQueued, unfurlQueue } from "./unfurlQueue.ts";
import { unfurlStatusLinks } from "./unfurlStatusLinks.ts";

const HOME = "home.example";
const RELATIONSHIPS = "/api/v1/accounts/relationships";
const links = (...addresses: string[]) =>
  addresses.map((address) => `<a href="${address}">post</a>`).join(" ");
const found = (id: string, content = "Hi") => ({ statuses: [{ id, content, account: { id: "a" } }] });

// The queue's clock must not change between tests.
beforeAll(() => {
  vi.useFakeTimers();
});
afterAll(() => {
  vi.useRealTimers();
});
beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", HOME, { lastAccessedAt: Date.now() })]);
});
afterEach(async () => {
  await vi.advanceTimersByTimeAsync(15_000);
  vi.unstubAllGlobals();
  for (const entries of [states.statuses, states.statusQuotes, states.unfurledLinks]) clearEntries(entries);
});

/** Lets the time pass that they need; time goes on after that as long as a slow browser isn't done. */
async function passTime<Result>(milliseconds: number, lookups: Promise<Result>[]): Promise<Result[]> {
  const isDone = vi.fn();
  const results = Promise.all(lookups);
  void results.then(isDone);
  await vi.advanceTimersByTimeAsync(milliseconds);
  await vi.waitFor(() => expect(isDone).toHaveBeenCalled());
  return results;
}

/** Answers searches by the address that was searched for. */
function serveSearches(
  answers: Record<string, object | ((request: TestRequest) => object | Promise<object>)>,
) {
  return stubServer((request) => {
    const { url } = request;
    const path = url.searchParams.get("q") ?? url.pathname;
    const answer = answers[path] ?? (path === RELATIONSHIPS ? [] : undefined);
    return typeof answer === "function" ? answer(request) : answer;
  });
}

it("shows linked posts as quotes, each in its own place, one lookup a second", async () => {
  const [first, second, own] = [
    "https://b.example/@bob/post/one",
    "https://b.example/@bob/post/two",
    "https://home.example/@ann/9",
  ];
  const requests = serveSearches({ [second]: found("2"), "/api/v1/accounts/lookup": { id: "7" } });
  const content = `${links(first, own, second, "https://c.example/@cat/collections")} <a class="mention" href="https://b.example/@bob/post/three">`;
  unfurlStatusLinks(createStatus("9", { content, url: own }), HOME);
  unfurlStatusLinks(createStatus("9", { content, url: own }), HOME);
  await vi.advanceTimersByTimeAsync(900);
  expect(requests).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(3000);
  const collection = "https://c.example/@cat/collections";
  await vi.waitFor(() => expect(states.unfurledLinks[collection]?.url).toBe("/c.example/a/7/c"));
  expect(describeRequests(requests)).toEqual([
    `GET home.example/api/v2/search?q=${encodeURIComponent(first)}&type=statuses&resolve=true&limit=1`,
    `GET home.example/api/v2/search?q=${encodeURIComponent(second)}&type=statuses&resolve=true&limit=1`,
    `GET home.example${RELATIONSHIPS}?id[]=a`,
    "GET c.example/api/v1/accounts/lookup?acct=cat",
  ]);
  expect(states.statusQuotes["home.example/9"]).toEqual([
    undefined,
    expect.objectContaining({ id: "2", instance: HOME, url: "/home.example/s/2", originalURL: second }),
  ]);
  // What failed isn't asked for again.
  unfurlStatusLinks(createStatus("9", { content, url: own }), HOME);
  await vi.advanceTimersByTimeAsync(5000);
  expect(requests).toHaveLength(4);
});

it.each([
  ["their links", (id: string, content: string) => found(id, content)],
  [
    "those of the posts that they quote",
    (id: string, content: string) => {
      const [post] = found(id).statuses;
      const [quoted] = found(`${id}-quoted`, content).statuses;
      return { statuses: [{ ...post, quote: { state: "accepted", quoted_status: quoted } }] };
    },
  ],
])("gives up on posts that lead to one another without end by %s", async (way, answer) => {
  const link = (place: number) => links(`https://b.example/@bob/post/${way.length}-no-${place}`);
  const requests = stubServer(({ url }) => {
    const [, place] = url.searchParams.get("q")?.split("no-") ?? [];
    return place ? answer(`endless-${way.length}-${place}`, link(Number(place) + 1)) : [];
  });
  const countSearches = () => requests.filter(({ url }) => url.searchParams.has("q")).length;
  unfurlStatusLinks(createStatus(`first-${way.length}`, { content: link(0) }), HOME);
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(30_000);
    expect(countSearches()).toBeGreaterThanOrEqual(20);
  });
  await vi.advanceTimersByTimeAsync(30_000);
  expect(countSearches()).toBe(20);
});

it("shows nothing for a link that an edit has taken out before it was found", async () => {
  const wrong = "https://b.example/@bob/post/wrong";
  serveSearches({ [wrong]: found("4") });
  unfurlStatusLinks(createStatus("9", { content: links(wrong) }), HOME);
  saveStatus(createStatus("9"), HOME, { sync: true, skipThreading: true, skipUnfurling: true });
  await vi.waitFor(() => expect(states.unfurledLinks[wrong]?.id).toBe("4"));
  expect(states.statusQuotes["home.example/9"]).toBeUndefined();
});

it("takes the post from its own server when the user's is slow or finds only who mentions it", async () => {
  const direct = { id: "109", content: "Hi", account: { id: "b", acct: "bob" } };
  const slow = "https://elk.example/b.example/@bob/109";
  const mentioned = "https://b.example/@bob/110";
  serveSearches({
    "https://b.example/@bob/109": () => new Promise<object>(() => {}),
    [mentioned]: found("5", `Look: ${mentioned}`),
    "/api/v1/statuses/109": direct,
    "/api/v1/statuses/110": { ...direct, id: "110" },
  });
  const results = [slow, mentioned].map((link) => unfurlMastodonLinkQueued(HOME, link));
  expect(await passTime(6000, results)).toMatchObject([
    { id: "109", instance: "b.example", originalURL: slow, canonicalURL: "https://b.example/@bob/109" },
    { id: "110", instance: "b.example" },
  ]);
  expect(states.statuses["b.example/109"]?.id).toBe("109");
});

it("believes no server what it tells of another one's people, but asks those for the post", async () => {
  const account = { id: "1", acct: "cat@c.example" };
  const tell = (id: string, url?: string) => ({ id, url, content: "I resign", account });
  serveSearches({
    "/api/v1/statuses/301": tell("301"),
    "/api/v1/statuses/302": tell("302", "https://evil.example/@mal/301"),
    "/api/v1/statuses/303": tell("303", "https://c.example/@cat/77"),
    "/api/v1/statuses/77": { id: "77", content: "I stay", account: { id: "c", acct: "cat" } },
    "/api/v1/statuses/304": tell("304", "https://c.example/@cat/78"),
    "https://c.example/@cat/78": found("9"),
  });
  const lookups = [
    "https://evil.example/@mal/301",
    "https://evil.example/@mal/302",
    "https://b.example/@cat@c.example/303",
    "https://client.example/#/b.example/s/304",
  ].map((link) => unfurlMastodonLinkQueued(HOME, link));
  expect(await passTime(9000, lookups)).toMatchObject([
    undefined,
    undefined,
    { id: "77", instance: "c.example" },
    { id: "9", instance: HOME },
  ]);
});

it("believes no server whom its people quote or boost, either", async () => {
  const [cat, mal] = [
    { id: "1", acct: "cat", url: "https://c.example/@cat" },
    { id: "2", acct: "mal" },
  ];
  const madeUp = { id: "400", url: "https://evil.example/@mal/400", content: "I resign", account: cat };
  const quote = (post: object) => ({ state: "accepted", quoted_status: post });
  const reply = { id: "401", content: "Me, too", account: mal };
  serveSearches({
    "/api/v1/statuses/411": { id: "411", content: "Look", account: mal, quote: quote(madeUp) },
    "/api/v1/statuses/412": { id: "412", content: "", account: mal, reblog: madeUp },
    "/api/v1/statuses/413": { id: "413", content: "Look", account: mal, quote: quote(reply) },
  });
  const lookups = ["411", "412", "413"].map((id) =>
    unfurlMastodonLinkQueued(HOME, `https://evil.example/@mal/${id}`),
  );
  expect(await passTime(9000, lookups)).toMatchObject([{ id: "411" }, undefined, { id: "413" }]);
  expect(states.statusQuotes["evil.example/411"]).toBeUndefined();
  expect(states.statuses["evil.example/400"]).toBeUndefined();
  expect(states.statusQuotes["evil.example/413"]).toMatchObject([{ id: "401" }]);
});

it("says of a post by somebody whom the user has blocked or muted what servers say of its quotes", async () => {
  const [blocked, muted] = ["https://b.example/@bob/201", "https://c.example/@cat/202"];
  serveSearches({
    [blocked]: found("20"),
    // The user's own server finds nothing here, but knows the author.
    "/api/v1/statuses/202": { id: "202", content: "Hi", account: { id: "c", acct: "cat" } },
    "/api/v1/accounts/lookup": { id: "7" },
    [RELATIONSHIPS]: ({ url }) => [
      url.searchParams.get("id[]") === "7" ? { muting: true } : { blocking: true },
    ],
  });
  const results = [blocked, muted].map((link) => unfurlMastodonLinkQueued(HOME, link));
  expect(await passTime(6000, results)).toMatchObject([
    { id: "20", instance: HOME, state: "blocked_account", account: { id: "a" } },
    { id: "202", instance: "c.example", state: "muted_account", account: { id: "c" } },
  ]);
});

it("gives up a silent server after ten seconds, and tries a link again that met no network", async () => {
  const [silent, offline] = ["https://b.example/@bob/post/silent", "https://b.example/@bob/post/offline"];
  let isOnline = false;
  serveSearches({
    [silent]: () => new Promise<object>(() => {}),
    [offline]: () => {
      if (!isOnline) throw new TypeError("Failed to fetch");
      return found("3");
    },
  });
  const results = [silent, offline].map((link) => unfurlMastodonLinkQueued(HOME, link));
  expect(await passTime(12_000, results)).toEqual([undefined, undefined]);
  isOnline = true;
  const again = [silent, offline].map((link) => unfurlMastodonLinkQueued(HOME, link));
  expect(await passTime(2000, again)).toMatchObject([undefined, { id: "3" }]);
});

it("asks for no more links when a post is edited again and again, or has thousands of answers", async () => {
  const requests = stubServer(() => ({ statuses: [] }));
  const countSearches = () => requests.filter(({ url }) => url.searchParams.has("q")).length;
  const link = (name: string) => links(`https://b.example/@bob/post/${name}`);
  for (let edit = 0; edit < 50; edit++) {
    unfurlStatusLinks(createStatus("edited", { content: link(`edit-${edit}`) }), HOME);
  }
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(30_000);
    expect(countSearches()).toBe(20);
  });
  for (let answer = 0; answer < 300; answer++) {
    unfurlStatusLinks(createStatus(`answer-${answer}`, { content: link(`answer-${answer}`) }), HOME);
  }
  expect(unfurlQueue.size).toBeLessThanOrEqual(100);
  unfurlQueue.clear();
});
