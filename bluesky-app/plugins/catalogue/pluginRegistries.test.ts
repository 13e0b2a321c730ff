import { afterEach, expect, test, vi } from "vitest";
import { isUnanswered } from "../../network/api.ts";
import { json } from "../../network/auth/testKit.ts";
import { LocalPluginRegistry, RemotePluginRegistry } from "./pluginRegistries.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function stubAnswers(...answers: Response[]) {
  const fetch = vi.fn(async () => answers.shift() ?? json([], 503));
  vi.stubGlobal("fetch", fetch);
  return fetch;
}

test("the community's list is used for two minutes, and after a failure asked for again", async () => {
  vi.useFakeTimers();
  const [first, second] = [[{ id: "a", name: "A" }], [{ id: "b", name: "B" }]];
  const fetch = stubAnswers(json(first), json({}, 500), json(second));
  const registry = new RemotePluginRegistry("https://registry.example/list.json");
  expect(await registry.getListings()).toEqual(first);
  vi.advanceTimersByTime(119_999);
  expect(await registry.getListings()).toEqual(first);
  expect(fetch).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(1);
  await expect(registry.getListings()).rejects.toThrow("registry HTTP 500");
  expect(await registry.getListings()).toEqual(second);
});

test("a list that stops coming in the middle fails", async () => {
  vi.useFakeTimers();
  const start = (controller: ReadableStreamDefaultController) =>
    controller.enqueue(new TextEncoder().encode('[{"id":'));
  stubAnswers(new Response(new ReadableStream({ start })));
  const listings = new RemotePluginRegistry("https://registry.example/list.json").getListings();
  const failure = listings.catch((error: unknown) => error);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(isUnanswered(await failure)).toBe(true);
});

test("entries that can't be shown are left out, the first of two with one id counts", async () => {
  const listing = { id: "a", name: "A", repo: "ann/a", stars: 3 };
  stubAnswers(
    json([
      null,
      { id: "x" },
      { name: "x" },
      { ...listing, author: { name: "Ann" } },
      { ...listing, name: "B" },
    ]),
  );
  const registry = new RemotePluginRegistry("https://registry.example/list.json");
  expect(await registry.getListings()).toEqual([listing, { ...listing, name: "B" }]);
  expect(await registry.getListing("a")).toEqual(listing);
  expect(await registry.getListing("constructor")).toBeNull();
});

test("a document that is no list fails, and so does this machine's own when it isn't there", async () => {
  stubAnswers(json({ plugins: [] }), json([], 404));
  await expect(new RemotePluginRegistry("https://registry.example").getListings()).rejects.toThrow(
    "not a list",
  );
  await expect(new LocalPluginRegistry().getListings()).rejects.toThrow("local registry HTTP 404");
});
