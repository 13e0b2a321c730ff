import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { stubServer, type TestRequest } from "../../core/api/testServer.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { getMonthBounds, readFilters, toggleFilter } from "./accountFilters.ts";
import { createAccountPosts } from "./accountPosts.ts";

const posts = (count: number, from = 0) =>
  Array.from({ length: count }, (_, index) => ({ id: `post-${from + index}`, account: { id: "7" } }));

let requests: TestRequest[];
let found: object[] | null;
let pinned: object[];
let account: object | Promise<object>;
let number = 0;

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  pinned = [];
  account = { id: "7", acct: "ann" };
  requests = stubServer(({ url }) => {
    if (url.pathname.endsWith("/search")) return found && { statuses: found };
    if (url.pathname.endsWith("/statuses")) return url.searchParams.has("pinned") ? pinned : posts(3, 50);
    return account;
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const create = (filters = {}) =>
  createAccountPosts({ id: `7${number++}`, instance: "a.example", filters, isColumn: false });

it.each([
  ["2024-02", { after: "2024-01-31", before: "2024-03-01" }],
  ["1982-12", undefined],
  ["2024-2", undefined],
])("a month is searched between the days around it: %s", (month, bounds) => {
  expect(getMonthBounds(month)).toEqual(bounds);
});

it("nothing but the month counts while one is chosen, and every other choice ends it", () => {
  const filters = readFilters(new URLSearchParams("month=2024-02&tagged=tea&replies=1"));
  expect(filters).toEqual({ month: "2024-02" });
  expect(toggleFilter(filters, "tagged", "moss")).toEqual({ tagged: "moss" });
  expect(toggleFilter(filters, "media", "1")).toEqual({ media: "1" });
});

it("a month goes on behind a page that deleted posts have left short; a failed page is asked for again", async () => {
  const { fetchItems } = create({ month: "2024-02" });
  found = posts(18);
  expect((await fetchItems(true)).value).toHaveLength(18);
  found = null;
  await expect(fetchItems(false)).rejects.toThrow();
  found = posts(5, 20);
  expect(await fetchItems(false)).toMatchObject({ value: { length: 5 } });
  found = [];
  expect(await fetchItems(false)).toEqual({ done: true });
  const searches = requests.filter(({ url }) => url.pathname.endsWith("/search"));
  expect(searches.map(({ url }) => url.searchParams.get("offset"))).toEqual(["0", "20", "20", "40"]);
});

it("a month has posts on a server whose people are named after another address than its own", async () => {
  found = posts(1);
  await create({ month: "2024-02" }).fetchItems(true);
  expect(requests.at(-1)?.url.searchParams.get("q")).toBe("from:ann after:2024-01-31 before:2024-03-01");
});

it("a month ends on a server that always gives its first page", async () => {
  const { fetchItems } = create({ month: "2024-02" });
  found = posts(20);
  await fetchItems(true);
  expect(await fetchItems(false)).toEqual({ done: true });
});

it("a month that is loaded twice at the same time goes on behind its first page", async () => {
  const { fetchItems } = create({ month: "2024-02" });
  found = posts(21);
  await Promise.all([fetchItems(true), fetchItems(true)]);
  await fetchItems(false);
  expect(requests.at(-1)?.url.searchParams.get("offset")).toBe("20");
});

it("knows whether the account has posted since, in what is shown of it", async () => {
  const { fetchItems, checkForUpdates } = create({ media: "1" });
  await fetchItems(true);
  await checkForUpdates();
  const asked = Object.fromEntries(requests.at(-1)?.url.searchParams ?? []);
  expect(asked).toMatchObject({ since_id: "post-50", only_media: "true" });
});

it.each([
  [2, ["post-0", "post-1"]],
  [3, [["post-0", "post-1", "post-2"]]],
])("%i pinned posts stand above the others", async (count, ids) => {
  pinned = posts(count);
  const { value = [] } = await create().fetchItems(true);
  expect(value.map(({ id }) => id)).toEqual([...ids, "post-50", "post-51", "post-52"]);
  const tagged = await create({ tagged: "tea" }).fetchItems(true);
  expect(tagged.value).toHaveLength(3);
});

it("posts are there also when the pinned ones can't be read", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  stubServer(({ url }) =>
    url.searchParams.has("pinned") ? Response.json({}, { status: 500 }) : posts(3, 50),
  );
  expect((await create().fetchItems(true)).value).toHaveLength(3);
});

it("posts come with the account that stands above them, but don't wait for it for long", async () => {
  account = new Promise(() => {});
  vi.useFakeTimers();
  const arrived = vi.fn();
  void create()
    .fetchItems(true)
    .then(({ value }) => arrived(value?.length));
  await vi.advanceTimersByTimeAsync(900);
  expect(arrived).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(arrived).toHaveBeenCalledWith(3));
});
