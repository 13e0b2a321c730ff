/*
 * Draws the profile card and the hover card in a real browser and checks what a reader sees and
 * can press. The card tests share one holder element: drawCard renders into it, and small helpers
 * read the buttons and the menu entries back as plain text. The hover card tests build a new
 * element for each profile, fed from a data layer made for the test. The hooks put the holder into
 * the page before a test and empty the page after it.
 */
import { render } from "lit-html";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/bottom-sheet.css";
import "../../styles/menus-modals.css";
import "../../styles/post.css";
import "../../styles/profile.css";
import type { Profile, ProfileViewDetailed } from "../../core/wire.ts";
import { ProfileHoverCard } from "../../dialogs/hover-card/profile-hover-card.ts";
import type { IdentityResolver } from "../../network/atproto.ts";
import { frames, makeAccount, makeDataLayer, makePluginService } from "../testKit.ts";
import { type ProfileCardOptions, profileCardTemplate } from "./profileCard.ts";

/**
 * One holder serves the whole file, and lit-html keeps its render state on it. A second drawCard
 * in the same test therefore updates the card that is there instead of adding another.
 */
const holder = document.createElement("div");
const FOLLOWED = { following: "at://f", followedBy: "at://f" };

/**
 * Both arguments are spread last, so a test can override any default, such as isAuthenticated, and
 * names only what matters to its case.
 */
function drawCard(members: Partial<Profile> = {}, options: Partial<ProfileCardOptions> = {}): void {
  const profile = makeAccount("p", {
    followersCount: 1234,
    followsCount: 1_000_000,
    description: "Fog and harbours",
    ...members,
  });
  const card = profileCardTemplate({
    profile,
    identityResolver: {} as IdentityResolver,
    isAuthenticated: true,
    isCurrentUser: false,
    ...options,
  });
  render(card, holder);
}
/**
 * Icon buttons are told apart by their title and the others by their text. A disabled chat button
 * reads "Go to chat (disabled)", so one string covers both the label and the state.
 */
const getButtons = () =>
  [...holder.querySelectorAll<HTMLButtonElement>(".profile-buttons button")].map(
    (button) => (button.title || button.textContent?.trim()) + (button.disabled ? " (disabled)" : ""),
  );
/**
 * Searches the whole document rather than the holder, so the entries are found wherever the menu
 * is attached.
 */
const getMenuLabels = () =>
  [...document.querySelectorAll("context-menu-item")].map(({ textContent }) => textContent?.trim());
const openMenu = () => holder.querySelector<HTMLElement>(".profile-more-button")?.click();

