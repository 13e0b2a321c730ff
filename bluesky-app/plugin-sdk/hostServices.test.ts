/*
 * Checks what the SDK's notices, style snippets, binary cache, requests and refresh calls send to
 * the client, and what plugins get back. Each test starts its own worker, acts through `sdk` and
 * reads the recorded calls from `host`. Numbers such as `toastId` start at 0 in each worker, so
 * the order in which objects are created decides the expected ones.
 */
import { expect, test } from "vitest";
import type { PluginFetchInit } from "./network.ts";
import { startWorker } from "./testHost.ts";

test("a notice shows what it says when the code that made it has run", async () => {
  const { sdk, host } = await startWorker();
  const notice = new sdk.Notice("Saving").setMessage("Saved");
  // Hidden before the microtask that would show it, so it leads to a `hideToast` but to no
  // `showToast`.
  new sdk.Notice("Never seen", 500).hide();
  await host.flush();
  // The element was serialized when the notice was shown, so this text is not sent.
  notice.setMessage("Too late");
  notice.hide();
  notice.hide();
  await host.flush();
  const element = expect.objectContaining({
    attrs: { class: "toast" },
    children: [{ type: "text", value: "Saved" }],
  });
  expect(host.listCalls("showToast")).toEqual([[{ toastId: 0, element, timeout: 0 }]]);
  // Notice 1 comes first because it was hidden before the flush. The second `hide` of notice 0
  // sends nothing.
  expect(host.listCalls("hideToast")).toEqual([[{ toastId: 1 }], [{ toastId: 0 }]]);
});

test("a style snippet is ready when the client has taken it", async () => {
  const { sdk, host } = await startWorker({
    methods: {
      applyStyleSnippet: (snippet) => {
        if ((snippet as { cssText: string }).cssText === "bad") throw new Error("url() not allowed");
      },
    },
  });
  const removed = new sdk.StyleSnippet("p {}");
  // Removed in the same run of code that made it, so its CSS never reaches the client. `ready`
  // still resolves, and removing it twice sends one call.
  removed.remove();
  removed.remove();
  await removed.ready;
  await new sdk.StyleSnippet("a {}").ready;
  await expect(new sdk.StyleSnippet("bad").ready).rejects.toThrow("url() not allowed");
  expect(host.listCalls("applyStyleSnippet")).toMatchObject([[{ cssText: "a {}" }], [{ cssText: "bad" }]]);
  expect(host.listCalls("removeStyleSnippet")).toEqual([[{ snippetId: 0 }]]);
});

test("exactly the bytes of a view are stored, and every key is a text", async () => {
  const { sdk, host } = await startWorker();
  const bytes = Uint8Array.from({ length: 16 }, (_, index) => index);
  const { binaryCache } = new sdk.App();
  // The view covers 4 bytes of a 16-byte buffer. Sending `bytes.buffer` as it is would store all
  // 16.
  await binaryCache.put(5 as never, bytes.subarray(2, 6));
  await binaryCache.put("all", bytes.buffer);
  // `toStrictEqual` compares the bytes inside the buffers too.
  expect(host.listCalls("putBinaryCacheEntry")).toStrictEqual([
    [{ key: "5", data: Uint8Array.of(2, 3, 4, 5).buffer }],
    [{ key: "all", data: bytes.buffer }],
  ]);
});

const headers = { Accept: "text/plain", "X-Key": "1" };
// Each row gives what the plugin passes and the `init` that is sent. Null fields are left out, and
// header names keep their case unless a `Headers` object has already lowercased them.
test.each<[string, PluginFetchInit | undefined, object]>([
  ["nothing", undefined, {}],
  ["a record", { method: "post", headers, body: "{}" }, { method: "post", headers, body: "{}" }],
  ["pairs", { headers: Object.entries(headers) }, { headers }],
  [
    "a headers object",
    { headers: new Headers(headers) },
    { headers: { accept: "text/plain", "x-key": "1" } },
  ],
  ["a visitor", { headers: { forEach: (visit) => visit("1", "X-Key") } }, { headers: { "X-Key": "1" } }],
  ["null", { method: null, headers: null, body: null }, {}],
  ["more than is sent", { credentials: "include", signal: () => {} } as PluginFetchInit, {}],
])("requests: %s", async (_name, given, init) => {
  // Starts with a byte order mark, which `TextDecoder` drops. `JSON.parse` would fail on it.
  const body = new TextEncoder().encode('\uFEFF{"rain":7}').buffer;
  const { sdk, host } = await startWorker({
    methods: {
      fetch: () => ({ status: 200, ok: true, headers: { "content-type": "application/json" }, body }),
    },
  });
  const response = await sdk.fetch("https://weather.test/", given);
  expect(host.listCalls("fetch")).toEqual([[{ url: "https://weather.test/", init }]]);
  expect(await response.text()).toBe('{"rain":7}');
  expect(await response.json()).toEqual({ rain: 7 });
  // Reading doesn't use the body up: both calls give the same buffer.
  expect(await response.arrayBuffer()).toBe(await response.arrayBuffer());
  expect(response.headers.get("content-type")).toBe("application/json");
});

test("what the client is asked with when a plugin leaves something out", async () => {
  const { sdk, host } = await startWorker();
  const plugin = new sdk.Plugin();
  await plugin.app.refreshFeedFilters();
  await plugin.app.refreshFeedFilters("at://feed");
  await plugin.app.data.getBacklinks({ subject: "did:plc:a", source: "app.bsky.graph.listitem:list" });
  await plugin.refreshSlot("author-badges");
  await plugin.refreshPage("notes");
  // Left-out arguments are sent with a definite value: null for the feed and the keys, 100 for the
  // limit, false for `reset`.
  expect(host.list("hostCall").map(({ method, args }) => [method, ...args])).toEqual([
    ["refreshFeedFilters", null],
    ["refreshFeedFilters", "at://feed"],
    ["getBacklinks", { subject: "did:plc:a", source: "app.bsky.graph.listitem:list", limit: 100 }],
    ["refreshSlot", { name: "author-badges", keys: null }],
    ["refreshPage", { pageId: "notes", reset: false }],
  ]);
});
