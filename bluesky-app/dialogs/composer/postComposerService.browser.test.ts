/*
 * Runs the real service and the real composer element in a browser, over a data layer whose
 * sending and deleting are stubs. `setUp` builds one service, `send` fires the composer's event
 * and collects which callbacks answer, and `toastText` reads what the user was told. The service
 * takes up leftovers from `sessionStorage` when it is constructed, so the later tests play a
 * page's end by emptying the body, putting the storage back and calling `setUp` again. Tests share
 * the document, the storage and the toast mock, which is why the clean-up after them matters.
 */
import { render } from "lit-html";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { IdentityResolver } from "../../network/atproto.ts";
import { makeImage } from "./post-composer/testKit.ts";
import type { PostComposer, SendPostDetail } from "./post-composer.ts";
import "./post-composer.ts";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import { isPageHeld } from "../../core/utils.ts";
import type { PostView } from "../../core/wire.ts";
import type { PluginService } from "../../plugins/pluginService.ts";
import { makeAccount, makeDataLayer, makePluginService } from "../../ui/testKit.ts";
import { PostComposerService } from "./postComposerService.ts";

/**
 * `vi.mock` is moved above the imports, and its factory runs while they load. A plain constant
 * would not be initialised by then; `vi.hoisted` moves this one up as well.
 */
const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));

const currentUser = makeAccount("me");
const post = {
  uri: "at://did:plc:ana/app.bsky.feed.post/1",
  cid: "c",
  author: makeAccount("ana"),
  record: { text: "Hi" },
};
const replyTo = post as PostView;
/**
 * The last part of the uri, "new", comes back in the link of the toast:
 * "/profile/did:plc:me/post/new".
 */
const sent = { uris: ["at://did:plc:me/app.bsky.feed.post/new"], posts: null };

/**
 * By default the send succeeds and plugins answer with undefined, which leaves the composer's text
 * alone. A test passes its own mocks to change either.
 */
function setUp({
  createThread = vi.fn(async (): Promise<unknown> => sent),
  getPostComposerInit = vi.fn(),
} = {}) {
  const dataLayer = makeDataLayer({ getDrafts: async () => ({ drafts: [] }) });
  const deleteDraft = vi.fn(async () => {});
  Object.assign(dataLayer.mutations, { createThread, deleteDraft });
  const pluginService = { ...makePluginService(), getPostComposerInit } as unknown as PluginService;
  // The constructor already reads what an earlier page left, so a test must fill `sessionStorage`
  // before it calls `setUp`.
  const service = new PostComposerService(dataLayer, {} as IdentityResolver, pluginService, {
    draftsEnabled: true,
  });
  return { service, dataLayer, createThread, deleteDraft, getPostComposerInit };
}

test("a post or quote asked for before it is known who is signed in opens as soon as it is", async () => {
  const { service, dataLayer } = setUp();
  const ensureCurrentUser = vi.fn(async () => currentUser);
  Object.assign(dataLayer.declarative, { ensureCurrentUser });
  // This waits for the user and the opening but not for a send, so the composer can be looked at
  // right after it.
  await service.composeNewPost({ quotedPost: replyTo });
  const { currentPostComposer: composer } = service;
  expect([composer?.currentUser, composer?.quotedRecord?.uri]).toEqual([currentUser, replyTo.uri]);
  await service.currentPostComposer?.close();

  // Only the next call fails. `composeNewPost` catches that and shows a toast, so awaiting it
  // doesn't reject.
  ensureCurrentUser.mockRejectedValueOnce(new TypeError("offline"));
  await service.composeNewPost();
  expect(toastText()[0]).toContain("Could not open the composer");
});

/**
 * Stands in for a press on the send button. The result lists the callbacks in the order of their
 * calls: ["success", "settled"] for a sent post, ["settled"] alone for a cancelled one. Without a
 * composer nothing answers, and the test runs into its time limit.
 */
function send(composer: PostComposer | null, members: Partial<SendPostDetail> = {}) {
  const outcomes: string[] = [];
  const settled = new Promise<string[]>((resolve) => {
    const detail = {
      posts: [{}],
      replyTo: null,
      draft: null,
      successCallback: () => outcomes.push("success"),
      errorCallback: () => outcomes.push("error"),
      settledCallback: () => resolve([...outcomes, "settled"]),
      ...members,
    };
    composer?.dispatchEvent(new CustomEvent("send-post", { detail }));
  });
  return settled;
}
/**
 * A toast may be a template with a link, so it is rendered into a detached element to read it.
 * Runs of white space become one space, or the template's line breaks would count. The second
 * entry is undefined when there is no link.
 */
function toastText() {
  const element = document.createElement("div");
  render(showToast.mock.lastCall?.[0], element);
  return [element.textContent?.replace(/\s+/g, " ").trim(), element.querySelector("a")?.getAttribute("href")];
}

