/*
 * Drives the post, account and list handlers in a real browser page, clicking the actual dialogs
 * while writes, toasts and haptics are replaced by spies. setUp builds the handlers over a faked
 * data layer and hands back the write spies with them, so a test starts an action, answers its
 * question if there is one, and then checks what was written, felt and told. Actions that open a
 * dialog are started without await, since their promises settle only after the dialog is answered.
 * The toast and haptic spies are shared by the tests, so their calls are cleared after each one.
 */
import "../styles/base.css";
import "../styles/buttons.css";
import "../styles/bottom-sheet.css";
import "../styles/menus-modals.css";
import { render } from "lit-html";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { trashCanIconTemplate } from "../core/icons.ts";
import { scrollLocks } from "../core/page/scrollLocks.ts";
import type { ListView, PostView, Profile } from "../core/wire.ts";
import type { DataLayer } from "../dataLayer/dataLayer.ts";
import { HeldByListError } from "../dataLayer/mutations/heldByList.ts";
import { createRefusal } from "../dataLayer/requests/fixture.ts";
import type { PostComposerService } from "../dialogs/composer/postComposerService.ts";
import type { ReportService } from "../dialogs/reports/reportService.ts";
import { frames } from "../ui/testKit.ts";
import { InteractionHandlers } from "./interactionHandlers.ts";

/**
 * vi.mock calls are lifted above the imports, so the spies their factories use have to be lifted
 * with them; plain constants would not be initialised yet.
 */
const { haptic, showToast } = vi.hoisted(() => ({ haptic: vi.fn(), showToast: vi.fn() }));
vi.mock("../core/page/toasts.ts", () => ({ showToast }));
// The rest of the bridge stays real; only the haptic call is swapped, so a handler's own path down
// to it is still exercised.
vi.mock("../core/page/nativeBridge.ts", async (original) => ({
  ...(await original<object>()),
  playHapticImpact: haptic,
}));

const post = { uri: "at://did:plc:ann/app.bsky.feed.post/1", cid: "cid" } as PostView;
const profile: Profile = { did: "did:plc:ann", handle: "ann.example", displayName: "Ann" };
const list = { uri: "at://did:plc:ann/app.bsky.graph.list/1", name: "Painters" } as ListView;

/** Every write succeeds unless the test says otherwise. */
function setUp(
  writes: Record<string, () => Promise<unknown>> = {},
  newest: Promise<Profile | null> = Promise.resolve(null),
) {
  // A write that is read for the first time becomes a resolving spy and is stored in the same
  // object that setUp returns. A test can therefore inspect it through writes afterwards, or put
  // another function there for the next call. A write that no handler has read and no test has
  // given is still undefined in writes, which is why a test that expects no call passes its own
  // spy.
  const mutations = new Proxy(writes, {
    get: (target, name: string) => {
      target[name] ??= vi.fn(async () => {});
      return target[name];
    },
  });
  const $hydratedDetailedProfiles = new Map<string, Profile | null>();
  // The profile is stored only once newest has settled, so a test that holds that promise back
  // decides when the fresh data arrives. With the default, null is stored and the sheet keeps what
  // it had.
  const loadDetailedProfile = async (did: string) => void $hydratedDetailedProfiles.set(did, await newest);
  const handlers = new InteractionHandlers({
    session: {},
    dataLayer: {
      mutations,
      requests: { loadDetailedProfile },
      derived: { $hydratedDetailedProfiles },
    } as unknown as DataLayer,
    postComposerService: {} as PostComposerService,
    reportService: {} as ReportService,
  });
  // The spread copies the handlers because they are fields set on the instance; getters on the
  // class would be lost here.
  return { ...handlers, writes };
}
/**
 * Gives a new spy on each call, so that one test's refusals are not counted in another's.
 */
