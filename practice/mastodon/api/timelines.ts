import { showAccount, toDate } from "../entities/account.ts";
import { showStatus } from "../entities/status.ts";
import type { Post } from "../types.ts";
import type { World } from "../world.ts";
import { pagePeople, searchPeople } from "./accounts.ts";
import { ApiError, type ApiRoutes, type Ask, answerPage, findActor, notFound, requireViewer } from "./ask.ts";

interface List {
  id: string;
  owner: string;
  title: string;
  repliesPolicy: string;
  isExclusive: boolean;
  members: string[];
}

const listsOf = new WeakMap<World, List[]>();
const followedTagsOf = new WeakMap<World, Map<string, string[]>>();

export function getLists(world: World): List[] {
  const lists = listsOf.get(world) ?? [];
  listsOf.set(world, lists);
  return lists;
}
export function getFollowedTags(world: World, viewer: string): string[] {
  const all = followedTagsOf.get(world) ?? new Map<string, string[]>();
  followedTagsOf.set(world, all);
  const tags = all.get(viewer) ?? [];
  all.set(viewer, tags);
  return tags;
}

export function pagePosts(ask: Ask, posts: Post[]) {
  return answerPage(ask, posts, {
    getId: (post) => ask.server.learnPost(post),
    show: (post) => showStatus(ask, post),
  });
}

const newestFirst = (posts: Iterable<Post>) => [...posts].sort((a, b) => b.createdAtMs - a.createdAtMs);

const hasTag = (post: Post, names: string[]) =>
  names.some((name) => post.tags.some((tag) => tag.toLowerCase() === name.toLowerCase()));

