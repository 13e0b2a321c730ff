/*
 * Builds the post feeds (home, public, tag, link, bookmarks and favourites) and handles followed
 * tags. The feeds that span the world's posts sort them newest first, filter them for the viewer
 * and hand them to pagePosts, which does the paging and rendering. Bookmarks and favourites keep
 * the order of their saved lists instead. Followed tags sit in one array per viewer, which
 * followTag changes and which isForHome and showTag read.
 */
import { showStatus } from "../entities/status.ts";
import type { Post } from "../types.ts";
import type { World } from "../world.ts";
import { ApiError, type ApiRoutes, type Ask, answerPage, requireViewer } from "./ask.ts";
import { getLists } from "./lists.ts";

const followedTagsOf = new WeakMap<World, Map<string, string[]>>();

/**
 * Returns the stored array itself, creating it on first use. followTag relies on this, because it
 * edits the array in place and never writes it back.
 */
export function getFollowedTags(world: World, viewer: string): string[] {
  const all = followedTagsOf.get(world) ?? new Map<string, string[]>();
  followedTagsOf.set(world, all);
  const tags = all.get(viewer) ?? [];
  all.set(viewer, tags);
  return tags;
}

export function pagePosts(ask: Ask, posts: Post[]) {
  // On servers that repeat posts, places 0, 3, 6 and so on are listed twice: a, b, c, d becomes a,
  // a, b, c, d, d.
  const isTwice = (place: number) => ask.server.kind.repeatsPosts && place % 3 === 0;
  const listed = posts.flatMap((post, place) => (isTwice(place) ? [post, post] : [post]));
  return answerPage(ask, listed, {
    getId: (post) => ask.server.learnPost(post),
    show: (post) => showStatus(ask, post),
  });
}

/**
 * Sorts a copy, so the source keeps its order. Posts of the same millisecond stay in the order in
 * which they came.
 */
export const newestFirst = (posts: Iterable<Post>) =>
  [...posts].sort((a, b) => b.createdAtMs - a.createdAtMs);

/**
 * One shared tag is enough, and case does not matter. An empty list of names matches nothing.
 */
const hasTag = (post: Post, names: string[]) =>
  names.some((name) => post.tags.some((tag) => tag.toLowerCase() === name.toLowerCase()));

/** Whether a new post belongs into the home timeline of `viewer`. */
export function isForHome(world: World, viewer: string, post: Post): boolean {
  if (!world.isWanted(viewer, post)) return false;
  // Authors on an exclusive list of the viewer are kept out of home. This comes before the check
  // for own posts, so it holds for viewers who put themselves on such a list.
  const exclusive = getLists(world).filter(({ owner, isExclusive }) => owner === viewer && isExclusive);
  if (exclusive.some(({ members }) => members.includes(post.author))) return false;
  if (post.author === viewer) return true;
  const relation = world.getRelation(viewer, post.author);
  // Posts by people the viewer does not follow get in through a followed tag alone, and then only
  // public originals, neither replies nor boosts.
  if (!relation.following) {
    return (
      !post.inReplyTo &&
      !post.boostOf &&
      post.visibility === "public" &&
      hasTag(post, getFollowedTags(world, viewer))
    );
  }
  if (post.boostOf && !relation.showsBoosts) return false;
  // An absent or empty language list lets everything pass, and so does a post that states no
  // language.
  if (relation.languages?.length && post.language && !relation.languages.includes(post.language))
    return false;
  // A reply is shown when its parent is by the viewer, by the same author or by somebody the
  // viewer follows. If the parent is not in the world, the reply is treated like a post of its
  // own.
  const parentAuthor = post.inReplyTo ? world.posts.get(post.inReplyTo)?.author : undefined;
  return (
    !parentAuthor ||
    parentAuthor === viewer ||
    parentAuthor === post.author ||
    world.isFollowing(viewer, parentAuthor)
  );
}

/** Some servers show feeds to their own people only. */
function requireAccess({ server, viewer }: Ask, feed: string): void {
  if (!viewer && server.kind.closedFeeds.includes(feed)) {
    throw new ApiError(401, "This method requires an authenticated user");
  }
}

function listPublic(ask: Ask) {
  const { world, server, input, viewer } = ask;
  // Local and remote feeds can be closed separately, so the flag picks the name that is looked up
  // in `closedFeeds`.
  requireAccess(ask, input.flag("local") ? "live_feeds local" : "live_feeds remote");
  const isLocalOnly = input.flag("local") ?? false;
  const isRemoteOnly = input.flag("remote") ?? false;
  return pagePosts(
    ask,
    newestFirst(world.posts.values()).filter((post) => {
      const isLocal = world.getActor(post.author).home === server.kind.name;
      return (
        post.visibility === "public" &&
        !post.boostOf &&
        !post.inReplyTo &&
        server.knows(post.uri) &&
        world.isWanted(viewer, post) &&
        !(isLocalOnly && !isLocal) &&
        !(isRemoteOnly && isLocal) &&
        !(input.flag("only_media") && post.media.length === 0)
      );
    }),
  );
}

