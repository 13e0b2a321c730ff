import type { Post, QuoteState } from "./types.ts";
import type { World } from "./world.ts";

/** How long another server takes to agree to a quote. */
const ANSWER_MS = 1500;

/** What becomes of a quote of `post` by `viewer`: it shows at once, waits for the author, or can't be made. */
export function getQuoteStanding(
  world: World,
  viewer: string | null,
  post: Post,
): "automatic" | "manual" | "denied" {
  if (!viewer) return "denied";
  if (viewer === post.author) return post.visibility === "direct" ? "denied" : "automatic";
  if (post.visibility !== "public" && post.visibility !== "unlisted") return "denied";
  const isInvited =
    post.quotePolicy === "public" ||
    (post.quotePolicy === "followers" && world.isFollowing(viewer, post.author));
  if (!isInvited || world.getRelation(post.author, viewer).blocking) return "denied";
  return world.getActor(post.author).reviewsQuotes ? "manual" : "automatic";
}

/** The state of a new quote, and when it turns from "pending" to that. */
export function beginQuote(
  world: World,
  author: string,
  quoted: Post,
): { state: QuoteState; settlesAtMs: number } {
  const standing = getQuoteStanding(world, author, quoted);
  const isFar = world.getActor(author).home !== world.getActor(quoted.author).home;
  return {
    state: standing === "automatic" ? "accepted" : standing === "manual" ? "pending" : "rejected",
    settlesAtMs: isFar ? Date.now() + ANSWER_MS : 0,
  };
}

export function getQuoteState(post: Post): QuoteState {
  return post.quoteState === "accepted" && post.quoteSettlesAtMs > Date.now() ? "pending" : post.quoteState;
}

/** Quotes that everybody may see, oldest first. */
export function listQuotes(world: World, viewer: string | null, uri: string): Post[] {
  return [...world.posts.values()].filter(
    (each) =>
      each.quoteOf === uri &&
      !each.isDeleted &&
      getQuoteState(each) === "accepted" &&
      world.canSee(viewer, each),
  );
}
