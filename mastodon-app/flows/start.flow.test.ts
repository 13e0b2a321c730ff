/*
 * Checks how the client starts: what it asks the server for and when, how it recovers from code
 * that fails or stalls, and what its worker keeps. Where a test must see the first request of a
 * start, it opens /version.json first, then sets its listeners and routes, and only then goes to
 * the client. Two tests block service workers, because routes may miss requests that a worker
 * makes. The test of stalled code wants the worker in between, so a small server does the stalling
 * there.
 */
import { request as ask, createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { getClient, openClient, routeOnce } from "../../tools/flow.ts";

/**
 * Path and query together, because the tests compare whole addresses. The home timeline has to
 * stay first: the paged timeline's test takes it by its position.
 */
const EARLY = ["/api/v1/timelines/home?limit=20", "/api/v1/preferences", "/api/v2/instance"];

test("what the page's head has asked for is not asked again, neither at the first visit nor at the next", async () => {
  const page = await openClient({ account: "oda", path: "/version.json" });
  const asked: string[] = [];
  page.on("request", (request) => {
    const { pathname, search } = new URL(request.url());
    // What the page before has still asked for doesn't count.
    if (request.isNavigationRequest()) asked.length = 0;
    // Counting GET alone leaves out the OPTIONS requests that a browser sends ahead of calls to
    // another origin.
    if (request.method() === "GET" && pathname.startsWith("/api/")) asked.push(pathname + search);
  });
  for (const path of ["/", "/?lang=en", "/"]) {
    await page.goto(path);
    await page.locator("#home-page .timeline-item .status").first().waitFor();
    // The button comes with everything that the first posts don't need.
    await page.locator("#compose-button").waitFor();
    // Exactly one each: 0 would mean that an early request was not made, 2 that the client asked
    // again instead of taking the answer on its way.
    expect(EARLY.map((address) => asked.filter((each) => each === address).length)).toEqual([1, 1, 1]);
  }
});

test("the paged home timeline takes the posts that are on their way, and the rest of the page follows them", async () => {
  const page = await openClient({ account: "oda", path: "/version.json" });
  // This first visit makes the client write its preferences, whose first key names the account
  // that the setting below is stored under.
  await page.goto("/");
  await page.locator("#compose-button").waitFor();
  await page.evaluate(() => {
    const [account = ""] = Object.keys(JSON.parse(localStorage.getItem("preferences") ?? "{}"));
    localStorage.setItem("settings-paginatedTimeline", JSON.stringify({ [account]: true }));
  });
  const asked: string[] = [];
  page.on("request", (request) => {
    if (request.isNavigationRequest()) asked.length = 0;
    if (request.method() === "GET" && request.url().endsWith(EARLY[0] ?? "")) asked.push(request.url());
  });
  await page.reload();
  // The class of the paged timeline is part of the selector, so a setting that had no effect would
  // fail here.
  await page.locator("#home-page.timeline-2-container .timeline-item .status").first().waitFor();
  // Without a word from the timeline it would come after ten seconds.
  await page.locator("#compose-button").waitFor();
  expect(asked).toHaveLength(1);
});

test("the first posts are asked for before the client's code has come", async () => {
  const page = await openClient({ account: "oda", path: "/version.json" });
  const asked = Promise.all(EARLY.map((address) => page.waitForRequest(`**${address}`)));
  // Scripts are held back until all three requests have been seen. If one of them were made by the
  // client's code, script and request would wait for each other and the test would time out.
  await page.route("**/assets/*.js", async (route) => {
    await asked;
    await route.continue();
  });
  await page.goto("/");
  await page.locator("#home-page .timeline-item .status").first().waitFor();
});

test("the page keeps to its own security policy", async () => {
  const page = await openClient({ account: "oda", path: "/version.json" });
  const violations: string[] = [];
  // Listening starts before the page is opened, since breaches are reported while it loads.
  page.on("console", (message) => {
    if (message.text().includes("Content Security Policy")) violations.push(message.text());
  });
  await page.goto("/");
  await page.locator("#compose-button").waitFor();
  expect(violations).toEqual([]);
});

test("a page that loses one of its first scripts is loaded anew, and says so when that doesn't help", async () => {
  const page = await openClient({ path: "/version.json", context: { serviceWorkers: "block" } });
  const first = "**/assets/core-*.js";
  // One loss, then the file comes: the page has to recover without anybody pressing anything.
  await routeOnce(page, first, (route) => route.abort("connectionreset"));
  // Not until it has loaded: the client leaves it before that.
  await page.goto("/", { waitUntil: "commit" });
  await page.getByRole("link", { name: "Log in" }).first().waitFor();

  // Now each try fails, so loading anew can't help and the message has to appear.
  await page.route(first, (route) => route.abort("connectionreset"));
  await page.reload({ waitUntil: "commit" });
  await page.getByText("Mirelo could not be loaded.").waitFor();
  await page.unroute(first);
  await page.getByRole("button", { name: "Try again" }).click();
  await page.getByRole("link", { name: "Log in" }).first().waitFor();
});

test("whoever loses the connection while buttons and menus are on their way is told so, and gets them", async () => {
  const page = await openClient({ account: "oda", context: { serviceWorkers: "block" } });
  // Matches three parts of the code by the start of their file names; the rest of the client loads
  // as usual.
  const isLate = /\/assets\/(Surroundings|Compose|PostMenu)-/;
  await page.context().route(isLate, (route) => route.abort("connectionreset"));
  await page.reload();
  const retry = page.locator(".missing-code button");
  await retry.waitFor();
  await page.context().setOffline(true);
  await retry.click();
  // The retry is bound to fail without a connection, and the posts must be there all the same.
  await page.locator("#home-page .timeline-item").first().waitFor();
  // The block goes before the connection returns, so that what the client asks for on coming back
  // online isn't refused once more.
  await page.context().unroute(isLate);
  await page.context().setOffline(false);
  // The client may bring some of it by itself, and the button goes with the last part.
  await expect
    .poll(async () => {
      const isMissing = (await retry.count()) > 0;
      // The button may vanish between the count and the click. The short limit and the empty catch
      // leave that to the next round.
      if (isMissing) await retry.click({ timeout: 5000 }).catch(() => {});
      return !isMissing && page.locator("#compose-button").isVisible();
    })
    .toBe(true);
});

/** Hands on what the client's server says, but the first answer for a file whose address fits stops halfway. */
async function serveStalling(file: RegExp): Promise<string> {
  let hasStalled = false;
  const server = createServer((request, response) => {
    const { url = "/", headers } = request;
    ask(new URL(url, getClient().clientUrl), { headers }, (answer) => {
      response.writeHead(answer.statusCode ?? 500, answer.headers);
      if (hasStalled || !file.test(url)) return answer.pipe(response);
      hasStalled = true;
      // Sends at most 100 bytes and doesn't end the response, so the browser goes on waiting
      // instead of seeing an error. The flag is set by then, and the next request for the file
      // gets all of it.
      return answer.once("data", (bytes: Buffer) => response.write(bytes.subarray(0, 100)));
    }).end();
  });
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "localhost", resolve));
  onTestFinished(() => {
    // The stalled response is still open, and close alone would wait for it.
    server.closeAllConnections();
    server.close();
  });
  return `http://localhost:${(server.address() as AddressInfo).port}`;
}

