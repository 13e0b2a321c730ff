import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import { loadKnownServers } from "../login/knownServers.ts";
import { getAccessToken, supportsPKCE } from "../login/oauth.ts";
import { passTime } from "../util/testClock.ts";
import { createRestClient } from "./restClient.ts";
import { describeRequests, stubServer } from "./testServer.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it("what Safari cuts off when the page is left waits for its user, who does nothing twice", async () => {
  let isLeaving = true;
  const requests = stubServer(() => {
    if (!isLeaving) return { id: "1" };
    isLeaving = false;
    setTimeout(() => dispatchEvent(new Event("pagehide")));
    throw new TypeError("Load failed");
  });
  const post = createRestClient("https://a.example", { getToken: () => "secret" }).v1.statuses.$select("1");
  const leave = () => new Promise((resolve) => addEventListener("pagehide", resolve, { once: true }));
  const settled = vi.fn();

  const reading = post.fetch().then(settled);
  await leave();
  expect(requests).toHaveLength(1);
  dispatchEvent(new Event("pageshow"));
  await reading;
  expect(settled).toHaveBeenCalledExactlyOnceWith({ id: "1" });

  isLeaving = true;
  const writing = post.favourite().then(null, settled);
  await leave();
  expect(settled).toHaveBeenCalledTimes(1);
  dispatchEvent(new Event("pageshow"));
  await writing;
  expect(settled).toHaveBeenLastCalledWith(expect.any(TypeError));
  // A second time only its sender knows how to send it.
  expect(describeRequests(requests).map((request) => request.split("/").at(-1))).toEqual([
    "1",
    "1",
    "favourite",
  ]);
});

it.each([
  ["is back", true],
  ["stays after all", false],
])("what Safari cuts off before the next page answers comes when its user %s", async (_, isLeft) => {
  const hasWaited = Promise.withResolvers<void>();
  // Nothing can be read then.
  const reading = vi.spyOn(Blob.prototype, "text").mockImplementation(async () => {
    if (reading.mock.calls.length > 2) hasWaited.resolve();
    throw new DOMException("The I/O read operation failed.", "NotReadableError");
  });
  const requests = stubServer(() => {
    if (requests.length > 1) return { id: "1" };
    throw new TypeError("Load failed");
  });
  const client = createRestClient("https://a.example", { getToken: () => "secret" });
  const settled = vi.fn();
  const post = client.v1.statuses.$select("1").fetch().then(settled, settled);

  await Promise.race([hasWaited.promise, post]);
  expect(settled).not.toHaveBeenCalled();
  if (isLeft) dispatchEvent(new Event("pagehide"));
  reading.mockRestore();
  if (isLeft) dispatchEvent(new Event("pageshow"));
  await post;
  expect(settled).toHaveBeenCalledExactlyOnceWith({ id: "1" });
});

it("a browser that can read nothing any more leaves nobody waiting for ever", async () => {
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers();
  vi.spyOn(Blob.prototype, "text").mockRejectedValue(new DOMException("Gone", "NotReadableError"));
  stubServer(() => {
    throw new TypeError("Load failed");
  });
  const settled = vi.fn();
  const client = createRestClient("https://a.example", { getToken: () => "secret" });
  void client.v1.statuses.$select("1").fetch().catch(settled);
  await passTime(30_000);
  expect(settled).not.toHaveBeenCalled();
  await passTime(40_000);
  expect(settled).toHaveBeenCalledExactlyOnceWith(expect.any(TypeError));
});

it("a picture whose upload is cut off so is sent again once its user is back", async () => {
  const requests = stubServer(() => {
    if (requests.length > 1) return { id: "1" };
    setTimeout(() => {
      dispatchEvent(new Event("pagehide"));
      dispatchEvent(new Event("pageshow"));
    });
    throw new TypeError("Load failed");
  });
  const { media } = createRestClient("https://a.example", { getToken: () => "secret" }).v2;
  const file = new File(["-"], "sea.png", { type: "image/png" });
  expect(await media.create({ file, skipPolling: true })).toEqual({ id: "1" });
});

const server = { instanceURL: "a.example" };
const pkce = { code_challenge_methods_supported: ["S256"] };

it.each<[string, () => Promise<unknown>, object, unknown]>([
  ["a sign-in", () => getAccessToken({ ...server, client_id: "mirelo", code: "1" }), pkce, pkce],
  ["a server's way to sign in", () => supportsPKCE(server), pkce, true],
  ["the list of servers", loadKnownServers, ["a.example"], ["a.example"]],
])("%s that is cut off so goes on once its user is back", async (_, ask, answer, expected) => {
  let count = 0;
  vi.stubGlobal("fetch", async () => {
    if (count++ > 0) return Response.json(answer);
    setTimeout(() => {
      dispatchEvent(new Event("pagehide"));
      dispatchEvent(new Event("pageshow"));
    });
    throw new TypeError("Load failed");
  });
  expect(await ask()).toEqual(expected);
});
