/*
 * Runs the panes of the side column in a real browser, with data layers from the test kit and a
 * mock in the router's place. show() hands a pane its data layer, puts it into the page and waits
 * for the drawing; the tests then change signals, click or type, and compare the markup with the
 * paths that reached the mock. The mock, the window's address and the preference that hides trends
 * are shared between tests, so the hooks set them back.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { displayPreferences } from "../../core/page/displayPreferences.ts";
import type { Router } from "../../core/router.ts";
import type { PinnedItem, Profile, TrendView } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { createOutage, createRefusal } from "../../dataLayer/requests/fixture.ts";
import { interceptLinks } from "../../startup/linkInterception.ts";
import { frames, makeAccount, makeDataLayer } from "../../ui/testKit.ts";
import { PinnedFeedsPane } from "./pinned-feeds-pane.ts";
import { SidebarSearch } from "./sidebar-search.ts";
import { TrendingPane, toRows } from "./trending-pane.ts";

/**
 * One mock serves the whole file, because the links are intercepted once, when the module loads.
 * With hasRoute answering true for every path, a click on a link into the client ends in go
 * instead of leaving the test page.
 */
const go = vi.fn(async (_path: string) => {});
interceptLinks({ go, hasRoute: () => true } as unknown as Router);
const startAddress = window.location.href;

