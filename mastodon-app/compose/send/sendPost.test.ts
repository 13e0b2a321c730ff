import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { clientApi, initClient } from "../../core/api/clients.ts";
import { stubServer, type TestRequest } from "../../core/api/testServer.ts";
import { createStatus } from "../../core/state/testStatuses.ts";
import { setCurrentAccountID } from "../../core/storage/accounts.ts";
import { createAccount, stubStorage } from "../../core/storage/testStorage.ts";
import type { DraftKeeper } from "../drafts/DraftKeeper.ts";
import { ComposeForm } from "../form/ComposeForm.ts";
import { type ComposeAttachment, NEW_POLL } from "../form/fields.ts";
import { appendFiles } from "../media/prepareMediaFiles.ts";
import { findArrived } from "./findArrived.ts";
import { sendPost } from "./sendPost.ts";
import { findSubmitted, submitForm } from "./submitForm.ts";

const KEY = "Idempotency-Key";

/** The software of the user's server */
const kind = vi.hoisted(() => ({ software: "mastodon" }));
vi.mock("../../core/api/features.ts", async (load) => ({
  ...(await load<typeof import("../../core/api/features.ts")>()),
  supportsFeature: (feature: string) => feature.startsWith(`@${kind.software}`),
}));

interface StoredPost {
  id: string;
  status?: string;
  visibility?: string;
  scheduled_at?: string;
  media_ids?: string[];
  created_at?: string;
  quoted_status_id?: string;
  poll?: { options: string[] };
}

const show = (post: StoredPost) => ({
  ...post,
  quote: post.quoted_status_id ? { state: "accepted", quoted_status: { id: post.quoted_status_id } } : null,
  poll: post.poll ? { options: post.poll.options.map((title) => ({ title })) } : null,
  media_attachments: (post.media_ids ?? []).map((id) => ({ id })),
});

/** A server as far as a writer meets it. What goes wrong on the way is for the test to say. */
class SmallServer {
  posts: StoredPost[] = [];
  media = new Map<string, string>();
  /** Called before the server learns of a request, and after it has done its work. */
  onRequest: (request: TestRequest) => void = () => {};
  onAnswer: (request: TestRequest) => void = () => {};
  canSchedule = true;
  /** What it says to a key that it knows; the post itself unless it says something else. */
  answerToKnownKey: number | undefined;
  knowsKeys = true;
  refusesSameEdits = false;
  readonly #known = new Map<string, StoredPost>();
  #count = 0;

  forgetKeys = () => this.#known.clear();

  answer = (request: TestRequest): object | null => {
    this.onRequest(request);
    const answer = this.#work(request);
    this.onAnswer(request);
    return answer;
  };

  #work({ method, url, headers, body }: TestRequest): object | null {
    const [, , , path = "", id = "", part] = url.pathname.split("/");
    if (path === "accounts" && part === "statuses") {
      return this.posts
        .filter((post) => !post.scheduled_at)
        .map(show)
        .reverse();
    }
    if (path === "accounts") return { id: "1" };
    if (path === "scheduled_statuses" && method === "GET") {
      const waiting = this.posts.filter((post) => post.scheduled_at);
      const showWaiting = (post: StoredPost) => ({ ...show(post), params: { ...post, text: post.status } });
      return this.canSchedule ? waiting.map(showWaiting) : null;
    }
    const asked = this.posts.find((post) => post.id === id);
    if (part === "source") return { text: asked?.status };
    if (path === "statuses" && method === "GET") return asked ? show(asked) : null;
    if (path === "media") {
      const isNew = method === "POST";
      const mediaId = isNew ? `m${++this.#count}` : id;
      const description = body instanceof FormData ? body.get("description") : (body as StoredPost)?.status;
      this.media.set(mediaId, String(description ?? Object(body).description ?? ""));
      return { id: mediaId, url: "https://one.example/a.png" };
    }
    if (method === "DELETE") {
      this.posts = this.posts.filter((post) => post.id !== id);
      return {};
    }
    if (method === "PUT") {
      if (this.refusesSameEdits && asked?.status === (body as StoredPost).status)
        return Response.json({ error: "No change" }, { status: 422 });
      this.posts = this.posts.map((post) => (post.id === id ? { ...post, ...(body as StoredPost) } : post));
      return this.posts.find((post) => post.id === id) ?? null;
    }
    const key = headers.get(KEY);
    const wanted = body as StoredPost;
    const known = key && this.#known.get(key);
    // It looks among those that are out only.
    if (known) {
      const status = this.answerToKnownKey;
      if (status) return Response.json({ error: "NoMethodError" }, { status });
      const isThere = this.posts.some((post) => post.id === known.id);
      return isThere && !known.scheduled_at ? known : null;
    }
    if (!wanted.status) return Response.json({ error: "Text can't be blank" }, { status: 422 });
    const status = wanted.status.trim().replace("@ben@one.example", "@ben");
    const post = { ...wanted, status, id: `p${++this.#count}`, created_at: new Date().toISOString() };
    if (!this.canSchedule) delete post.scheduled_at;
    this.posts.push(post);
    if (key && this.knowsKeys) this.#known.set(key, post);
    return post;
  }
}

