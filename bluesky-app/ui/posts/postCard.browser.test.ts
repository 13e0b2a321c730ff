/*
 * Checks in a real browser how posts are drawn in a list and as the focused post: tombstones,
 * warnings, labels, counts, thread lines and menu actions. The tests draw into one shared holder
 * with draw or drawLarge, then read text, attributes and visibility back from the DOM. Drawing
 * twice into the same holder is deliberate, since several tests ask what survives an update.
 * Navigation goes to a mocked router, which is cleared before each test, as is the page body.
 */
import { render } from "lit-html";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import "../../styles/base.css";
import "../../styles/post.css";
import { GLOBAL_LABELS } from "../../core/dataHelpers.ts";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import type { Router } from "../../core/router.ts";
import type { LabelDecision, LabelerView, Post, PostView } from "../../core/wire.ts";
import { makePost } from "../../dataLayer/requests/fixture.ts";
import { interceptLinks } from "../../startup/linkInterception.ts";
import type { PostActions } from "../drawing/collaborators.ts";
import { frames, makeAccount, makePluginService } from "../testKit.ts";
import { type LargePostOptions, largePostTemplate } from "./largePost.ts";
import { type SmallPostOptions, smallPostTemplate } from "./postCard.ts";

/**
 * Lives as long as the module, because lit-html keeps its rendering state on the container. The
 * setup before each test puts it back into the body.
 */
const holder = document.createElement("div");
scrollLocks.setContainerProvider(() => holder);
const go = vi.fn(async () => {});
/**
 * Only paths under "/profile/" count as routes of the app. The cast covers the router members that
 * these tests leave out.
 */
const router = { go, hasRoute: (path: string) => path.startsWith("/profile/") } as unknown as Router;
// Called once for the module and not per test, so that a click on a link is not handled several
// times over.
interceptLinks(router);

const me = makeAccount("me");
/** What stands in for the handler while nobody is signed in. */
const guard = new Proxy(
  {},
  {
    // Any property read throws, even one made with optional chaining, since the proxy itself is
    // neither null nor undefined. A drawing that touches the handler too early therefore fails its
    // test.
    get: () => {
      throw new Error("read without an account");
    },
  },
) as PostActions;

const labeler = { creator: makeAccount("watch"), uri: "at://did:plc:watch/x/self" } as unknown as LabelerView;
/**
 * The overrides are spread last and replace whole members: passing a label drops the default src,
 * uri, val and cts together. The subject is either a post's URI or an author's DID, which decides
 * whether the warning speaks of the account.
 */
function makeLabel(name: string, subject: string, members: Partial<LabelDecision> = {}): LabelDecision {
  return {
    visibility: "warn",
    label: { src: labeler.creator.did, uri: subject, val: name, cts: "" },
    labelDefinition: { identifier: name, blurs: "content", severity: "alert", locales: [] },
    labeler,
    ...members,
  };
}

/**
 * Options come after the defaults, so a test can sign the reader out or replace the account. The
 * plugin service is new at each call, also when the same post is drawn again.
 */
function draw(post: Post, options: Partial<SmallPostOptions> = {}): void {
  const surroundings = { isAuthenticated: true, currentUser: me, pluginService: makePluginService() };
  render(smallPostTemplate({ ...surroundings, post, ...options }), holder);
}
function drawLarge(post: Post, options: Partial<LargePostOptions> = {}): void {
  const surroundings = { isAuthenticated: true, currentUser: me, pluginService: makePluginService() };
  render(largePostTemplate({ ...surroundings, post, ...options }), holder);
}
const query = <Found extends HTMLElement>(selector: string) => holder.querySelector<Found>(selector);
/**
 * Runs of whitespace collapse to one space, so line breaks inside the templates do not matter. A
 * missing element gives undefined, which getWarning turns into "none".
 */
const getText = (selector: string) => query(selector)?.textContent?.replace(/\s+/g, " ").trim();
const getWarning = () => getText("moderation-warning .disclosure-label") ?? "none";

// Replacing the body's children also removes menus and modals that an earlier test left outside
// the holder.
beforeEach(() => {
  window.router = router;
  go.mockClear();
  document.body.replaceChildren(holder);
});
// Empties the holder through lit-html and not by hand, so that its rendering state stays in step
// with the DOM and no element is carried over into the next test.
afterEach(() => render("", holder));

const { uri } = makePost("a/1");
/**
 * Each entry has just the members that mark its kind, without author or record. A drawing that
 * read those before checking the kind would throw.
 */