// Calls would otherwise add up from test to test, and several tests compare the complete list of
// calls. The panes also reach the router through window.router, so the mock has to stand there as
// well.
beforeEach(() => {
  go.mockClear();
  window.router = { go } as unknown as Router;
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
// The preference lives in a module, not in the pane: after the test that hides the trends, later
// trending panes would stay empty if it weren't set back.
afterEach(() => {
  document.body.replaceChildren();
  displayPreferences.$trendingHidden.set(false);
  window.history.replaceState(null, "", startAddress);
  vi.restoreAllMocks();
});

async function show<Pane extends HTMLElement & { dataLayer: DataLayer | null }>(
  pane: Pane,
  dataLayer: DataLayer,
): Promise<Pane> {
  // Has to come before append(), since connectedCallback runs during the insertion and throws
  // without a data layer.
  pane.dataLayer = dataLayer;
  document.body.append(pane);
  await frames();
  return pane;
}
const buttons = (pane: Element) => [...pane.querySelectorAll<HTMLElement>("button")];

describe("pinned feeds", () => {
  const items = [
    { type: "timeline", data: { uri: "following", displayName: "Following" } },
    { type: "feed", data: { uri: "at://a/f/birds", displayName: "Birds", creator: makeAccount("a") } },
  ] as PinnedItem[];

  test("choosing one tells the home screen, and opens it from elsewhere", async () => {
    const dataLayer = makeDataLayer();
    dataLayer.dataStore.$pinnedItems.set(items);
    dataLayer.dataStore.$selectedFeedUri.set("following");
    const pane = await show(new PinnedFeedsPane(), dataLayer);
    const getActive = () => pane.querySelector("button[aria-current]")?.textContent?.trim();
    // A feed is already selected in the store, but without show-selected the pane marks none as
    // current.
    expect(getActive()).toBeUndefined();
    pane.toggleAttribute("show-selected", true);
    await frames();
    expect(getActive()).toBe("Following");
    dataLayer.dataStore.$selectedFeedUri.set("at://a/f/birds");
    await frames();
    expect(getActive()).toBe("Birds");

    // The mock returns the event's detail, so the chosen address can be read from its results
    // afterwards. The listener goes after one event and doesn't hear the second click below.
    const selected = vi.fn((event: Event) => (event as CustomEvent<string>).detail);
    window.addEventListener("home-feed-select", selected, { once: true });
    window.history.replaceState(null, "", "/");
    buttons(pane)[1]?.click();
    expect([selected.mock.results[0]?.value, go.mock.calls]).toEqual(["at://a/f/birds", []]);

    // Away from the home screen there is nobody to hear the event, so the same button has to go to
    // "/" through the router.
    window.history.replaceState(null, "", "/settings");
    buttons(pane)[1]?.click();
    expect([dataLayer.derived.$selectedFeedUri.get(), go.mock.calls]).toEqual(["at://a/f/birds", [["/"]]]);
  });

  test("a failure empties the pane only until somebody else has loaded the feeds", async () => {
    const dataLayer = makeDataLayer();
    vi.spyOn(dataLayer.declarative, "ensurePinnedItems").mockRejectedValue(new Error("offline"));
    const pane = await show(new PinnedFeedsPane(), dataLayer);
    await vi.waitFor(() => expect(pane.childElementCount).toBe(0));
    // Stands for another part of the client that loads the feeds later: the signal changes, and
    // the pane draws its buttons without a new attempt of its own.
    dataLayer.dataStore.$pinnedItems.set(items);
    await frames();
    expect(buttons(pane).map(({ textContent }) => textContent)).toEqual(["Following", "Birds"]);
  });
});

describe("trends", () => {
  const trend = (link: string, displayName?: string) => ({ topic: `topic of ${link}`, displayName, link });

  test("only links into the client make rows, five at most", () => {
    // Browsers read "//" and "/\" at the start of an address as the beginning of another host, and
    // they drop tabs and line breaks, so "/\t/example.com" turns into "//example.com". A check for
    // a leading slash alone would let the last four pass.
    const unsafe = [
      "https://example.com",
      "//example.com",
      "/\\example.com",
      "/\t/example.com",
      "/\n/example.com",
    ];
    const safe = ["/a", "/b", "/c", "/d", "/e", "/f"];
    // The links alternate, an unusable one before each of /a to /e, and /f comes last. Of these
    // eleven, six are usable and /f is cut off by the limit. The ranks run from 1 to 5 without
    // gaps because the rows are numbered after the filtering.
    const links = unsafe.flatMap((link, position) => [link, safe[position] ?? ""]).concat("/f");
    const rows = toRows(links.map((link) => trend(link) as TrendView));
    expect(rows.map(({ rank, href }) => `${rank} ${href}`)).toEqual(["1 /a", "2 /b", "3 /c", "4 /d", "5 /e"]);
    // The trend was made without a displayName, so the topic takes its place.
    expect(rows[0]?.label).toBe("topic of /a");
  });

  test("try again after a failure, and hide for good", async () => {
    // The single rejection is used up by the pane's own load; the call after "Try again" gets the
    // answer set on the next line.
    const getTrends = vi.fn().mockRejectedValueOnce(new Error("offline"));
    getTrends.mockResolvedValue({ trends: [trend("/search?q=fog", "Fog")] });
    const pane = await show(new TrendingPane(), makeDataLayer({ getTrends }));
    await vi.waitFor(() => expect(pane.textContent).toContain("Error loading trends"));
    await userEvent.click(page.getByRole("button", { name: "Try again" }));
    // The rank and the label are neighbouring spans without white space between them, hence
    // "1.Fog".
    await vi.waitFor(() => expect(pane.querySelector("container-link")?.textContent).toBe("1.Fog"));
    await userEvent.click(page.getByRole("button", { name: "Trending options" }));
    await userEvent.click(page.getByRole("button", { name: "Hide" }));
    await vi.waitFor(() => expect(pane.childElementCount).toBe(0));
  });

  test("come by themselves once the network is back", async () => {
    const getTrends = vi.fn().mockRejectedValueOnce(createOutage());
    getTrends.mockResolvedValue({ trends: [trend("/search?q=fog", "Fog")] });
    const pane = await show(new TrendingPane(), makeDataLayer({ getTrends }));
    await vi.waitFor(() => expect(pane.textContent).toContain("Error loading trends"));
    // Nobody presses "Try again" here. The pane has no listener for this event itself; it draws
    // the row because the signal with the trends changes.
    window.dispatchEvent(new Event("online"));
    await vi.waitFor(() => expect(pane.querySelector("container-link")?.textContent).toBe("1.Fog"));
  });

  // Two ways to an empty pane: an answer whose trends are all filtered out gives zero rows, and a
  // refusal with 501 counts as not offered, so no error is shown. A plain failure, as in the tests
  // above, does show one.
  test.each([
    ["without a usable trend", async () => ({ trends: [trend("https://example.com")] })],
    ["of a server that doesn't know of trends", () => Promise.reject(createRefusal(501))],
  ])("%s there is no pane", async (_case, getTrends) => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    const pane = await show(new TrendingPane(), makeDataLayer({ getTrends }));
    await vi.waitFor(() => expect(pane.childElementCount).toBe(0));
  });
});

describe("search", () => {
  const people = [makeAccount("fog"), makeAccount("foghorn")] as Profile[];
  const setUp = async (isAuthenticated = true) => {
    const dataLayer = makeDataLayer({ searchProfilesTypeahead: async () => ({ actors: people }) });
    await dataLayer.preferencesProvider.requirePreferences();
    const search = new SidebarSearch();
    search.isAuthenticated = isAuthenticated;
    await show(search, dataLayer);
    const field = page.getByRole("searchbox", { name: "Search" });
    return { search, field, dataLayer };
  };

  test("Enter searches, and remembers it for who is signed in", async () => {
    // The second round is the visitor's: the search goes to the same path, but no term may be
    // kept.
    for (const isAuthenticated of [true, false]) {
      const { field, dataLayer, search } = await setUp(isAuthenticated);
      // Two spaces trim to an empty query, and commitSearch() returns before it resets anything.
      // They stay in the field, and trimming takes them off the next query as well.
      await userEvent.type(field, "  ");
      await userEvent.keyboard("{Enter}");
      expect(go).not.toHaveBeenCalled();
      await userEvent.type(field, "fog & sea{Enter}");
      expect(go).toHaveBeenLastCalledWith("/search?q=fog+%26+sea");
      const remembered = () => dataLayer.derived.$recentSearchTerms.get().length;
      await vi.waitFor(() => expect(remembered()).toBe(isAuthenticated ? 1 : 0));
      // With the first pane still in the page, the search for the box named "Search" would find
      // two in the second round.
      search.remove();
      go.mockClear();
    }
  });

  test("a person is chosen by mouse or keyboard before the results go", async () => {
    const { search, field } = await setUp();
    // Counts rows that are links, which are the people; a row without an href is left out.
    const rows = () => [...search.querySelectorAll<HTMLElement>(".sidebar-search-row[href]")];
    await userEvent.type(field, "fog");
    await vi.waitFor(() => expect(rows()).toHaveLength(2));
    await userEvent.click(page.getByText("@foghorn.example"));
    expect(go).toHaveBeenLastCalledWith("/profile/foghorn.example");
    await frames();
    expect([search.querySelector("input")?.value, rows().length]).toEqual(["", 0]);

    await userEvent.type(field, "fog");
    await vi.waitFor(() => expect(rows()).toHaveLength(2));
    // Moves the focus from the field into the results. The panel has to survive this, or Enter
    // would have no link left to press.
    rows()[0]?.focus();
    await frames();
    await userEvent.keyboard("{Enter}");
    expect(go).toHaveBeenLastCalledWith("/profile/fog.example");
    await frames();
    expect([search.querySelector("input")?.value, rows().length]).toEqual(["", 0]);
  });

  test("Escape empties the field and stays in it, but belongs to an input method first", async () => {
    const { search, field } = await setUp();
    await userEvent.type(field, "fog");
    const input = search.querySelector("input");
    // While an input method composes text, these keys confirm or cancel its suggestion. They must
    // neither empty the field nor start a search.
    for (const key of ["Escape", "Enter"]) {
      input?.dispatchEvent(new KeyboardEvent("keydown", { key, isComposing: true }));
    }
    await frames();
    expect([input?.value, go.mock.calls]).toEqual(["fog", []]);
    await userEvent.keyboard("{Escape}");
    await frames();
    // The focus is compared too, since handleClear() keeps the reader in the field where a search
    // or a chosen person blurs it.
    expect([input?.value, document.activeElement]).toEqual(["", input]);
  });
});
