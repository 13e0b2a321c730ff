/*
 * Tests the search page in a real browser, against a fake API behind the data layer that the test
 * kit makes. Each test writes the query into the address, opens the screen and then looks at the
 * text shown, the calls made or the address. The fakes answer a search for people with an account
 * named after the query, so the handle on the page tells which search it comes from. Pages opened
 * along the way are gathered in one list and hidden after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { PreferenceRecord, Profile } from "../../core/wire.ts";
import type { Api } from "../../network/api.ts";
import { frames, makeAccount, makeDataLayer } from "../../ui/testKit.ts";
import { openScreen, type ShownScreen } from "../shared/screenTestKit.ts";
import { searchView } from "./search.view.ts";

const screens: ShownScreen[] = [];
/**
 * The runner's own address, taken before any test changes it, so that it can be put back.
 */
const address = window.location.href;
beforeEach(() => {
  // Failed requests are logged by the code under test, and some tests cause them on purpose.
  vi.spyOn(console, "warn").mockReturnValue();
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => {
  // splice(0) empties the list and hands over what was in it, so no screen is hidden again after
  // the next test. Hiding comes before the document is cleared.
  for (const screen of screens.splice(0)) screen.hide();
  document.body.replaceChildren();
  window.history.replaceState(null, "", address);
  vi.restoreAllMocks();
});

/**
 * Values are unknown, so a test can pass a fake that answers with just the fields it needs.
 */
type Operations = { [Name in keyof Api]?: unknown };
/**
 * Posts and feeds come back empty and people always give one match. What a test passes is spread
 * last and so replaces the default of the same name.
 */
function makeApi(more: Operations = {}) {
  return {
    searchPosts: vi.fn(async () => ({ posts: [], cursor: null })),
    searchProfiles: vi.fn(async (query: string) => ({ actors: [makeAccount(query)], cursor: null })),
    searchProfilesTypeahead: vi.fn(async (query: string) => ({ actors: [makeAccount(query)] })),
    searchFeedGenerators: vi.fn(async () => ({ feeds: [], cursor: null })),
    ...more,
  };
}
/**
 * The tab is set to profiles because that is the search whose fake has something to show.
 */
function setAddress(query: string): void {
  window.history.replaceState(null, "", `?${new URLSearchParams({ q: query, tab: "profiles" })}`);
}
async function openSearch(
  query: string,
  options: Omit<Parameters<typeof openScreen>[1], "context"> & { context?: object } = {},
) {
  // The address must be set before the screen opens, as the page reads its query from there when
  // it starts.
  setAddress(query);
  const screen = await openScreen(searchView, options);
  screens.push(screen);
  return screen;
}
const field = page.getByRole("searchbox", { name: "Search" });

test("a page that is shown again has its own results, not those of the search after it", async () => {
  const api = makeApi();
  // Both pages get the same data layer, and so the same place for results; with one each, the test
  // could not fail.
  const context = { dataLayer: makeDataLayer(api) };
  const dogs = await openSearch("dogs", { context });
  await vi.waitFor(() => expect(dogs.root.textContent).toContain("@dogs.example"));
  dogs.hide();
  const birds = await openSearch("birds", { context });
  await vi.waitFor(() => expect(birds.root.textContent).toContain("@birds.example"));
  birds.hide();
  // Hiding a page does not bring back its address, so the test does what going back in the history
  // would.
  setAddress("dogs");
  dogs.show("restore");
  // Checked at once, without waiting, to catch other results that would show for just a moment.
  expect(dogs.root.textContent).not.toContain("@birds.example");
  await vi.waitFor(() => expect(dogs.root.textContent).toContain("@dogs.example"));
  // Three searches: dogs, birds, and dogs again, because birds had taken its place.
  expect(api.searchProfiles).toHaveBeenCalledTimes(3);
  dogs.hide();
  dogs.show("restore");
  // Nobody else has searched since, so showing the page again must not send a fourth request. The
  // frames give a wrong one time to be sent.
  await frames(2);
  expect(api.searchProfiles).toHaveBeenCalledTimes(3);
});

test("a page that was left with another query shows what is asked for by now", async () => {
  const { root, hide, show } = await openSearch("cats", { api: makeApi() });
  await userEvent.fill(field, "dogs");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("@dogs.example")).toBeVisible();
  hide();
  // The address says "cats" again while the page last searched for "dogs"; both the results and
  // the field have to follow the address.
  setAddress("cats");
  show();
  await expect.element(page.getByText("@cats.example")).toBeVisible();
  expect(root.querySelector("input")?.value).toBe("cats");
});

test("one goes on typing after the blank at the end of what an address brings", async () => {
  const searchProfiles = vi.fn(async (_query: string) => ({ actors: [], cursor: null }));
  await openSearch("from:@ann.example ", { api: makeApi({ searchProfiles }) });
  await userEvent.type(field, "bread{Enter}");
  await vi.waitFor(() => expect(searchProfiles).toHaveBeenCalledTimes(2));
  const queries = searchProfiles.mock.calls.map(([query]) => query);
  expect(queries).toEqual(["from:@ann.example", "from:@ann.example bread"]);
});