function listTagged(ask: Ask) {
  const { world, server, input, viewer } = ask;
  requireAccess(ask, input.flag("local") ? "hashtag_feeds local" : "hashtag_feeds remote");
  // The tag of the path and those of `any` are alternatives: one match is enough. Tags under `all`
  // must each be present on top of that, and one under `none` rules the post out. Leaving out
  // `all` or `none` sets no condition.
  const names = [ask.params.tag ?? "", ...input.list("any")];
  return pagePosts(
    ask,
    newestFirst(world.posts.values()).filter(
      (post) =>
        post.visibility === "public" &&
        !post.boostOf &&
        server.knows(post.uri) &&
        world.isWanted(viewer, post) &&
        hasTag(post, names) &&
        input.list("all").every((name) => hasTag(post, [name])) &&
        !hasTag(post, input.list("none")) &&
        !(input.flag("local") && world.getActor(post.author).home !== server.kind.name) &&
        !(input.flag("only_media") && post.media.length === 0),
    ),
  );
}

export function showTag(ask: Ask, name: string) {
  const day = 86_400_000;
  const posts = [...ask.world.posts.values()].filter((post) => hasTag(post, [name]) && !post.isDeleted);
  // Rounds down to midnight UTC, since epoch days are UTC days. The seven history entries count
  // back from here, today first.
  const today = Math.floor(Date.now() / day) * day;
  return {
    id: name.toLowerCase(),
    name,
    url: `${ask.server.origin}/tags/${encodeURIComponent(name.toLowerCase())}`,
    history: Array.from({ length: 7 }, (_, back) => {
      const start = today - back * day;
      // The start belongs to the day and the end does not, so a post made exactly at midnight is
      // counted once, on the new day.
      const those = posts.filter(({ createdAtMs }) => createdAtMs >= start && createdAtMs < start + day);
      // Numbers go out as strings and the day in seconds. The counts are scaled up: 4 posts by 3
      // authors give uses "12" and accounts "6".
      return {
        day: String(start / 1000),
        uses: String(those.length * 3),
        accounts: String(new Set(those.map(({ author }) => author)).size * 2),
      };
    }),
    ...(ask.viewer && {
      following: getFollowedTags(ask.world, ask.viewer).includes(name.toLowerCase()),
      featuring: ask.world
        .getActor(ask.viewer)
        .featuredTags.some((tag) => tag.name.toLowerCase() === name.toLowerCase()),
    }),
  };
}

function followTag(ask: Ask, isOn: boolean) {
  const tags = getFollowedTags(ask.world, requireViewer(ask).uri);
  const name = (ask.params.tag ?? "").toLowerCase();
  // Removing the tag first serves both directions: unfollowing stops here, and following again
  // moves the tag to the front without a duplicate. Names are stored in lower case, which the
  // lookup in showTag depends on.
  if (tags.includes(name)) tags.splice(tags.indexOf(name), 1);
  if (isOn) tags.unshift(name);
  return showTag(ask, ask.params.tag ?? "");
}

const saved = (name: "bookmarks" | "favourites") => (ask: Ask) => {
  const viewer = requireViewer(ask).uri;
  // Keeps the order of the saved list and drops URIs that no longer lead to a post. Visibility is
  // checked afterwards, at reading time, so a post that the viewer may no longer see disappears
  // from the answer while its entry stays.
  const posts = (ask.world[name].get(viewer) ?? []).flatMap((uri) => ask.world.posts.get(uri) ?? []);
  return answerPage(
    ask,
    posts.filter((post) => ask.world.canSee(viewer, post)),
    {
      getId: (post) => ask.server.learnPost(post),
      show: (post) => showStatus(ask, post),
      byPlace: true,
    },
  );
};

export const timelineRoutes: ApiRoutes = {
  "GET /api/v1/timelines/home": (ask) => {
    // A post has to be known to this server as well as belong in the viewer's home, because the
    // world holds the posts of all servers together.
    const viewer = requireViewer(ask).uri;
    return pagePosts(
      ask,
      newestFirst(ask.world.posts.values()).filter(
        (post) => ask.server.knows(post.uri) && isForHome(ask.world, viewer, post),
      ),
    );
  },
  "GET /api/v1/timelines/public": listPublic,
  "GET /api/v1/timelines/tag/:tag": listTagged,
  "GET /api/v1/timelines/link": (ask) =>
    pagePosts(
      ask,
      newestFirst(ask.world.posts.values()).filter(
        (post) =>
          post.card?.url === ask.input.text("url") &&
          post.visibility === "public" &&
          ask.world.isWanted(ask.viewer, post),
      ),
    ),
  "GET /api/v1/bookmarks": saved("bookmarks"),
  "GET /api/v1/favourites": saved("favourites"),
  "GET /api/v1/tags/:tag": (ask) => showTag(ask, ask.params.tag ?? ""),
  "POST /api/v1/tags/:tag/follow": (ask) => followTag(ask, true),
  "POST /api/v1/tags/:tag/unfollow": (ask) => followTag(ask, false),
  "GET /api/v1/followed_tags": (ask) =>
    answerPage(ask, getFollowedTags(ask.world, requireViewer(ask).uri), {
      getId: (tag) => tag,
      show: (tag) => showTag(ask, tag),
      limit: 100,
      longest: 200,
      byPlace: true,
    }),
};