beforeEach(async () => {
  await page.viewport(1280, 800);
  document.body.append(holder);
});
// Rendering an empty string clears the card through lit-html, which keeps its state in step with
// the holder. Emptying the body then takes away the holder and whatever menus or dialogs a test
// left there. Real timers come back here too, so a failed test cannot leave the next one with a
// stopped clock.
afterEach(() => {
  render("", holder);
  document.body.replaceChildren();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe("the top of a profile", () => {
  test("has its buttons in one row on a phone, also beside a scroll bar", () => {
    drawCard({ viewer: FOLLOWED });
    holder.style.width = "375px";
    // Compares the vertical middles, since buttons of different heights in one row have different
    // tops. Middles less than 4 pixels apart count as one row; a wrapped button would lie much
    // further down.
    const rows = [...holder.querySelectorAll(".profile-buttons > *")].map((button) => {
      const { top, height } = button.getBoundingClientRect();
      return top + height / 2;
    });
    // The width is reset before the expectations, because a failing one would end the test and
    // leave the shared holder narrow.
    holder.style.width = "";
    expect(rows.length).toBeGreaterThan(2);
    expect(Math.max(...rows) - Math.min(...rows)).toBeLessThan(4);
  });

  test("offers what the reader can do with the account", () => {
    const contact = ["Get notified of new posts", "Go to chat (disabled)"];
    // Each case holds a name, profile members, card options and the expected buttons in page
    // order. The blocked cases keep the follow records where they can, to show that a block
    // outranks them: blockedBy alone leaves no button, while one's own block leaves "Unblock",
    // even when both are set.
    const cases: [string, Partial<Profile>, Partial<ProfileCardOptions>, string[]][] = [
      ["stranger", {}, {}, ["Follow"]],
      [
        "follower, while a follow is under way",
        { viewer: { followedBy: "at://f" } },
        { isFollowPending: true },
        ["Follow back (disabled)"],
      ],
      ["followed", { viewer: FOLLOWED }, {}, [...contact, "Following"]],
      [
        "followed and ready to chat",
        { viewer: FOLLOWED },
        { profileChatStatus: { canChat: true }, activitySubscription: { post: true } },
        ["Manage post notifications", "Go to chat", "Following"],
      ],
      ["own", { viewer: {} }, { isCurrentUser: true }, ["Edit Profile"]],
      ["blocked by them", { viewer: { ...FOLLOWED, blockedBy: true } }, {}, []],
      ["blocked a moment ago", { viewer: { ...FOLLOWED, blocking: "at://b" } }, {}, ["Unblock"]],
      ["blocked both ways", { viewer: { blockedBy: true, blocking: "at://b" } }, {}, ["Unblock"]],
      ["labeler", {}, { isLabeler: true, showSubscribeButton: true }, ["Subscribe"]],
      ["the network's own labeler", {}, { isLabeler: true }, []],
    ];
    for (const [name, members, options, expected] of cases) {
      drawCard(members, options);
      // The "..." button has no title, so it is read by its text; it ends the row in every case,
      // blocked accounts included.
      expect(getButtons(), name).toEqual([...expected, "..."]);
    }
  });

  test("shows counts and words, or why there are none", async () => {
    drawCard({ viewer: FOLLOWED });
    await frames();
    // Runs of white space shrink to one space, so the line breaks of the templates do not matter
    // to the matches below.
    const getText = () => holder.querySelector(".profile-card-body")?.textContent?.replaceAll(/\s+/g, " ");
    for (const text of ["Follows you", "1.2K followers", "1M following", "Fog and harbours"])
      expect(getText()).toContain(text);
    drawCard({ viewer: { ...FOLLOWED, blockedBy: true, blocking: "at://b" } });
    // The $ right after the notice proves that no counts, description or known followers follow
    // it. The handle directly before it shows that the name part of the card stays.
    expect(getText()).toMatch(/@p.example You are blocking this user $/);
    drawCard({ viewer: { blockedBy: true } });
    expect(getText()).toMatch(/@p.example This user is blocking you $/);
  });

  test("invites who is signed out to sign in", async () => {
    const onClickFollow = vi.fn();
    drawCard({}, { isAuthenticated: false, onClickFollow });
    await userEvent.click(page.getByRole("button", { name: "Follow" }));
    await expect.element(page.getByText("Sign in to join the conversation!")).toBeVisible();
    // The button is offered to signed-out readers as well; the click must end in the invitation
    // and never reach the handler.
    expect(onClickFollow).not.toHaveBeenCalled();
  });
});

describe("the profile's menu", () => {
  test("opens without a plugin that never answers", async () => {
    // Only the two timeout functions are faked, so promises and animation frames keep running as
    // usual.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    vi.spyOn(console, "warn").mockImplementation(() => {});
    const pluginService = makePluginService({ getProfileContextMenuItems: () => new Promise(() => {}) });
    drawCard({ viewer: { muted: true } }, { pluginService });
    openMenu();
    // The plugin's promise never settles, so the menu can only come from the time limit: nothing
    // after 2999 ms, everything one millisecond later.
    await vi.advanceTimersByTimeAsync(2999);
    expect(getMenuLabels()).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    // The first two entries are skipped here; the signed-out test below covers them. The muted
    // viewer is why the entry reads "Unmute Account".
    expect(getMenuLabels().slice(2)).toEqual([
      "Search posts",
      "Add to Lists",
      "Unmute Account",
      "Block Account",
      "Report account",
    ]);
  });

  test("has only links for who is signed out, and says when copying failed", async () => {
    vi.spyOn(console, "warn").mockImplementation(() => {});
    const writeText = vi.spyOn(navigator.clipboard, "writeText").mockRejectedValueOnce(new Error("denied"));
    drawCard({ handle: "handle.invalid" }, { isAuthenticated: false });
    openMenu();
    await vi.waitFor(() => expect(getMenuLabels()).toHaveLength(2));
    document.querySelectorAll<HTMLElement>("context-menu-item")[1]?.click();
    // With handle.invalid as the handle, the copied link has to name the account by its DID
    // instead.
    expect(writeText.mock.calls[0]?.[0]).toMatch(/\/profile\/did:plc:p$/);
    await expect.element(page.getByText("Failed to copy")).toBeVisible();
  });
});

describe("the hover card", () => {
  const show = async (profile: Profile, { isDetailed = true, isSignedIn = true } = {}) => {
    // The own profile comes later than those of others.
    const dataLayer = makeDataLayer({ isAuthenticated: isSignedIn });
    // The two stores stand for two depths of knowledge: a detailed profile brings counts, while
    // one set through setProfiles is treated as basic and shows none.
    if (isDetailed) dataLayer.dataStore.$detailedProfiles.set(profile.did, profile as ProfileViewDetailed);
    else dataLayer.dataStore.setProfiles([profile]);
    const card = new ProfileHoverCard();
    const handleFollow = vi.fn();
    card.dataLayer = dataLayer;
    card.interactionHandlers = { profileInteractionHandler: { handleFollow } };
    document.body.append(card);
    // The card gets its data layer and handlers first, then the account, and is opened last. The
    // three frames give it time to draw before anything is read.
    card.did = profile.did;
    card.open({ left: 20, top: 20, bottom: 40 });
    await frames(3);
    return { card, handleFollow };
  };
  const counts = { followersCount: 1234, followsCount: 2_500_000, description: "Fog" };

  test("tells what is known, and hides what a block hides", async () => {
    const cases: [string, Profile, object, string[], string[]][] = [
      ["in full", makeAccount("a", counts), {}, ["Follow", "1.2K", "2.5M", "Fog"], ["View profile"]],
      ["basic profile", makeAccount("a", counts), { isDetailed: false }, ["Follow", "Fog"], ["1.2K"]],
      ["oneself", makeAccount("me", counts), {}, ["1.2K"], ["Follow"]],
      ["signed out", makeAccount("a", counts), { isSignedIn: false }, ["1.2K"], ["Follow"]],
      [
        "signed out, for people with an account",
        makeAccount("a", {
          ...counts,
          labels: [{ src: "did:plc:a", uri: "did:plc:a", val: "!no-unauthenticated", cts: "" }],
        }),
        { isSignedIn: false },
        ["@a.example"],
        ["1.2K", "Fog"],
      ],
      [
        "blocked through a list",
        makeAccount("a", {
          ...counts,
          viewer: { followedBy: "at://f", blockingByList: { uri: "at://l" } as never },
        }),
        {},
        ["View profile", "Follows you"],
        ["1.2K", "Fog"],
      ],
    ];
    for (const [name, profile, options, shown, hidden] of cases) {
      const { card } = await show(profile, options);
      // Collects the whole text of each element, so toContain needs an exact match: "Follow" is
      // not found in "Follows you" or "Following".
      const words = [...card.querySelectorAll("a, button, span, strong, .rich-text")].map((part) =>
        part.textContent?.trim(),
      );
      for (const text of shown) expect(words, name).toContain(text);
      for (const text of hidden) expect(words, name).not.toContain(text);
      // Each case adds a card of its own, so the last one is taken away before the next opens.
      card.remove();
    }
  });

  test("following keeps it open: its owner hears no release of the button", async () => {
    const { card, handleFollow } = await show(makeAccount("a", counts));
    const release = vi.fn();
    card.addEventListener("mouseup", release);
    await userEvent.click(page.getByRole("button", { name: "Follow" }));
    // The handler's second argument is true, the wish to follow, while the listener on the card
    // has counted no mouseup.
    expect([handleFollow.mock.calls[0]?.[1], release.mock.calls.length, card.isOpen]).toEqual([
      true,
      0,
      true,
    ]);
    page
      .getByText("@a.example")
      .element()
      .dispatchEvent(new MouseEvent("mouseup", { bubbles: true }));
    // The counterpart: a mouseup on the handle does reach the card's listener, so the zero above
    // is not due to a listener that hears nothing.
    expect(release).toHaveBeenCalledOnce();
  });
});
