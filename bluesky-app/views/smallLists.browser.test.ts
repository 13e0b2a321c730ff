/*
 * Runs screens that show one list each in a real browser, with api functions that the tests
 * supply. The first test follows the two tabs of a hashtag, the table puts five screens through
 * the same steps, and the last one has the post itself missing. `openScreen` builds each page and
 * plays the router's part through `show` and `hide`. The open screen is kept in `screen`, so that
 * the cleanup can hide it even when a test fails halfway.
 */
import "../styles/base.css";
import "../styles/feed.css";
import "../styles/layout.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { createRefusal, makePost } from "../dataLayer/requests/fixture.ts";
import { frames, makeAccount } from "../ui/testKit.ts";
import type { Screen } from "../viewContext.ts";
import { hashtagView } from "./feeds/hashtag.view.ts";
import { postLikesView } from "./postThread/postLikes.view.ts";
import { postQuotesView } from "./postThread/postQuotes.view.ts";
import { profileFollowersView } from "./profile/profileFollowers.view.ts";
import { profileKnownFollowersView } from "./profile/profileKnownFollowers.view.ts";
import { settingsBlockedAccountsView } from "./settings/settingsBlockedAccounts.view.ts";
import { openScreen, type ShownScreen } from "./shared/screenTestKit.ts";

let screen: ShownScreen | undefined;
beforeEach(() => {
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(() => {
  // Hidden while its root is still in the document; the body is emptied only afterwards. Nothing
  // is there to hide if the very first opening failed.
  screen?.hide();
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

test("each tab of a hashtag keeps its place, however short the other one is", async () => {
  await page.viewport(600, 500);
  // "top" gets 40 posts and the other order 3, so the second tab is far too short for the first
  // one's place. Without a cursor there is no next page to ask for.
  const searchPosts = vi.fn(async (_query: string, { sort }: { sort: string }) => ({
    posts: Array.from({ length: sort === "top" ? 40 : 3 }, (_, index) => makePost(`${sort}/${index}`)),
    cursor: null,
  }));
  screen = await openScreen(hashtagView, { api: { searchPosts }, params: { tag: "birds" } });
  await expect.poll(() => document.querySelectorAll(".feed-item").length).toBe(40);
  window.scrollTo(0, 1500);
  const openTab = async (name: string) => {
    await userEvent.click(page.getByRole("tab", { name }));
    await frames(3);
  };
  await frames(10);
  // Not the offset: posts above may take their final height at any time, and the browser then moves the page itself.
  const findPostOnView = () => document.elementFromPoint(300, 250)?.closest(".feed-item");
  // The very element is remembered, so the later `toBe(post)` also fails if the tab's posts were
  // drawn anew.
  const post = findPostOnView();
  expect(post).toBeTruthy();
  await openTab("Latest");
  // 40 + 3: the posts of the tab that was left stay in the document.
  await expect.poll(() => document.querySelectorAll(".feed-item").length).toBe(43);
  expect(window.scrollY).toBe(0);
  await openTab("Top");
  await expect.poll(findPostOnView).toBe(post);
  // One search for each tab; coming back to "Top" asks for nothing.
  expect(searchPosts).toHaveBeenCalledTimes(2);
});

/**
 * The counts are chosen for how they are written: 12345 becomes "12,345 followers", 1500 likes
 * "1.5K likes", and a single quote has to read "1 quote".
 */
const account = makeAccount("a", { followersCount: 12345 });
const post = { ...makePost("a/1"), likeCount: 1500, quoteCount: 1 };
const thread = { $type: "app.bsky.feed.defs#threadViewPost", post, replies: [] };
/**
 * What the screens ask for besides their list. Each case adds its own operation to these.
 */
const loaded = {
  getProfile: async () => account,
  getPostThread: async () => thread,
  getPostThreadOther: async () => [],
  getPosts: async () => [],
};

// `answer` is an empty list in every case, so `texts` holds the note for an empty list next to the
// heading or count, which comes from the post or account. `error` is what a refused request must
// show, and it also names the test.
test.each<{ screen: Screen; operation: string; answer: object; texts: string[]; error: string }>([
  {
    screen: postLikesView,
    operation: "getLikes",
    answer: { likes: [] },
    texts: ["Liked by", "1.5K likes", "No likes yet."],
    error: "Error loading likes",
  },
  {
    screen: postQuotesView,
    operation: "getQuotes",
    answer: { posts: [] },
    texts: ["Quotes", "1 quote", "No quotes yet."],
    error: "Error loading quotes",
  },
  {
    screen: profileFollowersView,
    operation: "getFollowers",
    answer: { followers: [] },
    texts: ["12,345 followers", "No followers yet."],
    error: "Error loading followers",
  },
  {
    screen: profileKnownFollowersView,
    operation: "getKnownFollowers",
    answer: { followers: [] },
    texts: ["Followers you know", "You don't follow anyone who follows @a.example."],
    error: "Error loading followers you know",
  },
  {
    screen: settingsBlockedAccountsView,
    operation: "getBlocks",
    answer: { blocks: [] },
    texts: ["Blocked accounts", "You haven't blocked any accounts."],
    error: "Error loading blocked accounts",
  },
])("$error, or what there is; the way back asks for nothing", async (list) => {
  const load = vi.fn(async () => list.answer);
  // `operation` comes after the shared answers and wins over them, so the same screen can be
  // opened once with a list and once with a refusal.
  const open = (operation: unknown) =>
    openScreen(list.screen, {
      api: { ...loaded, [list.operation]: operation },
      params: { handleOrDid: "did:plc:a", rkey: "1" },
    });
  screen = await open(load);
  // The page's name is also read out, beside the page.
  const shown = page.elementLocator(screen.root);
  // Exact, because "Quotes" would otherwise be found in "No quotes yet." as well, and a locator
  // that matches several elements fails.
  for (const text of list.texts) await expect.element(shown.getByText(text, { exact: true })).toBeVisible();
  screen.hide();
  screen.show("restore");
  // Gives a mistaken second request the time to start; the count would otherwise be checked too
  // early.
  await frames();
  expect(load).toHaveBeenCalledTimes(1);
  // The cleanup knows only the latest screen, so this one is hidden before `screen` is assigned
  // again.
  screen.hide();
  screen = await open(async () => {
    throw createRefusal(500);
  });
  await expect.element(page.getByText(list.error)).toBeVisible();
});

// The list of likes loads well and is empty here, while the post is refused. The screen must go by
// the post and not claim that nobody liked it.
test("a post that isn't there has not merely no likes", async () => {
  const getPostThread = () => Promise.reject(createRefusal(400, { error: "NotFound" }));
  screen = await openScreen(postLikesView, {
    api: { ...loaded, getPostThread, getLikes: async () => ({ likes: [] }) },
    params: { handleOrDid: "did:plc:a", rkey: "1" },
  });
  // Waiting for this text comes first: the check below would also pass on a page that has drawn
  // nothing yet.
  await expect.element(page.getByText("Post not found")).toBeVisible();
  expect(document.body.textContent).not.toContain("No likes yet.");
});
