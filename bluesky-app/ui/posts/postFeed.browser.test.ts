import { render } from "lit-html";
import { afterEach, describe, expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import "../../styles/base.css";
import "../../styles/post.css";
import type { FeedViewPost, LabelDecision, Post, PostView } from "../../core/wire.ts";
import { makePost, postUri } from "../../dataLayer/requests/fixture.ts";
import { frames, makeAccount, makePluginService } from "../testKit.ts";
import { type PostFeedOptions, postFeedTemplate } from "./postFeed.ts";

/** Counts how often its text is asked for, which every drawing does. */
function makeCountedPost(name: string): { post: PostView; countDrawings: () => number } {
  const post = makePost(name);
  const readText = vi.fn(() => name);
  const record = Object.defineProperty({ ...post.record }, "text", { get: readText, enumerable: true });
  return { post: { ...post, record }, countDrawings: () => readText.mock.calls.length };
}
function draw(feed: FeedViewPost[], options: Partial<PostFeedOptions> = {}): HTMLElement {
  const root = document.querySelector<HTMLElement>("#feed") ?? document.createElement("div");
  root.id = "feed";
  document.body.replaceChildren(root);
  render(
    postFeedTemplate({ feed: { feed, cursor: null }, pluginService: makePluginService(), ...options }),
    root,
  );
  return root;
}

it("draws nothing but the post that has changed", () => {
  const [a, b] = [makeCountedPost("a/1"), makeCountedPost("b/1")];
  const [first, second] = [{ post: a.post }, { post: b.post }];
  draw([first, second]);
  const before = [a.countDrawings(), b.countDrawings()];
  const liked = { ...b.post, likeCount: 7 };
  const root = draw([first, { post: liked }]);
  expect(a.countDrawings()).toBe(before[0]);
  expect(root.querySelectorAll(".like-button")[1]?.textContent?.trim()).toBe("7");
  // What is asked for of all posts reaches all.
  draw([first, { post: liked }], { hiddenPostUris: [a.post.uri] });
  expect(root.textContent).toContain("Thank you for your feedback!");
});

it("leaves out the one post that cannot be drawn", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const broken = { ...makePost("a/1"), author: undefined as unknown as PostView["author"] };
  const root = draw([{ post: makePost("b/1") }, { post: broken }, { post: makePost("c/1") }]);
  const uris = [...root.querySelectorAll<HTMLElement>(".feed-item")].map(({ dataset }) => dataset.postUri);
  expect(uris).toEqual([postUri("b/1"), postUri("c/1")]);
});

const getText = (element: Element | null | undefined) => element?.textContent?.replace(/\s+/g, " ").trim();

it.each<[string, Partial<PostFeedOptions>]>([
  ["This feed is empty.", {}],
  ["Nothing saved yet", { emptyMessage: "Nothing saved yet" }],
  // Without a loader the cursor leads nowhere.
  ["This feed is empty.", { feed: { feed: [], cursor: "more" } }],
])('says "%s" when there is nothing', (text, options) => {
  expect(getText(draw([], options))).toBe(text);
});

it("loads the pictures of the first five posts at once, and tells where the feed ends", () => {
  const feed = Array.from({ length: 7 }, (_, number) => ({ post: makePost(`a/${number}`) }));
  const root = draw(feed, { showEndMessage: true });
  const loading = [...root.querySelectorAll<HTMLImageElement>(".avatar-image")].map((image) => image.loading);
  expect(loading).toEqual([...Array(5).fill("eager"), "lazy", "lazy"]);
  expect(getText(root.querySelector(".feed-end"))).toBe("End of feed");
  expect(root.querySelector(".spinner")).toBeNull();
});

it("keeps far posts as bare heights, so that nothing moves, and has them back in time", async () => {
  const hidden = { viewer: { isHidden: true } };
  const feed = Array.from({ length: 200 }, (_, number) => ({
    post: makePost(`a/${number}`, number === 1 ? hidden : {}),
  }));
  const root = draw(feed);
  const rows = [...root.querySelectorAll<HTMLElement>(".feed-item")];
  const isFilled = (index: number) => (rows[index]?.childElementCount ?? 0) > 0;
  await frames();
  rows[1]?.querySelector<HTMLElement>("moderation-warning .top-bar")?.click();
  const { scrollHeight } = document.documentElement;
  window.scrollTo({ top: scrollHeight, behavior: "instant" });
  await vi.waitFor(() => expect([0, 1, 199].map(isFilled)).toEqual([false, true, true]));
  expect(document.documentElement.scrollHeight).toBe(scrollHeight);
  // What changes meanwhile is there too.
  draw(feed.map(({ post }, index) => ({ post: index === 0 ? { ...post, likeCount: 7 } : post })));
  window.scrollTo({ top: 0, behavior: "instant" });
  await vi.waitFor(() => expect(isFilled(0)).toBe(true));
  expect(rows[0]?.querySelector(".like-button")?.textContent?.trim()).toBe("7");
  expect(document.documentElement.scrollHeight).toBe(scrollHeight);
  // Shown again, a list may stand elsewhere without being scrolled.
  window.scrollTo({ top: scrollHeight, behavior: "instant" });
  await vi.waitFor(() => expect(isFilled(0)).toBe(false));
  root.hidden = true;
  await frames(2);
  root.hidden = false;
  await vi.waitFor(() => expect([window.scrollY, isFilled(0)]).toEqual([0, true]));
});

