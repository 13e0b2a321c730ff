/*
 * Builds private conversations afresh from the world's direct posts on each request; just the
 * reader's marks are stored. A mark holds the newest post's address at that moment, so it lapses
 * by itself when a newer post arrives: the thread is unread again, or comes back after removal.
 */
import { showAccount } from "../entities/account.ts";
import { showStatus } from "../entities/status.ts";
import type { Post } from "../types.ts";
import type { World } from "../world.ts";
import { type ApiRoutes, type Ask, answerPage, notFound, requireViewer } from "./ask.ts";
import { newestFirst } from "./timelines.ts";

/** What somebody has read or thrown away: the newest post of a thread then, by reader and the thread's first post. */
interface Marks {
  read: Map<string, string>;
  removed: Map<string, string>;
}
/**
 * Held weakly, so the marks vanish together with their world.
 */
const marksOf = new WeakMap<World, Marks>();

function getMarks(world: World): Marks {
  const marks = marksOf.get(world) ?? { read: new Map(), removed: new Map() };
  marksOf.set(world, marks);
  return marks;
}

/** The newest post of every private conversation of the viewer. */
function listThreads({ world, server }: Ask, viewer: string): Post[] {
  const threads = new Map<string, Post>();
  for (const post of newestFirst(world.posts.values())) {
    if (post.visibility !== "direct" || !server.knows(post.uri) || !world.canSee(viewer, post)) continue;
    // Posts come newest first, so the first one met for a root is the thread's newest and later
    // ones are skipped.
    const root = world.findRoot(post);
    if (!threads.has(root)) threads.set(root, post);
  }
  const { removed } = getMarks(world);
  return [...threads].flatMap(([root, post]) =>
    removed.get(`${viewer} ${root}`) === post.uri ? [] : [post],
  );
}

function show(ask: Ask, viewer: string, post: Post) {
  const { world, server } = ask;
  const root = world.findRoot(post);
  // The set keeps an author who is also mentioned from appearing twice. A note to oneself leaves
  // the list empty.
  const others = [...new Set([post.author, ...post.mentions])].filter((uri) => uri !== viewer);
  // The id comes from the thread's first post, so it stays the same as replies arrive; mark
  // expects this id back. The viewer's own newest post never counts as unread.
  return {
    id: server.learnPost(world.posts.get(root) ?? post),
    unread: post.author !== viewer && getMarks(world).read.get(`${viewer} ${root}`) !== post.uri,
    accounts: others.map((uri) => showAccount(world, server, world.getActor(uri))),
    last_status: showStatus(ask, post),
  };
}

function mark(ask: Ask, name: keyof Marks): Post {
  const viewer = requireViewer(ask).uri;
  const { world, server, params } = ask;
  const root = server.getPostUri(params.id ?? "");
  // Searching the listed threads means that a removed or invisible one gives a 404, as does the id
  // of a reply.
  const post = listThreads(ask, viewer).find((each) => world.findRoot(each) === root);
  if (!post) throw notFound();
  getMarks(world)[name].set(`${viewer} ${root}`, post.uri);
  return post;
}

export const conversationRoutes: ApiRoutes = {
  "GET /api/v1/conversations": (ask) => {
    const viewer = requireViewer(ask).uri;
    return answerPage(ask, listThreads(ask, viewer), {
      getId: (post) => ask.server.learnPost(post),
      show: (post) => show(ask, viewer, post),
    });
  },
  "POST /api/v1/conversations/:id/read": (ask) => show(ask, requireViewer(ask).uri, mark(ask, "read")),
  "DELETE /api/v1/conversations/:id": (ask) => {
    mark(ask, "removed");
    return {};
  },
};
