import type { Route } from "playwright-core";
import { expect, test } from "vitest";
import { getClient, openClient, routeOnce } from "../../tools/flow.ts";
import type {} from "../startup/pageState.ts";

test.each(["start", "app"])(
  "a client whose %s script gets lost is loaded anew, and says so when that doesn't help",
  async (name) => {
    const page = await openClient({ path: "/version.json" });
    const script = `**/js/${name}-*.js`;
    const lose = (route: Route) => route.abort("connectionreset");
    const waitForClient = () => page.waitForFunction(() => globalThis.hasLoaded === true);
    await routeOnce(page, script, lose);
    await page.goto("/");
    await waitForClient();

    await page.route(script, lose);
    await page.reload();
    await page.getByText("There was an error loading the app.").waitFor();
    await page.unroute(script);
    await page.getByRole("button", { name: "Try again" }).click();
    await waitForClient();
  },
);

test("a newer deployed version reloads the page once, not twice", async () => {
  const page = await openClient({ path: "/version.json" });
  let loads = 0;
  page.on("request", (request) => {
    if (request.isNavigationRequest()) loads++;
  });
  await page.route("**/version.json", (route) => route.fulfill({ json: { version: "9.9.9" } }));
  const skipped = page.waitForEvent("console", (message) =>
    message.text().includes("reload was already attempted"),
  );
  await page.goto("/");
  await skipped;
  expect(loads).toBe(2);
});

test("what the page's head has asked for is not asked again, and an account with another feed open gets that", async () => {
  const page = await openClient({ account: "otto", path: "/version.json" });
  const asked: string[] = [];
  page.on("request", (request) => {
    const [, name] = /xrpc\/app\.bsky\.(?:feed|actor|labeler)\.(\w+)/.exec(request.url()) ?? [];
    if (name && request.method() === "GET") asked.push(name);
  });
  const count = (name: string) => asked.filter((each) => each === name).length;
  await page.goto("/");
  await page.locator(".small-post:not(.post-skeleton)").first().waitFor();
  await page.getByRole("complementary", { name: "Search and discover" }).getByText("Trending").waitFor();
  expect([count("getPreferences"), count("getServices"), count("getTimeline")]).toEqual([1, 1, 1]);

  await page.locator("tab-bar button").nth(1).click();
  await page.locator(".feed-container:not([hidden]) .small-post:not(.post-skeleton)").first().waitFor();
  asked.length = 0;
  await page.reload();
  await page.locator(".feed-container:not([hidden]) .small-post:not(.post-skeleton)").first().waitFor();
  expect([count("getPreferences"), count("getFeed") > 0]).toEqual([1, true]);
});

test("where the client's code is there first, nothing is asked twice either", async () => {
  const page = await openClient({ account: "otto", path: "/version.json" });
  const asked: string[] = [];
  await page.route("**/app.bsky.actor.getPreferences", async (route) => {
    await page.waitForFunction(() => document.querySelector("#main-layout"));
    await route.continue();
  });
  page.on("request", (request) => {
    const [, name] = /xrpc\/app\.bsky\.(?:feed|labeler)\.(getTimeline|getServices)/.exec(request.url()) ?? [];
    if (name && request.method() === "GET") asked.push(name);
  });
  await page.goto("/");
  await page.locator(".small-post:not(.post-skeleton)").first().waitFor();
  expect(asked.sort()).toEqual(["getServices", "getTimeline"]);
});

test("the next visit asks for the posts without waiting for the preferences", async () => {
  const page = await openClient({ account: "otto" });
  const firstPost = page.locator(".small-post:not(.post-skeleton)").first();
  await firstPost.waitFor();
  const posts = page.waitForRequest("**/app.bsky.feed.getTimeline*");
  const labelers = page.waitForRequest("**/app.bsky.labeler.getServices*");
  await page.route("**/app.bsky.actor.getPreferences", async (route) => {
    await Promise.all([posts, labelers]);
    await route.continue();
  });
  await page.reload();
  await firstPost.waitFor();
});

test("the page keeps to its own security policy", async () => {
  const page = await openClient({ path: "/version.json" });
  const violations: string[] = [];
  page.on("console", (message) => {
    if (message.text().includes("Content Security Policy")) violations.push(message.text());
  });
  await page.goto("/");
  await page.waitForFunction(() => globalThis.hasLoaded === true);
  expect(violations).toEqual([]);
});

test.for([
  ["/profile/somebody.test/post/3kabc", 200, "text/html; charset=utf-8", "no-cache"],
  ["/js/missing-0123456789.js", 404, "text/plain", "no-store"],
  ["/oauth-client-metadata.json", 200, "application/json", "no-cache"],
] as const)("%s is answered with %i", async ([path, status, type, caching]) => {
  const response = await fetch(getClient().clientUrl + path);
  expect([
    response.status,
    response.headers.get("content-type"),
    response.headers.get("cache-control"),
  ]).toEqual([status, type, caching]);
});
