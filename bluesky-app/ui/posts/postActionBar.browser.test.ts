/*
 * Checks the buttons below a post and the menus they open, in a real browser because layout, focus
 * and dialogs matter. draw renders the bar into one shared place with a mock for each action; the
 * tests then click, pick menu items by their label and look at what the mocks received. Drawing
 * twice in a test updates the same place, as when a list shows another post there. Menus are
 * looked for in the whole document, not inside that place.
 */
import { render } from "lit-html";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/bottom-sheet.css";
import "../../styles/menus-modals.css";
import "../../styles/post.css";
import type { PostView } from "../../core/wire.ts";
import { makePost } from "../../dataLayer/requests/fixture.ts";
import type { PluginMenuItem } from "../drawing/collaborators.ts";
import { SignInModal } from "../modals/signInModal.ts";
import { frames, makeAccount, makePluginService } from "../testKit.ts";
import { type PostActionBarOptions, postActionBarTemplate } from "./postActionBar.ts";

const place = document.createElement("div");
const me = makeAccount("me");
/**
 * Shared by all tests, so their recorded calls are reset after each one.
 */
const actions = {
  onClickReply: vi.fn(),
  onClickRepost: vi.fn(),
  onClickQuotePost: vi.fn(),
  onClickLike: vi.fn(),
  onClickBookmark: vi.fn(),
  onClickHidePost: vi.fn(),
  onClickMute: vi.fn(),
  onClickBlock: vi.fn(),
  onClickPin: vi.fn(),
  onClickDelete: vi.fn(),
  onClickReport: vi.fn(),
  onClickShowMore: vi.fn(),
  onClickShowLess: vi.fn(),
};

/**
 * The options come last and so win over the mocks and defaults. The returned post is the one given
 * to the bar, for comparing with the arguments of an action.
 */
function draw(members: Partial<PostView> = {}, options: Partial<PostActionBarOptions> = {}): PostView {
  const post = makePost("a/1", members);
  const bar = postActionBarTemplate({
    post,
    isAuthenticated: true,
    currentUser: me,
    isUserPost: false,
    pluginService: makePluginService(),
    ...actions,
    ...options,
  });
  render(bar, place);
  return post;
}
const find = (selector: string) => place.querySelector<HTMLElement>(selector);
const getItems = () => [...document.querySelectorAll<HTMLElement>("context-menu-item")];
const getLabels = () => getItems().map(({ textContent }) => textContent?.trim());
/**
 * One inner array for each group, so a test sees where the menu is divided as well as what it
 * holds.
 */
const getGroups = () =>
  [...document.querySelectorAll("context-menu-item-group")].map((group) =>
    [...group.querySelectorAll("context-menu-item")].map(({ textContent }) => textContent?.trim()),
  );

async function openMenu(button: "more" | "repost" | "share"): Promise<void> {
  // A menu left open from before would satisfy the wait below at once, and the test would read the
  // wrong items.
  for (const menu of document.querySelectorAll("context-menu")) menu.remove();
  find(`.${button}-button`)?.click();
  await vi.waitFor(() => expect(document.querySelector("context-menu dialog[open]")).not.toBeNull());
}
async function choose(label: string): Promise<void> {
  // Exact, because "Mute account" would otherwise also match "Unmute account".
  await userEvent.click(page.getByText(label, { exact: true }));
  await vi.waitFor(() => expect(document.querySelector("context-menu")).toBeNull());
}

beforeEach(async () => {
  // Set anew each time, since the width test leaves a narrow window behind.
  await page.viewport(1280, 800);
  document.body.append(place);
});
afterEach(() => {
  // Lets lit-html clear its own content; the place is used again and has to stay in step with what
  // lit-html remembers of it.
  render(null, place);
  document.body.replaceChildren();
  // Done here and not at the end of the one test with fake timers, so that a failure in it cannot
  // stop the clock for the tests after it.
  vi.useRealTimers();
  vi.restoreAllMocks();
  for (const action of Object.values(actions)) action.mockReset();
});

test.each([320, 360, 390])("at %i px no count lies over the next icon", async (width) => {
  await page.viewport(width, 600);
  // Beside the author's picture.
  place.style.width = `${width - 84}px`;
  // Counts of several digits, to make the row as tight as it may get in practice.
  draw({ replyCount: 1500, repostCount: 9900, likeCount: 123_456 });
  const parts = [...place.querySelectorAll(".post-action svg, .post-action-count")].map((part) =>
    part.getBoundingClientRect(),
  );
  // Icons and counts in document order, each compared with the one before it; the first has none.
  // Two parts share a line when the top of the later one lies above the bottom of the earlier one,
  // and then it must begin at or beyond its right edge.
  for (const [index, { left, top }] of parts.entries()) {
    const before = parts[index - 1];
    // A bar without room goes on below.
    if (before && top < before.bottom) expect(left).toBeGreaterThanOrEqual(before.right);
  }
  place.style.width = "";
});