it("leaves all others their elements when a post goes, or others come at either end", () => {
  const feed = Array.from({ length: 200 }, (_, number) => ({ post: makePost(`a/${number}`) }));
  const rows = [...draw(feed.slice(50, 150)).querySelectorAll(".feed-item")];
  draw(feed.filter((_, index) => index !== 53));
  expect(rows.filter((row) => !row.isConnected)).toEqual([rows[3]]);
});

describe("a reply in a feed", () => {
  const root = makePost("root/1");
  const parent = makePost("parent/1", { parent: "root/1" });
  const deepParent = makePost("parent/1", { parent: "other/1" });
  const reply = makePost("reply/1", { parent: "parent/1" });
  const blocked = (post: PostView) =>
    ({ $type: "app.bsky.feed.defs#blockedPost", uri: post.uri, blocked: true }) as Post;
  const missing = (post: PostView) =>
    ({ $type: "app.bsky.feed.defs#notFoundPost", uri: post.uri, notFound: true }) as Post;
  const grandparentAuthor = makeAccount("grandma");
  const withParentAuthor = {
    ...reply,
    parentAuthor: makeAccount("parent"),
  };

  /** What stands in the item from top to bottom: texts of posts, their place in the chain and their labels. */
  function read(item: unknown, options: Partial<PostFeedOptions> = {}): string[] {
    const drawn = draw([item as FeedViewPost], options).querySelectorAll(
      ".small-post, .view-full-thread, .feed-feedback-message",
    );
    return [...drawn].map((element) => {
      if (!element.matches(".small-post")) return getText(element)?.slice(0, 16) ?? "";
      const place = /reply-context-(\w+)/.exec(element.className)?.[1] ?? "alone";
      const labels = [...element.querySelectorAll(".post-label")].map((label) => `, ${getText(label)}`);
      return `${getText(element.querySelector(".post-author-name"))} ${place}${labels.join("")}`;
    });
  }

  it.each<[string, unknown, string[]]>([
    [
      "to the root",
      { post: makePost("reply/1", { parent: "root/1" }), reply: { root, parent: root } },
      ["root.example root", "reply.example reply"],
    ],
    [
      "to a reply to the root",
      { post: reply, reply: { root, parent, grandparentAuthor } },
      ["root.example root", "parent.example parent", "reply.example reply"],
    ],
    [
      "deep in a thread",
      { post: reply, reply: { root, parent: deepParent, grandparentAuthor } },
      [
        "root.example root",
        "View full thread",
        "parent.example parent, Replied to grandma",
        "reply.example reply",
      ],
    ],
    [
      "below a blocked root",
      { post: reply, reply: { root: blocked(root), parent } },
      ["parent.example root, Replied to a blocked post", "reply.example reply"],
    ],
    [
      "to a blocked post",
      { post: reply, reply: { root, parent: blocked(parent) } },
      ["reply.example alone, Replied to a blocked post"],
    ],
    [
      "to a lost post of somebody known",
      { post: withParentAuthor, reply: { root, parent: missing(parent) } },
      ["reply.example alone, Replied to parent"],
    ],
    ["that nothing is known about", { post: reply }, ["reply.example alone, Replied to a post"]],
    [
      "whose author names somebody in its record",
      {
        post: { ...reply, record: { reply: { ...reply.record.reply, parentAuthor: makeAccount("victim") } } },
      },
      ["reply.example alone, Replied to a post"],
    ],
    [
      "that is pinned",
      { post: reply, reply: { root, parent }, reason: { $type: "app.bsky.feed.defs#reasonPin" } },
      ["reply.example alone, Pinned, Replied to parent.example"],
    ],
    [
      "that was reposted",
      {
        post: reply,
        reply: { root, parent },
        reason: { $type: "app.bsky.feed.defs#reasonRepost", by: makeAccount("wren"), indexedAt: "" },
      },
      ["reply.example alone, Reposted by wren, Replied to parent.example"],
    ],
  ])("%s", (_what, item, expected) => {
    expect(read(item)).toEqual(expected);
  });

  it("hides what the reader did not want, and covers what they muted once", () => {
    const item = { post: reply, reply: { root, parent } };
    expect(read(item, { hiddenPostUris: [root.uri, reply.uri] })).toEqual([
      "Thank you for yo",
      "parent.example parent",
      "Thank you for yo",
    ]);
    const muted = {
      ...parent,
      author: { ...parent.author, viewer: { muted: true } },
      viewer: { hasMutedWord: true },
    };
    const drawn = draw([{ post: reply, reply: { root, parent: muted } }] as FeedViewPost[]);
    const toggle = drawn.querySelector("muted-parent-toggle");
    expect(getText(toggle?.querySelector(".disclosure-label"))).toBe("Muted account");
    expect(drawn.querySelector("moderation-warning")).toBeNull();
    const card = toggle?.querySelector("container-link");
    expect(card?.checkVisibility()).toBe(false);
    toggle?.querySelector<HTMLElement>(".disclosure-bar")?.click();
    expect(card?.checkVisibility()).toBe(true);
  });
});