/** Whether a new post belongs into the home timeline of `viewer`. */
export function isForHome(world: World, viewer: string, post: Post): boolean {
  if (!world.isWanted(viewer, post)) return false;
  const exclusive = getLists(world).filter(({ owner, isExclusive }) => owner === viewer && isExclusive);
  if (exclusive.some(({ members }) => members.includes(post.author))) return false;
  if (post.author === viewer) return true;
  const relation = world.getRelation(viewer, post.author);
  if (!relation.following) {
    return (
      !post.inReplyTo &&
      !post.boostOf &&
      post.visibility === "public" &&
      hasTag(post, getFollowedTags(world, viewer))
    );
  }
  if (post.boostOf && !relation.showsBoosts) return false;
  if (relation.languages?.length && post.language && !relation.languages.includes(post.language))
    return false;
  const parentAuthor = post.inReplyTo ? world.posts.get(post.inReplyTo)?.author : undefined;
  return (
    !parentAuthor ||
    parentAuthor === viewer ||
    parentAuthor === post.author ||
    world.isFollowing(viewer, parentAuthor)
  );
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

function listPublic(ask: Ask) {
  const { world, server, input, viewer } = ask;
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
  const today = Math.floor(Date.now() / day) * day;
  return {
    id: name.toLowerCase(),
    name,
    url: `${ask.server.origin}/tags/${encodeURIComponent(name.toLowerCase())}`,
    history: Array.from({ length: 7 }, (_, back) => {
      const start = today - back * day;
      const those = posts.filter(({ createdAtMs }) => createdAtMs >= start && createdAtMs < start + day);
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
  if (tags.includes(name)) tags.splice(tags.indexOf(name), 1);
  if (isOn) tags.unshift(name);
  return showTag(ask, ask.params.tag ?? "");
}

function search(ask: Ask) {
  const { input, world, server, viewer } = ask;
  const query = (input.text("q") ?? "").trim();
  const type = input.text("type");
  const limit = input.number("limit") ?? 20;
  const offset = input.number("offset") ?? 0;
  if ((input.flag("resolve") || offset > 0) && !viewer)
    throw new ApiError(
      401,
      "Search queries that resolve remote resources are not supported without authentication",
    );
  const byAddress = /^https?:\/\//.test(query)
    ? [...world.posts.values()].find(
        (post) => post.uri === query || (!post.boostOf && world.getPostUrl(post) === query),
      )
    : undefined;
  if (
    byAddress &&
    world.canSee(viewer, byAddress) &&
    (input.flag("resolve") || server.knows(byAddress.uri))
  ) {
    world.learn(server, byAddress);
    return { accounts: [], statuses: [showStatus(ask, byAddress)], hashtags: [] };
  }
  const words = query
    .toLowerCase()
    .split(/\s+/)
    .filter((word) => word && !/^(from|has|is|language|in|before|after|during):/.test(word));
  const from = /from:(\S+)/.exec(query)?.[1];
  const author = from === "me" ? viewer : from ? world.findActor(from, server)?.uri : undefined;
  const statuses =
    viewer && query
      ? newestFirst(world.posts.values()).filter(
          (post) =>
            !post.boostOf &&
            server.knows(post.uri) &&
            world.canSee(viewer, post) &&
            words.every((word) => post.text.toLowerCase().includes(word)) &&
            !(from && post.author !== author),
        )
      : [];
  const tags = [
    ...new Set([...world.posts.values()].flatMap((post) => post.tags.map((tag) => tag.toLowerCase()))),
  ];
  const wanted = query.replace(/^#/, "").toLowerCase();
  const part = <Item>(name: string, items: Item[]) =>
    type && type !== name ? [] : items.slice(offset, offset + limit);
  return {
    accounts: part("accounts", searchPeople(ask, query)).map((actor) => showAccount(world, server, actor)),
    statuses: part("statuses", statuses).map((post) => showStatus(ask, post)),
    hashtags: part("hashtags", wanted ? tags.filter((tag) => tag.includes(wanted)) : []).map((tag) =>
      showTag(ask, tag),
    ),
  };
}

function listConversations(ask: Ask) {
  const viewer = requireViewer(ask).uri;
  const direct = newestFirst(ask.world.posts.values()).filter(
    (post) => post.visibility === "direct" && ask.world.canSee(viewer, post),
  );
  const threads = new Map<string, Post>();
  for (const post of direct) {
    const root = ask.world.findRoot(post);
    if (!threads.has(root)) threads.set(root, post);
  }
  return answerPage(ask, [...threads.values()], {
    getId: (post) => ask.server.learnPost(post),
    show: (post) => ({
      id: ask.server.learnPost(post),
      unread: false,
      accounts: [post.author, ...post.mentions]
        .filter((uri) => uri !== viewer)
        .map((uri) => showAccount(ask.world, ask.server, ask.world.getActor(uri))),
      last_status: showStatus(ask, post),
    }),
  });
}

const saved = (name: "bookmarks" | "favourites") => (ask: Ask) => {
  const viewer = requireViewer(ask).uri;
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

const isTrending = (post: Post) =>
  post.visibility === "public" && !post.isDeleted && !post.inReplyTo && !post.boostOf;

export const timelineRoutes: ApiRoutes = {
  "GET /api/v1/timelines/home": (ask) => {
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
  "GET /api/v1/timelines/list/:id": (ask) => {
    const list = findList(ask);
    return pagePosts(
      ask,
      newestFirst(ask.world.posts.values()).filter(
        (post) => list.members.includes(post.author) && ask.world.isWanted(ask.viewer, post),
      ),
    );
  },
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
  "GET /api/v1/conversations": listConversations,
  "POST /api/v1/conversations/:id/read": () => ({}),
  "GET /api/v1/lists": (ask) => {
    const viewer = requireViewer(ask).uri;
    return getLists(ask.world)
      .filter(({ owner }) => owner === viewer)
      .map(showList);
  },
  "POST /api/v1/lists": (ask) => {
    const title = ask.input.text("title")?.trim();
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
      if (!ask.world.isFollowing(list.owner, actor.uri) && actor.uri !== list.owner) throw notFound();
      if (list.members.includes(actor.uri)) {
        throw new ApiError(422, "Validation failed: Account has already been taken");
      }
      list.members.push(actor.uri);
    }
    return {};
  },
  "DELETE /api/v1/lists/:id/accounts": (ask) => {
    const list = findList(ask);
    const uris = ask.input.list("account_ids").map((id) => findActor(ask, id).uri);
    list.members = list.members.filter((uri) => !uris.includes(uri));
    return {};
  },
  "GET /api/v1/accounts/:id/lists": (ask) => {
    const viewer = requireViewer(ask).uri;
    const { uri } = findActor(ask, ask.params.id);
    return getLists(ask.world)
      .filter(({ owner, members }) => owner === viewer && members.includes(uri))
      .map(showList);
  },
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
  "GET /api/v2/search": search,
  "GET /api/v1/trends/statuses": (ask) => {
    const posts = [...ask.world.posts.values()].filter(
      (post) => isTrending(post) && ask.server.knows(post.uri),
    );
    const weigh = (post: Post) => post.favouritedBy.size + post.farFavourites + post.farBoosts * 2;
    const offset = ask.input.number("offset") ?? 0;
    return posts
      .sort((a, b) => weigh(b) - weigh(a))
      .slice(offset, offset + (ask.input.number("limit") ?? 20))
      .map((post) => showStatus(ask, post));
  },
  "GET /api/v1/trends/tags": (ask) => {
    const counts = new Map<string, number>();
    for (const post of ask.world.posts.values()) {
      for (const tag of post.tags) counts.set(tag.toLowerCase(), (counts.get(tag.toLowerCase()) ?? 0) + 1);
    }
    const tags = [...counts].sort(([, a], [, b]) => b - a).map(([tag]) => tag);
    return tags
      .slice(
        ask.input.number("offset") ?? 0,
        (ask.input.number("offset") ?? 0) + (ask.input.number("limit") ?? 10),
      )
      .map((tag) => showTag(ask, tag));
  },
  "GET /api/v1/trends/links": (ask) => {
    const cards = new Map<string, Post>();
    for (const post of ask.world.posts.values())
      if (post.card && isTrending(post)) cards.set(post.card.url, post);
    const today = String(Math.floor(Date.now() / 86_400_000) * 86_400);
    return [...cards.values()]
      .slice(
        ask.input.number("offset") ?? 0,
        (ask.input.number("offset") ?? 0) + (ask.input.number("limit") ?? 10),
      )
      .map((post) => ({
        ...Object(showStatus(ask, post).card),
        history: [{ day: today, accounts: "12", uses: "17" }],
      }));
  },
  "GET /api/v1/announcements": (ask) => {
    requireViewer(ask);
    return [
      {
        id: "1",
        content:
          "<p>The server moves to a new machine on Sunday at 8:00. It may be quiet for ten minutes. :teapot:</p>",
        starts_at: null,
        ends_at: null,
        all_day: false,
        published_at: toDate(Date.now() - 86_400_000),
        updated_at: toDate(Date.now() - 86_400_000),
        read: false,
        mentions: [],
        statuses: [],
        tags: [],
        emojis: [],
        reactions: [],
      },
    ];
  },
};
