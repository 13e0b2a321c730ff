/*
 * Draws the feed template in a browser, repeatedly into one root, to check which posts are drawn
 * again after a change. Posts whose text is a counting getter make each drawing visible. A second
 * test feeds it a post that cannot be drawn.
 */
import { render } from "lit-html";
import { expect, it, vi } from "vitest";
import { makePost } from "../dataLayer/requests/fixture.ts";
import type { FeedViewPost, PostView } from "../wire.ts";
import { type PostFeedOptions, postFeedTemplate } from "./postFeed.ts";
import { makePluginService } from "./testKit.ts";

/** Counts how often its text is asked for, which every drawing does. */
function makeCountedPost(name: string): { post: PostView; countDrawings: () => number } {
  const post = makePost(name);
  const readText = vi.fn(() => name);
  // The getter sits on a copy of the record, and the post keeps that copy by reference, so reading
  // record.text is what raises the count.
  const record = Object.defineProperty({ ...post.record }, "text", { get: readText, enumerable: true });
  return { post: { ...post, record }, countDrawings: () => readText.mock.calls.length };
}
function draw(feed: FeedViewPost[], options: Partial<PostFeedOptions> = {}): HTMLElement {
  // Using the same root again lets lit-html update its earlier drawing; a fresh root would draw
  // every post anew.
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
  // Taken as a base because one drawing may read the text more than once.
  const before = [a.countDrawings(), b.countDrawings()];
  // A new post object around the same record: the change is visible, and the old counter still
  // applies.
  const liked = { ...b.post, likeCount: 7 };
  const root = draw([first, { post: liked }]);
  expect(a.countDrawings()).toBe(before[0]);
  expect(root.querySelectorAll(".like-button")[1]?.textContent?.trim()).toBe("7");
  // What is asked for of all posts reaches all.
  draw([first, { post: liked }], { hiddenPostUris: [a.post.uri] });
  expect(root.textContent).toContain("Thank you for your feedback!");
});

it("gives way to an error when a post cannot be drawn", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Any read of a field of author now throws.
  const broken = { ...makePost("a/1"), author: undefined as unknown as PostView["author"] };
  expect(draw([{ post: makePost("b/1") }, { post: broken }]).textContent).toContain("Error loading posts");
});