test("shows counts only when there is something to count, and what the reader has done", () => {
  const getCounts = () =>
    [...place.querySelectorAll(".reply-button, .repost-button, .like-button")].map((button) =>
      button.textContent?.trim(),
    );
  draw({ replyCount: 0, repostCount: 3, likeCount: 1290 });
  // 1290 is cut to 1.2K, where rounding would give 1.3K. A count of zero leaves the button without
  // text.
  expect(getCounts()).toEqual(["", "3", "1.2K"]);
  draw({ repostCount: 3, quoteCount: 2, viewer: { repost: "at://r", like: "at://l", bookmarked: true } });
  // The repost button adds quotes to reposts: 3 and 2 make 5.
  expect(getCounts()).toEqual(["", "5", ""]);
  expect(find(".repost-button")?.classList).toContain("reposted");
});

test("undoes what is done already", async () => {
  const post = draw({ viewer: { like: "at://l", bookmarked: true, repost: "at://r" } });
  find(".like-button")?.click();
  // The second argument is the wanted state, so false asks to take the like back.
  expect(actions.onClickLike).toHaveBeenCalledWith(post, false);
  find(".bookmark-button")?.click();
  expect(actions.onClickBookmark).toHaveBeenCalledWith(post, false);
  await openMenu("repost");
  expect(getLabels()).toEqual(["Undo repost", "Quote post"]);
  await choose("Undo repost");
  expect(actions.onClickRepost).toHaveBeenCalledWith(post, false);
});

// From the button's side this looks like a successful like: it was clicked, and the next drawing
// makes it active. Only the post differs.
test("a like of one post does not make the next one in its place ripple", async () => {
  draw();
  find(".like-button")?.click();
  const next = makePost("b/2", { viewer: { like: "at://l" } });
  draw(next);
  // The class could be added a frame later, so the check waits for that.
  await frames();
  expect(find(".like-button")?.classList).toContain("active");
  expect(find(".like-button")?.classList).not.toContain("animating");
});

test("asks visitors to sign in, and still lets them share and read the menu", async () => {
  // Replaced so that no real dialog opens over the buttons that are still to be clicked.
  const askToSignIn = vi.spyOn(SignInModal, "open").mockReturnValue(undefined as never);
  draw({}, { isAuthenticated: false, currentUser: null });
  for (const [position, button] of ["reply", "repost", "like", "bookmark"].entries()) {
    find(`.${button}-button`)?.click();
    // The running total rises by one with each button: 1 after reply, 4 after bookmark.
    await vi.waitFor(() => expect(askToSignIn).toHaveBeenCalledTimes(position + 1));
  }
  for (const action of Object.values(actions)) expect(action).not.toHaveBeenCalled();
  await openMenu("share");
  // The first entry names a place to open the post in, which the test leaves open.
  expect(getLabels()).toEqual([expect.stringMatching(/^Open in /), "Copy link to post"]);
  await openMenu("more");
  expect(getLabels()).toEqual(["Translate", "Copy post text"]);
  // The author's own label asks that visitors see nothing of the account. The menu still opens for
  // them, but without entries.
  const labels = [{ src: "did:plc:a", uri: "did:plc:a", val: "!no-unauthenticated", cts: "" }];
  draw({ author: makeAccount("a", { labels }) }, { isAuthenticated: false, currentUser: null });
  await openMenu("more");
  expect(getLabels()).toEqual([]);
});

test("a post that may not be quoted or answered says so and takes no click", async () => {
  draw({ viewer: { embeddingDisabled: true, replyDisabled: true } });
  expect(find(".reply-button")).toHaveProperty("disabled", true);
  await openMenu("repost");
  const quote = getItems()[1];
  expect(quote?.textContent?.trim()).toBe("Quote posts disabled");
  // Also beside its button.
  quote?.click();
  quote?.querySelector("button")?.click();
  expect(actions.onClickQuotePost).not.toHaveBeenCalled();
});

test("the menu of a post holds what fits its author and its reader", async () => {
  const text = ["Translate", "Copy post text"];
  const author = (viewer: object) => ({ author: makeAccount("a", { viewer }) }) as Partial<PostView>;
  const reply = { parent: "a/0" } as Partial<PostView>;
  // Each case holds the post's members, the bar's options and the expected groups. They show that
  // a post already hidden offers no hiding, that a reply is called a reply, and that the reader's
  // own reply cannot be pinned.
  const cases: [Partial<PostView>, Partial<PostActionBarOptions>, string[][]][] = [
    [{}, {}, [text, ["Hide post for me"], ["Mute account", "Block account", "Report post"]]],
    [
      { ...reply, ...author({ muted: true, blocking: "at://b" }) },
      { enableFeedFeedback: true },
      [
        text,
        ["Show more like this", "Show less like this"],
        ["Hide reply for me"],
        ["Unmute account", "Unblock account", "Report post"],
      ],
    ],
    [{ viewer: { isHidden: true } }, {}, [text, ["Mute account", "Block account", "Report post"]]],
    [{}, { isUserPost: true }, [["Pin to your profile"], text, ["Delete post"]]],
    [reply, { isUserPost: true }, [text, ["Delete post"]]],
  ];
  for (const [members, options, groups] of cases) {
    draw(members, options);
    await openMenu("more");
    expect(getGroups()).toEqual(groups);
  }
  const { uri } = makePost("a/1");
  // The pinned post has the same URI as the drawn one, which turns the entry into "Unpin" and the
  // argument into false.
  const post = draw({}, { isUserPost: true, currentUser: { ...me, pinnedPost: { uri, cid: "c" } } });
  await openMenu("more");
  await choose("Unpin from your profile");
  expect(actions.onClickPin).toHaveBeenCalledWith(post, false);
});

