import { afterEach, expect, it, vi } from "vitest";
import { growsQuadratically } from "../../../tools/growth.ts";
import { Paginator, PlacePaginator, PostPaginator, readLink, UnnamedPageError } from "./paginator.ts";
import { createRestClient } from "./restClient.ts";
import { describeRequests, stubServer } from "./testServer.ts";

const { v1, v2 } = createRestClient("https://a.example", { getToken: () => undefined });
const { bookmarks, notifications, timelines } = v1;
const { notifications: groups } = v2;

afterEach(() => {
  vi.unstubAllGlobals();
});

const link = (relation: string, search: string) => ({
  headers: {
    Link: `<https://a.example/api/v1/x?foo=1>; rel="other", <https://a.example/x?${search}>; rel="${relation}"`,
  },
});

it("gives a page that failed when asked again, and the end by itself", async () => {
  const search = "limit=2&exclude_types%5B%5D=follow&exclude_types%5B%5D=poll&max_id=7";
  const answers = [
    () => Response.json([{ id: "8" }], link("next", search)),
    () => Response.json({}, { status: 500 }),
    () => Response.json([{ id: "6" }]),
  ];
  const requests = stubServer(() => answers.shift()?.());
  const pages = new Paginator((params) => notifications.list.$raw(params), { limit: 2 });
  expect(await Promise.all([pages.next(), pages.next()])).toEqual([
    { done: false, value: [{ id: "8" }] },
    { done: false, value: [{ id: "8" }] },
  ]);
  await expect(pages.next()).rejects.toMatchObject({ statusCode: 500 });
  expect(await pages.next()).toEqual({ done: false, value: [{ id: "6" }] });
  expect(await pages.next()).toEqual({ done: true });
  expect(await pages.next()).toEqual({ done: true });
  const second =
    "GET a.example/api/v1/notifications?limit=2&exclude_types[]=follow&exclude_types[]=poll&max_id=7";
  expect(describeRequests(requests)).toEqual(["GET a.example/api/v1/notifications?limit=2", second, second]);
});

it("asks for the same kind of things on each page, also when the server's link names only the place", async () => {
  const answers = [Response.json([{ id: "8" }], link("next", "limit=2&max_id=8")), Response.json([])];
  const requests = stubServer(() => answers.shift());
  const wanted = { limit: 2, maxId: "9", types: ["mention"], excludeTypes: ["poll"] } as const;
  const read = new Paginator((params) => notifications.list.$raw(params), wanted);
  for await (const _ of read);
  const [, second] = requests;
  expect(Object.fromEntries(second?.url.searchParams ?? [])).toEqual({
    limit: "2",
    "types[]": "mention",
    "exclude_types[]": "poll",
    max_id: "8",
  });
});

it("can go forward in time", async () => {
  const answers = [Response.json([{ id: "2" }], link("prev", "min_id=2")), Response.json([])];
  const requests = stubServer(() => answers.shift());
  const read = new Paginator((params) => timelines.home.list.$raw(params), { minId: "1" }, "prev");
  const pages = [];
  for await (const page of read) pages.push(page);
  expect(pages).toEqual([[{ id: "2" }], []]);
  expect(describeRequests(requests)).toEqual([
    "GET a.example/api/v1/timelines/home?min_id=1",
    "GET a.example/api/v1/timelines/home?min_id=2",
  ]);
});

it("ends where a server gives the same page wherever one asks for the next", async () => {
  const requests = stubServer(() => Response.json([{ id: "8" }], link("next", "limit=2&max_id=8")));
  const read = new PostPaginator((params) => notifications.list.$raw(params), { limit: 2 });
  for await (const _ of read) if (requests.length > 5) break;
  expect(requests).toHaveLength(2);
});

it("goes on behind the last post where the server names no next page, and ends with an empty or a repeated one", async () => {
  for (const last of [[], [{ id: "6" }]]) {
    const answers: object[] = [[{ id: "8" }, { id: "7" }], [{ id: "6" }], last];
    const requests = stubServer(() => answers.shift());
    const read = new PostPaginator((params) => timelines.home.list.$raw(params), { limit: 2 });
    let count = 0;
    for await (const page of read) count += page.length;
    expect(count).toBe(3 + last.length);
    const home = "GET a.example/api/v1/timelines/home?limit=2";
    expect(describeRequests(requests)).toEqual([home, `${home}&max_id=7`, `${home}&max_id=6`]);
  }
});

it("goes on behind the last group of notifications that a server put together", async () => {
  const group = { group_key: "ungrouped-7", most_recent_notification_id: 9, page_min_id: "7" };
  const answers: object[] = [{ notification_groups: [group] }, { notification_groups: [] }];
  const requests = stubServer(() => answers.shift());
  const read = new PostPaginator((params) => groups.list.$raw(params), { limit: 2 });
  for await (const _ of read);
  const first = "GET a.example/api/v2/notifications?limit=2";
  expect(describeRequests(requests)).toEqual([first, `${first}&max_id=7`]);
});

it("doesn't call a list whole when the server names nothing behind a full page, but ends with a short one", async () => {
  const read = () => new PlacePaginator((params) => bookmarks.list.$raw(params), { limit: 2 });
  stubServer(() => [{ id: "8" }, { id: "7" }]);
  const full = read();
  expect((await full.next()).value).toHaveLength(2);
  await expect(full.next()).rejects.toThrow(UnnamedPageError);
  stubServer(() => Response.json([{ id: "8" }, { id: "7" }], link("prev", "min_id=9")));
  const last = read();
  await last.next();
  expect(await last.next()).toEqual({ done: true });
  stubServer(() => [{ id: "8" }]);
  const short = read();
  await short.next();
  expect(await short.next()).toEqual({ done: true });
});

it("reads a header of whatever length in one go", () => {
  expect(growsQuadratically((size) => readLink("<".repeat(size), "next"))).toBe(false);
});
