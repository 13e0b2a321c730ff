/*
 * Pins down what the API operations send and how they put answers together, against a stubbed
 * server. Most tests connect with a function that answers, call operations and compare the
 * recorded calls with what is expected. Where order or concurrency matters, the answers are held
 * back, so that a test can count the requests under way and resolve them in an order of its own.
 * The last two tables check the words made from a server's refusal.
 */
import { afterEach, expect, test, vi } from "vitest";
import { settle } from "../auth/testKit.ts";
import { ApiError, getServerMessage, isUnanswered } from "./failures.ts";
import { ANA, connect, faultOf, type SentCall } from "./testKit.ts";

const BEN = "did:plc:ben2222222222222222222222";
const postUri = (index: number) => `at://${BEN}/app.bsky.feed.post/3k${index}`;
const range = (count: number) => Array.from({ length: count }, (_, index) => index);

// One test freezes the clock; without this the date would stay frozen for those after it.
afterEach(() => vi.useRealTimers());

/** Answers that the test gives when and in the order it likes. */
function holdAnswers() {
  // A request is parked here with its resolver until a test takes it out, so the length tells how
  // many are under way.
  const waiting: { call: SentCall; resolve: (response: Response) => void }[] = [];
  const answer = (call: SentCall) => new Promise<Response>((resolve) => waiting.push({ call, resolve }));
  return { waiting, answer };
}

test("the schema check refuses what a server would refuse", async () => {
  const { api, sent } = connect(() => Response.json({ posts: [] }));
  // 26 is one above the 25 that getPosts puts into a batch, and the fault names the first value of
  // the list.
  await api.request("app.bsky.feed.getPosts", { query: { uris: range(26).map(postUri) } });
  await api.request("app.bsky.feed.getPosts", { query: { uris: [postUri(1)], page: 2 } });
  await api.request("app.bsky.feed.getPosts");
  await api.request("app.bsky.graph.muteActor", { method: "POST", body: { did: BEN } });
  await api.createLikeRecord({ uri: "no uri", cid: "no cid" });
  expect(sent.map(faultOf)).toEqual([
    `wrong value of uris: ${postUri(0)}`,
    "unknown parameter: page",
    "missing parameter: uris",
    "wrong body",
    "wrong record",
  ]);
});

test("posts come one batch after another and in the order asked for", async () => {
  const { waiting, answer } = holdAnswers();
  const { api, sent } = connect(answer);
  const uris = range(60).map(postUri);
  const posts = api.getPosts(uris);
  // 60 posts make batches of 25, 25 and 10. A round empties the waiting list but looks at its
  // first call alone; were the batches sent together, the second round would find nothing and fail
  // with length 0.
  for (const size of [25, 25, 10]) {
    await settle();
    const [next] = waiting.splice(0);
    const asked = next?.call.query.getAll("uris") ?? [];
    expect(asked).toHaveLength(size);
    // The app view knows no order, and leaves out a post.
    const found = asked.filter((uri) => uri !== postUri(3)).reverse();
    next?.resolve(
      Response.json({ posts: found.map((uri) => ({ uri, author: { did: "did:plc:ana" }, record: {} })) }),
    );
  }
  // Answers came reversed and without post 3, so this holds only if the result is put back into
  // the order of the uris asked for and the gap is closed.
  expect((await posts).map(({ uri }) => uri)).toEqual(uris.filter((uri) => uri !== postUri(3)));
  expect(sent).toHaveLength(3);
});

test("what strangers name as a post can't keep the posts beside it away", async () => {
  const { api, sent } = connect(() => Response.json({ posts: [] }));
  // An overlong uri, the uri of a like, a lone surrogate and an empty string have to be dropped
  // before the request is built, which leaves post 2 alone in it.
  const names = [
    `${postUri(1)}${":".repeat(8000)}`,
    "at://did:plc:ana/app.bsky.feed.like/1",
    "at://\ud800/",
    "",
  ];
  await api.getPosts([...names, postUri(2)]);
  expect(sent.map(({ query }) => query.getAll("uris"))).toEqual([[postUri(2)]]);
});

