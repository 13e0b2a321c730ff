/*
 * Wraps plugin scripts around a stubbed SDK and runs them in the test's own process, to check what
 * they find there and how often the SDK is requested. The SDK text, once loaded, is kept between
 * tests, so the test that counts requests must stay first.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { PluginSdkError, wrapWorkerSource } from "./workerSource.ts";

const fetchSdk = vi.fn(async () => new Response('var TavrelPlugin = "the SDK";'));

beforeEach(() => {
  vi.stubGlobal("env", { pluginSdkFileName: "sdk.js" });
  vi.stubGlobal("fetch", fetchSdk);
});

test("the SDK is asked for again only after a failure", async () => {
  fetchSdk.mockResolvedValueOnce(new Response("", { status: 503 }));
  const failure = wrapWorkerSource("");
  await expect(failure).rejects.toThrow(new PluginSdkError("Could not fetch plugin SDK: HTTP 503"));
  // The failure made one request. These two calls share a second, and the call after them makes
  // none.
  await Promise.all([wrapWorkerSource(""), wrapWorkerSource("")]);
  await wrapWorkerSource("");
  expect(fetchSdk.mock.calls).toEqual([
    ["/plugin-sdk/sdk.js", expect.anything()],
    ["/plugin-sdk/sdk.js", expect.anything()],
  ]);
});

test.each([
  [
    "gets the SDK",
    `module.exports = { default: { register: () => log(require("@tavrel/tavrel-plugin")) } };`,
    "the SDK",
  ],
  ["may end in a comment", `module.exports.default = { register: () => log(1) }; // end`, 1],
  ["may start itself", `module.exports = undefined; log(2);`, 2],
  [
    "gets no other module",
    `try { require("fs"); } catch (error) { log(error.message); }`,
    'Cannot find module "fs"',
  ],
  ["has no channel to other plugins", `log("BroadcastChannel" in self || "SharedWorker" in self);`, false],
])("a plugin's script %s", async (_name, source, expected) => {
  const log = vi.fn();
  const scope: Record<string, unknown> = { log, BroadcastChannel: class {}, SharedWorker: class {} };
  scope.self = scope;
  // `with` makes bare names such as `module` resolve to what the script sets on `self`, as a
  // worker's global scope would.
  new Function("scope", `with (scope) {\n${await wrapWorkerSource(source)}\n}`)(scope);
  expect(log.mock.calls).toEqual([[expected]]);
});
