/*
 * Checks that the client completes a thread from the post's own server, and does so without
 * handing that server the user's token. Two accounts write a post and a reply through the API, and
 * a third reads them in the browser. In between, a route turns the page's https requests into http
 * for the practice server, turns the addresses in the answers back, and notes what was asked.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { MastodonNetwork } from "../../practice/mastodon/index.ts";
import { getClient, openClient } from "../../tools/flow.ts";
import { actAs } from "./actAs.ts";

interface SeenRequest {
  host: string;
  hasToken: boolean;
}

/**
 * The practice servers speak http only, and a post's own server is asked over https. This stands between them and the
 * page, as the proxy before a real server does. Gives the requests that went to the post's server.
 */
async function secureSecondServer(page: Page): Promise<SeenRequest[]> {
  const { second } = getClient<MastodonNetwork>().urls;
  const secure = second.replace("http:", "https:");
  const seen: SeenRequest[] = [];
  await page.context().route(/\/api\/v[12]\/(statuses|search)/, async (route) => {
    const request = route.request();
    // Anything but a GET goes on to other routes or the network unchanged.
    if (request.method() !== "GET") return route.fallback();
    const { authorization = "" } = await request.allHeaders();
    const { host, protocol } = new URL(request.url());
    // Only https requests are noted. The user's own server is asked over http, and there a token
    // is in order.
    if (protocol === "https:") seen.push({ host, hasToken: authorization !== "" });
    // The address can occur twice: at the start, and encoded within a search. So
    // https%3A%2F%2Fexample.org becomes http%3A%2F%2Fexample.org as well.
    const address = request
      .url()
      .replace(secure, second)
      .replace(encodeURIComponent(secure), encodeURIComponent(second));
    const response = await fetch(address, authorization ? { headers: { authorization } } : {});
    await route.fulfill({
      status: response.status,
      headers: { "access-control-allow-origin": "*", "content-type": "application/json" },
      body: (await response.text()).replaceAll(`"uri":"${second}`, `"uri":"${secure}`),
    });
  });
  // The route goes on adding to this list, so the caller reads it after the page has done its
  // work.
  return seen;
}

test("a reply that the user's server has never heard of stands in the thread", async () => {
  // The time in the text keeps these posts apart from those of earlier runs.
  const mark = `mark${Date.now()}`;
  const root = await actAs("amara", "statuses", { status: `Who has the key? ${mark}` });
  await actAs("edda", "statuses", { status: `It hangs in the boathouse ${mark}`, in_reply_to_id: root.id });

  const page = await openClient({ account: "oda", hostName: "completion.localhost" });
  const seen = await secureSecondServer(page);
  await page.getByText(`Who has the key? ${mark}`).first().click();
  await page.locator(".status-deck .descendant", { hasText: `It hangs in the boathouse ${mark}` }).waitFor();
  // Without this, an empty list would pass the check for tokens below.
  expect(seen.length).toBeGreaterThan(0);
  expect(seen.filter(({ hasToken }) => hasToken)).toEqual([]);
});
