/*
 * Checks how catch-up posts are sorted into categories, merged, grouped, ranked by link and put
 * into bins of time. `post` makes posts with rising ids and times, and `show` sends them through
 * the statistics and the arranging in the order the page uses. Most tests then compare short lists
 * of ids or counts. The picture test also needs a stored account and a preference, which it clears
 * when it ends.
 */
import type { mastodon } from "masto";
import { expect, onTestFinished, test, vi } from "vitest";
import { createStatus } from "../../core/state/testStatuses.ts";
import { setPreferences } from "../../core/storage/preferences.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import {
  arrangeCatchup,
  binByTime,
  type CatchupPost,
  type CatchupView,
  computeCatchupStats,
  FIRST_VIEW,
  findCategory,
} from "./catchupPosts.ts";

/**
 * Shared by all tests in the file, so ids and times keep rising from one test to the next.
 * Expectations therefore take ids from the posts they made and never from fixed numbers.
 */
let minute = 0;
function post(author: string, more: Partial<CatchupPost> = {}): CatchupPost {
  minute++;
  // Minutes beyond 59 run over into hours, so each post is one minute later than the one before.
  // `more` is spread last below and can replace this date.
  const createdAt = new Date(Date.UTC(2026, 0, 1, 0, minute)).toISOString();
  const counts = { favouritesCount: 0, reblogsCount: 0, repliesCount: 0 };
  return {
    ...createStatus(String(minute)),
    ...counts,
    createdAt,
    account: { id: author },
    ...more,
  } as CatchupPost;
}
const show = (posts: readonly CatchupPost[], view: Partial<CatchupView> = {}) =>
  arrangeCatchup(posts, computeCatchupStats(posts, true).categories, { ...FIRST_VIEW, ...view });

// Rows with two traits show which one wins: a warning filter beats a group, a group beats a boost,
// and a followed tag beats a reply. A blurring filter leaves the post original. The author is "a"
// in each row, so the last one replies to itself and counts as original, not as a reply.
test.each([
  ["filtered", { _filtered: { action: "warn", titles: [], titlesStr: "" }, group: {} }],
  ["original", { _filtered: { action: "blur", titles: [], titlesStr: "" } }],
  ["groups", { group: {}, reblog: createStatus("x") }],
  ["boosts", { reblog: createStatus("x") }],
  ["quotes", { quote: { state: "accepted", quotedStatus: createStatus("x") } as mastodon.v1.Quote }],
  ["followedTags", { _followedTags: ["tide"], inReplyToId: "1", inReplyToAccountId: "b" }],
  ["replies", { inReplyToId: "1", inReplyToAccountId: "b" }],
  ["original", { inReplyToId: "1", inReplyToAccountId: "a" }],
] as const)("a post among %s: %o", (category, more) => {
  expect(findCategory(post("a", more as Partial<CatchupPost>), true)).toBe(category);
});

test("a post that three people boosted stands there once, also when only boosts or one booster are asked for", () => {
  const reblog = createStatus("shared");
  // All three carry the same boosted post. The first also has a group, so its own category is
  // "groups", yet the line still has to turn up when only boosts are asked for, through b and c.
  const posts = [post("a", { reblog, group: {} }), post("b", { reblog }), post("c", { reblog }), post("c")];
  const all = show(posts);
  expect(all.lines.map(({ post, boosters }) => [post.account.id, boosters.map(({ id }) => id)])).toEqual([
    ["a", ["b", "c"]],
    ["c", []],
  ]);
  expect(show(posts, { selectedFilterCategory: "boosts" }).lines).toHaveLength(1);
  // The shared post, where c is one of the boosters, and the post that c wrote.
  expect(show(posts, { selectedAuthor: "c" }).lines).toHaveLength(2);
  // Merging lines takes nothing from the authors: c counts for the boost and for the own post, a
  // and b for one each.
  expect(all.authors.map(({ account, count }) => [account.id, count])).toEqual([
    ["c", 2],
    ["a", 1],
    ["b", 1],
  ]);
});

