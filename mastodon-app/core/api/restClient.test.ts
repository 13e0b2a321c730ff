import { MastoHttpError } from "masto";
import { afterEach, expect, it, vi } from "vitest";
import { getNewestAccount } from "./newestAccounts.ts";
import { isRateLimited } from "./rateLimits.ts";
import { createRestClient } from "./restClient.ts";
import { describeRequests, stubServer } from "./testServer.ts";

const masto = createRestClient("https://a.example", { getToken: () => "secret" });

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it("keeps what a link names inside its own segment of the path", async () => {
  const requests = stubServer(() => ({}));
  await masto.v1.tags.$select("x/../../accounts/5").follow();
  await masto.v1.statuses.$select("1?a=b#c%").fetch();
  expect(describeRequests(requests)).toEqual([
    "POST a.example/api/v1/tags/x%2F..%2F..%2Faccounts%2F5/follow",
    "GET a.example/api/v1/statuses/1%3Fa%3Db%23c%25",
  ]);
  for (const value of ["", ".", ".."]) expect(() => masto.v1.tags.$select(value)).toThrow();
});

it("asks the same endpoint each time that a kept method is called", async () => {
  const requests = stubServer(() => []);
  const { lookup } = masto.v1.accounts;
  await lookup({ acct: "ann" });
  await lookup({ acct: "bob" });
  expect(describeRequests(requests)).toEqual([
    "GET a.example/api/v1/accounts/lookup?acct=ann",
    "GET a.example/api/v1/accounts/lookup?acct=bob",
  ]);
});

it("speaks camel case here and snake case there, but leaves names with colons and underscores alone", async () => {
  const requests = stubServer(() => ({ in_reply_to_id: null, "posting:default:quote_policy": "public" }));
  const answer = await masto.v2.filters.$select("1").update({
    keywordsAttributes: [{ id: "2", _destroy: true, wholeWord: false }],
  });
  expect(answer).toEqual({ inReplyToId: null, "posting:default:quote_policy": "public" });
  expect(requests[0]).toMatchObject({
    method: "PUT",
    token: "secret",
    body: { keywords_attributes: [{ id: "2", _destroy: true, whole_word: false }] },
  });
});

it("shortens names, cards and lists that nobody fills like that, and keeps the server in a handle", async () => {
  const long = "…".repeat(300_000);
  const mentions = Array.from({ length: 30_000 }, (_, id) => ({ id: String(id) }));
  const account = { id: "1", acct: `${long}@b.example`, username: long, display_name: "😀".repeat(300_000) };
  const card = { provider_name: long, title: long, description: "Short" };
  stubServer(() => ({ id: "1", content: long, account, card, mentions }));
  const post = await masto.v1.statuses.$select("1").fetch();
  expect(post.content).toBe(long);
  expect(post.account.acct).toMatch(/@b\.example$/);
  expect(post.card?.description).toBe("Short");
  expect(JSON.stringify({ ...post, content: "" }).length).toBeLessThan(30_000);
  expect(() => encodeURIComponent(post.account.displayName)).not.toThrow();
});

it("takes only so much from a server that any post can make it ask", async () => {
  const stranger = createRestClient("https://b.example", { getToken: () => undefined });
  stubServer(() => ({ id: "1", content: "x".repeat(1_000_000) }));
  await expect(stranger.v1.statuses.$select("1").fetch()).rejects.toThrow("too long");
  expect(await masto.v1.statuses.$select("1").fetch()).toMatchObject({ id: "1" });
  // People do write long threads, and each answer comes with its author's biography.
  stubServer(() => ({
    ancestors: [],
    descendants: Array(3000).fill({ id: "1", content: "x".repeat(5000) }),
  }));
  expect((await stranger.v1.statuses.$select("1").context.fetch()).descendants).toHaveLength(3000);
});

it("uploads a file that has no description without one", async () => {
  const requests = stubServer(() => ({ id: "1" }));
  const file = new File(["x"], "a.png");
  await masto.v2.media.create({ file, description: null, skipPolling: true });
  const [body] = requests.map((request) => request.body);
  expect(body instanceof FormData && [body.get("file"), body.has("description")]).toEqual([file, false]);
});