const tombstones: [Post, string][] = [
  [{ $type: "app.bsky.feed.defs#blockedPost", uri, blocked: true } as Post, "Blocked"],
  [{ $type: "app.bsky.feed.defs#notFoundPost", uri, notFound: true } as Post, "Post not found"],
  [{ $type: "__unavailablePost", uri } as Post, "Post unavailable"],
];
test.each(tombstones)("of %o nothing is drawn but a word", (post, text) => {
  for (const drawPost of [draw, drawLarge]) {
    drawPost(post);
    expect(holder.textContent?.trim()).toBe(text);
    // A tombstone must offer no way in: neither a link nor a button, nor the card that acts as a
    // link.
    expect(query("a, button, container-link")).toBeNull();
  }
});

test("signed out, every drawing does without the handler, and shy authors keep their words to themselves", async () => {
  const signedOut = { isAuthenticated: false, currentUser: null, postInteractionHandler: guard };
  const post = makePost("a/1");
  // These two drawings need no assertion: the guard throws if the handler is read while drawing.
  draw(post, signedOut);
  drawLarge(post, signedOut);
  const labels = [{ src: "did:plc:a", uri: "did:plc:a", val: "!no-unauthenticated", cts: "" }];
  // The label sits on the author, not on the post, and its src is the made-up "did:plc:a".
  const shy = { ...post, author: { ...post.author, labels } };
  draw(shy, signedOut);
  await frames();
  // In a list only the body is withheld, while handle and action bar stay. The focused post below
  // is replaced as a whole.
  expect(getText(".post-body")).toBe("Sign-in required");
  expect(getText(".post-author-handle")).toBe("@a.example");
  expect(query(".post-action-bar")).not.toBeNull();
  drawLarge(shy, signedOut);
  expect(holder.textContent?.trim()).toBe("Post unavailable");
});

test("a text is in its own language, not in that of the buttons around it", async () => {
  const post = makePost("a/1");
  // One declared language is used as it stands. With two there is no telling which one the text is
  // in, so neither may be claimed.
  for (const [langs, expected] of [
    [["ja"], "ja"],
    [["de", "ja"], ""],
  ] as const) {
    draw({ ...post, record: { ...post.record, langs: [...langs] } });
    await frames();
    // The nearest ancestor with a lang attribute is what counts for the text, so a value set
    // further out would not pass unnoticed.
    expect(query(".rich-text")?.closest<HTMLElement>("[lang]")?.lang).toBe(expected);
  }
});