test("grouped by authors, who wrote most comes first", () => {
  const posts = [post("a"), post("b"), post("b")];
  const { lines } = show(posts, { groupBy: "account", sortOrder: "desc" });
  // Only the start of a later group is marked, so the very first line has false. Within b's group
  // the order is descending and the newer post comes first.
  expect(lines.map(({ post, isGroupStart }) => [post.account.id, post.id, isGroupStart])).toEqual([
    ["b", posts[2]?.id, false],
    ["b", posts[1]?.id, false],
    ["a", posts[0]?.id, true],
  ]);
});

test("links are ranked by how many people share them; the tail that one person shared is cut", () => {
  const withLink = (author: string, url: string) =>
    post(author, { card: { type: "link", url, image: "i.png" } as mastodon.v1.PreviewCard });
  // Eleven links, from 0 to 10, each shared by one person. The last is the one that b shares too.
  const singles = Array.from({ length: 11 }, (_, index) => withLink("a", `https://l.example/${index}`));
  const shared = [withLink("b", "https://l.example/10/"), withLink("b", "https://l.example/10")];
  // Three posts hold link 10, but two of them are by b, so `shared` is 2. The address with a slash
  // at its end counts as the same link, which leaves eleven links, cut to ten.
  const { links } = computeCatchupStats([...singles, ...shared], true);
  expect(links).toHaveLength(10);
  expect(links[0]).toMatchObject({ url: "https://l.example/10", shared: 2 });
});

const blur = { _filtered: { action: "blur", titles: [], titlesStr: "" } } as Partial<CatchupPost>;

test.each([
  ["nowhere without one", "default", [{ sensitive: true }, { spoilerText: "Storm" }], null],
  ["once without one", "default", [{ sensitive: true }, {}], "i.png"],
  ["for a reader who wants to see all", "show_all", [{ sensitive: true }], "i.png"],
  ["for that reader, but blurred by a filter", "show_all", [blur], null],
] as const)(
  "a link shared behind a warning counts, with its picture if shared %s",
  (_how, media, covers, image) => {
    localStorage.accounts = JSON.stringify([createAccount("me", "a.example")]);
    setPreferences({ "reading:expand:media": media });
    // Runs even when an expectation fails, so the preference of one row can't reach the next.
    onTestFinished(() => setPreferences({}));
    const card = { type: "link", url: "https://l.example/", image: "i.png" } as mastodon.v1.PreviewCard;
    const posts = covers.map((cover, index) => post(`sharer ${index}`, { card, ...cover }));
    const { links } = computeCatchupStats(posts, true);
    // The count includes each sharer, also those behind a warning; only the picture depends on the
    // covers and the preference.
    expect(links).toMatchObject([{ shared: covers.length, card: { image } }]);
  },
);

test("bins hold everything: one moment, none at all, and dates ahead of now", () => {
  // The four bins reach from the earliest time to `now`. From 0 to 10 each is 2.5 wide: 0 and 1
  // fall into the first, 10 into the last, and 99, which lies ahead of now, is held in the last
  // too.
  const sizes = (times: number[], now: number) =>
    binByTime(times, Number, 4, now).map(({ length }) => length);
  expect(sizes([], 10)).toEqual([0, 0, 0, 0]);
  expect(sizes([5, 5], 10)).toEqual([2, 0, 0, 0]);
  expect(sizes([0, 1, 10, 99], 10)).toEqual([2, 0, 0, 2]);
});

test("the text of each post is read once, however often the posts are sorted and grouped anew", () => {
  const posts = ["a", "b", "a"].map((author) => post(author));
  const readContent = vi.fn(() => "<p>Ferry at nine, <b>fog</b> until ten.</p>");
  // A getter in place of the plain value makes each reading of the text countable. Two rounds over
  // three posts must give 3 calls, not 6.
  for (const each of posts) Object.defineProperty(each, "content", { get: readContent });
  show(posts, { sortBy: "density" });
  show(posts, { sortBy: "density", groupBy: "account" });
  expect(readContent).toHaveBeenCalledTimes(posts.length);
});
