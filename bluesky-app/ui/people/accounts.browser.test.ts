/*
 * Draws the rows for accounts, feeds, lists and labeler settings in a real browser and checks
 * their text, links, layout and paging. Everything goes through one holder that is filled again
 * and again, so drawing twice tests an update of rows already there, not a fresh start. Paging
 * tests hand in a mock for loading and count its calls, since the rows themselves decide when to
 * ask for more.
 */
import { html, render } from "lit-html";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../styles/base.css";
import "../../styles/post.css";
import "../../styles/profile.css";
import type { Router } from "../../core/router.ts";
import type { FeedGeneratorView, ListView, Profile } from "../../core/wire.ts";
import { labelerSettingsTemplate } from "../../views/profile/labelerSettings.ts";
import { feedGeneratorListItemTemplate, feedsFeedTemplate } from "../lists/feedRows.ts";
import { listFeedTemplate } from "../lists/listRows.ts";
import { replyToLabelTemplate } from "../posts/postCard.ts";
import { postHeaderTextTemplate } from "../posts/postHeaderText.ts";
import { frames, makeAccount, makePluginService } from "../testKit.ts";
import { getKnownFollowersText, knownFollowersSummaryTemplate } from "./knownFollowers.ts";
import { type ProfileFeedOptions, profileFeedTemplate } from "./profileFeed.ts";

const holder = document.createElement("div");
/**
 * The outer template is the same at every call, so lit-html updates the holder in place, and plain
 * strings can be drawn as well as templates.
 */
const draw = (template: unknown) => render(html`${template}`, holder);
/**
 * Runs of white space from the markup shrink to one space, so the tests can compare whole
 * sentences.
 */
const getText = (template: unknown) => {
  draw(template);
  return holder.textContent?.replaceAll(/\s+/g, " ").trim();
};

