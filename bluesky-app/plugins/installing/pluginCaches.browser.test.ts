import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PluginBinaryCache, PluginCache } from "./pluginCaches.ts";
import { PluginLocalDataStore } from "./pluginLocalData.ts";

const address = (file: string) => `https://files.example/p/${file}`;

beforeEach(() => caches.delete("plugins-v1"));
afterEach(() => vi.restoreAllMocks());

function stubHost(respond: (url: string) => Response) {
  return vi.spyOn(globalThis, "fetch").mockImplementation(async (url) => respond(String(url)));
}

test("a file is fetched once, and one that isn't there only when that is remembered", async () => {
  const fetch = stubHost((url) => {
    if (url.endsWith("main.js")) return new Response("code", { headers: { Vary: "Origin" } });
    return new Response("gone", { status: url.endsWith("broken") ? 500 : 404 });
  });
  const cache = new PluginCache();
  const countOf = (file: string) => fetch.mock.calls.filter(([url]) => url === address(file)).length;
  for (let round = 0; round < 2; round++) {
    expect(await (await cache.fetch(address("main.js"))).text()).toBe("code");
    const options = { doCacheNotFound: true };
    await expect(cache.fetch(address("styles.css"), options)).rejects.toMatchObject({
      message: `HTTP 404 ${address("styles.css")}`,
      status: 404,
      body: "gone",
    });
    await expect(cache.fetch(address("a.woff"))).rejects.toMatchObject({ status: 404 });
    await expect(cache.fetch(address("broken"), options)).rejects.toMatchObject({ status: 500 });
  }
  expect(["main.js", "styles.css", "a.woff", "broken"].map(countOf)).toEqual([1, 1, 2, 2]);

  await cache.reconcile([address("main.js")]);
  await cache.fetch(address("main.js"));
  await expect(cache.fetch(address("styles.css"))).rejects.toThrow();
  expect(["main.js", "styles.css"].map(countOf)).toEqual([1, 2]);
  await cache.reconcile([]);
  expect(await (await caches.open("plugins-v1")).keys()).toEqual([]);
});

test("without a working store the file still arrives", async () => {
  stubHost(() => new Response("code"));
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(caches, "open").mockRejectedValue(new DOMException("full", "QuotaExceededError"));
  expect(await (await new PluginCache().fetch(address("main.js"))).text()).toBe("code");
});

test("plugins keep bytes under any name, each for itself and for one account", async () => {
  const cache = new PluginBinaryCache("did:plc:ana");
  const bytes = (...values: number[]) => new Uint8Array(values).buffer;
  const names = ["a/b c", "100%", "Ünï/../x", "?q#f", ".", ".."];
  for (const name of names) await cache.put("p", name, bytes(1));
  await cache.put("p", "100%", bytes(2, 3));
  expect((await cache.keys("p")).sort()).toEqual([...names].sort());
  expect(new Uint8Array((await cache.get("p", "100%")) ?? bytes())).toEqual(new Uint8Array([2, 3]));
  expect([await cache.has("p", "100%"), await cache.has("q", "100%"), await cache.get("q", "100%")]).toEqual([
    true,
    false,
    null,
  ]);
  expect(await new PluginBinaryCache("did:plc:bo").keys("p")).toEqual([]);
  await cache.delete("p", "100%");
  expect(await cache.has("p", "100%")).toBe(false);
  await cache.clear("p");
  expect(await cache.keys("p")).toEqual([]);
});

test.each(["put", "clear"] as const)("%s frees what all accounts once shared", async (method) => {
  const shared = "plugin-binary-cache:p";
  await caches.open(shared);
  await new PluginBinaryCache("did:plc:ana")[method]("p", "a", new ArrayBuffer(1));
  expect(await caches.has(shared)).toBe(false);
});

test("plugins leave half of the device's room to the client, which keeps sign-ins and drafts there", async () => {
  const cache = new PluginBinaryCache("did:plc:ana");
  const bytes = new Uint8Array(60).buffer;
  const estimate = vi.spyOn(navigator.storage, "estimate").mockResolvedValue({ usage: 450, quota: 1000 });
  await expect(cache.put("p", "large", bytes)).rejects.toThrow("Plugins have no more room on this device");
  expect(await cache.has("p", "large")).toBe(false);
  estimate.mockResolvedValue({ usage: 400, quota: 1000 });
  await cache.put("p", "large", bytes);
  expect(await cache.has("p", "large")).toBe(true);
  await cache.clear("p");
});

test("a plugin that fills its device's store leaves every other one some room", () => {
  const data = new PluginLocalDataStore("did:plc:ana");
  try {
    data.set("greedy", "x".repeat(1_999_990));
    data.set("modest", "x".repeat(10_000));
    expect(data.get("modest")).toHaveLength(10_000);
    expect(() => data.set("modest", "x".repeat(100_000))).toThrow("Plugins have no more room on this device");
  } finally {
    for (const pluginId of ["greedy", "modest"]) data.clear(pluginId);
  }
});