test("a further page that fails can be tried again, and costs nothing of what was found", async () => {
  // The first page succeeds and promises a second with cursor "2"; any call that carries a cursor
  // fails.
  const searchProfiles = vi.fn(async (query: string, { cursor }: { cursor: string }) => {
    if (cursor) throw new TypeError("offline");
    return { actors: [makeAccount(query)], cursor: "2" };
  });
  await openSearch("dogs", { api: makeApi({ searchProfiles }) });
  // Not the platform's own words; and what has been found stays.
  await expect.element(page.getByText("Failed to search profiles.")).toBeVisible();
  await expect.element(page.getByText("@dogs.example")).toBeVisible();
  // From here on the server answers again, and its empty cursor ends the list.
  searchProfiles.mockImplementation(async () => ({ actors: [makeAccount("rex")], cursor: "" }));
  await userEvent.click(field);
  // The text has not changed, so this also checks that committing the same query tries again after
  // a failure.
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("@rex.example")).toBeVisible();
  await expect.element(page.getByText("@dogs.example")).toBeVisible();
});

test("what is typed suggests people; Enter searches, unless it only ends a word of an input method", async () => {
  const api = makeApi();
  const { root } = await openSearch("", { api });
  // The blanks around the word must reach neither the suggestions nor, later, the query in the
  // address.
  await userEvent.fill(field, " neko ");
  await expect.element(page.getByText("@neko.example")).toBeVisible();
  const input = field.element();
  // Sent by hand, as an Enter that belongs to an input method can't be typed with the keyboard
  // helper. It must not start a search.
  input.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", isComposing: true, bubbles: true }));
  await frames(2);
  expect(api.searchProfiles).not.toHaveBeenCalled();
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(api.searchProfiles).toHaveBeenCalledOnce());
  // The commit writes the trimmed query, so "neko" stands there and not " neko ".
  expect(new URLSearchParams(window.location.search).get("q")).toBe("neko");
  // Blanks alone count as no query: the tabs and the q in the address go, yet the button to clear
  // stays, as the field is not empty.
  await userEvent.fill(field, "   ");
  await vi.waitFor(() => expect(root.querySelector("tab-bar")).toBeNull());
  expect(new URLSearchParams(window.location.search).has("q")).toBe(false);
  await expect.element(page.getByRole("button", { name: "Clear search" })).toBeVisible();
});

test("visitors search for people only", async () => {
  const api = makeApi({ isAuthenticated: false });
  // The context says it as well as the API, since the page decides by the context what to offer.
  await openSearch("dogs", { api, context: { isAuthenticated: false, dataLayer: makeDataLayer(api) } });
  await expect.element(page.getByText("@dogs.example")).toBeVisible();
  expect(page.getByRole("tab").query()).toBeNull();
  await userEvent.click(page.getByRole("button", { name: "Clear search" }));
  await expect.element(page.getByText("Sign in to search for posts.")).toBeVisible();
  // Checked at the end, so that it covers the clearing too, which for visitors must leave the
  // search for posts alone.
  expect(api.searchPosts).not.toHaveBeenCalled();
});

test("people who are gone or blocked leave the recent searches, and none of the others does", async () => {
  // Bob is blocked by the reader, cat has the handle of an account that can't be resolved, and
  // only ann is fit to be shown.
  const accounts: Record<string, Profile> = {
    "did:plc:ann": makeAccount("ann"),
    "did:plc:bob": makeAccount("bob", { viewer: { blocking: "at://block" } }),
    "did:plc:cat": makeAccount("cat", { handle: "missing.invalid" }),
  };
  const history = {
    $type: "app.bsky.actor.defs#tavrelSearchHistoryPref",
    searches: [{ q: "night trains", ts: 1 }],
    profiles: [...Object.keys(accounts), "did:plc:deleted"],
  } as PreferenceRecord;
  // Stands for the server's copy: updates replace it, and reads get a clone, so the page can't
  // change it without an update.
  let stored: PreferenceRecord[] = [history];
  const api = makeApi({
    getProfiles: async (dids: string[]) => dids.flatMap((did) => accounts[did] ?? []),
    getPreferences: async () => structuredClone(stored),
    updatePreferences: async (records: PreferenceRecord[]) => {
      stored = records;
    },
  });
  await openSearch("", { api });
  // Three of the four ids have to go, and ann, who comes first, has to stay.
  await vi.waitFor(() => expect(stored).toMatchObject([{ profiles: ["did:plc:ann"] }]));
  await expect.element(page.getByRole("button", { name: "Remove ann" })).toBeVisible();
  // Polled, since the placeholders of the other three may stand there until the loading is over.
  await expect.poll(() => document.querySelectorAll(".recent-profile").length).toBe(1);
  await userEvent.click(page.getByRole("button", { name: "Remove night trains" }));
  await vi.waitFor(() => expect(stored).toMatchObject([{ searches: [] }]));
});
