/*
 * Opens the thread screen in a real browser, with made-up answers from the server, and checks what
 * is drawn at which moment and where the focused post stands in the window. Idle work is caught in
 * an array, so that a test can stop between two rounds of drawing and start the next one itself.
 * The expected counts follow from the screen's limits: 20 chains of replies and 100 posts above in
 * the first round, and as many more in the next.
 */
import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import { holdPlace } from "../../core/page/heldPlace.ts";
import { raf } from "../../core/utils.ts";
import type { PostView } from "../../core/wire.ts";
import { makePost } from "../../dataLayer/requests/fixture.ts";
import { openScreen, type ShownScreen } from "../shared/screenTestKit.ts";
import { postThreadView } from "./postThread.view.ts";

let screen: ShownScreen | undefined;
afterEach(() => {
  screen?.hide();
  document.body.replaceChildren();
  vi.restoreAllMocks();
});

/** With 150 posts above it */
function makeDeepPost() {
  let parent: object | undefined;
  // Each round wraps the one before, so b/0 ends up at the top of the thread and b/149 right above
  // the post.
  for (let rkey = 0; rkey < 150; rkey++) parent = { post: makePost(`b/${rkey}`), ...(parent && { parent }) };
  const post = makePost("a/1", { parent: "b/149" });
  return { post, parent };
}

/** What waits for an idle moment runs when the test says so. */
function holdIdleWork(): IdleRequestCallback[] {
  const idleWork: IdleRequestCallback[] = [];
  // The callback is kept and not run. The new length that push returns serves as the handle that
  // the browser would give.
  vi.spyOn(window, "requestIdleCallback").mockImplementation((work) => idleWork.push(work));
  return idleWork;
}

it("draws hundreds of replies little by little, those out of sight at the end", async () => {
  const idleWork = holdIdleWork();
  const toNode = (post: ReturnType<typeof makePost>) => ({
    $type: "app.bsky.feed.defs#threadViewPost",
    post,
    replies: [],
  });
  // Fifty replies that may be shown take three rounds, with limits of 20, 40 and 60.
  const replies = Array.from({ length: 50 }, (_, number) =>
    toNode(makePost(`b/${number}`, { parent: "a/1" })),
  );
  // This one is muted, so it belongs to the hidden section, which has to wait until the limit
  // exceeds the 50 open chains.
  const muted = makePost("c/1", { parent: "a/1" });
  replies.push(toNode({ ...muted, author: { ...muted.author, viewer: { muted: true } } }));
  const post = makePost("a/1");
  screen = await openScreen(postThreadView, {
    params: { handleOrDid: post.author.did, rkey: "1" },
    api: {
      getPostThread: async () => ({ ...toNode(post), replies }),
      getPostThreadOther: async () => [],
      getPosts: async () => [],
    },
  });
  const main = screen.root;
  const countChains = () => main.querySelectorAll(".post-thread-reply-chain").length;
  // The hidden section must be missing at both stops, as 50 chains use up a limit of 20 and of 40.
  // Running the kept callback then raises the limit by 20.
  for (const count of [20, 40]) {
    await vi.waitFor(() => expect(countChains()).toBe(count));
    expect(main.querySelector("hidden-replies-section")).toBeNull();
    idleWork.shift()?.({ didTimeout: false, timeRemaining: () => 10 });
  }
  // The limit is now 60: 50 open chains and the muted reply, which is drawn with the same class,
  // make 51.
  await vi.waitFor(() => expect(countChains()).toBe(51));
  expect(main.querySelector("hidden-replies-section")).not.toBeNull();
});

it("draws hundreds of posts above, and of hidden replies, little by little and stays at its post", async () => {
  const idleWork = holdIdleWork();
  // Being muted, these replies form no open chains and leave the whole limit to the hidden
  // section.
  const muted = (rkey: number) => {
    const post = makePost(`c/${rkey}`, { parent: "a/1" });
    return { post: { ...post, author: { ...post.author, viewer: { muted: true } } }, replies: [] };
  };
  const { post, parent } = makeDeepPost();
  screen = await openScreen(postThreadView, {
    params: { handleOrDid: post.author.did, rkey: "1" },
    api: {
      getPostThread: async () => ({ post, parent, replies: Array.from({ length: 30 }, (_, n) => muted(n)) }),
      getPostThreadOther: async () => [],
      getPosts: async () => [],
    },
  });
  const { root } = screen;
  const count = (selector: string) => root.querySelectorAll(selector).length;
  // Rounded, so that fractions of a pixel don't fail the comparison.
  const getPlace = () => Math.round(root.querySelector(".large-post")?.getBoundingClientRect().top ?? 0);
  await vi.waitFor(() => expect(count("hidden-replies-section .small-post")).toBe(20));
  // The 20 hidden replies are small posts too, and are taken off to leave those above.
  const parentCount = count(".small-post") - 20;
  expect(parentCount).toBe(100);
  // The post has to reach the upper part of the window before its place is worth remembering.
  await vi.waitFor(() => expect(getPlace()).toBeLessThan(200));
  const place = getPlace();
  idleWork.shift()?.({ didTimeout: false, timeRemaining: () => 10 });
  // A limit of 40 allows for 200 posts above and 40 hidden replies, so all 150 and all 30 are
  // there.
  await vi.waitFor(() => expect(count(".small-post")).toBe(180));
  // Fifty posts were added above, and the focused one must not have moved.
  await vi.waitFor(() => expect(getPlace()).toBe(place));
});