it.each([
  ["JSON", () => Response.json({ error: "Slow down" }, { status: 429, headers: { "Retry-After": "120" } })],
  [
    "a page",
    () =>
      new Response("<h1>", { status: 429, headers: { "Content-Type": "text/html", "Retry-After": "120" } }),
  ],
  ["nothing", () => new Response(null, { status: 429, headers: { "Retry-After": "120" } })],
])(
  "tells the status of a refusal that comes with %s, and leaves the server alone as long as it asks",
  async (_, answer) => {
    vi.useFakeTimers();
    stubServer(answer);
    const failure = await masto.v1.timelines.home.list().then(null, (error: unknown) => error);
    expect(failure).toBeInstanceOf(MastoHttpError);
    expect(failure).toMatchObject({ statusCode: 429 });
    vi.advanceTimersByTime(119_000);
    expect([isRateLimited("a.example"), isRateLimited("b.example")]).toEqual([true, false]);
    vi.advanceTimersByTime(1000);
    expect(isRateLimited("a.example")).toBe(false);
  },
);

it("takes a page in place of data for a failure, but not for one when nothing was asked for", async () => {
  stubServer(() => new Response("<h1>", { headers: { "Content-Type": "text/html" } }));
  await expect(masto.v1.preferences.fetch()).rejects.toThrow("no data");
  await expect(masto.v1.statuses.$select("1").favourite()).resolves.toBeUndefined();
});

it("takes a damaged post for itself alone, also in lists beside others", async () => {
  const good = { id: "1", content: "", visibility: "public", account: { id: "9" } };
  const damaged = [
    null,
    { ...good, account: null },
    { ...good, account: {} },
    { ...good, reblog: { ...good, account: null } },
  ];
  stubServer(({ url }) =>
    url.pathname.endsWith("/context")
      ? { ancestors: damaged, descendants: [...damaged, good] }
      : [...damaged, good],
  );
  expect(await masto.v1.timelines.home.list()).toEqual([good]);
  expect(await masto.v1.statuses.$select("1").context.fetch()).toEqual({
    ancestors: [],
    descendants: [good],
  });
});

it("keeps a notification of a damaged post without it", async () => {
  const status = { id: "1", content: "", visibility: "public" };
  const notification = { id: "5", type: "mention", createdAt: "2026-01-01T00:00:00.000Z" };
  stubServer(() => [{ ...notification, status }]);
  expect(await masto.v1.notifications.list()).toEqual([{ ...notification, status: null }]);
});

it("takes a post that a server repeats in a thread or a search once", async () => {
  const [first, second] = ["1", "2"].map((id) => ({
    id,
    content: "",
    visibility: "public",
    account: { id: "9" },
  }));
  stubServer(() => ({ ancestors: [], descendants: [first, first, second, first] }));
  const { descendants } = await masto.v1.statuses.$select("3").context.fetch();
  expect(descendants).toEqual([first, second]);
});

it("keeps boosts and pictures without a text, for which some servers send null", async () => {
  const post = { id: "1", content: "<p>Fog</p>", visibility: "public", account: { id: "9" } };
  const posts = [post, { ...post, id: "2" }, { ...post, id: "3", content: null, reblog: post }];
  stubServer(() => posts);
  expect(await masto.v1.timelines.home.list()).toEqual(posts);
});

it("takes the null that some servers send for an empty list as that", async () => {
  const account = { id: "9", emojis: null, fields: null };
  stubServer(() => ({ id: "1", poll: null, emojis: null, mentions: null, account }));
  expect(await masto.v1.statuses.$select("1").fetch()).toEqual({
    id: "1",
    poll: null,
    emojis: [],
    mentions: [],
    account: { id: "9", emojis: [], fields: [] },
  });
});

it("reads a list from which a server has left entries out, and that it then numbers", async () => {
  const post = { id: "1", content: "<p>Fog</p>", visibility: "public", account: { id: "9" } };
  stubServer(() => ({ 0: post, 2: { ...post, id: "3" } }));
  expect(await masto.v1.timelines.home.list()).toEqual([post, { ...post, id: "3" }]);
});