beforeEach(() => {
  // Layout, selection and scrolling exist only for elements in the document.
  document.body.append(holder);
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  // Empties the holder while it is still attached, so the next test starts without old rows.
  draw("");
  holder.remove();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("whoever copies an account copies what is to be seen of it", () => {
  const author = makeAccount("a", { displayName: "Ana" });
  draw(profileFeedTemplate({ profiles: [author], pluginService: makePluginService() }));
  // A selection's text holds only what can be selected on the screen, unlike `textContent`. The
  // name must be the very first line, with nothing hidden in front of it.
  window.getSelection()?.selectAllChildren(holder);
  expect(window.getSelection()?.toString().trim()).toMatch(/^Ana\n/);
});

// One name runs left to right and one right to left, since the beginning lies at opposite edges
// and cutting off the wrong end would show in only one of them.
test.each(["Wilhelmine Friederike Sophie", "محمد عبد الرحمن بن عبد العزيز آل الشيخ"])(
  "where %s has no room the beginning stays",
  (displayName) => {
    const author = makeAccount("a", { displayName });
    const row = profileFeedTemplate({ profiles: [author], pluginService: makePluginService() });
    draw(
      html`<div style="width: 190px">${postHeaderTextTemplate({ author })} ${replyToLabelTemplate({ replyToAuthor: author })} ${row}</div>`,
    );
    // One name each from the post header, the reply label and the account row; the count below
    // notices when a selector no longer fits.
    const names = [
      ...holder.querySelectorAll<HTMLElement>(
        ".post-author-name, .post-label a, .profile-row-name > :first-child",
      ),
    ];
    expect(names).toHaveLength(3);
    for (const name of names) {
      // Proves that the name really is too long for its box; otherwise the check of the first
      // letter would say nothing.
      expect(name.scrollWidth).toBeGreaterThan(name.clientWidth);
      const first = document.createRange();
      // The name's element may hold comment nodes or further elements, so the walker looks for the
      // first real text, and the range covers just its first character.
      const text = document.createTreeWalker(name, NodeFilter.SHOW_TEXT).nextNode();
      if (text) first.setStart(text, 0);
      if (text) first.setEnd(text, 1);
      const [letter, box] = [first.getBoundingClientRect(), name.getBoundingClientRect()];
      // One pixel of tolerance on each side allows for fractions in the measured boxes.
      expect(letter.left).toBeGreaterThanOrEqual(box.left - 1);
      expect(letter.right).toBeLessThanOrEqual(box.right + 1);
    }
  },
);

describe("a list of accounts", () => {
  const pluginService = makePluginService();
  const drawFeed = (options: ProfileFeedOptions) => draw(profileFeedTemplate({ pluginService, ...options }));
  // Gives p0, p1 and so on, as new objects at each call, so two calls yield equal accounts but not
  // the same ones.
  const people = (count: number) => Array.from({ length: count }, (_, index) => makeAccount(`p${index}`));

  test("says how each account stands to the reader, and follows", () => {
    const handleFollow = vi.fn();
    // Each case pairs the relation to the reader with the expected button text. Blocking outweighs
    // being followed: the fourth account follows the reader, yet offers nothing to press.
    const cases: [Profile["viewer"], string][] = [
      [{}, "Follow"],
      [{ followedBy: "at://f" }, "Follow back"],
      [{ following: "at://f", followedBy: "at://f" }, "Following"],
      [{ blocking: "at://b", followedBy: "at://f" }, ""],
      [{ blockedBy: true }, ""],
    ];
    const profiles = cases.map(([viewer], index) => makeAccount(`p${index}`, { viewer }));
    // The reader's own account comes last and gets no button either; its description is nothing
    // but blanks.
    const me = makeAccount("me", { badgeLabels: [], description: "  " });
    const options = { isAuthenticated: true, currentUserDid: me.did };
    drawFeed({ ...options, profiles: [...profiles, me], profileInteractionHandler: { handleFollow } });
    const rows = [...holder.querySelectorAll<HTMLElement>("container-link")];
    const buttons = rows.map((row) => row.querySelector<HTMLElement>(".follow-button"));
    // A row without a button counts as an empty text here.
    expect(buttons.map((button) => button?.textContent?.trim() ?? "")).toEqual([
      ...cases.map(([, label]) => label),
      "",
    ]);
    // The second and third accounts follow the reader and say so; the fourth does as well, but is
    // blocked and stays silent.
    expect(rows.map((row) => row.textContent?.includes("Follows you"))).toEqual([
      false,
      true,
      true,
      false,
      false,
      false,
    ]);
    const go = vi.fn();
    window.router = { go } as unknown as Router;
    buttons[1]?.click();
    buttons[2]?.click();
    // "Follow back" asks to follow, and "Following" asks to end it.
    expect(handleFollow.mock.calls.map(([profile, doFollow]) => [profile.did, doFollow])).toEqual([
      ["did:plc:p1", true],
      ["did:plc:p2", false],
    ]);
    expect(go).not.toHaveBeenCalled();
  });

  test("hands an account over unless its row is disabled", async () => {
    const choose = vi.fn();
    // These are other objects than the rows get, so disabling has to go by the DID.
    const [first, second] = people(2);
    drawFeed({
      profiles: people(2),
      clickAction: choose,
      compact: true,
      rightItemTemplate: null,
      disabledProfiles: [first?.did ?? ""],
    });
    const rows = page.getByRole("button");
    await expect.element(rows.nth(0)).toBeDisabled();
    await userEvent.click(rows.nth(1));
    // The chosen account is the only argument, and the disabled row has added no call.
    expect(choose.mock.calls).toEqual([[second]]);
  });

  test("loads on after a failure, but asks for the same page once in ten seconds", async () => {
    // Only these three are faked. Animation frames stay real, so the list can still draw and
    // notice its end between the jumps in time.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
    const onLoadMore = vi.fn(() => Promise.reject(new Error("offline")));
    drawFeed({ profiles: people(2), hasMore: true, onLoadMore });
    await frames(6);
    expect(onLoadMore).toHaveBeenCalledTimes(1);
    // At 9 s the failed page may not be asked for again; one more second makes it 10 s, and the
    // second call comes.
    await vi.advanceTimersByTimeAsync(9_000);
    await frames(6);
    expect(onLoadMore).toHaveBeenCalledTimes(1);
    await vi.advanceTimersByTimeAsync(1_000);
    await frames(6);
    expect(onLoadMore).toHaveBeenCalledTimes(2);
  });

  test("goes on at its end when it is loaded anew", async () => {
    const onLoadMore = vi.fn(async () => {});
    drawFeed({ profiles: people(3), hasMore: false, onLoadMore, showEndMessage: true });
    await frames(4);
    expect([onLoadMore.mock.calls.length, holder.textContent?.includes("End of feed")]).toEqual([0, true]);
    // The reloaded list is shorter than before, 2 accounts after 3, and has more to come; having
    // once reached its end must not keep it from loading.
    drawFeed({ profiles: people(2), hasMore: true, onLoadMore });
    await vi.waitFor(() => expect(onLoadMore).toHaveBeenCalledOnce());
  });

  test("holds thousands in a sheet of its own, and shows those that are scrolled to", async () => {
    // Makes the holder the scrolling element, so the list has to measure against it and not
    // against the window.
    holder.style.cssText = "height: 500px; overflow-y: auto";
    drawFeed({ profiles: people(400), compact: true });
    // With "@" in front and the dot behind, p0 can't be mistaken for p10 or p100.
    const isShown = (name: string) => holder.textContent?.includes(`@${name}.example`);
    holder.scrollTop = holder.scrollHeight;
    // Rows that are out of sight leave the document, and they change only some time after the
    // scrolling, hence the polling.
    await expect.poll(() => ["p0", "p399"].map(isShown)).toEqual([false, true]);
    holder.scrollTop = 0;
    await expect.poll(() => ["p0", "p399"].map(isShown)).toEqual([true, false]);
    // The holder is shared with the tests that follow, so its size must not stay.
    holder.style.cssText = "";
  });

  test("keeps from visitors what somebody wrote for people with an account", () => {
    // Source and subject are the same DID: the account has put this label on itself.
    const labels = [{ src: "did:plc:p", uri: "did:plc:p", val: "!no-unauthenticated", cts: "" }];
    const profiles = [makeAccount("p", { labels, description: "Among us" })];
    const isShown = (isAuthenticated: boolean) => {
      drawFeed({ profiles, isAuthenticated });
      return holder.textContent?.includes("Among us");
    };
    // The same account is drawn twice, first for a visitor and then for a reader with an account;
    // only the second sees the description.
    expect([false, true].map(isShown)).toEqual([false, true]);
  });

  test("goes on at once after a page that brought nobody", async () => {
    // Each load takes the next cursor and draws the same two accounts with it: "1" leads to "2",
    // then "3", then null, which ends it. The number of rows never grows, so a new cursor alone
    // must be enough to go on, and without the ten seconds that hold for a repeated page.
    const cursors = ["2", "3", null];
    const drawPage = (cursor: string | null | undefined): unknown =>
      drawFeed({ profiles: people(2), hasMore: cursor, onLoadMore: async () => drawPage(cursors.shift()) });
    drawPage("1");
    await expect.poll(() => cursors).toEqual([]);
  });

  test("an empty page is the end only when nothing follows", async () => {
    const onLoadMore = vi.fn(async () => {});
    drawFeed({ profiles: [], hasMore: true, onLoadMore });
    // Nobody is listed yet, but a page is still to come, so the list loads and doesn't claim to be
    // empty.
    expect(holder.textContent).not.toContain("No profiles to show.");
    await vi.waitFor(() => expect(onLoadMore).toHaveBeenCalledOnce());
    drawFeed({ profiles: [], hasMore: false, onLoadMore });
    expect(holder.textContent).toContain("No profiles to show.");
    // Null stands for accounts not loaded yet, unlike an empty list; with a skeleton count of 0 no
    // row is drawn at all.
    drawFeed({ profiles: null, skeletonCount: 0 });
    expect(holder.querySelector(".profile-row")).toBeNull();
  });
});

test("known followers are named, the rest counted", () => {
  const followers = ["Ada", "Ben", "Cleo"].map((name) => makeAccount(name)) as never[];
  // Each case gives how many followers are listed, the total and the text. At most two are named:
  // with 3 listed and 5 in total, 5 - 2 leaves "3 others". Without a total the listed ones are
  // counted, so 3 listed leave "1 other", and a total of 0 below the one listed adds nothing.
  for (const [listed, count, text] of [
    [1, 0, "Followed by Ada"],
    [1, 2, "Followed by Ada and 1 other"],
    [1, undefined, "Followed by Ada"],
    [2, 2, "Followed by Ada and Ben"],
    [2, 3, "Followed by Ada, Ben, and 1 other"],
    [3, 5, "Followed by Ada, Ben, and 3 others"],
    [3, undefined, "Followed by Ada, Ben, and 1 other"],
  ] as const) {
    expect(getKnownFollowersText({ count, followers: followers.slice(0, listed) })).toBe(text);
  }
  // Each name is wrapped in the Unicode marks for isolation, U+2068 and U+2069. Without them,
  // right-to-left names and the digit could change places with the English words around them.
  const arabic = ["ريم", "كريم 7"].map((displayName) => makeAccount("a", { displayName })) as never[];
  expect(getKnownFollowersText({ followers: arabic })).toBe(
    "Followed by \u2068ريم\u2069 and \u2068كريم 7\u2069",
  );
  // A total of 4 without a single listed follower leaves nobody to name, so nothing is said unless
  // a placeholder is wanted.
  const profile = makeAccount("p", { viewer: { knownFollowers: { count: 4, followers: [] } } });
  expect(getText(knownFollowersSummaryTemplate({ profile }))).toBe("");
  expect(getText(knownFollowersSummaryTemplate({ profile, showPlaceholder: true }))).toBe(
    "Not followed by anyone you're following",
  );
});

describe("feeds and lists as rows", () => {
  const me = makeAccount("me");
  const feed = { uri: "at://did:plc:me/app.bsky.feed.generator/birds", displayName: "Birds", creator: me };
  const list = { uri: "at://did:plc:me/app.bsky.graph.list/1", name: "Friends", creator: me };

  test("name their creator and lead to themselves, also without one", () => {
    const drawFeed = (feedGenerator: object) =>
      getText(
        feedGeneratorListItemTemplate({
          feedGenerator: feedGenerator as FeedGeneratorView,
          currentUserDid: me.did,
        }),
      );
    const href = () => holder.querySelector("container-link")?.getAttribute("href");
    // The array is filled from left to right, so `href` reads the link of the feed that was drawn
    // just before it.
    expect([drawFeed(feed), href()]).toEqual(["Birds Feed by you", "/profile/me.example/feed/birds"]);
    // Without a creator there is no handle, and the link takes the DID out of the feed's own
    // address.
    expect([drawFeed({ ...feed, creator: undefined }), href()]).toEqual([
      "Birds",
      "/profile/did:plc:me/feed/birds",
    ]);
    const drawList = (members: object) =>
      getText(listFeedTemplate({ lists: [{ ...list, ...members } as ListView] }));
    // No reader is passed in here, so the list names its creator by handle instead of "you".
    expect(drawList({})).toBe("Friends List by @me.example");
    expect(drawList({ purpose: "app.bsky.graph.defs#modlist" })).toBe(
      "Friends Moderation list by @me.example",
    );
    expect(getText(listFeedTemplate({ lists: [] }))).toBe("No lists.");
  });

  test("a reloaded list loads its next page", async () => {
    const onLoadMore = vi.fn(async () => {});
    const drawFeeds = (hasMore: boolean) =>
      draw(feedsFeedTemplate({ items: [1, 2], renderItem: String, hasMore, onLoadMore }));
    drawFeeds(false);
    await frames(4);
    // Several frames have passed, so a load that was wrongly started at the end would have shown
    // by now.
    expect(onLoadMore).not.toHaveBeenCalled();
    drawFeeds(true);
    await vi.waitFor(() => expect(onLoadMore).toHaveBeenCalledOnce());
  });
});

describe("a labeler's settings", () => {
  const label = (identifier: string, blurs: string, severity: string, defaultSetting?: string) => ({
    identifier,
    blurs,
    severity,
    defaultSetting,
    locales: [],
  });
  // Five labels, of which the first must not become a setting; the others differ in what they
  // blur, how severe they are and whether they bring a default.
  const labelValueDefinitions = [
    label("!hide", "content", "alert"),
    label("rude", "content", "inform"),
    label("bot", "none", "inform", "ignore"),
    label("odd", "none", "none"),
    label("spam", "none", "alert", "hide"),
  ];
  const options = {
    labelerInfo: { policies: { labelValues: [], labelValueDefinitions } } as never,
    isSubscribed: true,
  };
  // Writes each group of buttons as one line with the pressed one in brackets, such as "Off [Warn]
  // Hide".
  const getChoices = () =>
    [...holder.querySelectorAll("[role=group]")].map((group) =>
      [...group.querySelectorAll("button")]
        .map((button) => (button.ariaPressed === "true" ? `[${button.textContent}]` : button.textContent))
        .join(" "),
    );

  test("show the choice or the default, and what fits the label", () => {
    const onClick = vi.fn();
    const labelerSettings = [{ label: "spam", visibility: "warn" }];
    draw(labelerSettingsTemplate({ ...options, labelerSettings, onClick }));
    // "rude" has no default and falls to Warn; "bot" is off by its default and offers a badge;
    // "odd" has no middle choice and nothing pressed. For "spam" the saved Warn outweighs the
    // default Hide.
    expect(getChoices()).toEqual(["Off [Warn] Hide", "[Off] Show badge Hide", "Off Hide", "Off [Warn] Hide"]);
    const buttons = [...holder.querySelectorAll("button")];
    // The first three buttons belong to "rude". Pressing Warn, which is already chosen, reports
    // nothing; pressing Hide does.
    buttons[1]?.click();
    buttons[2]?.click();
    expect(onClick.mock.calls).toEqual([["rude", "hide"]]);
  });

  test("end, however many labels somebody defines", () => {
    // A labeler decides for itself how much it defines, so both the number of labels and the
    // length of a text need an upper bound.
    const many = Array.from({ length: 5000 }, (_, index) => label(`label-${index}`, "none", "alert", "hide"));
    const labelerInfo = { policies: { labelValues: [], labelValueDefinitions: many } } as never;
    draw(labelerSettingsTemplate({ ...options, labelerInfo, labelerSettings: [] }));
    expect(holder.querySelectorAll("h3").length).toBeLessThan(2000);
    // A description of 10,000 characters must be cut to fewer than 5000.
    const locales = [{ lang: "en", name: "Fog", description: "x".repeat(10_000) }];
    const endless = {
      policies: { labelValues: [], labelValueDefinitions: [{ ...many[0], locales }] },
    } as never;
    draw(labelerSettingsTemplate({ ...options, labelerInfo: endless, labelerSettings: [] }));
    expect(holder.querySelector(".label-setting p")?.textContent?.length).toBeLessThan(5000);
    // Only as many as have room near the window are laid out.
    const endlessOnes = Array.from({ length: 100 }, () => ({ ...many[0], locales }));
    const allEndless = { policies: { labelValues: [], labelValueDefinitions: endlessOnes } } as never;
    draw(labelerSettingsTemplate({ ...options, labelerInfo: allEndless, labelerSettings: [] }));
    // Even the last of a hundred long settings, far below the window, takes up more than 500
    // pixels.
    expect(holder.querySelector(".label-setting:last-child")?.clientHeight).toBeGreaterThan(500);
  });

  test.each([
    ["all, for screen readers, too,", "usual", 10, true],
    ["only near the window", "endless", 100, false],
  ])("are laid out %s where texts are %s", async (_where, _length, times, isLaidOut) => {
    // The sentence has 17 characters with its space, so the usual text is 170 long and the endless
    // one 1700.
    const locales = [{ lang: "en", name: "Fog", description: "Says so himself. ".repeat(times) }];
    const definitions = Array.from({ length: 60 }, () => ({ ...label("fog", "none", "alert"), locales }));
    const labelerInfo = { policies: { labelValues: [], labelValueDefinitions: definitions } } as never;
    draw(labelerSettingsTemplate({ ...options, labelerInfo, labelerSettings: [] }));
    // Whether content far from the window is skipped is settled only while the browser renders, so
    // frames have to pass first.
    await frames(2);
    const last = holder.querySelector(".label-setting:last-child h3");
    // With this option the check is false for content that `content-visibility: auto` is skipping
    // at the moment, although it is in the document.
    expect(last?.checkVisibility({ contentVisibilityAuto: true })).toBe(isLaidOut);
  });

  test("claim nothing while the user's choices load, and are only read without a subscription", () => {
    draw(labelerSettingsTemplate({ ...options, labelerSettings: null }));
    // Null means that the choices are still loading: no button is pressed, not even the default,
    // and none can be used.
    expect(getChoices()[0]).toBe("Off Warn Hide");
    expect([...holder.querySelectorAll("button")].every(({ disabled }) => disabled)).toBe(true);
    draw(labelerSettingsTemplate({ ...options, isSubscribed: false, labelerSettings: [] }));
    // Without a subscription there are no groups of buttons at all, rather than disabled ones.
    expect(getChoices()).toEqual([]);
    expect(getText(labelerSettingsTemplate({ ...options, labelerInfo: null, labelerSettings: [] }))).toBe(
      "This labeler has no configurable labels.",
    );
  });
});