it("stays at its post also where the client holds the reader's place, on a phone that lays out slowly", async () => {
  const idleWork = holdIdleWork();
  const ended = new AbortController();
  // As in browsers that hold no place by themselves.
  document.documentElement.style.setProperty("overflow-anchor", "none");
  // Both the listener and the style belong to the whole document and would reach into the tests
  // that follow.
  onTestFinished(() => {
    ended.abort();
    document.documentElement.removeAttribute("style");
  });
  holdPlace(ended.signal);
  const { post, parent } = makeDeepPost();
  // There has to be room below it.
  const replies = Array.from({ length: 20 }, (_, number) => ({
    post: makePost(`c/${number}`, { parent: "a/1" }),
    replies: [],
  }));
  screen = await openScreen(postThreadView, {
    params: { handleOrDid: post.author.did, rkey: "1" },
    api: {
      getPostThread: async () => ({ post, parent, replies }),
      getPostThreadOther: async () => [],
      getPosts: async () => [],
    },
  });
  const { root } = screen;
  root.classList.add("page-visible");
  const countPosts = () => root.querySelectorAll(".small-post").length;
  // That is 100 of the 150 posts above, and all 20 replies.
  await vi.waitFor(() => expect(countPosts()).toBe(120));
  const largePost = root.querySelector(".large-post") as HTMLElement;
  // Calls the browser's own method, so that measuring here goes round the spy set below and
  // doesn't push the clock forward.
  const getPlace = () => Math.round(Element.prototype.getBoundingClientRect.call(largePost).top);
  await vi.waitFor(() => expect(getPlace()).toBeLessThan(200));
  const place = getPlace();
  // Each time the code under test measures the post, the clock jumps by 600 ms, as if the layout
  // had taken that long.
  let layoutMs = 0;
  const readClock = performance.now.bind(performance);
  vi.spyOn(performance, "now").mockImplementation(() => readClock() + layoutMs);
  vi.spyOn(largePost, "getBoundingClientRect").mockImplementation(() => {
    layoutMs += 600;
    return Element.prototype.getBoundingClientRect.call(largePost);
  });
  idleWork.shift()?.({ didTimeout: false, timeRemaining: () => 10 });
  // The replies were complete already, so the 50 new ones all stand above.
  await vi.waitFor(() => expect(countPosts()).toBe(170));
  // A few frames pass before the check, so that a shift that comes late is caught as well.
  for (let frame = 0; frame < 5; frame++) await raf();
  expect(getPlace()).toBe(place);
});

it("leaves the reader who comes back where they were while posts above are still being drawn", async () => {
  const idleWork = holdIdleWork();
  const { post, parent } = makeDeepPost();
  screen = await openScreen(postThreadView, {
    params: { handleOrDid: post.author.did, rkey: "1" },
    api: {
      getPostThread: async () => ({ post, parent, replies: [] }),
      getPostThreadOther: async () => [],
      getPosts: async () => [],
    },
  });
  const { root, show, hide } = screen;
  const countPosts = () => root.querySelectorAll(".small-post").length;
  const getPlace = () => Math.round(root.querySelector(".large-post")?.getBoundingClientRect().top ?? 0);
  await vi.waitFor(() => expect(countPosts()).toBe(100));
  await vi.waitFor(() => expect(getPlace()).toBeLessThan(200));
  // Scrolling by script sends no wheel event, so the sign of a reader's hand is given separately.
  window.dispatchEvent(new WheelEvent("wheel"));
  window.scrollBy({ top: -2000, behavior: "instant" });
  const place = getPlace();
  // Makes sure that the scrolling took effect; otherwise the comparison at the end would prove
  // little.
  expect(place).toBeGreaterThan(1000);
  hide();
  show("restore");
  // Work that was cancelled on hiding is still in the array, so the latest entry is the one to
  // run.
  idleWork.at(-1)?.({ didTimeout: false, timeRemaining: () => 10 });
  await vi.waitFor(() => expect(countPosts()).toBe(150));
  await vi.waitFor(() => expect(getPlace()).toBe(place));
});

it("is short of a reply that can't be drawn, and of nothing else", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  // An image that is null makes the drawing of this one reply fail.
  const images = { $type: "app.bsky.embed.images#view", images: [null] } as unknown as PostView["embed"];
  const [post, broken, good] = [
    makePost("a/1"),
    makePost("b/1", { parent: "a/1", embed: images }),
    makePost("c/1", { parent: "a/1" }),
  ];
  screen = await openScreen(postThreadView, {
    params: { handleOrDid: post.author.did, rkey: "1" },
    api: {
      getPostThread: async () => ({
        post,
        replies: [broken, good].map((reply) => ({ post: reply, replies: [] })),
      }),
      getPostThreadOther: async () => [],
      getPosts: async () => [],
    },
  });
  const { root } = screen;
  // Waits for the good reply first: before anything is drawn, the broken one would be missing
  // anyway.
  await vi.waitFor(() => expect(root.textContent).toContain("c/1"));
  expect(root.textContent).not.toContain("b/1");
});