test("nothing is asked for an empty list, and a single missing post is an error", async () => {
  const { api, sent } = connect(() => Response.json({ posts: [] }));
  expect(await api.getPosts([])).toEqual([]);
  expect(await api.getProfiles([])).toEqual([]);
  expect(sent).toHaveLength(0);
  // The server answers with an empty list, not with an error; turning that into a rejection is up
  // to getPost.
  await expect(api.getPost(postUri(1))).rejects.toThrow(`Post not found: ${postUri(1)}`);
});

test("profiles come in one go, in the order of their batches", async () => {
  const { waiting, answer } = holdAnswers();
  const { api } = connect(answer);
  const profiles = api.getProfiles(range(60).map(String));
  await settle();
  // Unlike posts, the batches go out together: all three are waiting before the first is answered.
  expect(waiting).toHaveLength(3);
  // Answering the last batch first shows that the order of arrival has no say in the result.
  for (const { call, resolve } of waiting.reverse()) {
    resolve(Response.json({ profiles: call.query.getAll("actors").map((did) => ({ did })) }));
  }
  expect((await profiles).map(({ did }) => did)).toEqual(range(60).map(String));
});

test("reposts come five at a time, and one that can't be read is left out", async () => {
  const { waiting, answer } = holdAnswers();
  const { api } = connect(answer);
  const reposts = api.getReposts(range(7).map((index) => `at://${BEN}/app.bsky.feed.repost/${index}`));
  // Seven reposts make a round of five and one of two; the two left over are asked for after the
  // five have been answered.
  for (const size of [5, 2]) {
    await settle();
    const some = waiting.splice(0);
    expect(some).toHaveLength(size);
    for (const { call, resolve } of some.reverse()) {
      const rkey = call.query.get("rkey");
      resolve(
        rkey === "2"
          ? Response.json({ error: "RecordNotFound" }, { status: 400 })
          : Response.json({ uri: rkey }),
      );
    }
  }
  expect((await reposts).map(({ uri }) => uri)).toEqual(["0", "1", "3", "4", "5", "6"]);
});

test("first pages send an empty cursor only where the app view expects one", async () => {
  const { api, sent } = connect();
  await api.getFeed("at://feed");
  await api.getFollowingFeed();
  await api.getAuthorFeed(BEN);
  await api.getNotifications({ reasons: [] });
  await api.getChatLogs();
  await api.getListFeed("at://list");
  // An empty cursor counts as none here, and an undefined limit falls back to the default, hence
  // limit=50 in the expected query.
  await api.getFollowers(BEN, { cursor: "", limit: undefined, labelers: undefined });
  await api.listConvos();
  expect(sent.map(({ url }) => url.split("?")[1])).toEqual([
    "feed=at%3A%2F%2Ffeed&limit=31&cursor=",
    "limit=31&cursor=",
    `actor=${encodeURIComponent(BEN)}&limit=31&cursor=&filter=posts_and_author_threads&includePins=false`,
    "cursor=&limit=31",
    "cursor=",
    "list=at%3A%2F%2Flist&limit=31",
    `actor=${encodeURIComponent(BEN)}&limit=50`,
    "limit=30",
  ]);
  // A labelled read without labelers says so, instead of leaving the choice to the app view.
  expect(sent.map(({ headers }) => headers.get("atproto-accept-labelers"))).toEqual(sent.map(() => ""));
});

