import { expect, test } from "vitest";
import type { StoredStatus } from "../../core/state/states.ts";
import { createStatus } from "../../core/state/testStatuses.ts";
import { buildThread, filterByVersion, postWeight } from "./buildThread.ts";
import { joinAnswers, keepBranch } from "./keepBranch.ts";

/** A post by "a", "b" … that answers a post of somebody. */
function post(id: number, author: string, parent?: number, parentAuthor?: string) {
  return createStatus(String(id), {
    account: { id: author },
    createdAt: new Date(id * 1000).toISOString(),
    inReplyToId: parent ? String(parent) : null,
    inReplyToAccountId: parentAuthor ?? null,
    repliesCount: 0,
  } as object) as StoredStatus;
}

const show = ({ entries }: ReturnType<typeof buildThread>) =>
  entries.map(
    ({ id, kind, replies }) => `${kind} ${id}${replies ? ` (${replies.map((one) => one.id)})` : ""}`,
  );

test("missing parents leave a gap where they belong", () => {
  const built = buildThread(post(5, "a", 4, "x"), { ancestors: [post(3, "b", 2, "y")], descendants: [] });
  expect(show(built)).toEqual(["ghost 2", "ancestor 3", "ghost 4", "hero 5"]);
});

test("posts above that were written within one second stand in the order of the thread", () => {
  const createdAt = new Date(0).toISOString();
  const [first, second, hero] = [post(1, "a"), post(2, "a", 1, "a"), post(3, "a", 2, "a")].map((one) => ({
    ...one,
    createdAt,
  })) as [StoredStatus, StoredStatus, StoredStatus];
  const context = keepBranch(hero, { ancestors: [first, second], descendants: [] });
  expect(show(buildThread(hero, context))).toEqual(["ancestor 1", "ancestor 2", "hero 3"]);
});

test("the author's own replies come first; what hangs on nothing isn't shown", () => {
  const descendants = [
    post(2, "b", 1, "a"),
    post(3, "a", 1, "a"),
    post(4, "c", 2, "b"),
    post(5, "c", 4, "c"),
    post(6, "d", 99, "x"),
  ];
  const built = buildThread(post(1, "a"), { ancestors: [], descendants });
  expect(show(built)).toEqual(["hero 1", "descendant 3", "descendant 2 (4)", "descendant 5"]);
  expect([built.ownCount, built.hasLostReplies]).toEqual([1, true]);
  const whole = buildThread(post(1, "a"), { ancestors: [], descendants: descendants.slice(0, -1) });
  expect(whole.hasLostReplies).toBe(false);
});

test("two people who answer each other thousands of times don't end the thread; what lies deep has a link", () => {
  const chain = Array.from({ length: 20_000 }, (_, i) =>
    post(i + 2, i % 2 ? "b" : "c", i + 1, i % 2 ? "c" : "b"),
  );
  const built = buildThread(post(1, "a"), {
    ancestors: [],
    descendants: [...chain, post(30_000, "d", 1, "a")],
  });
  expect(show(built)).toEqual(["hero 1", "descendant 2 (3)", "descendant 30000"]);
  expect(built.hasLostReplies).toBe(false);
  let [reply] = built.entries[1]?.replies ?? [];
  while (reply?.replies?.[0]) [reply] = reply.replies;
  expect([reply?.level, reply?.repliesCount]).toEqual([100, 1]);
});

test("a post that an edit has given another id keeps its answers", () => {
  const hero = { ...post(1, "a"), editedAt: new Date(9000).toISOString() };
  const descendants = joinAnswers(hero, [post(2, "b", 77, "a"), post(3, "c", 2, "b"), post(4, "d", 99, "x")]);
  expect(show(buildThread(hero, { ancestors: [], descendants }))).toEqual(["hero 1", "descendant 2 (3)"]);
});

test("a card weighs only where nothing else is attached", () => {
  const text = { content: "a".repeat(140), card: { url: "x" } };
  expect(postWeight(createStatus("1", text as object))).toBe(1.5);
  expect(postWeight(createStatus("1", { ...text, mediaAttachments: [{}, {}] } as object))).toBe(2);
});

test("an old version shows the replies of its time", () => {
  const versions = [{ createdAt: new Date(3000).toISOString() }, { createdAt: new Date(0).toISOString() }];
  const replies = [post(1, "b"), post(4, "b")];
  expect(filterByVersion(replies, versions, 1).map(({ id }) => id)).toEqual(["1"]);
  expect(filterByVersion(replies, versions, 0).map(({ id }) => id)).toEqual(["4"]);
});
