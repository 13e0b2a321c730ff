import type { mastodon } from "masto";
import type { ApiClient } from "../api/clients.ts";

export const HOME_PAGE_SIZE = 20;

type HomePage = Promise<{ headers: Headers; data: mastodon.v1.Status[] }>;

/** Nobody is shown old posts as the newest. */
const FRESH_MS = 10_000;

let asked: { client: ApiClient; page: HomePage; atMs: number } | undefined;

/** Asks for the newest posts before the home page does. Resolves once they are there, or can't be had. */
export function askForHomePage(client: ApiClient): Promise<unknown> {
  // The kit asks again for everybody who waits; this way it asks once.
  const page = Promise.resolve(client.masto.v1.timelines.home.list.$raw({ limit: HOME_PAGE_SIZE }));
  asked = { client, page, atMs: performance.now() };
  // Whoever takes it hears of a failure.
  return page.catch(() => {});
}

/** Gives the page to the first who wants it. */
export function takeHomePage(client: ApiClient): HomePage | undefined {
  const found = asked;
  asked = undefined;
  if (!found || performance.now() - found.atMs > FRESH_MS) return undefined;
  const { instance, accessToken } = found.client;
  return instance === client.instance && accessToken === client.accessToken ? found.page : undefined;
}
