import { expect, test, vi } from "vitest";
import { createBlossomCacheServerService } from "./blossomCacheServerService.ts";
import { createImageUrlResolver } from "./imageUrlResolver.ts";

const HASH = "ab".repeat(32);
const MEDIA = `https://media.example/${HASH}.jpg`;
const CACHED = `http://localhost:9/${HASH}.jpg?xs=https%3A%2F%2Fmedia.example&as=author`;

function createTestCache() {
  let url = "http://localhost:9";
  let isEnabled = false;
  const fetchUrl = vi.fn(async () => new Response());
  const service = createBlossomCacheServerService(
    {
      getBlossomCacheServerUrl: () => url,
      setBlossomCacheServerUrl: (value) => {
        url = value;
      },
      getBlossomCacheServerEnabled: () => isEnabled,
      setBlossomCacheServerEnabled: (value) => {
        isEnabled = value;
      },
    },
    fetchUrl,
  );
  return { service, fetchUrl, isEnabled: () => isEnabled };
}

function createTestResolver(
  rewriteUrl: (url: string, pubkey?: string) => string | undefined = () => undefined,
) {
  return createImageUrlResolver({
    cacheServer: { rewriteUrl },
    fetchBlossomServerList: async () => [
      "https://media.example/",
      "http://plain.example/",
      "https://first.example/",
      "https://second.example/",
    ],
    isInsecureAllowed: () => false,
  });
}

test.each([
  ["a file by its hash", MEDIA, CACHED],
  ["a file without a hash", "https://media.example/cat.jpg", undefined],
  ["a file of the cache itself", `http://localhost:9/${HASH}.jpg`, undefined],
  ["no address", "cat", undefined],
])("the cache takes %s", async (_, url, rewritten) => {
  const { service } = createTestCache();
  expect(service.rewriteUrl(url, "author")).toBeUndefined();
  await service.enable("http://localhost:9");
  expect(service.rewriteUrl(url, "author")).toBe(rewritten);
});

test("a cache that doesn't answer is not switched on", async () => {
  const { service, fetchUrl, isEnabled } = createTestCache();
  fetchUrl.mockRejectedValue(new TypeError("refused"));
  expect(await service.enable("http://localhost:9")).toBe(false);
  expect(isEnabled()).toBe(false);
});

test("twenty displays of a picture go through its places together, then it is forgotten", async () => {
  const resolver = createTestResolver();
  const expected = [`https://first.example/${HASH}.jpg`, `https://second.example/${HASH}.jpg`, undefined];
  let current: string | undefined = resolver.getValidUrl(MEDIA, "author");
  for (const next of expected) {
    const failed = current ?? "";
    const answers = await Promise.all(Array.from({ length: 20 }, () => resolver.tryNextUrl(MEDIA, failed)));
    expect(new Set(answers)).toEqual(new Set([next]));
    // One that fails late is sent to where the others are.
    expect(await resolver.tryNextUrl(MEDIA, failed)).toBe(next);
    current = next;
  }
  expect(resolver.getValidUrl(MEDIA, "author")).toBe(MEDIA);
});

test("a picture that came through a cache is found elsewhere when the cache stops", async () => {
  const resolver = createTestResolver(() => CACHED);
  const first = resolver.getValidUrl(MEDIA, "author");
  resolver.markAsSuccess(MEDIA, first);
  expect(resolver.peekValidUrl(MEDIA, "author")).toBe(CACHED);
  expect(await resolver.tryNextUrl(MEDIA, CACHED)).toBe(MEDIA);
});