describe("the warning over a post", () => {
  const post = makePost("a/1");
  const contentLabel = makeLabel("Spam", post.uri);
  // Both reasons hold at once, which lets the table below show their order: content label, then
  // muted word, then hidden post. Each reason appears only when those before it are absent,
  // ignored or switched off.
  const viewer = { hasMutedWord: true, isHidden: true };
  test.each<[string, Partial<PostView>, Partial<SmallPostOptions>]>([
    ["Spam", { contentLabel, viewer }, {}],
    ["Spam (Account)", { contentLabel: makeLabel("Spam", post.author.did) }, {}],
    ["Hidden by muted word", { contentLabel, viewer }, { ignoreContentWarning: true }],
    ["Hidden by muted word", { contentLabel: { ...contentLabel, visibility: "ignore" }, viewer }, {}],
    ["Post hidden by you", { viewer: { isHidden: true } }, {}],
    ["none", { contentLabel, viewer }, { ignoreContentWarning: true, ignoreMuteWarning: true }],
    ["none", { viewer }, { ignoreMuteWarning: true }],
  ])("is %s", (expected, members, options) => {
    draw({ ...post, ...members }, options);
    expect(getWarning()).toBe(expected);
    const isCovered = expected !== "none";
    // The text stays in the DOM under a closed warning, so its presence proves nothing and its
    // visibility has to be asked.
    expect(query("plugin-rich-text")?.checkVisibility()).toBe(!isCovered);
  });

  test("names who applied the label, also where it is one that both authors and services use", () => {
    draw({ ...post, contentLabel });
    expect(getText(".labeler-description")).toBe("Labeled by @watch.example");
    expect(query(".labeler-description a")?.getAttribute("href")).toBe("/profile/watch.example");
    // Takes the first global definition, so this test depends on the order of that list: the entry
    // must be the one titled "Content Hidden".
    const [labelDefinition] = GLOBAL_LABELS;
    // With no labeler view at hand, the source can be told only by its DID. The wording becomes
    // general and the link uses the DID in place of a handle.
    const hide = makeLabel("!hide", post.uri, { labeler: null, labelDefinition: labelDefinition! });
    draw({ ...post, contentLabel: hide });
    expect(getWarning()).toBe("Content Hidden");
    expect(getText(".labeler-description")).toBe("Labeled by a moderation service.");
    expect(query(".labeler-description a")?.getAttribute("href")).toBe("/profile/did:plc:watch");
    draw({ ...post, contentLabel: { ...hide, label: { ...hide.label, src: "did:plc:other" } } });
    expect(query(".labeler-description a")?.getAttribute("href")).toBe("/profile/did:plc:other");
    // When the label's source is the post's author, the warning says so and needs no link.
    draw({ ...post, contentLabel: { ...hide, label: { ...hide.label, src: post.author.did } } });
    expect(getText(".labeler-description")).toBe("Labeled by the author.");
    expect(query(".labeler-description a")).toBeNull();
  });

  test("stays closed for the next post in its place, and for another reason", () => {
    const isOpen = () => query("plugin-rich-text")?.checkVisibility();
    const open = () => query(".top-bar")?.click();
    draw({ ...post, contentLabel });
    open();
    expect(isOpen()).toBe(true);
    // The label is a copy and the like count differs, yet it is the same post and reason, so what
    // the reader opened must stay open.
    draw({ ...post, contentLabel: { ...contentLabel }, likeCount: 3 });
    expect(isOpen()).toBe(true);
    // Same post, new reason: consent to see "Spam" does not extend to "Gore".
    draw({ ...post, contentLabel: makeLabel("Gore", post.uri) });
    expect([getWarning(), isOpen()]).toEqual(["Gore", false]);
    open();
    // Same reason, other post: the name of the label alone must not keep the warning open.
    draw({ ...makePost("b/2"), contentLabel: makeLabel("Gore", "at://b") });
    expect(isOpen()).toBe(false);
  });

  // The last column lists the navigations expected from a click on the revealed text. Under a
  // content label that click opens the post; under a muted word it stays inside the warning.
  test.each([
    ["content label", { contentLabel }, [["/profile/a.example/post/1"]]],
    ["muted word", { viewer }, []],
  ])("of a %s lets links through, and its bar opens nothing else", async (_reason, members, onText) => {
    const text = "hello @watch";
    const features = [{ $type: "app.bsky.richtext.facet#mention" as const, did: "did:plc:watch" as const }];
    const facets = [{ index: { byteStart: 6, byteEnd: 12 }, features }];
    draw({ ...post, record: { ...post.record, text, facets }, ...members });
    await frames();
    // Opens the warning, which the clicks below need, and shows that the press on the bar does not
    // reach the card around it.
    query(".top-bar")?.click();
    expect(go).not.toHaveBeenCalled();
    query(".rich-text")?.click();
    expect(go.mock.calls).toEqual(onText);
    // Forgets the click on the text, so that the exact count below covers the link alone.
    go.mockClear();
    // Exactly one call means that the link's own target wins and the card does not also open the
    // post.
    query(".rich-text a")?.click();
    expect(go).toHaveBeenCalledExactlyOnceWith("/profile/did:plc:watch");
  });
});

test.each<[string, Partial<SmallPostOptions>]>([
  ["Reposted by you", { repostAuthor: me }],
  ["Reposted by wren", { repostAuthor: makeAccount("wren") }],
  ["Pinned", { isPinned: true }],
  ["Replied to a post", { showReplyToLabel: true }],
  ["Replied to you", { showReplyToLabel: true, replyToAuthor: me }],
  ["Replied to wren", { showReplyToLabel: true, replyToAuthor: makeAccount("wren") }],
  ["Replied to a blocked post", { showReplyToLabel: true, replyToAuthor: me, replyToBlocked: true }],
])('a card says "%s"', (text, options) => {
  // In the last row the parent's author is the reader, but a blocked parent takes precedence and
  // nobody is named.
  draw(makePost("a/1"), options);
  expect(getText(".post-label")).toBe(text);
});

test.each([
  ["root", [false, true]],
  ["parent", [true, true]],
  ["reply", [true, false]],
  [null, [false, false]],
] as const)("the lines of a chain at the position %s", (replyContext, lines) => {
  draw(makePost("a/1"), { replyContext });
  // Order is line above, line below. A root has only the one below, a reply only the one above,
  // and a parent in the middle has both.
  expect([query(".thread-line-in") !== null, query(".thread-line-out") !== null]).toEqual(lines);
});