test("records are written to the account's own repository, and edits never overwrite blindly", async () => {
  vi.useFakeTimers({ now: new Date("2026-01-02T03:04:05.678Z") });
  const { api, sent } = connect();
  await api.createLikeRecord({ uri: postUri(1), cid: "c" });
  // The key to delete comes from viewer.like, the account's own like, and not from the uri of the
  // post: here 3klike.
  await api.deleteLikeRecord({
    uri: postUri(1),
    cid: "c",
    viewer: { like: `at://${ANA}/app.bsky.feed.like/3klike` },
  });
  await api.putProfileRecord({ displayName: "Ana" });
  await api.putListRecord("3klist", { name: "Cats" }, "cid-read-before");
  // A new record gets a generated key of 13 characters. Shorter keys such as 3klike, 3klist and
  // self don't match and stay to be compared.
  const newKey = /(?<="rkey":")\w{13}(?=")/;
  expect(sent.map(({ body }) => String(body).replace(newKey, "new"))).toEqual([
    `{"repo":"${ANA}","collection":"app.bsky.feed.like","rkey":"new","record":{"createdAt":"2026-01-02T03:04:05.678Z","subject":{"uri":"${postUri(1)}","cid":"c"}}}`,
    `{"repo":"${ANA}","collection":"app.bsky.feed.like","rkey":"3klike"}`,
    `{"repo":"${ANA}","collection":"app.bsky.actor.profile","rkey":"self","record":{"$type":"app.bsky.actor.profile","displayName":"Ana"},"swapRecord":null}`,
    `{"repo":"${ANA}","collection":"app.bsky.graph.list","rkey":"3klist","record":{"$type":"app.bsky.graph.list","name":"Cats"},"swapRecord":"cid-read-before"}`,
  ]);
});

test("what a server has written or deleted without a word is done; the page of a gateway in between is no answer", async () => {
  const writes = (api: ReturnType<typeof connect>["api"]) => [
    api.deletePost({ uri: postUri(1) }),
    api.applyWrites([]),
  ];
  await Promise.all(writes(connect(() => new Response("")).api));
  for (const write of writes(connect(() => new Response("<html>Sign in</html>")).api)) {
    await expect(write).rejects.toSatisfy(isUnanswered);
  }
});

test("a report without words, a message without extras and feedback without a receiver", async () => {
  const { api, sent } = connect();
  const subject = { $type: "com.atproto.admin.defs#repoRef", did: BEN };
  await api.createModerationReport({ reasonType: "spam", reason: "", subject, labelerDid: BEN });
  await api.sendMessage("3kconvo", { text: "Hi", facets: undefined });
  // Fails before a request goes out: only the report and the message are among the sent bodies
  // below.
  await expect(api.sendInteractions([], null)).rejects.toThrow("sendInteractions requires a feedProxyUrl");
  expect(sent.map(({ json }) => json)).toEqual([
    { reasonType: "spam", subject },
    { convoId: "3kconvo", message: { text: "Hi" } },
  ]);
});

// Times are rounded up to a whole unit: 40 seconds to a minute, 1190 to 20 minutes, 70000 (about
// 19.4 hours) to 20 hours. RateLimit-Reset holds a point in time and not a duration, hence the
// clock in its row.
test.each([
  [{ "Retry-After": "40" }, "a minute"],
  [{ "RateLimit-Reset": String(Math.floor(Date.now() / 1000) + 1190) }, "20 minutes"],
  [{ "Retry-After": "70000" }, "20 hours"],
  [{}, "a few minutes"],
])("a server's limit is told with the time that it asks for: %j", (headers, time) => {
  const refusal = { status: 429, statusText: "", data: { message: "Rate Limit Exceeded" }, url: "" };
  const error = new ApiError({ ...refusal, headers: new Headers(headers) } as never);
  expect(getServerMessage(error)).toContain(`Try again in ${time}.`);
});

// The first message is its error name with spaces put in and gives null; the second says something
// of its own and is passed on.
test.each([
  [{ error: "InternalServerError", message: "Internal Server Error" }, null],
  [{ error: "InvalidRequest", message: "The list is full" }, "The list is full"],
])("what a server says is shown unless it only names its error: %j", (data, shown) => {
  const error = new ApiError({ status: 500, statusText: "", data, url: "", headers: new Headers() } as never);
  expect(getServerMessage(error)).toBe(shown);
});
