import type { Page } from "playwright-core";
import { getNetwork } from "./network.ts";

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
    const response = await fetch(`${getNetwork().urls.appView}/xrpc/app.bsky.feed.getAuthorFeed?${query}`);
    const page = (await response.json()) as AuthorFeedPage;
    const found = page.feed.find(({ post }) => post.record.text.includes(words));
    if (found) return linkTo(found.post.uri);
    cursor = page.cursor;
  }
  throw new Error(`${author} has written no post with "${words}"`);
}

interface Session {
  did: string;
  accessJwt: string;
}
async function call<Answer>(method: string, body: object, session?: Session): Promise<Answer> {
  const response = await fetch(`${getNetwork().urls.dataServer}/xrpc/${method}`, {
    method: "POST",
    headers: {
      "content-type": "application/json",
      ...(session ? { authorization: `Bearer ${session.accessJwt}` } : {}),
    },
    body: JSON.stringify(body),
  });
  if (!response.ok) throw new Error(`${method}: ${response.status} ${await response.text()}`);
  return response.json() as Promise<Answer>;
}
const signIn = (account: string) =>
  call<Session>("com.atproto.server.createSession", { identifier: `${account}.test`, password: "practice" });

interface StrongReference {
  uri: string;
  cid: string;
}
/** Writes a post as this account, from outside the client, and waits until it can be read. */
export async function writePost(
  author: string,
  text: string,
  { replyTo }: { replyTo?: StrongReference } = {},
): Promise<StrongReference> {
  const session = await signIn(author);
  const reply = replyTo ? { reply: { root: replyTo, parent: replyTo } } : {};
  const record = { $type: "app.bsky.feed.post", text, createdAt: new Date().toISOString(), ...reply };
  const written = { repo: session.did, collection: "app.bsky.feed.post", record };
  const { uri, cid } = await call<StrongReference>("com.atproto.repo.createRecord", written, session);
  for (;;) {
    const address = `${getNetwork().urls.appView}/xrpc/app.bsky.feed.getPosts?uris=${encodeURIComponent(uri)}`;
    const { posts } = (await (await fetch(address)).json()) as { posts: unknown[] };
    if (posts.length > 0) return { uri, cid };
  }
}

interface ProfileRecord {
  displayName?: string;
  avatar?: { mimeType: string; ref: { $link: string } };
}
/** An account's profile as its own server keeps it, with the address of the avatar. */
export async function readProfileRecord(
  account: string,
): Promise<{ record: ProfileRecord; avatarUrl: string }> {
  const { did } = await signIn(account);
  const server = `${getNetwork().urls.dataServer}/xrpc`;
  const query = new URLSearchParams({ repo: did, collection: "app.bsky.actor.profile", rkey: "self" });
  const answer = await fetch(`${server}/com.atproto.repo.getRecord?${query}`);
  if (!answer.ok) throw new Error(`The profile of ${account}: ${answer.status} ${await answer.text()}`);
  const { value: record } = (await answer.json()) as { value: ProfileRecord };
  const blob = new URLSearchParams({ did, cid: record.avatar?.ref.$link ?? "" });
  return { record, avatarUrl: `${server}/com.atproto.sync.getBlob?${blob}` };
}

/** Resolves to what gives the account its present name and avatar back. */
export async function keepProfile(account: string): Promise<() => Promise<void>> {
  const { record, avatarUrl } = await readProfileRecord(account);
  const avatar = await (await fetch(avatarUrl)).arrayBuffer();
  return async () => {
    const { did, accessJwt } = await signIn(account);
    const mimeType = record.avatar?.mimeType ?? "";
    // The server has thrown the picture away when the new one came.
    await fetch(`${getNetwork().urls.dataServer}/xrpc/com.atproto.repo.uploadBlob`, {
      method: "POST",
      headers: { authorization: `Bearer ${accessJwt}`, "content-type": mimeType },
      body: avatar,
    });
    const written = { repo: did, collection: "app.bsky.actor.profile", rkey: "self", record };
    await call("com.atproto.repo.putRecord", written, { did, accessJwt });
  };
}

/** Takes back the newest record of this kind, so that the next run finds the network as this one did. */
export async function deleteNewestRecord(author: string, collection: string): Promise<void> {
  const session = await signIn(author);
  const query = new URLSearchParams({ repo: session.did, collection, limit: "1" });
  const response = await fetch(`${getNetwork().urls.dataServer}/xrpc/com.atproto.repo.listRecords?${query}`);
  const { records } = (await response.json()) as { records: StrongReference[] };
  const rkey = records[0]?.uri.split("/").pop();
  await call("com.atproto.repo.deleteRecord", { repo: session.did, collection, rkey }, session);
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