test("a page whose code gets stuck on its way says so, and comes when it is asked for again", async () => {
  const origin = await serveStalling(/\/Login-.*\.js$/);
  const page = await openClient({ path: "/version.json" });
  await page.goto(origin);
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  // Timers are replaced only after the start, so the start itself runs in real time.
  await page.clock.install();
  await page.getByRole("link", { name: "Log in" }).first().click();
  const retry = page.locator(".long-wait").getByRole("button", { name: "Try again" });
  // Each round moves the page's clock on by 15 seconds. It is repeated because the timer may not
  // have been set yet at the first jump.
  const waitLonger = async () => {
    await page.clock.fastForward(15_000);
    return retry.count();
  };
  await expect.poll(waitLonger).toBe(1);
  await retry.click();
  await page.locator("#login").waitFor();
});

test("the worker keeps every file that the client begins with, for a start without a network", async () => {
  const page = await openClient({ account: "oda" });
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  await page.reload();
  await page.locator("#compose-button").waitFor();
  // Compares the scripts and styles that this page has loaded with the addresses in the cache and
  // gives those that aren't kept. It is polled, as storing may go on after the page is ready.
  const listMissing = () =>
    page.evaluate(async () => {
      const kept = await (await caches.open("assets")).keys();
      const addresses = new Set(kept.map(({ url }) => url));
      return performance
        .getEntriesByType("resource")
        .map(({ name }) => name)
        .filter((name) => /\/assets\/.*\.(js|css)$/.test(name) && !addresses.has(name));
    });
  await expect.poll(listMissing).toEqual([]);
});

test("a picture that its server could not give once is there the next times", async () => {
  const page = await openClient({ account: "oda" });
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  const body = Buffer.from("R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7", "base64");
  // The route reads this at each request, so changing it later mends the server without a new
  // route.
  let isBroken = true;
  await page
    .context()
    .route("**/avatars/sea.gif", (route) =>
      route.fulfill(isBroken ? { status: 503 } : { body, contentType: "image/gif" }),
    );
  // Loads the page anew, then asks for the picture with a fresh image. Decoding fails for anything
  // that isn't a picture, which turns the outcome into true or false. A kept failure would go on
  // giving false.
  const isShown = async () => {
    await page.reload();
    return page.evaluate(async () => {
      const image = Object.assign(new Image(), { src: "http://pictures.localhost/avatars/sea.gif" });
      return image.decode().then(
        () => true,
        () => false,
      );
    });
  };
  expect(await isShown()).toBe(false);
  isBroken = false;
  await expect.poll(isShown).toBe(true);
});
