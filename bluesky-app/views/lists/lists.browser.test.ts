/*
 * Runs the list pages in a real browser against a data layer whose API calls are replaced in each
 * test. openLists builds the stores, router and handlers and opens one of the two views; the tests
 * then act through the visible page and check requests, navigation and scroll positions. Timers
 * are faked only where a delay is being measured, and the cleanup after each test hides the screen
 * before it empties the document.
 */
import "../../styles/base.css";
import "../../styles/buttons.css";
import "../../styles/bottom-sheet.css";
import "../../styles/feed.css";
import "../../styles/layout.css";
import "../../styles/post.css";
import "../../styles/profile.css";
import "../../styles/views-misc.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { scrollLocks } from "../../core/page/scrollLocks.ts";
import type { ListView } from "../../core/wire.ts";
import { ListInteractionHandler } from "../../interactionHandlers/feedsAndLists.ts";
import type { Api } from "../../network/api.ts";
import { frames, makeAccount, makeDataLayer } from "../../ui/testKit.ts";
import { openScreen, type ShownScreen } from "../shared/screenTestKit.ts";
import { listDetailView } from "./listDetail.view.ts";
import { listsView } from "./lists.view.ts";

/**
 * vi.mock is moved above the imports, so the function its factory uses has to be created in a
 * hoisted block as well.
 */
const { showToast } = vi.hoisted(() => ({ showToast: vi.fn() }));
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));

const ME = makeAccount("me");
/**
 * Has to match the params in openLists: the DID and the rkey "one" together give the address by
 * which the view looks up its list.
 */
const LIST_URI = "at://did:plc:me/app.bsky.graph.list/one";
/**
 * A minimal list by ME that does not serve moderation. The overrides are spread last and so
 * replace the defaults; the cast covers the fields that are left out.
 */
const makeList = (members: Partial<ListView> = {}) =>
  ({
    uri: LIST_URI,
    name: "Sea people",
    purpose: "app.bsky.graph.defs#curatelist",
    creator: ME,
    ...members,
  }) as ListView;
const MOD_LIST = makeList({ purpose: "app.bsky.graph.defs#modlist" });
const itemOf = (name: string) => ({
  uri: `at://did:plc:me/app.bsky.graph.listitem/${name}`,
  subject: makeAccount(name),
});

