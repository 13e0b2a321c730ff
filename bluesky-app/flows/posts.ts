import type { Page } from "playwright-core";
import { getClient } from "../../tools/flow.ts";

interface AuthorFeedPage {
  cursor?: string;
  feed: { post: { uri: string; record: { text: string } } }[];
}

/** The page of a post. */
export const linkTo = (uri: string): string =>
  uri.replace("at://", "/profile/").replace("app.bsky.feed.", "");

/** The page of the practice post that holds these words. */
export async function findPost(author: string, words: string): Promise<string> {
  let cursor: string | undefined = "";
  while (cursor !== undefined) {
    const query = new URLSearchParams({ actor: `${author}.test`, limit: "100", cursor });
    const response = await fetch(`${getClient().appViewUrl}/xrpc/app.bsky.feed.getAuthorFeed?${query}`);
    const page = (await response.json()) as AuthorFeedPage;
    const found = page.feed.find(({ post }) => post.record.text.includes(words));
    if (found) return linkTo(found.post.uri);
    cursor = page.cursor;
  }
  throw new Error(`${author} has written no post with "${words}"`);
}

async function call<Answer>(url: string, body: unknown, token?: string): Promise<Answer> {
  const response = await fetch(url, {
    method: "POST",
    headers: { "content-type": "application/json", ...(token ? { authorization: `Bearer ${token}` } : {}) },
    body: JSON.stringify(body),
  });
  if (!response.ok) throw new Error(`${url}: ${response.status} ${await response.text()}`);
  return response.json() as Promise<Answer>;
}

/** Writes a post as this account, from outside the client, and waits until it can be read. */
export async function writePost(author: string, text: string): Promise<{ uri: string }> {
  const { dataServerUrl, appViewUrl } = getClient();
  const login = { identifier: `${author}.test`, password: "practice" };
  const session = await call<{ did: string; accessJwt: string }>(
    `${dataServerUrl}/xrpc/com.atproto.server.createSession`,
    login,
  );
  const record = { $type: "app.bsky.feed.post", text, createdAt: new Date().toISOString() };
  const { uri } = await call<{ uri: string }>(
    `${dataServerUrl}/xrpc/com.atproto.repo.createRecord`,
    { repo: session.did, collection: "app.bsky.feed.post", record },
    session.accessJwt,
  );
  for (;;) {
    const response = await fetch(`${appViewUrl}/xrpc/app.bsky.feed.getPosts?uris=${encodeURIComponent(uri)}`);
    const { posts } = (await response.json()) as { posts: unknown[] };
    if (posts.length > 0) return { uri };
  }
}

/** Opens a post that is in sight, without the scrolling that a pointer's click may do first. */
export async function openPostInView(page: Page): Promise<void> {
  const before = page.url();
  await page.evaluate(() => {
    const texts = document.querySelectorAll<HTMLElement>(".page-visible .small-post .rich-text");
    [...texts].find((text) => text.getBoundingClientRect().top > 200)?.click();
  });
  await page.waitForURL((url) => url.href !== before);
  await page.locator(".page-visible .large-post").waitFor();
}