const refuse = () => vi.fn(async () => Promise.reject(new Error("refused")));
const ERROR = { style: "error" };
const SUCCESS = { style: "success" };
/**
 * Without exact, a name also matches as part of a longer one, whatever its case, and a click could
 * find several buttons.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });

beforeEach(async () => {
  await page.viewport(1280, 800);
  scrollLocks.setContainerProvider(() => document.body);
  // Refused writes are logged by the code under test; the silenced console is put back by
  // restoreAllMocks.
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  // These two spies live as long as the module, so without clearing, the checks for exactly one
  // call would count those of earlier tests.
  haptic.mockClear();
  showToast.mockClear();
  // Buttons are looked up in the whole page, so a dialog left open by a failed test could answer
  // for the next one's.
  for (const dialog of document.querySelectorAll("dialog")) dialog.close();
});

test("an action is felt, its undoing is not; a refused one is told and does not reach the caller", async () => {
  const { postInteractionHandler, writes } = setUp({ removeLike: refuse() });
  await postInteractionHandler.handleLike(post, true);
  expect(writes.addLike).toHaveBeenCalledWith(post);
  expect(haptic).toHaveBeenCalledExactlyOnceWith("medium");
  expect(showToast).not.toHaveBeenCalled();
  // removeLike rejects here, yet the await completes: that alone shows that the failure stops
  // inside the handler.
  await postInteractionHandler.handleLike(post, false);
  expect(haptic).toHaveBeenCalledOnce();
  expect(showToast).toHaveBeenCalledExactlyOnceWith("Failed to unlike post", ERROR);
});

// Each row holds the case's name, the error the write rejects with, the text the toast must show
// and the address its link must have, or null for no link. In the second row the list's owner and
// the last part of its uri, did:plc:ben and 7, make up /profile/did:plc:ben/lists/7.
test.each<[string, Error, RegExp, string | null]>([
  ["a busy server", createRefusal(429), /^Failed to unmute account\. .*Try again in a few minutes\.$/, null],
  [
    "a list that still mutes",
    new HeldByListError({
      uri: "at://did:plc:ben/app.bsky.graph.list/7",
      cid: "",
      name: "Spam",
      purpose: "",
    }),
    /^Failed to unmute account\. It's on the moderation list Spam: /,
    "/profile/did:plc:ben/lists/7",
  ],
])("whoever can't be unmuted because of %s reads what to do", async (_what, error, text, link) => {
  const { profileInteractionHandler } = setUp({ unmuteProfile: () => Promise.reject(error) });
  await profileInteractionHandler.handleMute(profile, false);
  const shown = document.createElement("div");
  // The toast's first argument is a template when there is a reason to give, so it is drawn into a
  // detached element before its text and link can be read.
  render(showToast.mock.lastCall?.[0], shown);
  expect(shown.textContent).toMatch(text);
  expect(shown.querySelector("a")?.getAttribute("href") ?? null).toBe(link);
});

test("a removed bookmark is told of with the bin as its icon", async () => {
  const { postInteractionHandler } = setUp();
  await postInteractionHandler.handleBookmark(post, false);
  const bin = { iconTemplate: trashCanIconTemplate };
  expect(showToast).toHaveBeenCalledExactlyOnceWith("Removed from saved posts", bin);
});

describe("questions", () => {
  test("a declined deletion writes nothing; a refused one is no deletion; only a written one is true", async () => {
    const { postInteractionHandler, writes } = setUp({
      deletePost: refuse(),
    });
    // Not awaited yet: the promise stays pending until the dialog is answered, and waiting here
    // would hang the test.
    const declined = postInteractionHandler.handleDeletePost(post);
    await userEvent.click(button("Cancel"));
    expect(await declined).toBe(false);
    expect(writes.deletePost).not.toHaveBeenCalled();
    expect(showToast).not.toHaveBeenCalled();

    const refused = postInteractionHandler.handleDeletePost(post);
    await userEvent.click(button("Delete"));
    expect(await refused).toBe(false);
    expect(showToast).toHaveBeenLastCalledWith("Failed to delete post", ERROR);

    // The proxy looks in this same object at each read, so the handler made above picks up the new
    // write on its next call.
    writes.deletePost = vi.fn(async () => {});
    const deleted = postInteractionHandler.handleDeletePost(post);
    await userEvent.click(button("Delete"));
    expect(await deleted).toBe(true);
  });

  test("blocking asks first and is felt after the yes; unblocking does not ask", async () => {
    const { profileInteractionHandler, postInteractionHandler, writes } = setUp();
    const blocked = profileInteractionHandler.handleBlock(profile, true);
    // Checked while the question is still unanswered, so a haptic fired before the yes would be
    // caught.
    expect(haptic).not.toHaveBeenCalled();
    await userEvent.click(button("Block"));
    await blocked;
    expect(haptic).toHaveBeenCalledOnce();
    expect(writes.blockProfile).toHaveBeenCalledWith(profile);
    // No button is clicked, so this await could not complete if unblocking opened a question.
    expect(await postInteractionHandler.handleBlockAuthor(profile, false)).toBe(true);
  });

  test("a list's question stays while it is deleted and after a failure", async () => {
    const { listInteractionHandler } = setUp({ deleteList: refuse() });
    const answer = listInteractionHandler.handleDeleteList(list);
    await userEvent.click(button("Delete"));
    // The toast comes some time after the click. The answer is still pending at this point, and it
    // takes the Cancel below to end it with false.
    await vi.waitFor(() => expect(showToast).toHaveBeenCalledWith("Failed to delete list", ERROR));
    await userEvent.click(button("Cancel"));
    expect(await answer).toBe(false);
  });
});

test("a refused change of a list's members reaches the sheet that asked for it", async () => {
  const { profileInteractionHandler } = setUp({ addProfileToList: refuse() });
  // The rejection has to come through as well as the toast, unlike the other writes, which only
  // answer or stay silent.
  await expect(profileInteractionHandler.handleAddToList(profile, list)).rejects.toThrow("refused");
  expect(showToast).toHaveBeenLastCalledWith("Failed to add to list", ERROR);
});

test("signed out, every member of every handler says where it was asked for", () => {
  // An empty data layer and null services are enough, because the constructor returns before it
  // uses them when there is no session.
  const { postInteractionHandler, listInteractionHandler } = new InteractionHandlers({
    session: null,
    dataLayer: {} as DataLayer,
    postComposerService: null,
    reportService: null,
  });
  // Reading the member already throws; nothing is called.
  expect(() => postInteractionHandler.handleLike).toThrow(
    "postInteractionHandler.handleLike called while logged out",
  );
  expect(() => Reflect.get(listInteractionHandler, Symbol("x"))).toThrow(
    "listInteractionHandler.Symbol(x) called while logged out",
  );
});

describe("post notifications", () => {
  const switchOf = (name: string) => page.getByRole("switch", { name });

  test("the switches keep replies with posts, and only a change can be saved", async () => {
    const { profileInteractionHandler, writes } = setUp();
    const closed = profileInteractionHandler.handlePostNotificationSubscription(profile);
    // A sheet is already open, so this second call completes at once and adds no other element. If
    // it waited for the sheet, the test would hang here.
    await profileInteractionHandler.handlePostNotificationSubscription(profile);
    expect(document.querySelectorAll("post-notifications-dialog")).toHaveLength(1);
    await expect.element(button("Save changes")).toBeDisabled();
    // Turning Replies on brings Posts on with it, and turning Posts off takes Replies off. After
    // both clicks the choice is the same as at the start, so saving is disabled again.
    await userEvent.click(switchOf("Replies"));
    await expect.element(switchOf("Posts")).toBeChecked();
    await userEvent.click(switchOf("Posts"));
    await expect.element(switchOf("Replies")).not.toBeChecked();
    await expect.element(button("Save changes")).toBeDisabled();
    // Posts alone is now on, which is the post: true, reply: false expected below; as there was no
    // subscription before, the toast speaks of starting.
    await userEvent.click(switchOf("Posts"));
    await userEvent.click(button("Save changes"));
    await closed;
    expect(writes.updatePostNotificationSubscription).toHaveBeenCalledWith(profile, {
      post: true,
      reply: false,
    });
    expect(showToast).toHaveBeenLastCalledWith(
      "You'll start receiving notifications for @ann.example!",
      SUCCESS,
    );
    // The handler's promise completes on the save itself, which may be before the sheet has closed
    // and been removed.
    await vi.waitFor(() => expect(document.querySelector("post-notifications-dialog")).toBeNull());
  });

  test("the switches follow what another device has chosen, until one is touched", async () => {
    const chosen = { ...profile, viewer: { activitySubscription: { post: true, reply: false } } };
    for (const isTouched of [false, true]) {
      // The fresh profile is held back, so that the second round can touch a switch before it
      // arrives.
      const { promise, resolve } = Promise.withResolvers<Profile>();
      const { profileInteractionHandler } = setUp({}, promise);
      const closed = profileInteractionHandler.handlePostNotificationSubscription(profile);
      if (isTouched) await userEvent.click(switchOf("Replies"));
      resolve(chosen);
      await frames();
      await expect.element(switchOf("Posts")).toBeChecked();
      // Untouched, Replies follows the other device and is false. Touched, it was turned on by the
      // user and stays true although the fresh profile says false.
      expect(switchOf("Replies").element().ariaChecked).toBe(String(isTouched));
      // Closing without a save also completes the handler's promise, and frees the page for the
      // next round.
      await userEvent.keyboard("{Escape}");
      await closed;
    }
  });

  test("nothing reacts while saving, and a failure keeps the choice for another try", async () => {
    // The write hangs until it is rejected below, which leaves time to look at the sheet while it
    // saves.
    const { promise, reject } = Promise.withResolvers<void>();
    const { profileInteractionHandler, writes } = setUp({
      updatePostNotificationSubscription: () => promise,
    });
    const subscribed = { ...profile, viewer: { activitySubscription: { post: true, reply: true } } };
    const closed = profileInteractionHandler.handlePostNotificationSubscription(subscribed);
    await userEvent.click(switchOf("Posts"));
    await userEvent.click(button("Save changes"));
    await expect.element(button("Saving...")).toBeDisabled();
    await expect.element(switchOf("Posts")).toHaveAttribute("aria-disabled", "true");
    // An error without a message makes the sheet show the fallback sentence.
    reject(new Error(""));
    await expect
      .element(page.getByText("Could not save changes: An unexpected error occurred."))
      .toBeVisible();

    writes.updatePostNotificationSubscription = vi.fn(async () => {});
    // No switch is touched again, so this saves the choice kept from the failed try: both off,
    // since Posts took Replies with it.
    await userEvent.click(button("Save changes"));
    await closed;
    expect(showToast).toHaveBeenLastCalledWith(
      "You will no longer receive notifications for @ann.example",
      SUCCESS,
    );
  });
});