beforeEach(() => {
  scrollLocks.setContainerProvider(() => document.body);
  // The failures that these tests provoke are logged by the service; this keeps them out of the
  // test output.
  for (const method of ["warn", "error"] as const) vi.spyOn(console, method).mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  // The mock serves the whole file. Uncleared, `toastText` could read a toast of the test before.
  showToast.mockClear();
  // Several tests end with their composer still open, and the count of composers in the page must
  // start at zero.
  document.body.replaceChildren();
});

test("one composer at a time, open and ready for typing within the same tap", async () => {
  const { service } = setUp();
  expect(service.composePost({ currentUser: null })).toBeUndefined();
  void service.composePost({ currentUser });
  // Checked without an await in between. It holds because the import at the top has registered the
  // element, so the service opens it at once instead of loading it first.
  expect(document.activeElement?.classList).toContain("rich-text-input-editable");
  expect(service.composePost({ currentUser })).toBeUndefined();
  expect(document.querySelectorAll("post-composer")).toHaveLength(1);
  await service.currentPostComposer?.close();
  await vi.waitFor(() =>
    expect([service.currentPostComposer, document.querySelector("post-composer")]).toEqual([null, null]),
  );
});

test("plugins hear what is written, and their text reaches only the composer that asked", async () => {
  // Each request puts its own resolver here, so `answer` belongs to the latest composer.
  let answer = (_text: object) => {};
  const getPostComposerInit = vi.fn(() => new Promise((resolve) => (answer = resolve)));
  const { service } = setUp({ getPostComposerInit });
  void service.composePost({ currentUser, quotedPost: replyTo });
  expect(getPostComposerInit).toHaveBeenLastCalledWith({
    kind: "quote",
    replyTo: null,
    replyRoot: null,
    quotedPost: post,
  });
  expect(service.currentPostComposer?.quotedRecord).toMatchObject({
    $type: "app.bsky.embed.record#viewRecord",
    uri: post.uri,
  });
  // Set aside before the second composer asks and overwrites `answer`.
  const late = answer;
  await service.currentPostComposer?.close();
  await vi.waitFor(() => expect(service.currentPostComposer).toBeNull());
  // The subject is both a reply and a quote, and plugins hear "reply": the service looks at
  // `replyTo` first.
  void service.composePost({ currentUser, replyTo, replyRoot: replyTo, quotedPost: replyTo });
  expect(getPostComposerInit).toHaveBeenLastCalledWith(expect.objectContaining({ kind: "reply" }));
  late({ text: "late", cursor: null });
  // One turn is enough: the service's continuation was queued by `late`, ahead of this one, so it
  // has run when the next line looks.
  await Promise.resolve();
  expect(service.currentPostComposer?.composition.posts[0]?.text).toBe("");
  answer({ text: "in time", cursor: null });
  await vi.waitFor(() => expect(service.currentPostComposer?.composition.posts[0]?.text).toBe("in time"));
});

// With two posts the text says "posts", even when they are a reply.
test.each([
  [{}, "Your post was sent View"],
  [{ replyTo }, "Your reply was sent View"],
  [{ replyTo, posts: [{}, {}] as unknown as SendPostDetail["posts"] }, "Your posts were sent View"],
])("success is told with a way to the post", async (members, text) => {
  const { service, deleteDraft } = setUp();
  // The post is out by then, so a draft that can't be deleted must not turn success into an error.
  deleteDraft.mockRejectedValue(new Error("no"));
  const result = service.composePost({ currentUser });
  const kept = { draftId: "1", localRefs: ["image:1"] };
  // The `content` is here to show that it isn't passed on: the deletion gets the id and the local
  // references alone.
  const draft = { ...kept, content: { posts: [] } };
  expect(await send(service.currentPostComposer, { ...members, draft })).toEqual(["success", "settled"]);
  expect(await result).toBe(sent);
  expect(toastText()).toEqual([text, "/profile/did:plc:me/post/new"]);
  expect(deleteDraft).toHaveBeenCalledExactlyOnceWith(kept);
});

test("a failure goes to the composer and to who waits; a cancelled send reports nothing", async () => {
  const failure = new Error("no");
  const createThread = vi.fn(async (): Promise<unknown> => sent);
  // The first send is cancelled and the second fails. Both go through one composer, because a
  // cancelled send leaves `result` pending for the next.
  createThread.mockRejectedValueOnce(new DOMException("", "AbortError")).mockRejectedValueOnce(failure);
  const { service, deleteDraft } = setUp({ createThread });
  const result = service.composePost({ currentUser });
  expect(await send(service.currentPostComposer)).toEqual(["settled"]);
  const draft = { draftId: "1", localRefs: [], content: { posts: [] } };
  expect(await send(service.currentPostComposer, { draft })).toEqual(["error", "settled"]);
  await expect(result).rejects.toBe(failure);
  // The composer shows the failure itself, so there is no toast, and the draft stays because
  // nothing was sent.
  expect([showToast.mock.calls, deleteDraft.mock.calls]).toEqual([[], []]);
});

