/*
 * Checks how replies become chains, in which order they stand, and which are hidden or dropped.
 * Threads are built from small fixtures, and a chain is written as the names of its posts, such as
 * "a/1 > c/1", so that order and depth show in one string.
 */
import { expect, it } from "vitest";
import type { LabelDecision, PostView } from "../../core/wire.ts";
import type { HydratedThread } from "../../dataLayer/derived.ts";
import { makePost, postUri } from "../../dataLayer/requests/fixture.ts";
import { buildReplyChains, getHiddenReplies, getReplyContext } from "./replyChains.ts";

const mainPost = makePost("author/main");

function reply(
  name: string,
  members: Partial<PostView> = {},
  replies: HydratedThread[] = [],
): HydratedThread {
  // The members replace those of the fixture as a whole: an author given here has to be complete,
  // which is why muted copies the original one.
  return { post: { ...makePost(name), ...members }, replies };
}
const nameOf = (post: PostView) => post.record.text;
const chainsOf = (replies: HydratedThread[], isAuthenticated = true) =>
  buildReplyChains(replies, { mainPost, isAuthenticated }).map((chain) => chain.map(nameOf).join(" > "));
const muted = (name: string) => {
  const { author } = makePost(name);
  return { author: { ...author, viewer: { muted: true } } };
};

it("puts what the reader has just sent first, then the author, then the most liked", () => {
  // Without the reader's like, b/1 drops from 9 to 8 and ties with c/1, which comes after it. So
  // d/1 leads with 9, and a/1 ends the list with 3, while author/1 and me/1 go ahead of them with
  // no likes at all.
  const replies = [
    reply("a/1", { likeCount: 3 }),
    reply("b/1", { likeCount: 9, viewer: { like: "at://did:plc:me/like/1" } }),
    reply("c/1", { likeCount: 8 }),
    reply("author/1", { likeCount: 0 }),
    reply("d/1", { likeCount: 9 }),
    reply("me/1", { likeCount: 0, viewer: { priorityReply: true } }),
  ];
  // The reader's own like counts for nothing, and equals keep the server's order.
  expect(chainsOf(replies)).toEqual(["me/1", "author/1", "d/1", "b/1", "c/1", "a/1"]);
});

it("follows the most liked answer that may be shown, and ends where none may", () => {
  // Here d/1 is muted and the only answer to c/1. The chain ends there and doesn't skip to e/1,
  // though that one isn't muted.
  const deep = reply("c/1", { likeCount: 1 }, [reply("d/1", muted("d/1"), [reply("e/1")])]);
  // The muted b/1 has the most likes, 5, but is sorted out before likes are compared, so c/1 wins
  // with 1.
  const replies = [reply("a/1", {}, [reply("b/1", { likeCount: 5, ...muted("b/1") }), reply("b/2"), deep])];
  expect(chainsOf(replies)).toEqual(["a/1 > c/1"]);
});

it("keeps replies out of sight that moderation sets aside, and nothing of blocked or missing ones", () => {
  // The same label is tried as content label and as badge: as content label "warn" hides the
  // reply, as badge it takes "hide" to do so.
  const contentLabel = { visibility: "warn" } as LabelDecision;
  const replies = [
    reply("muted/1", muted("muted/1"), [reply("a/1")]),
    reply("word/1", { viewer: { hasMutedWord: true } }),
    reply("label/1", { contentLabel }),
    reply("ignored/1", { contentLabel: { ...contentLabel, visibility: "ignore" } }),
    reply("badge/1", { badgeLabels: [{ ...contentLabel, visibility: "hide" }] }),
    reply("shown/1", { badgeLabels: [contentLabel] }),
    reply("between/1", { isBlockedReply: true }),
    reply("aside/1", { isHidden: true }),
    {
      post: {
        $type: "app.bsky.feed.defs#blockedPost",
        uri: postUri("x/1"),
        blocked: true,
        author: { did: "x" },
      },
    },
    { $type: "app.bsky.feed.defs#notFoundPost", uri: postUri("x/2"), notFound: true },
  ] satisfies HydratedThread[];
  // The answer a/1 is missing although nothing is wrong with it, because the muted reply above it
  // starts no chain.
  expect(chainsOf(replies)).toEqual(["ignored/1", "shown/1"]);
  // Only direct replies are listed, in the order of the input; the blocked and the missing one
  // have no post to show.
  expect(getHiddenReplies(replies).map(({ post }) => nameOf(post))).toEqual([
    "muted/1",
    "word/1",
    "label/1",
    "badge/1",
    "between/1",
    "aside/1",
  ]);
});

it("leaves out, for visitors, who wants to be read by signed-in people only", () => {
  const label = {
    val: "!no-unauthenticated",
    src: "did:plc:a",
    uri: "did:plc:a",
    cts: "2026-01-01T00:00:00Z",
  };
  const { author } = makePost("a/1");
  const replies = [reply("a/1", { author: { ...author, labels: [label] } }), reply("b/1")];
  // The same replies go through twice, so the difference comes from being signed in alone.
  expect(chainsOf(replies, false)).toEqual(["b/1"]);
  expect(chainsOf(replies)).toEqual(["a/1", "b/1"]);
});

it("joins the posts of a chain by lines, and draws none for a single one", () => {
  const contexts = [1, 2, 3].map((length) =>
    Array.from({ length }, (_, position) => getReplyContext(position, length)),
  );
  // Only posts between the first and the last are "parent", so it takes three posts to get one.
  expect(contexts).toEqual([[null], ["root", "reply"], ["root", "parent", "reply"]]);
});