/**
 * Exact matching keeps a short name such as "Follow" from also finding buttons whose names merely
 * contain it.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
let screen: ShownScreen | undefined;
beforeEach(() => {
  scrollLocks.setContainerProvider(() => document.body);
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "warn").mockReturnValue();
});
// Real timers and the spied functions come back here, since a clock left faked would hold up the
// waits of the following test. showToast is cleared by hand because it is shared by the whole
// file.
afterEach(() => {
  screen?.hide();
  vi.useRealTimers();
  vi.restoreAllMocks();
  document.body.replaceChildren();
  showToast.mockClear();
});

async function openLists(
  view: typeof listsView | typeof listDetailView,
  operations: { [Name in keyof Api]?: unknown },
  stored?: ListView,
) {
  const dataLayer = makeDataLayer(operations);
  dataLayer.dataStore.$currentUser.set(ME);
  // Puts the list in the store before the view opens, as if it were known from an earlier page.
  // That decides whether a failed request is tried again.
  if (stored) {
    dataLayer.dataStore.$lists.set(LIST_URI, stored);
    dataLayer.dataStore.$listMembers.set(LIST_URI, { items: [], cursor: null });
  }
  const router = { go: vi.fn(async () => {}), back: vi.fn() };
  const listInteractionHandler = new ListInteractionHandler(dataLayer);
  // The posts' handler can be an empty object because no test here presses anything on a post.
  const interactionHandlers = { listInteractionHandler, postInteractionHandler: {} };
  screen = await openScreen(view, {
    params: { handleOrDid: "did:plc:me", rkey: "one" },
    context: { dataLayer, interactionHandlers },
    router,
  });
  return { ...screen, router };
}

test("a list shows without a word about who made it", async () => {
  // Removes the creator key altogether, so the header and the ownership check have to cope with
  // its absence.
  const { creator: _, ...list } = makeList();
  await openLists(listDetailView, { getList: async () => ({ list, items: [itemOf("pilot")] }) });
  await expect.element(page.getByRole("heading", { name: "Sea people" })).toBeVisible();
  await expect.element(button("More options")).toBeVisible();
});

test("a moderation list has accounts to mute, and no posts", async () => {
  const getListFeed = vi.fn();
  await openLists(listDetailView, {
    getList: async () => ({ list: { ...MOD_LIST, viewer: { muted: true } }, items: [itemOf("loud")] }),
    getListFeed,
    unmuteModList: async () => ({}),
  });
  await expect.element(page.getByText("@loud.example")).toBeVisible();
  // No tabs are drawn, and the accounts have no button to follow them.
  expect([page.getByRole("tab").elements().length, button("Follow").query()]).toEqual([0, null]);
  expect(getListFeed).not.toHaveBeenCalled();
  await userEvent.click(button("Unmute list"));
  // The button changes from "Unmute list" to "Subscribe" once the list is no longer muted, which
  // this click depends on.
  await userEvent.click(button("Subscribe"));
  await expect.element(page.getByText("Block accounts")).toBeVisible();
});

test("a list made before the others have arrived stands among them", async () => {
  // Holds the resolver of the lists request, so the test decides when the answer comes.
  let answer: (page: object) => void = () => {};
  const createListRecord = vi.fn(async () => ({ uri: `${LIST_URI}-new`, cid: "cid" }));
  const { router } = await openLists(listsView, {
    isAuthenticated: true,
    session: { did: ME.did },
    getActorLists: () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
    createListRecord,
  });
  await userEvent.click(button("+ New"));
  await userEvent.fill(page.getByLabelText("List Name"), "Newest");
  await userEvent.click(button("Create"));
  // The answer arrives after "Create" was pressed and contains only the older list. The new one
  // must survive it and stand first.
  answer({ lists: [makeList()] });
  await vi.waitFor(() => expect(router.go).toHaveBeenCalledOnce());
  const readNames = () =>
    [...document.querySelectorAll(".feeds-list-item-title")].map((name) => name.textContent);
  await expect.poll(readNames).toEqual(["Newest", "Sea people"]);
});

test("a list that is gone says so instead of loading for ever, also on the way back to it", async () => {
  // Nothing is stored beforehand, so there is no second attempt after the delay. One request on
  // opening and one on restoring make the two that are expected.
  const getList = vi.fn(async () => {
    throw new Error("List not found");
  });
  const { hide, show } = await openLists(listDetailView, { getList });
  await expect.element(page.getByText("Error loading list")).toBeVisible();
  hide();
  show("restore");
  await expect.poll(() => getList.mock.calls.length).toBe(2);
});

test("a list that the app view does not know yet is asked for again, also while nothing is drawn", async () => {
  // Only the timeout functions are faked. Frames are held back separately below, to show that the
  // second request does not depend on drawing.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const waiting: FrameRequestCallback[] = [];
  // The callbacks are collected instead of run. push returns the new length, which stands in for
  // the handle that requestAnimationFrame gives back.
  const drawing = vi.spyOn(window, "requestAnimationFrame").mockImplementation((run) => waiting.push(run));
  const getList = vi.fn(async () => ({ list: makeList(), items: [] }));
  // Only the first request fails; later ones get the answer defined above.
  getList.mockRejectedValueOnce(new Error("List not found"));
  await openLists(listDetailView, { getList, getListFeed: async () => ({ feed: [] }) }, makeList());
  // One millisecond short of the 2000 the loader waits, there must still be one request. The next
  // step completes the delay.
  await vi.advanceTimersByTimeAsync(1999);
  expect(getList).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  await vi.waitFor(() => expect(getList).toHaveBeenCalledTimes(2));
  // Drawing is restored before the held callbacks run, so that frames they ask for in turn are
  // real ones.
  drawing.mockRestore();
  for (const run of waiting) run(performance.now());
  // What has begun to wait still comes to its end.
  vi.setTimerTickMode("interval");
  await expect.element(page.getByText("This feed is empty.")).toBeVisible();
  await expect.element(button("Add people to list")).toBeVisible();
  await userEvent.click(page.getByRole("tab", { name: "People" }));
  await expect.element(page.getByText("This list has no members.")).toBeVisible();
});

test("a known list that the server no longer has says so where its posts and people would stand", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const getList = async () => {
    throw new Error("List not found");
  };
  await openLists(listDetailView, { getList }, makeList());
  // Lets the second attempt happen and fail too. Only then may the panel show the error of the
  // list request in place of its own contents.
  await vi.advanceTimersByTimeAsync(2000);
  vi.setTimerTickMode("interval");
  // Finds a single alert although both panels are in the page, because elements in the hidden one
  // are not matched by role.
  await expect.element(page.getByRole("alert")).toHaveTextContent("Error loading list");
});

/** Opens an empty list and puts two people on it within a second. */
async function addTwoPeople() {
  const getListFeed = vi.fn(async () => ({ feed: [] }));
  const opened = await openLists(listDetailView, {
    getList: async () => ({ list: makeList(), items: [] }),
    getListFeed,
    searchProfilesTypeahead: async () => ({ actors: [] }),
    getFollows: async () => ({ follows: [] }),
  });
  await userEvent.click(button("Add people to list"));
  // Typing sends keydown events from inside the dialog. They must not count as reading the page,
  // or the reload that is tested next would be held back.
  await userEvent.type(page.getByLabelText("Search for people"), "jo");
  const dialog = document.querySelector("manage-list-members-dialog");
  // Forgets the request made on opening, so the counts that follow cover reloads alone.
  getListFeed.mockClear();
  // The clock is faked after the page and dialog have been opened in real time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const change = () => dialog?.dispatchEvent(new CustomEvent("members-changed"));
  change();
  // At 600 ms the second change restarts the delay. Another 999 ms bring the time to 1599, well
  // past the 1000 at which the first change alone would have led to a request.
  await vi.advanceTimersByTimeAsync(600);
  change();
  await vi.advanceTimersByTimeAsync(999);
  expect(getListFeed).not.toHaveBeenCalled();
  return { ...opened, dialog, getListFeed };
}