test("what was being written when a phone ended the page is there again, until it is closed", async () => {
  onTestFinished(() => sessionStorage.clear());
  // With IndexedDB refusing to store, the picture is lost while the text in `sessionStorage`
  // survives. That leads to the request to add the pictures again.
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("The device is full", "QuotaExceededError");
  });
  const before = setUp();
  void before.service.composePost({ currentUser, replyTo, replyRoot: replyTo });
  const gates = { threadgateAllow: [], postgateEmbeddingRules: null };
  const { composition, media } = before.service.currentPostComposer as PostComposer;
  composition.gates = gates;
  await userEvent.keyboard("Half a thought");
  await media.addMediaFiles(composition.posts[0]?.id ?? "", [makeImage()]);
  // Keeping happens some time after the typing. The pattern waits until both the text and the note
  // that there were files are stored.
  await vi.waitFor(() => expect(JSON.stringify(sessionStorage)).toMatch(/Half a thought.*hadFiles[^,]*true/));
  // Copied while the composer still stands and put back once it is gone, so the next page finds
  // these values whatever the removal wrote.
  const kept = { ...sessionStorage };
  document.body.replaceChildren();
  Object.assign(sessionStorage, kept);

  // Each call is a new page with its own service. The second one shows that closing the composer
  // also drops what was kept.
  const reopen = async () => {
    const { service, dataLayer } = setUp();
    Object.assign(dataLayer.declarative, { ensureCurrentUser: async () => currentUser });
    await service.reopen();
    return service.currentPostComposer;
  };
  const composer = await reopen();
  expect(composer?.replyTo).toEqual(replyTo);
  expect(composer?.composition.gates).toEqual(gates);
  expect(composer?.querySelector("rich-text-input")?.textContent).toContain("Half a thought");
  expect(toastText()[0]).toContain("add your pictures");
  expect(isPageHeld()).toBe(true);
  await composer?.close();
  await vi.waitFor(() => expect(document.querySelector("post-composer")).toBeNull());
  expect(await reopen()).toBeNull();
});

test("what was being written doesn't open over the screen where another account signs in", async () => {
  // The address belongs to the page that runs the tests, so it is put back even if an expectation
  // fails.
  const { href } = window.location;
  onTestFinished(() => {
    sessionStorage.clear();
    window.history.replaceState(window.history.state, "", href);
  });
  void setUp().service.composePost({ currentUser });
  await userEvent.keyboard("Half a thought");
  await vi.waitFor(() => expect(JSON.stringify(sessionStorage)).toContain("Half a thought"));
  const kept = { ...sessionStorage };
  document.body.replaceChildren();
  Object.assign(sessionStorage, kept);

  window.history.replaceState(window.history.state, "", "/login?addAccount=1");
  const { service, dataLayer } = setUp();
  Object.assign(dataLayer.declarative, { ensureCurrentUser: async () => currentUser });
  // Not awaited yet: while the path is "/login", `reopen` keeps waiting and looks again every 500
  // ms.
  const reopened = service.reopen();
  // Gives a wrong opening 300 ms to happen. If `reopen` ends early, the race ends with it and the
  // next line fails at once.
  await Promise.race([reopened, new Promise((resolve) => setTimeout(resolve, 300))]);
  expect(service.currentPostComposer).toBeNull();
  window.history.replaceState(window.history.state, "", "/");
  await reopened;
  expect(service.currentPostComposer?.textContent).toContain("Half a thought");
});

test("a text from another app waits until the thread that comes back with it is done, also on the next page", async () => {
  onTestFinished(() => sessionStorage.clear());
  const startPage = () => {
    const { service, dataLayer } = setUp();
    Object.assign(dataLayer.declarative, { ensureCurrentUser: async () => currentUser });
    return service;
  };
  const text = () => document.querySelector("post-composer rich-text-input")?.textContent?.trim();
  void startPage().composePost({ currentUser });
  await userEvent.keyboard("Half a thought");
  await vi.waitFor(() => expect(JSON.stringify(sessionStorage)).toContain("Half a thought"));
  let kept = { ...sessionStorage };
  // The text is shared on page 1 only. There it finds a kept thread waiting, so it queues up
  // behind it. On page 2 nobody shares it again, so it must come out of the storage.
  for (let page = 1; page <= 2; page++) {
    document.body.replaceChildren();
    Object.assign(sessionStorage, kept);
    const service = startPage();
    if (page === 1) void service.composePost({ currentUser, text: "A shared link" });
    void service.reopen();
    await vi.waitFor(() => expect(text()).toContain("Half a thought"));
    // Opening takes the thread off the waiting list, so the copy for the next page has to wait
    // until the composer has stored it anew.
    await vi.waitFor(() => expect(JSON.stringify(sessionStorage)).toContain("Half a thought"));
    kept = { ...sessionStorage };
  }
  // Closing frees the place, and the loop in `reopen` opens the next entry when it looks again,
  // within half a second.
  await document.querySelector<PostComposer>("post-composer")?.close();
  await vi.waitFor(() => expect(text()).toContain("A shared link"));
});