describe("the focused post", () => {
  const post = makePost("a/1");

  test("shows its content label as the last badge, also when it is drawn again", () => {
    const [first, second] = [makeLabel("Bird", post.uri), makeLabel("Boat", post.uri)];
    const labelled = { ...post, badgeLabels: [first, second], contentLabel: makeLabel("Spam", post.uri) };
    // The second pass catches a drawing that adds the content label to the post's own array: the
    // badges would then end in "Spam" twice.
    for (const _ of [1, 2]) {
      drawLarge(labelled);
      const badges = [...holder.querySelectorAll(".label-badge span")].map(({ textContent }) => textContent);
      expect(badges).toEqual(["Bird", "Boat", "Spam"]);
    }
    // A flood of labels must be cut, yet neither end may be lost: the account label "Scam" comes
    // first and the content label last, whatever is dropped between them.
    const many = Array.from({ length: 1000 }, (_, index) => makeLabel(`Bird ${index}`, post.uri));
    const scam = makeLabel("Scam", post.author.did, {
      label: { src: "did:plc:other", uri: post.author.did, val: "scam", cts: "" },
    });
    drawLarge({ ...labelled, badgeLabels: [scam, ...many] });
    const badges = [...holder.querySelectorAll(".label-badge span")];
    expect(badges[0]?.textContent).toBe("Scam");
    expect(badges.length).toBeLessThan(100);
    expect(badges.at(-1)?.textContent).toBe("Spam");
    // The focused post tells its content label by a badge and does not cover the text, whereas a
    // muted word still covers it.
    expect(getWarning()).toBe("none");
    drawLarge({ ...post, viewer: { hasMutedWord: true } });
    expect(getWarning()).toBe("Post hidden by muted word");
  });

  // Zero and missing counts leave no entry. Large numbers are cut and not rounded up: 1,999,999
  // reads 1.9M, not 2M. A count of one takes the singular.
  test.each<[Partial<PostView>, string[]]>([
    [
      { repostCount: 1500, quoteCount: 1, likeCount: 1, bookmarkCount: 2 },
      ["1.5K reposts", "1 quote", "1 like", "2 saves"],
    ],
    [{ likeCount: 1_999_999, repostCount: 0 }, ["1.9M likes"]],
    [{ bookmarkCount: 1 }, ["1 save"]],
    [{}, []],
  ])("with the counts %o", (counts, texts) => {
    drawLarge({ ...post, ...counts });
    const shown = [...(query(".post-action-counts")?.children ?? [])];
    expect(shown.map(({ textContent }) => textContent)).toEqual(texts);
    // Saves are the one count checked for not being a link.
    expect(shown.filter((entry) => entry.textContent?.includes("save") && entry.matches("a"))).toEqual([]);
    drawLarge({ ...post, ...counts }, { showActions: false });
    expect([query(".post-action-counts"), query(".post-action-bar")]).toEqual([null, null]);
    expect(query(".who-can-reply-badge")).not.toBeNull();
  });

  test("tells the screen only of what was really done", async () => {
    // The handlers read these answers when they are called, so a test can change the outcome
    // between two presses without drawing again.
    const isDone = { handleHidePost: false, handleDeletePost: false, handleBlockAuthor: true };
    const handler = Object.fromEntries(
      Object.keys(isDone).map((name) => [name, async () => isDone[name as keyof typeof isDone]]),
    ) as unknown as PostActions;
    const [afterHide, afterDelete, afterBlock] = [vi.fn(), vi.fn(), vi.fn()];
    // The menu's module loads on demand, so the item is waited for. Waiting for the menu to go
    // afterwards keeps the next search from finding an item of the old one.
    const choose = async (label: string) => {
      query(".more-button")?.click();
      const find = () =>
        [...document.querySelectorAll("context-menu-item")].find(
          (item) => item.textContent?.trim() === label,
        );
      await vi.waitFor(() => expect(find()).toBeDefined());
      (find() as HTMLElement).click();
      await vi.waitFor(() => expect(document.querySelector("context-menu")).toBeNull());
    };
    const options = { postInteractionHandler: handler, afterHide, afterDelete, afterBlock };
    drawLarge(post, options);
    await choose("Hide post for me");
    // The handler answered false, as for an action that did not happen, so the screen must not be
    // told.
    expect(afterHide).not.toHaveBeenCalled();
    isDone.handleHidePost = true;
    await choose("Hide post for me");
    expect(afterHide).toHaveBeenCalledExactlyOnceWith(post);
    await choose("Block account");
    expect(afterBlock).toHaveBeenCalledExactlyOnceWith(post);
    drawLarge({ ...post, author: { ...post.author, viewer: { blocking: "at://b/b/b" } } }, options);
    await choose("Unblock account");
    // Unblocking also answers true here, but the callback is for blocking alone, so the count
    // stays at one from the step before.
    expect(afterBlock).toHaveBeenCalledOnce();
    // The delete item is looked for only with isUserPost set. Its handler still answers false, so
    // the callback stays silent.
    drawLarge(post, { ...options, isUserPost: true });
    await choose("Delete post");
    expect(afterDelete).not.toHaveBeenCalled();
  });
});