let server: SmallServer;
let requests: TestRequest[];
let isWanted: boolean;

beforeEach(() => {
  stubStorage();
  localStorage.setItem(
    "accounts",
    JSON.stringify([createAccount("1", "one.example", { accessToken: "token" })]),
  );
  setCurrentAccountID("1", "one.example");
  initClient({ instance: "one.example", accessToken: "token" });
  kind.software = "mastodon";
  server = new SmallServer();
  requests = stubServer(async (request) => server.answer(request));
  isWanted = true;
});

const createForm = (status: string) => new ComposeForm({ draftStatus: { status, visibility: "public" } });

const send = (form: ComposeForm) =>
  sendPost(form, {
    masto: clientApi({ instance: "one.example", accessToken: "token" }).masto,
    isWanted: () => isWanted,
    keepDraft: vi.fn(async () => {}),
  });

const isPost = ({ method, url }: TestRequest) => method === "POST" && url.pathname.endsWith("/statuses");

/** The browser's own error, which says nothing about what the server has done. */
const lose = () => {
  throw new TypeError("Failed to fetch");
};

test("a server that stores the post and drops the connection holds one post", async () => {
  let losses = 1;
  server.onAnswer = (request) => {
    if (isPost(request) && losses-- > 0) lose();
  };
  await send(createForm("Low tide"));
  expect(server.posts).toMatchObject([{ status: "Low tide" }]);
});

test("a server whose pages may not send it the key gets the post without", async () => {
  server.onRequest = ({ headers }) => {
    if (headers.has(KEY)) lose();
  };
  await send(createForm("Low tide"));
  expect(server.posts).toHaveLength(1);
});

test("a network that drops now and then isn't taken for such a server", async () => {
  let losses = 2;
  server.onAnswer = ({ headers }) => {
    if (headers.has(KEY) && losses-- > 0) lose();
  };
  await send(createForm("Once"));
  expect(server.posts).toHaveLength(1);
});

test("a network that is gone for both tries leaves the key for the next time", async () => {
  server.onAnswer = (request) => {
    if (isPost(request)) lose();
  };
  const form = createForm("Low tide");
  await expect(send(form)).rejects.toThrow("Failed to fetch");
  server.onAnswer = () => {};
  await send(new ComposeForm({ draftStatus: form.toDraft() }));
  expect(server.posts).toHaveLength(1);
});

test.each([
  [400, 2],
  [422, 2],
  [401, 1],
  [429, 1],
])("a refusal with %i is asked about %i times in all", async (status, count) => {
  stubServer(async (request) => {
    requests.push(request);
    return Response.json({ error: "No" }, { status });
  });
  const form = createForm("Low tide");
  await expect(send(form)).rejects.toThrow("No");
  expect(requests.filter(isPost)).toHaveLength(count);
  expect(form.state.openTries).toEqual([]);
});

test("a post that was to come later, and now another time, is there once", async () => {
  server.onAnswer = (request) => {
    if (isPost(request)) lose();
  };
  const form = createForm("Low tide");
  form.change({ scheduledAt: new Date(Date.now() + 3_600_000) });
  await expect(send(form)).rejects.toThrow();
  server.onAnswer = () => {};
  const later = new Date(Date.now() + 7_200_000);
  form.change({ scheduledAt: later });
  await send(form);
  expect(server.posts).toMatchObject([{ scheduled_at: later.toISOString() }]);
});