/**
 * The default mock is made anew for each call, so two items do not share one unless a test passes
 * it in.
 */
const makeItem = (pluginId: string, title: string, invoke = vi.fn()): PluginMenuItem => ({
  pluginId,
  title,
  iconElement: null,
  invoke,
});

test("plugins add a group each", async () => {
  const invoke = vi.fn();
  // The items of plugin a stand on both sides of b's, yet they end up in one group, placed where a
  // first appeared.
  const items = [makeItem("a", "One", invoke), makeItem("b", "Two"), makeItem("a", "Three")];
  draw({}, { pluginService: makePluginService({ getPostContextMenuItems: async () => items }) });
  await openMenu("more");
  // The groups of the plugins come after the built-in ones, so the last two are theirs.
  expect(getGroups().slice(-2)).toEqual([["One", "Three"], ["Two"]]);
  await choose("One");
  expect(invoke).toHaveBeenCalledOnce();
});

test("a plugin that never answers takes nothing away, and no menu opens over what the reader does by then", async () => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // A promise that never settles, so only the bar's own time limit can end the wait.
  const getPostContextMenuItems = vi.fn(() => new Promise<never>(() => {}));
  draw({}, { pluginService: makePluginService({ getPostContextMenuItems }) });
  find(".more-button")?.click();
  await vi.waitFor(() => expect(getPostContextMenuItems).toHaveBeenCalled());
  // Long enough for that limit to pass; the menu then opens with the built-in entries.
  await vi.advanceTimersByTimeAsync(3000);
  expect(getLabels()).toContain("Report post");
  document.querySelector("context-menu")?.remove();
  find(".more-button")?.click();
  await vi.waitFor(() => expect(getPostContextMenuItems).toHaveBeenCalledTimes(2));
  // The button disappears while the plugin is being waited for, so there is nothing left for a
  // menu to belong to.
  place.hidden = true;
  await vi.advanceTimersByTimeAsync(3000);
  place.hidden = false;
  expect(document.querySelector("context-menu")).toBeNull();
  find(".more-button")?.focus();
  find(".more-button")?.click();
  await vi.waitFor(() => expect(getPostContextMenuItems).toHaveBeenCalledTimes(3));
  document.body.append(document.createElement("textarea"));
  // This time the button stays, but the reader has moved on to a text field, and a menu would take
  // the focus from it.
  document.querySelector("textarea")?.focus();
  await vi.advanceTimersByTimeAsync(3000);
  expect(document.querySelector("context-menu")).toBeNull();
});

test("a menu opened with the keyboard stands below its button", async () => {
  draw();
  find(".share-button")?.focus();
  // Enter clicks the focused button without a pointer position, so the menu has to take its place
  // from the button.
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(document.querySelector("context-menu dialog")).not.toBeNull());
  const button = find(".share-button")?.getBoundingClientRect();
  const menu = document.querySelector("context-menu dialog")?.getBoundingClientRect();
  // With 0 digits the two edges may differ by less than half a pixel.
  expect(menu?.top).toBeCloseTo(button?.bottom ?? 0, 0);
});

test("says that a text was copied only when it was, with its links written out", async () => {
  const write = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  const uri = "https://news.example/a/long/address";
  // The facet counts UTF-8 bytes, not characters. "See " takes 4, and "news.example/a…" takes 17,
  // since the ellipsis alone needs 3, so the link runs from 4 to 21. The copied text holds the
  // full address in place of the shortened one.
  const record = {
    ...makePost("a/1").record,
    text: "See news.example/a…",
    facets: [
      {
        index: { byteStart: 4, byteEnd: 21 },
        features: [{ $type: "app.bsky.richtext.facet#link", uri }],
      },
    ],
  } as PostView["record"];
  draw({ record });
  await openMenu("more");
  await choose("Copy post text");
  expect(write).toHaveBeenCalledWith(`See ${uri}`);
  await expect.element(page.getByText("Post text copied to clipboard")).toBeVisible();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // The clipboard now refuses, as a browser does without permission.
  write.mockRejectedValue(new Error("refused"));
  await openMenu("share");
  await choose("Copy link to post");
  await expect.element(page.getByText("Failed to copy")).toBeVisible();
  // A message shown before the write had finished would still be found here beside the failure.
  expect(document.body.textContent).not.toContain("Link copied to clipboard");
});
