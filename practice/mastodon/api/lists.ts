/*
 * Keeps people's lists of accounts and serves the timeline of posts by a list's members. The lists
 * live in memory per world, and routes change the stored objects directly. findList limits each
 * lookup to the viewer's own lists, so it also serves as the sign-in check for the routes that use
 * it. The timeline is filtered anew on each request, so changes to members or reply policy also
 * affect older posts.
 */
import type { Post } from "../types.ts";
import type { World } from "../world.ts";
import { pagePeople } from "./accounts.ts";
import { ApiError, type ApiRoutes, type Ask, findActor, notFound, requireViewer } from "./ask.ts";
import { newestFirst, pagePosts } from "./timelines.ts";

interface List {
  id: string;
  owner: string;
  title: string;
  /**
   * "none" and "followed" have a meaning of their own in showsReply; other values act like "list",
   * which lets through replies to members.
   */
  repliesPolicy: string;
  isExclusive: boolean;
  /**
   * Addresses of actors in the order they were added, without duplicates. The accounts route
   * reverses a mapped copy to show the latest first.
   */
  members: string[];
}

const listsOf = new WeakMap<World, List[]>();

export function getLists(world: World): List[] {
  const lists = listsOf.get(world) ?? [];
  // Stores the array even when it is new, so that a caller's push or splice reaches the world's
  // lists and not a passing copy.
  listsOf.set(world, lists);
  return lists;
}
function findList(ask: Ask): List {
  const owner = requireViewer(ask).uri;
  const list = getLists(ask.world).find(({ id, owner: own }) => id === ask.params.id && own === owner);
  if (!list) throw notFound();
  return list;
}
const showList = ({ id, title, repliesPolicy, isExclusive }: List) => ({
  id,
  title,
  replies_policy: repliesPolicy,
  exclusive: isExclusive,
});

/** Answers to people outside of the list stay out of it, unless the list is made otherwise. */
function showsReply(world: World, { owner, members, repliesPolicy }: List, post: Post): boolean {
  // A parent that isn't in the world leaves this undefined, and the post is then shown like one
  // that answers nobody.
  const parent = post.inReplyTo ? world.posts.get(post.inReplyTo)?.author : undefined;
  if (!parent || parent === post.author) return true;
  if (repliesPolicy === "none") return false;
  // Say the owner follows Bob, who isn't a member. A member's reply to Bob shows under "followed"
  // but not under "list"; a reply to another member shows under both.
  return members.includes(parent) || (repliesPolicy === "followed" && world.isFollowing(owner, parent));
}

export const listRoutes: ApiRoutes = {
  "GET /api/v1/timelines/list/:id": (ask) => {
    const list = findList(ask);
    return pagePosts(
      ask,
      newestFirst(ask.world.posts.values()).filter(
        (post) =>
          list.members.includes(post.author) &&
          ask.world.isWanted(ask.viewer, post) &&
          showsReply(ask.world, list, post),
      ),
    );
  },
  "GET /api/v1/lists": (ask) => {
    const viewer = requireViewer(ask).uri;
    return getLists(ask.world)
      .filter(({ owner }) => owner === viewer)
      .map(showList);
  },
  "POST /api/v1/lists": (ask) => {
    const title = ask.input.text("title")?.trim();
    // Covers a missing title as well as one of nothing but spaces, which trimming has emptied.
    if (!title) throw new ApiError(422, "Validation failed: Title can't be blank");
    const list: List = {
      id: ask.world.createId(),
      owner: requireViewer(ask).uri,
      title,
      repliesPolicy: ask.input.text("replies_policy") ?? "list",
      isExclusive: ask.input.flag("exclusive") ?? false,
      members: [],
    };
    getLists(ask.world).push(list);
    return showList(list);
  },
  "GET /api/v1/lists/:id": (ask) => showList(findList(ask)),
  "PUT /api/v1/lists/:id": (ask) => {
    const list = findList(ask);
    list.title = ask.input.text("title") ?? list.title;
    list.repliesPolicy = ask.input.text("replies_policy") ?? list.repliesPolicy;
    list.isExclusive = ask.input.flag("exclusive") ?? list.isExclusive;
    return showList(list);
  },
  "DELETE /api/v1/lists/:id": (ask) => {
    const lists = getLists(ask.world);
    // findList runs first and throws for an unknown list, so splice never gets an index of -1,
    // which would remove the last list.
    lists.splice(lists.indexOf(findList(ask)), 1);
    return {};
  },
  "GET /api/v1/lists/:id/accounts": (ask) =>
    pagePeople(
      ask,
      findList(ask)
        .members.map((uri) => ask.world.getActor(uri))
        .reverse(),
    ),
  "POST /api/v1/lists/:id/accounts": (ask) => {
    const list = findList(ask);
    for (const id of ask.input.list("account_ids")) {
      const actor = findActor(ask, id);
      // Members must be followed by the owner or be the owner; others get the same 404 as an
      // unknown account.
      if (!ask.world.isFollowing(list.owner, actor.uri) && actor.uri !== list.owner) throw notFound();
      // The check sees members added earlier in this loop, so an id given twice in one request is
      // refused too.
      if (list.members.includes(actor.uri)) {
        throw new ApiError(422, "Validation failed: Account has already been taken");
      }
      list.members.push(actor.uri);
    }
    return {};
  },
  "DELETE /api/v1/lists/:id/accounts": (ask) => {
    const list = findList(ask);
    // All ids are looked up before the list changes, so an unknown one ends the request with the
    // members untouched. Accounts that aren't members are passed over.
    const uris = ask.input.list("account_ids").map((id) => findActor(ask, id).uri);
    list.members = list.members.filter((uri) => !uris.includes(uri));
    return {};
  },
  "GET /api/v1/accounts/:id/lists": (ask) => {
    const viewer = requireViewer(ask).uri;
    const { uri } = findActor(ask, ask.params.id);
    // Shows just the viewer's own lists; that somebody else has listed the account isn't revealed.
    return getLists(ask.world)
      .filter(({ owner, members }) => owner === viewer && members.includes(uri))
      .map(showList);
  },
};