const loseAnswers = () => {
  server.onAnswer = (request) => {
    if (isPost(request)) lose();
  };
};

test("a server that breaks over a key that it knows holds one post, and the writer hears that it is out", async () => {
  loseAnswers();
  const form = createForm(" Hello @ben@one.example ");
  await expect(send(form)).rejects.toThrow();
  server.onAnswer = () => {};
  server.answerToKnownKey = 500;
  await send(form);
  expect(server.posts).toHaveLength(1);
});

test("yesterday's post with the same text doesn't pass for today's", async () => {
  const yesterday = new Date(Date.now() - 86_400_000).toISOString();
  server.posts = [{ id: "old", status: "Good morning", visibility: "public", created_at: yesterday }];
  server.onRequest = (request) => {
    if (isPost(request)) lose();
  };
  const form = createForm("Good morning");
  await expect(send(form)).rejects.toThrow();
  server.onRequest = () => {};
  expect(
    await findArrived(form, clientApi({ instance: "one.example", accessToken: "token" }).masto),
  ).toBeNull();
  await send(form);
  expect(server.posts).toHaveLength(2);
});

const keeper = { writeSoon: async () => {}, remove: async () => {} } as DraftKeeper;
const submit = (form: ComposeForm) => {
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  return submitForm(form, { masto, instance: "one.example", keeper, isOpen: () => true });
};

/** Submits while no request to post reaches the server, then again; gives how many posts have come. */
async function submitTwice(form: ComposeForm) {
  vi.stubGlobal("alert", () => {});
  const before = server.posts.length;
  server.onRequest = (request) => {
    if (isPost(request)) lose();
  };
  await submit(form);
  server.onRequest = () => {};
  await submit(form);
  return server.posts.length - before;
}

test("the same words said a minute before don't pass for those that never arrived", async () => {
  server.knowsKeys = false;
  kind.software = "gotosocial";
  await submit(createForm("Ahoy"));
  expect(await submitTwice(createForm("Ahoy"))).toBe(1);
});

test.each([
  ["quote of another post", { quoted_status_id: "7" }, null],
  ["poll with other choices", { poll: { options: ["Tea", "Coffee"] } }, null],
  ["post without its poll", {}, { ...NEW_POLL, options: ["Tea", "Coffee"] }],
])("a %s doesn't pass for the one that never arrived", async (_name, other, poll) => {
  kind.software = "gotosocial";
  const created_at = new Date().toISOString();
  server.posts = [{ id: "old", status: "This", visibility: "public", created_at, ...other }];
  const form = createForm("This");
  form.change({ poll });
  expect(await submitTwice(form)).toBe(1);
});

test.each([
  ["public", "public"],
  ["private", "nobody"],
])("a %s post corrected after a failed try is out also where no edit may change nothing", async (...row) => {
  const [visibility, quoteApprovalPolicy] = row;
  vi.stubGlobal("alert", () => {});
  kind.software = "gotosocial";
  server.refusesSameEdits = true;
  const form = new ComposeForm({ draftStatus: { status: "Low tdie", visibility, quoteApprovalPolicy } });
  server.onRequest = lose;
  await submit(form);
  server.onRequest = () => {};
  form.change({ status: "Low tide" });
  expect(await submit(form)).toMatchObject({ type: "post" });
  expect(server.posts).toMatchObject([{ status: "Low tide" }]);
});

test("a server without keys that is still at work when the line breaks holds one post", async () => {
  server.knowsKeys = false;
  kind.software = "gotosocial";
  const late: StoredPost = { id: "late", status: "Low tide", visibility: "public" };
  let isFirst = true;
  server.onRequest = (request) => {
    if (!isPost(request) || !isFirst) return;
    isFirst = false;
    lose();
  };
  const form = createForm("Low tide");
  await expect(send(form)).rejects.toThrow();
  server.posts.push({ ...late, created_at: new Date().toISOString() });
  expect((await send(form)).id).toBe("late");
  expect(server.posts).toHaveLength(1);
});

test("a slow server that is still at work when the line breaks isn't asked for another post at once", async () => {
  vi.useFakeTimers({ toFake: ["performance"] });
  onTestFinished(() => void vi.useRealTimers());
  server.onRequest = (request) => {
    if (!isPost(request)) return;
    vi.advanceTimersByTime(60_000);
    lose();
  };
  await expect(send(createForm("Low tide"))).rejects.toThrow("Failed to fetch");
  expect(requests.filter(isPost)).toHaveLength(1);
});

