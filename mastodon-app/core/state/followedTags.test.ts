import { beforeEach, expect, it, vi } from "vitest";
import { stubServer } from "../api/testServer.ts";
import { createAccount, type MemoryStorage, stubStorage } from "../storage/testStorage.ts";
import { fetchFollowedTags, forgetFollowedTags, getFollowedTags } from "./followedTags.ts";

const DAY_MS = 86_400_000;
let localStorage: MemoryStorage;

beforeEach(() => {
  ({ localStorage } = stubStorage());
  localStorage.setItem(
    "accounts",
    JSON.stringify([createAccount("1", "a.example", { lastAccessedAt: Date.now() })]),
  );
});

const names = (tags: { name: string }[]) => tags.map(({ name }) => name);
const storeTags = (updatedAt: number) =>
  localStorage.setItem(
    "followedTags",
    JSON.stringify({ "1@a.example": { tags: [{ name: "old" }], updatedAt } }),
  );
const stored = () => JSON.parse(localStorage.getItem("followedTags") ?? "{}")["1@a.example"];

it("reads all pages, sorts and keeps the tags", async () => {
  const next = { headers: { Link: '<https://a.example/api/v1/followed_tags?max_id=2>; rel="next"' } };
  const requests = stubServer(({ url }) =>
    url.searchParams.has("max_id")
      ? [{ name: "art" }]
      : Response.json([{ name: "Über" }, { name: "bees" }], next),
  );
  expect(names(await getFollowedTags())).toEqual(["art", "bees", "Über"]);
  await vi.waitFor(() => expect(names(stored().tags)).toEqual(["art", "bees", "Über"]));
  expect(names(await getFollowedTags())).toHaveLength(3);
  expect(requests).toHaveLength(2);
});

it("gives what is known at once, and renews it after a day", async () => {
  storeTags(Date.now() - 2 * DAY_MS);
  stubServer(() => [{ name: "new" }]);
  expect(names(await getFollowedTags())).toEqual(["old"]);
  await vi.waitFor(async () => expect(names(await getFollowedTags())).toEqual(["new"]));
});

it.each([
  ["whoever follows none", []],
  ["a server that knows none", undefined],
])("asks %s only once a day", async (_who, answer) => {
  const requests = stubServer(() => answer);
  expect(await getFollowedTags()).toEqual([]);
  await vi.waitFor(() => expect(stored()?.tags).toEqual([]));
  expect(await getFollowedTags()).toEqual([]);
  expect(requests).toHaveLength(1);
});

it("asks anew after a change", async () => {
  storeTags(Date.now());
  stubServer(() => [{ name: "new" }]);
  forgetFollowedTags();
  expect(names(await getFollowedTags())).toEqual(["new"]);
});

it("leaves what is known when the server fails", async () => {
  stubServer(() => Response.json({}, { status: 500 }));
  await expect(fetchFollowedTags()).rejects.toMatchObject({ statusCode: 500 });
  expect(await getFollowedTags()).toEqual([]);
  storeTags(0);
  expect(names(await getFollowedTags())).toEqual(["old"]);
});