it("has no title or description for a card whose server sends something else", async () => {
  const card = { provider_name: "", title: { en: "Fog" }, description: [{}] };
  stubServer(() => ({ id: "1", card }));
  const post = await masto.v1.statuses.$select("1").fetch();
  expect(post.card).toEqual({ providerName: "", title: null, description: null });
});

it.each([7, {}, { options: 2 }])("takes the poll %j, which has no choices, for none", async (poll) => {
  const post = { id: "1", content: "", visibility: "public", account: { id: "9" } };
  const whole = { ...post, id: "2", poll: { options: [] } };
  stubServer(() => ({ ancestors: [], descendants: [{ ...post, poll }, whole] }));
  const { descendants } = await masto.v1.statuses.$select("3").context.fetch();
  expect(descendants).toEqual([{ ...post, poll: null }, whole]);
});

it.each([true, "https://b.example/1", 7])(
  "takes %s in place of a quoted post for none that could be shown",
  async (quote) => {
    stubServer(() => ({ id: "1", quote, reblog: { id: "2", quote } }));
    expect(await masto.v1.statuses.$select("1").fetch()).toEqual({
      id: "1",
      quote: null,
      reblog: { id: "2", quote: null },
    });
  },
);

it("takes a post for a list of people for a private one, and no warning for an empty one", async () => {
  stubServer(() => ({ id: "1", visibility: "list", spoiler_text: null }));
  const post = await masto.v1.statuses.$select("1").fetch();
  expect(post).toEqual({ id: "1", visibility: "direct", spoilerText: "" });
});

it("counts nothing where a server keeps a count of people to itself whom it knows whole", async () => {
  const name = { id: "9", acct: "ann" };
  const counts = { followers_count: null, statuses_count: 3 };
  stubServer(() => ({ id: "1", account: { ...name, ...counts }, mentions: [name] }));
  const account = { ...name, followersCount: 0, followingCount: 0, statusesCount: 3, note: "" };
  const post = await masto.v1.statuses.$select("1").fetch();
  expect(post).toEqual({ id: "1", account, mentions: [name] });
  expect(getNewestAccount({ ...post.account, displayName: "Before" }, "a.example")).toEqual(account);
});

it.each([
  ["lists", { id: "1", title: "Harbour" }, [{}, "text", { id: "2", title: null }]],
  ["filters", { id: "1", title: "Rain", context: [], keywords: [] }, [{ id: "2", title: "Sun" }]],
  ["people", { id: "1", acct: "ann", displayName: null }, [{ id: "2", acct: 7 }]],
  ["notifications", { groupKey: "a", sampleAccountIds: [] }, [{ groupKey: "b", sampleAccountIds: null }]],
])("of %s those stay that have what the others have", async (_, good, damaged) => {
  const others = [good, { ...good }, { ...good }, { ...good }];
  stubServer(() => [...damaged, ...others]);
  expect(await masto.v1.lists.list()).toEqual(others);
});

const partial = (...ids: string[]) => Response.json(ids, { status: 206 });

it.each([
  ["whole", [partial(), partial("1"), partial("1", "2"), Response.json(["1", "2", "3"])], 3],
  [
    "at rest, where the server never calls it whole",
    [partial(), partial("1"), partial("1"), partial("9")],
    1,
  ],
])(
  "a home timeline that the server gathers for a returning user comes once it is %s",
  async (_, answers, count) => {
    vi.useFakeTimers().setTimerTickMode("nextTimerAsync");
    stubServer(() => answers.shift());
    expect(await masto.v1.timelines.home.list()).toHaveLength(count);
  },
);

it.each([
  ["refuses", () => Response.json({ error: "Slow down" }, { status: 429 })],
  ["falls silent", () => Promise.reject(new TypeError("Failed to fetch"))],
])("posts of a timeline that the server still gathers aren't lost when it then %s", async (_, fail) => {
  vi.useFakeTimers().setTimerTickMode("nextTimerAsync");
  const answers = [() => partial("1"), fail];
  stubServer(() => answers.shift()?.());
  expect(await masto.v1.timelines.home.list()).toEqual(["1"]);
});

it("a look for news doesn't wait for a timeline that the server still gathers", async () => {
  const requests = stubServer(() => partial());
  expect(await masto.v1.timelines.home.list({ sinceId: "9" })).toEqual([]);
  expect(requests).toHaveLength(1);
});