test("a post is there once also when its draft is sent again after the server has forgotten the key", async () => {
  loseAnswers();
  const form = createForm("Low tide");
  await expect(send(form)).rejects.toThrow();
  server.onAnswer = () => {};
  server.forgetKeys();
  vi.useFakeTimers({ now: Date.now() + 86_400_000, toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  await send(new ComposeForm({ draftStatus: form.toDraft() }));
  expect(server.posts).toHaveLength(1);
});

test("a post whose fate nobody can tell keeps its key", async () => {
  loseAnswers();
  const form = createForm("Low tide");
  await expect(send(form)).rejects.toThrow();
  server.answerToKnownKey = 500;
  server.onAnswer = ({ method }) => {
    if (method === "GET") lose();
  };
  const key = form.state.idempotencyKey;
  await expect(send(form)).rejects.toThrow("NoMethodError");
  expect([form.state.idempotencyKey, server.posts.length]).toEqual([key, 1]);
});

test("a post that went out at its time, unheard of, isn't asked for a later one", async () => {
  loseAnswers();
  const form = createForm("Low tide");
  form.change({ scheduledAt: inHours(1) });
  await expect(send(form)).rejects.toThrow();
  server.onAnswer = () => {};
  vi.useFakeTimers({ now: inHours(2), toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const created_at = inHours(-1).toISOString();
  server.posts = server.posts.map(({ scheduled_at, ...post }) => ({ ...post, created_at }));
  expect((await send(form)).id).toBe(server.posts[0]?.id);
  server.posts = [];
  await expect(send(form)).rejects.toThrow("The time has passed");
});

test("what is meant for later never goes to a server that would publish it at once", async () => {
  server.canSchedule = false;
  const form = createForm("Tomorrow");
  form.change({ scheduledAt: inHours(24) });
  await expect(send(form)).rejects.toThrow("No scheduling");
  expect(server.posts).toEqual([]);
});

const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000);

test.each([
  ["was to come later, and now at once,", inHours(1), null, false],
  ["was to come at once, and now later,", null, inHours(1), false],
  ["was deleted by hand", null, null, true],
])("a post that %s is there once", async (_name, before, after, isDeleted) => {
  server.onAnswer = (request) => {
    if (isPost(request)) lose();
  };
  const form = createForm("Low tide");
  form.change({ scheduledAt: before });
  await expect(send(form)).rejects.toThrow();
  server.onAnswer = () => {};
  if (isDeleted) server.posts = [];
  form.change({ scheduledAt: after });
  await send(form);
  expect(server.posts.map((post) => post.scheduled_at)).toEqual([after?.toISOString()]);
});

test.each([
  ["is out", "onAnswer", null, 1],
  ["is to come later", "onAnswer", inHours(1), 1],
  ["never arrived", "onRequest", null, 0],
] as const)("whoever gives up a post that %s can be told so", async (_name, lost, scheduledAt, count) => {
  server[lost] = (request) => {
    if (isPost(request)) lose();
  };
  const form = createForm("Low tide");
  form.change({ scheduledAt });
  await expect(send(form)).rejects.toThrow();
  server[lost] = () => {};
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const sent = await findArrived(form, masto);
  expect([server.posts.length, sent?.id]).toEqual([count, server.posts[0]?.id]);
});

test.each([
  ["is told that the post has it", { text: "High tide" }, "edit"],
  ["isn't told so of a warning that another device has added", { spoiler_text: "Sea" }, undefined],
  ["isn't told so of what another device has written", { text: "No tide" }, undefined],
  ["isn't told so of a post that is as it was", {}, undefined],
])("whoever gives up an edit after a failed try %s", async (_name, changes, told) => {
  vi.stubGlobal("alert", () => {});
  const editStatus = createStatus("1");
  const form = new ComposeForm({ editStatus });
  form.fillIn(editStatus, { text: "Low tide", spoilerText: "" });
  form.change({ status: "High tide" });
  let post = { text: "Low tide", spoiler_text: "", edited_at: null as null | string };
  stubServer(({ method, url }) => {
    if (method === "PUT") {
      if (Object.keys(changes).length > 0) post = { ...post, ...changes, edited_at: "2100-01-01T00:00:00Z" };
      lose();
    }
    return url.pathname.endsWith("/source") ? post : { ...createStatus("1"), ...post };
  });
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const keeper = { remove: async () => {} } as DraftKeeper;
  const deps = { masto, instance: "one.example", keeper, isOpen: () => true };
  expect(await submitForm(form, deps)).toBeUndefined();
  expect((await findSubmitted(form, deps))?.type).toBe(told);
});

test("whoever gives up an edit is told that its first try is out, also when a later one failed", async () => {
  vi.stubGlobal("alert", () => {});
  const editStatus = createStatus("1");
  const form = new ComposeForm({ editStatus });
  form.fillIn(editStatus, { text: "Low tide", spoilerText: "" });
  let post = { text: "Low tide", edited_at: null as null | string };
  stubServer(({ method, url, body }) => {
    if (method === "PUT") {
      if (!post.edited_at) {
        post = { text: (body as { status: string }).status, edited_at: "2100-01-01T00:00:00Z" };
      }
      lose();
    }
    return url.pathname.endsWith("/source")
      ? { ...post, spoiler_text: "" }
      : { ...createStatus("1"), ...post };
  });
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const keeper = { remove: async () => {} } as DraftKeeper;
  const deps = { masto, instance: "one.example", keeper, isOpen: () => true };
  for (const status of ["High tide", "High tide at noon"]) {
    form.change({ status });
    await submitForm(form, deps);
  }
  expect(post.text).toBe("High tide");
  expect((await findSubmitted(form, deps))?.type).toBe("edit");
});

test.each([
  ["a corrected choice", { options: ["Tea", "Coffee"] }, 3, 1],
  ["another way to choose", { multiple: true }, 3, 1],
  ["a corrected choice that nobody has voted for yet", { options: ["Tea", "Coffee"] }, 0, 0],
  ["more time", { expiresIn: "3600", expiresAt: null }, 3, 0],
])("%s in a published poll costs no votes unasked", async (_name, change, votesCount, questions) => {
  const ask = vi.fn(() => false);
  vi.stubGlobal("confirm", ask);
  const options = [{ title: "Tea" }, { title: "Cofee" }];
  const poll = { id: "9", options, multiple: false, votes_count: 0, expires_at: "2100-01-01T00:00:00Z" };
  const requests = stubServer(() => ({ ...createStatus("1"), poll, edited_at: null }));
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const post = await masto.v1.statuses.$select("1").fetch();
  const form = new ComposeForm({ editStatus: post });
  form.fillIn(post, { text: "Tea?", spoilerText: "" });
  if (form.state.poll) form.change({ poll: { ...form.state.poll, ...change } });
  // People vote while the choice is being corrected.
  poll.votes_count = votesCount;
  const keeper = { remove: async () => {} } as DraftKeeper;
  await submitForm(form, { masto, instance: "one.example", keeper, isOpen: () => true });
  expect(ask).toHaveBeenCalledTimes(questions);
  expect(requests.filter(({ method }) => method === "PUT")).toHaveLength(1 - questions);
  expect(form.state.loadState).toBe("default");
});

test("an edit leaves a formatted text formatted", async () => {
  const editStatus = createStatus("1");
  const source = { id: "1", text: "*Low* tide", spoiler_text: "", content_type: "text/markdown" };
  const sent = stubServer(({ url }) =>
    url.pathname.endsWith("/source") ? source : { ...createStatus("1"), edited_at: null },
  );
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const form = new ComposeForm({ editStatus });
  form.fillIn(editStatus, await masto.v1.statuses.$select("1").source.fetch());
  form.change({ status: "*High* tide" });
  const keeper = { remove: async () => {} } as DraftKeeper;
  await submitForm(form, { masto, instance: "one.example", keeper, isOpen: () => true });
  expect(sent.at(-1)?.body).toMatchObject({ status: "*High* tide", content_type: "text/markdown" });
});

test("an edit leaves alone what another tab has changed meanwhile, also after a lost answer", async () => {
  const editStatus = createStatus("1");
  const form = new ComposeForm({ editStatus });
  form.fillIn(editStatus, { text: "Low tdie", spoilerText: "" });
  let post = { text: "Low tide", spoiler_text: "", edited_at: "2100-01-01T00:00:00Z" };
  const keeper = { remove: async () => {} } as DraftKeeper;
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const submit = () => submitForm(form, { masto, instance: "one.example", keeper, isOpen: () => true });
  let isLost = true;
  stubServer(({ method, url, body }) => {
    if (method === "PUT") {
      const { status, spoiler_text = "" } = body as { status: string; spoiler_text?: string };
      post = { text: status, spoiler_text, edited_at: "2100-01-02T00:00:00Z" };
      if (isLost) lose();
    }
    return url.pathname.endsWith("/source") ? post : { ...createStatus("1"), ...post };
  });
  form.change({ sensitive: true, spoilerText: "Tides" });
  await submit();
  expect(post).toMatchObject({ text: "Low tide", spoiler_text: "Tides" });
  isLost = false;
  form.change({ spoilerText: "", sensitive: false });
  await submit();
  expect(post).toMatchObject({ text: "Low tide", spoiler_text: "" });
});

test.each([
  [
    "a text",
    { status: "Low tide at noon" },
    { text: "Ebb" },
    { status: "Ebb\n\nLow tide at noon" },
    { status: "Ebb at noon" },
    { status: "Ebb at noon" },
  ],
  [
    "a warning",
    { sensitive: true, spoilerText: "Tides" },
    { spoiler_text: "Sea" },
    { spoilerText: "Sea / Tides" },
    { spoilerText: "Sea" },
    { spoiler_text: "Sea" },
  ],
  [
    "a picture",
    { mediaAttachments: [{ uid: "a", id: "8", type: "image", description: "A boat" }] },
    { media_attachments: [{ id: "9", type: "image", description: "The sea" }] },
    { mediaAttachments: [{ id: "8" }, { id: "9" }] },
    {},
    { media_ids: ["8", "9"] },
  ],
])("%s that was written here and on another device goes out once somebody has chosen", async (...row) => {
  const [, change, elsewhere, both, chosen, sent] = row;
  const alert = vi.fn();
  vi.stubGlobal("alert", alert);
  const editStatus = createStatus("1");
  const form = new ComposeForm({ editStatus });
  form.fillIn(editStatus, { text: "Low tide", spoilerText: "" });
  const post = { text: "Low tide", spoiler_text: "", edited_at: "2100-01-01T00:00:00Z", ...elsewhere };
  const requests = stubServer(({ url }) =>
    url.pathname.endsWith("/source") ? post : { ...createStatus("1"), ...post },
  );
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const keeper = { remove: async () => {} } as DraftKeeper;
  const deps = { masto, instance: "one.example", keeper, isOpen: () => true };
  const listSent = () => requests.filter(({ method }) => method === "PUT").map(({ body }) => body);
  form.change(change);
  expect(await submitForm(form, deps)).toBeUndefined();
  expect(listSent()).toEqual([]);
  expect(form.state).toMatchObject(both);
  expect(alert).toHaveBeenCalledExactlyOnceWith(expect.stringContaining("changed elsewhere"));
  // Whoever gives up now hasn't sent anything.
  expect(await findSubmitted(form, deps)).toBeUndefined();
  form.change(chosen);
  expect(await submitForm(form, deps)).toMatchObject({ type: "edit" });
  expect(listSent()).toMatchObject([sent]);
});

test("an edit doesn't go out while nobody knows what it would replace", async () => {
  vi.stubGlobal("alert", () => {});
  const editStatus = createStatus("1");
  const form = new ComposeForm({ editStatus });
  form.fillIn(editStatus, { text: "Low tide", spoilerText: "" });
  form.change({ status: "High tide" });
  let isBroken = true;
  const requests = stubServer(({ method }) =>
    isBroken && method === "GET" ? Response.json({}, { status: 500 }) : createStatus("1"),
  );
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const keeper = { remove: async () => {} } as DraftKeeper;
  const deps = { masto, instance: "one.example", keeper, isOpen: () => true };
  expect(await submitForm(form, deps)).toBeUndefined();
  expect(requests.some(({ method }) => method === "PUT")).toBe(false);
  isBroken = false;
  expect(await submitForm(form, deps)).toMatchObject({ type: "edit" });
});

test("why an edit was refused is said also when the line breaks right after", async () => {
  const alert = vi.fn();
  vi.stubGlobal("alert", alert);
  const editStatus = createStatus("1");
  const form = new ComposeForm({ editStatus });
  form.fillIn(editStatus, { text: "Low tide", spoilerText: "" });
  form.change({ status: "High tide" });
  let isRefused = false;
  stubServer(({ method }) => {
    if (isRefused) lose();
    isRefused = method === "PUT";
    return isRefused
      ? Response.json({ error: "Too many words" }, { status: 422 })
      : { ...createStatus("1"), edited_at: null };
  });
  expect(await submit(form)).toBeUndefined();
  expect(alert).toHaveBeenCalledExactlyOnceWith("Too many words");
});

test("why a poll can't have another duration is said, though the rest of the post is as it should be", async () => {
  const alert = vi.fn();
  vi.stubGlobal("alert", alert);
  const options = [{ title: "Tea" }, { title: "Coffee" }];
  const poll = { id: "9", options, multiple: false, expires_at: "2100-01-01T00:00:00Z" };
  stubServer(({ method, url }) => {
    if (method === "PUT") return Response.json({ error: "Not so long" }, { status: 422 });
    const isSource = url.pathname.endsWith("/source");
    return isSource ? { text: "Tea?", spoiler_text: "" } : { ...createStatus("1"), poll, edited_at: null };
  });
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const editStatus = await masto.v1.statuses.$select("1").fetch();
  const form = new ComposeForm({ editStatus });
  form.fillIn(editStatus, { text: "Tea?", spoilerText: "" });
  form.change({ poll: form.state.poll && { ...form.state.poll, expiresIn: "604800", expiresAt: null } });
  expect(await submit(form)).toBeUndefined();
  expect(alert).toHaveBeenCalledExactlyOnceWith("Not so long");
});

test("a description that was corrected after a failed try reaches the server", async () => {
  const picture: ComposeAttachment = {
    uid: "a",
    fileData: new ArrayBuffer(8),
    type: "image/png",
    id: null,
    description: "A bota",
  };
  const form = createForm("Low tide");
  form.change({ mediaAttachments: [picture] });
  server.onRequest = (request) => {
    if (isPost(request)) lose();
  };
  await expect(send(form)).rejects.toThrow();
  server.onRequest = () => {};
  form.change({
    mediaAttachments: form.state.mediaAttachments.map((each) => ({ ...each, description: "A boat" })),
  });
  await send(form);
  expect([...server.media.values()]).toEqual(["A boat"]);
  expect(server.posts).toMatchObject([{ media_ids: [...server.media.keys()] }]);
});

test("a picture whose post failed a day ago is uploaded again, since the server has forgotten it", async () => {
  const form = createForm("Low tide");
  const file = { uid: "a", fileData: new ArrayBuffer(8), type: "image/png", id: null, description: null };
  form.change({ mediaAttachments: [file] });
  server.onRequest = (request) => {
    if (isPost(request)) lose();
  };
  await expect(send(form)).rejects.toThrow();
  server.onRequest = () => {};
  server.media.clear();
  vi.useFakeTimers({ now: Date.now() + 86_400_000, toFake: ["Date"] });
  await send(form);
  vi.useRealTimers();
  expect(server.posts).toMatchObject([{ media_ids: [...server.media.keys()] }]);
  expect(server.media.size).toBe(1);
});

test("once a reply is out, no thread is shown as it was kept before", async () => {
  const kept = new Set(["api", "assets"]);
  vi.stubGlobal("caches", { delete: async (name: string) => kept.delete(name) });
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const keeper = { writeSoon: async () => {}, remove: async () => {} } as DraftKeeper;
  const deps = { masto, instance: "one.example", keeper, isOpen: () => true };
  expect((await submitForm(createForm("Low tide"), deps))?.newStatus?.id).toBe(server.posts[0]?.id);
  expect([...kept]).toEqual(["assets"]);
});

test("a post for later counts as scheduled, also where a server answers with an ordinary one of that time", async () => {
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const keeper = { writeSoon: async () => {}, remove: async () => {} } as unknown as DraftKeeper;
  const form = createForm("Low tide");
  const scheduledAt = inHours(2);
  form.change({ scheduledAt });
  server.onAnswer = () => {
    for (const post of server.posts) {
      delete post.scheduled_at;
      post.created_at = new Date(scheduledAt.getTime() - 30_000).toISOString();
    }
  };
  const result = await submitForm(form, { masto, instance: "one.example", keeper, isOpen: () => true });
  expect(result?.scheduledAt).toBe(scheduledAt.toISOString());
});

test("a browser that doesn't get round to its cache keeps no post from being called sent", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  vi.stubGlobal("caches", { delete: () => new Promise(() => {}) });
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const keeper = { writeSoon: async () => {}, remove: async () => {} } as DraftKeeper;
  const deps = { masto, instance: "one.example", keeper, isOpen: () => true };
  const onSent = vi.fn();
  void submitForm(createForm("Low tide"), deps).then(onSent);
  await vi.waitFor(() => expect(server.posts).toHaveLength(1));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(onSent).toHaveBeenCalledOnce();
});

test("whoever sends a film that is dropped on the way hears that it is larger than the server takes", async () => {
  const tell = vi.fn();
  vi.stubGlobal("alert", tell);
  vi.stubGlobal("confirm", () => true);
  const configuration = { mediaAttachments: { videoSizeLimit: 4 } };
  localStorage.setItem("instances", JSON.stringify({ "one.example": { configuration } }));
  server.onRequest = lose;
  const form = createForm("Low tide");
  const film = { uid: "a", fileData: new ArrayBuffer(8), size: 8, type: "video/mp4", id: null };
  form.change({ mediaAttachments: [{ ...film, description: null }] });
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const keeper = { writeSoon: async () => {} } as DraftKeeper;
  await submitForm(form, { masto, instance: "one.example", keeper, isOpen: () => true });
  expect(tell).toHaveBeenCalledWith(expect.stringContaining("File size too large."));
});

test("a film that takes its server eight minutes is posted, and the server isn't asked to weariness", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date", "performance"] });
  onTestFinished(() => void vi.useRealTimers());
  const endMs = Date.now() + 480_000;
  const asked = stubServer(({ url }) =>
    url.pathname.includes("/media")
      ? { id: "m1", url: Date.now() > endMs ? "/film.mp4" : null }
      : { id: "p1" },
  );
  const form = createForm("Low tide");
  const film = { uid: "a", fileData: new ArrayBuffer(8), type: "video/mp4", id: null, description: null };
  form.change({ mediaAttachments: [film] });
  const sent = send(form);
  await vi.advanceTimersByTimeAsync(500_000);
  expect((await sent).id).toBe("p1");
  expect(asked.length).toBeLessThan(100);
});

test("nothing is posted once the composer has closed during an upload", async () => {
  const form = createForm("Low tide");
  const file = { uid: "a", fileData: new ArrayBuffer(8), type: "image/png", id: null, description: null };
  form.change({ mediaAttachments: [file] });
  server.onAnswer = () => {
    isWanted = false;
  };
  await expect(send(form)).rejects.toThrow();
  expect(server.posts).toEqual([]);
});

test("a post that waits for a picture doesn't go out without it, and keeps the others", async () => {
  const alert = vi.fn();
  vi.stubGlobal("alert", alert);
  const form = createForm("Me this morning:");
  const there = {
    uid: "a",
    fileData: new ArrayBuffer(8),
    type: "image/png",
    id: null,
    description: "A boat",
  };
  void appendFiles(form, [Promise.reject(new Error("Unreadable")), Promise.resolve(there)]);
  const { masto } = clientApi({ instance: "one.example", accessToken: "token" });
  const keeper = { writeSoon: async () => {}, remove: async () => {} } as DraftKeeper;
  const submit = () => submitForm(form, { masto, instance: "one.example", keeper, isOpen: () => true });
  expect(await submit()).toBeUndefined();
  expect(alert).toHaveBeenCalledExactlyOnceWith("Attachment #2 failed");
  expect([server.posts, form.state.loadState]).toEqual([[], "default"]);
  await submit();
  expect(server.posts).toMatchObject([{ media_ids: [...server.media.keys()] }]);
});

test("a text alone says no more than it must", async () => {
  await send(createForm("Low tide"));
  const [request] = requests.filter(isPost);
  expect(request?.body).toEqual({
    status: "Low tide",
    language: expect.any(String),
    sensitive: false,
    media_ids: [],
    visibility: "public",
  });
});
