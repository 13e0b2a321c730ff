/*
 * Draws the search screen in a real browser against a stubbed server and checks what a user would
 * see: results, address, history length and number of requests. Each test sets the hash before it
 * draws, since the screen takes its server, query and type from there. One test calls the paging
 * helper directly, without a page.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { stubServer } from "../../core/api/testServer.ts";
import { Routes, useLocation } from "../../core/kit/links/router.tsx";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { createStatus } from "../../core/state/testStatuses.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { SearchScreen } from "./SearchScreen.tsx";
import { addPage } from "./useSearchRun.ts";

const ann = { id: "1", acct: "ann", username: "ann", display_name: "Ann", url: "https://a.example/@ann" };

beforeEach(() => {
  // Makes a.example the user's own server. Tests that put b.example in the address therefore
  // search as a visitor.
  localStorage.accounts = JSON.stringify([createAccount("me", "a.example")]);
});
afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

it("one malformed result costs nobody the others", async () => {
  // Keeps errors about the malformed entries out of the test's output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Each kind has at least one broken entry beside a good one. Other requests, such as the one for
  // relationships, get an empty list.
  stubServer(({ url }) =>
    url.pathname === "/api/v2/search"
      ? {
          accounts: [{ id: "7" }, null, ann],
          hashtags: [{ id: "1" }, { name: "tide", history: null }, { name: "low", history: [{}] }],
          collections: [{ id: "3" }, { id: "4", name: "Gulls" }],
          statuses: [
            { id: "8", content: "?", visibility: "public" },
            createStatus("9", { account: ann as never }),
          ],
        }
      : [],
  );
  location.hash = "#/search?q=tide";
  draw(<SearchScreen />);
  await expect.poll(() => document.body.textContent).toContain("Gulls");
  expect(document.querySelector(".found-accounts")?.textContent).toContain("@ann");
  expect(document.querySelector(".hashtag-list")?.textContent).toContain("tide");
});

it("Escape closes the suggestions and leaves the results; a search stays on the server that is searched", async () => {
  stubServer(() => ({ accounts: [ann], hashtags: [], statuses: [] }));
  location.hash = "#/b.example/search?q=tide";
  draw(<SearchScreen />);
  const field = page.getByRole("combobox");
  await field.click();
  const popover = page.getByText("Posts with tide");
  await expect.element(popover).toBeVisible();
  // Escape would also empty a search field in some browsers, so the text and the address are
  // checked after the popover has closed.
  await userEvent.keyboard("{Escape}");
  await expect.element(popover).not.toBeVisible();
  await expect.element(field).toHaveValue("tide");
  expect(location.hash).toBe("#/b.example/search?q=tide");
  // The capital letter and the space at the end are gone from the address expected below, while
  // the server in the path stays.
  await field.fill("Https://b.example/@ann ");
  await userEvent.keyboard("{Escape}{Enter}");
  await expect.poll(() => location.hash).toBe("#/b.example/search?q=https%3A%2F%2Fb.example%2F%40ann");
  await field.fill("gulls");
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => location.hash).toBe("#/b.example/search?q=gulls");
});

it.each(["{Enter}", "{Escape}{Enter}"])(
  "the same search once more (%s) asks anew, and Back leads away from it at once",
  async (keys) => {
    const requests = stubServer(() => ({ accounts: [], hashtags: [], statuses: [] }));
    const countSearches = () => requests.filter(({ url }) => url.pathname === "/api/v2/search").length;
    location.hash = "#/";
    // The accented letter is encoded in the address but plain in the field, and both must still
    // count as the same search.
    location.hash = "#/search?q=caf%C3%A9";
    draw(<SearchScreen />);
    await expect.poll(countSearches).toBe(1);
    // Taken after the first search. If the length is the same after the second, no entry was
    // added, and Back leaves the search in one step.
    const { length } = history;
    await page.getByRole("combobox").click();
    await userEvent.keyboard(keys);
    await expect.poll(countSearches).toBe(2);
    expect(history.length).toBe(length);
  },
);

it("further hashtags are found on servers where they have nothing but a name", () => {
  const name = (...names: string[]) => names.map((one) => ({ name: one }));
  // The first names differ, so this is a real second page: tide is known and dropped, tin is
  // added. A page that isn't empty means there may be more.
  expect(addPage(name("tea", "tide"), name("tide", "tin"))).toEqual({
    items: name("tea", "tide", "tin"),
    hasMore: true,
  });
  // The server has ignored where the page was to begin.
  expect(addPage(name("tea"), name("tea"))).toEqual({ items: name("tea"), hasMore: false });
});

it("a search that takes long says so once", async () => {
  // This promise never settles, which keeps the search in its loading phase.
  stubServer(() => new Promise<null>(() => {}));
  location.hash = "#/search?q=tide";
  draw(<SearchScreen />);
  // One loader each for accounts, hashtags and posts; empty collections have no section.
  await expect.poll(() => document.querySelectorAll(".loader").length).toBe(3);
  expect(document.querySelectorAll(".long-wait")).toHaveLength(1);
});

it("a visitor's search ends where all is found, and otherwise says why it can't go on", async () => {
  // Forty is the page size of a typed search. A visitor's full first page promises more, while
  // three people are fewer than a page and end the list.
  const people = Array.from({ length: 40 }, (_, index) => ({ ...ann, id: String(index) }));
  const routes = { "/:instance/search": () => <SearchScreen /> };
  const Page = () => <Routes location={useLocation()} routes={routes} />;
  let found = people.slice(0, 3);
  stubServer(({ url }) => {
    if (url.pathname !== "/api/v2/search") return [];
    // A visitor's first request carries no offset and is answered; the next page has one and is
    // refused.
    return url.searchParams.has("offset")
      ? Response.json({}, { status: 401 })
      : { accounts: found, hashtags: [], statuses: [] };
  });
  location.hash = "#/b.example/search?q=tide&type=accounts";
  draw(<Page />);
  await expect.element(page.getByText("The end.")).toBeVisible();
  clearPage();
  // The stub reads this variable at each request, so the next search finds all forty.
  found = people;
  location.hash = "#/b.example/search?q=ebb&type=accounts";
  draw(<Page />);
  await expect.poll(() => document.querySelectorAll(".found-accounts > li").length).toBe(40);
  // Scrolls far past the end to bring the button for more into view, which asks for the second
  // page.
  document.querySelector("#search-page")?.scrollTo(0, 1e6);
  await expect.element(page.getByText("Login required to see posts from this server.")).toBeVisible();
});

it("where most posts aren't searched, one that isn't found doesn't pass for missing", async () => {
  stubServer(() => ({ accounts: [ann], hashtags: [], statuses: [] }));
  const note = page.getByText("your server only searches the posts of people who allow it");
  for (const [type, isTold] of [
    ["", true],
    ["&type=statuses", true],
    ["&type=accounts", false],
  ]) {
    location.hash = `#/search?q=tide${type}`;
    draw(<SearchScreen />);
    await expect
      .element(page.getByText(type === "&type=accounts" ? "The end." : "No posts found."))
      .toBeVisible();
    // The text awaited above shows that the search is over. Before that, a note that isn't there
    // would prove nothing.
    expect(note.query() !== null).toBe(isTold);
    clearPage();
  }
});
