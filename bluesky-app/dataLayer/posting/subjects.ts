import { parseUri } from "../../core/dataHelpers.ts";
import { withTimeout } from "../../core/utils.ts";
import { type Api, isRecordNotFound } from "../../network/api.ts";
import type { NewThread } from "./postCreator.ts";

const PATIENCE_MS = 5000;

/**
 * What a new thread answers or quotes has been deleted or closed since it was loaded. Servers would take the thread
 * all the same, and show it to nobody but its author. The message is for readers.
 */
export class SubjectGoneError extends Error {
  override name = "SubjectGoneError";
}

const isGone = (api: Api, uri: string): Promise<boolean> =>
  api.getRecord(uri).then(() => false, isRecordNotFound);

async function findObstacle(api: Api, { replyTo, posts }: NewThread): Promise<string | null> {
  const quotes = posts.flatMap(({ quotedRecord }) => quotedRecord?.uri ?? []);
  const quotedPosts = quotes.filter((uri) => parseUri(uri).collection === "app.bsky.feed.post");
  const uris = [...new Set([...(replyTo ? [replyTo.uri] : []), ...quotedPosts])];
  if (uris.length === 0) return null;
  const found = new Map((await api.getPosts(uris)).map((post) => [post.uri, post]));
  for (const uri of uris) {
    const viewer = found.get(uri)?.viewer;
    const isAnswered = uri === replyTo?.uri;
    // The app view also leaves out posts that it doesn't know yet.
    if (!found.has(uri) && (await isGone(api, uri))) {
      return `The post you are ${isAnswered ? "replying to" : "quoting"} has been deleted.`;
    }
    if (isAnswered && viewer?.replyDisabled) return "You can no longer reply to this post.";
    if (quotedPosts.includes(uri) && viewer?.embeddingDisabled) return "You can no longer quote this post.";
  }
  return null;
}

/** Fails only where that is certain: without an answer of the app view the thread is written as it is. */
export async function requireSubjects(api: Api, thread: NewThread): Promise<void> {
  const obstacle = await withTimeout(() => findObstacle(api, thread), PATIENCE_MS).catch(() => null);
  if (obstacle) throw new SubjectGoneError(obstacle);
}
