import { beforeEach, expect, it, vi } from "vitest";
import { stubServer } from "../api/testServer.ts";
import { createAccount, type MemoryStorage, stubStorage } from "../storage/testStorage.ts";
import { fetchFollowedTags, getFollowedTags } from "./followedTags.ts";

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

it("forgets the last tag once it isn't followed any more", async () => {
  storeTags(Date.now());
  stubServer(() => []);
  expect(await fetchFollowedTags()).toEqual([]);
  await vi.waitFor(() => expect(stored()).toBeUndefined());
});

it("leaves what is known when the server fails", async () => {
  stubServer(() => undefined);
  await expect(fetchFollowedTags()).rejects.toMatchObject({ statusCode: 404 });
  expect(await getFollowedTags()).toEqual([]);
  storeTags(0);
  expect(names(await getFollowedTags())).toEqual(["old"]);
});