test("the posts of people who were just added come once, a second after the last of them", async () => {
  const { getListFeed } = await addTwoPeople();
  // The missing millisecond completes the second after the last change.
  await vi.advanceTimersByTimeAsync(1);
  expect(getListFeed).toHaveBeenCalledTimes(1);
});

test("posts are not replaced under somebody who has begun to read them", async () => {
  const { getListFeed, root } = await addTwoPeople();
  // Bubbles up from the page's root, as a real turn of the wheel would. The timer is already
  // running at this point, so the scroll has to be noticed when it ends.
  root.dispatchEvent(new WheelEvent("wheel", { bubbles: true }));
  await vi.advanceTimersByTimeAsync(1000);
  expect(getListFeed).not.toHaveBeenCalled();
});

test("closing the dialog brings the posts at once", async () => {
  const { getListFeed, dialog } = await addTwoPeople();
  dialog?.dispatchEvent(new CustomEvent("dialog-closed"));
  // Goes far beyond the pending delay, so a timer that was not cancelled on closing would show up
  // as a second request.
  await vi.advanceTimersByTimeAsync(2000);
  expect(getListFeed).toHaveBeenCalledTimes(1);
});

test("each tab keeps its place below the top", async () => {
  // A small window and 40 people make the page tall enough to scroll to 1200.
  await page.viewport(600, 500);
  const people = Array.from({ length: 40 }, (_, index) => itemOf(`p${index}`));
  await openLists(listDetailView, {
    getList: async () => ({ list: makeList(), items: people }),
    // Never settles, which keeps the posts tab on its placeholders and gives it a stable layout to
    // measure.
    getListFeed: () => new Promise(() => {}),
  });
  await userEvent.click(page.getByRole("tab", { name: "People" }));
  await expect.element(page.getByText("@p0.example")).toBeVisible();
  await frames();
  window.scrollTo(0, 1200);
  await userEvent.click(page.getByRole("tab", { name: "Posts" }));
  const topOf = (selector: string) => document.querySelector(selector)?.getBoundingClientRect().top ?? -1;
  // The posts tab has no stored place yet, so it must open at its beginning. The first placeholder
  // lies at the top of the contents, and the next check finds those contents 46 px below the top
  // of the bar.
  await expect.poll(() => Math.round(topOf(".post-skeleton") - topOf(".list-tab-contents"))).toBe(0);
  expect(Math.round(topOf(".list-tab-contents") - topOf(".list-tabs"))).toBe(46);
  await userEvent.click(page.getByRole("tab", { name: "People" }));
  // The place stored when People was left wins over the start of the contents.
  await expect.poll(() => window.scrollY).toBe(1200);
});

test.each([true, false])("a new list opens for whoever is still there (%s)", async (isPresent) => {
  // Set when the create request is made. Calling it later lets the page be hidden while the
  // request is still open.
  let finish: ((answer: object) => void) | undefined;
  const { router, hide } = await openLists(listsView, {
    getActorLists: async () => ({ lists: [] }),
    createListRecord: () =>
      new Promise((resolve) => {
        finish = resolve;
      }),
  });
  await expect.element(page.getByText("No lists.")).toBeVisible();
  await userEvent.click(button("+ New"));
  await userEvent.type(page.getByLabelText("List Name"), "Sea people");
  await userEvent.click(button("Create"));
  // Leaves between the press and the answer. The list is still created and announced, but nothing
  // may navigate.
  if (!isPresent) hide();
  await vi.waitFor(() => expect(finish).toBeDefined());
  finish?.({ uri: LIST_URI, cid: "cid" });
  await vi.waitFor(() => expect(showToast).toHaveBeenCalledWith("List created", { style: "success" }));
  // Gives a navigation that should not happen time to show itself before the calls are compared.
  await frames();
  expect(router.go.mock.calls).toEqual(isPresent ? [["/profile/me.example/lists/one"]] : []);
});