it("covers posts of muted accounts and hidden labels in lists where anybody's posts turn up", () => {
  const muted = makePost("a/1", { author: makeAccount("a", { viewer: { muted: true } }) });
  const label = { val: "troll", src: "did:plc:labeler", uri: "did:plc:c", cts: "" };
  const badge = { visibility: "hide", label, labelDefinition: { identifier: "Troll" }, labeler: null };
  const troll = makePost("c/1", { badgeLabels: [badge as unknown as LabelDecision] });
  const root = draw(
    [muted, makePost("b/1"), troll].map((post) => ({ post })),
    { coversMuted: true },
  );
  const cards = [...root.querySelectorAll("container-link")];
  expect(cards.map((card) => card.checkVisibility())).toEqual([false, true, false]);
  expect([...root.querySelectorAll(".disclosure-label")].map(getText)).toEqual(["Muted account", "Troll"]);
});

describe("further pages", () => {
  afterEach(() => {
    vi.useRealTimers();
    document.body.replaceChildren();
  });
  const first = [{ post: makePost("a/1") }];
  const drawPage = (feed: FeedViewPost[], cursor: string | null, onLoadMore: () => Promise<unknown>) =>
    draw([], { feed: { feed, cursor }, onLoadMore });

  it("load after an empty one, and again after the end was reached and the feed loaded anew", async () => {
    await page.viewport(800, 600);
    const onLoadMore = vi.fn(async () => {});
    drawPage([], "one", onLoadMore);
    await vi.waitFor(() => expect(onLoadMore).toHaveBeenCalledOnce());
    drawPage(first, null, onLoadMore);
    await frames(5);
    expect(onLoadMore).toHaveBeenCalledOnce();
    const root = drawPage(first, "two", onLoadMore);
    expect(root.querySelector(".spinner")).not.toBeNull();
    await vi.waitFor(() => expect(onLoadMore).toHaveBeenCalledTimes(2));
  });

  it.each([
    ["fails", async () => Promise.reject(new Error("offline"))],
    ["keeps its failure to itself", async () => {}],
  ])("are asked for every ten seconds from a loader that %s", async (_how, load) => {
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
    vi.spyOn(console, "error").mockImplementation(() => {});
    const onLoadMore = vi.fn(load);
    drawPage(first, "one", onLoadMore);
    for (const calls of [1, 2, 3]) {
      await frames(8);
      expect(onLoadMore).toHaveBeenCalledTimes(calls);
      await vi.advanceTimersByTimeAsync(9000);
      await frames(8);
      expect(onLoadMore).toHaveBeenCalledTimes(calls);
      await vi.advanceTimersByTimeAsync(1000);
    }
    document.body.replaceChildren();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(onLoadMore.mock.calls.length).toBeLessThanOrEqual(4);
  });

  it("don't wait for the retry of a failed one once the feed was loaded anew", async () => {
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
    const onLoadMore = vi.fn(async () => {});
    drawPage(first, "one", onLoadMore);
    await frames(8);
    expect(onLoadMore).toHaveBeenCalledTimes(1);
    drawPage(first, "two", onLoadMore);
    await frames(8);
    expect(onLoadMore).toHaveBeenCalledTimes(2);
    // The first page of a feed that has nothing new ends where it did before.
    drawPage(first, "one", onLoadMore);
    await frames(8);
    expect(onLoadMore).toHaveBeenCalledTimes(3);
  });
});
