import { showAccount, showOwnAccount, showRelationship, toDate } from "../entities/account.ts";
import { showStatus } from "../entities/status.ts";
import type { Actor, Post, Relation } from "../types.ts";
import { ApiError, type ApiRoutes, type Ask, answerPage, findActor, notFound, requireViewer } from "./ask.ts";

const show = (ask: Ask, actor: Actor) => showAccount(ask.world, ask.server, actor);

export function pagePeople(ask: Ask, actors: Actor[], limit = 40) {
  return answerPage(ask, actors, {
    getId: (actor) => ask.server.learnActor(actor),
    show: (actor) => show(ask, actor),
    limit,
    longest: 80,
    byPlace: true,
  });
}

/** Changes what the viewer is to somebody, and answers with the new relationship. */
function change(getChange: (ask: Ask, actor: Actor, viewer: string) => Partial<Relation>) {
  return (ask: Ask) => {
    const viewer = requireViewer(ask).uri;
    const actor = findActor(ask, ask.params.id);
    if (actor.uri === viewer) throw new ApiError(403, "This action is not allowed");
    ask.world.changeRelation(viewer, actor.uri, getChange(ask, actor, viewer));
    return showRelationship(ask.world, ask.server, viewer, actor);
  };
}

const follow = change(({ input, world }, actor, viewer) => {
  if (world.getRelation(actor.uri, viewer).blocking) throw new ApiError(403, "This action is not allowed");
  const before = world.getRelation(viewer, actor.uri);
  const options = {
    showsBoosts: input.flag("reblogs") ?? before.showsBoosts,
    notifies: input.flag("notify") ?? before.notifies,
    languages: input.has("languages") ? input.list("languages") : before.languages,
  };
  if (before.following) return options;
  if (!before.requested) world.notify(actor.uri, viewer, actor.isLocked ? "follow_request" : "follow", null);
  return { ...options, following: !actor.isLocked, requested: actor.isLocked };
});

function listStatuses(ask: Ask) {
  const { world, server, viewer, input } = ask;
  const actor = findActor(ask, ask.params.id);
  const tag = input.text("tagged")?.toLowerCase();
  const isPinnedOnly = input.flag("pinned") === true;
  const pins = world.pins.get(actor.uri) ?? [];
  const isFitting = (post: Post) =>
    post.author === actor.uri &&
    server.knows(post.uri) &&
    world.canSee(viewer, post) &&
    !(input.flag("only_media") && post.media.length === 0) &&
    !(
      input.flag("exclude_replies") &&
      post.inReplyTo &&
      world.posts.get(post.inReplyTo)?.author !== actor.uri
    ) &&
    !(input.flag("exclude_reblogs") && post.boostOf) &&
    !(tag && !post.tags.some((name) => name.toLowerCase() === tag));
  const posts = isPinnedOnly
    ? pins.flatMap((uri) => world.posts.get(uri) ?? []).filter(isFitting)
    : [...world.posts.values()].filter(isFitting).sort((a, b) => b.createdAtMs - a.createdAtMs);
  return answerPage(ask, posts, {
    getId: (post) => server.learnPost(post),
    show: (post) => showStatus(ask, post),
  });
}

export function searchPeople(ask: Ask, query: string): Actor[] {
  const wanted = query.trim().replace(/^@/, "").toLowerCase();
  if (!wanted) return [];
  const exact = ask.world.findActor(wanted, ask.server) ?? ask.world.findActor(query.trim(), ask.server);
  const others = [...ask.world.actors.values()].filter(
    (actor) =>
      ask.server.knows(actor.uri) &&
      `${actor.username}@${ask.world.getServer(actor.home).domain} ${actor.displayName}`
        .toLowerCase()
        .includes(wanted),
  );
  const mayResolve = ask.viewer !== null && ask.input.flag("resolve") === true;
  const found = exact && (mayResolve || ask.server.knows(exact.uri)) ? [exact] : [];
  return [...new Set([...found, ...others])];
}

/** What a profile has room for */
const MOST_FEATURED_TAGS = 10;

const hidesFrom = ({ viewer }: Ask, actor: Actor) => actor.hidesFollows && actor.uri !== viewer;

export const accountRoutes: ApiRoutes = {
  "GET /api/v1/accounts/verify_credentials": (ask) =>
    showOwnAccount(ask.world, ask.server, requireViewer(ask)),
  "GET /api/v1/accounts/relationships": (ask) => {
    const viewer = requireViewer(ask).uri;
    return ask.input.list("id").flatMap((id) => {
      const uri = ask.server.getActorUri(id);
      const actor = uri ? ask.world.actors.get(uri) : undefined;
      return actor ? [showRelationship(ask.world, ask.server, viewer, actor)] : [];
    });
  },
  "GET /api/v1/accounts/familiar_followers": (ask) => {
    const viewer = requireViewer(ask).uri;
    const followed = new Set(ask.world.getFollowing(viewer));
    return ask.input.list("id").flatMap((id) => {
      const uri = ask.server.getActorUri(id);
      if (!uri) return [];
      const familiar = ask.world
        .getFollowers(uri)
        .filter((actor) => followed.has(actor) && !actor.hidesFollows);
      return [{ id, accounts: familiar.map((actor) => show(ask, actor)) }];
    });
  },
  "GET /api/v1/accounts/search": (ask) => {
    requireViewer(ask);
    const viewer = ask.viewer ?? "";
    const found = searchPeople(ask, ask.input.text("q") ?? "").filter(
      ({ uri }) => !ask.input.flag("following") || ask.world.isFollowing(viewer, uri),
    );
    return found.slice(0, ask.input.number("limit") ?? 40).map((actor) => show(ask, actor));
  },
  "GET /api/v1/accounts/lookup": (ask) => {
    const actor = ask.world.findActor(ask.input.text("acct") ?? "", ask.server);
    const mayResolve = ask.viewer !== null && ask.input.flag("skip_webfinger") === false;
    if (!actor || !(mayResolve || ask.server.knows(actor.uri))) throw notFound();
    return show(ask, actor);
  },
  "GET /api/v1/accounts": (ask) =>
    ask.input.list("id").flatMap((id) => {
      const uri = ask.server.getActorUri(id);
      const actor = uri ? ask.world.actors.get(uri) : undefined;
      return actor ? [show(ask, actor)] : [];
    }),
  "GET /api/v1/accounts/:id": (ask) => show(ask, findActor(ask, ask.params.id)),
  "GET /api/v1/accounts/:id/statuses": listStatuses,
  "GET /api/v1/accounts/:id/followers": (ask) => {
    const actor = findActor(ask, ask.params.id);
    return pagePeople(ask, hidesFrom(ask, actor) ? [] : ask.world.getFollowers(actor.uri));
  },
  "GET /api/v1/accounts/:id/following": (ask) => {
    const actor = findActor(ask, ask.params.id);
    return pagePeople(ask, hidesFrom(ask, actor) ? [] : ask.world.getFollowing(actor.uri));
  },
  "GET /api/v1/accounts/:id/featured_tags": (ask) => {
    const actor = findActor(ask, ask.params.id);
    return actor.featuredTags.map((tag) => showFeaturedTag(ask, actor, tag));
  },
  "GET /api/v1/accounts/:id/endorsements": (ask) => {
    const actor = findActor(ask, ask.params.id);
    return pagePeople(
      ask,
      ask.world.getFollowing(actor.uri).filter(({ uri }) => ask.world.getRelation(actor.uri, uri).endorsed),
    );
  },
  "POST /api/v1/accounts/:id/email_subscriptions": (ask) => {
    const actor = findActor(ask, ask.params.id);
    if (!actor.sendsEmails) throw notFound();
    if (!/^\S+@\S+\.\S+$/.test(ask.input.text("email") ?? "")) {
      throw new ApiError(422, "Validation failed: E-mail address is invalid");
    }
    return {};
  },
  "POST /api/v1/accounts/:id/follow": follow,
  "POST /api/v1/accounts/:id/unfollow": change(() => ({
    following: false,
    requested: false,
    notifies: false,
    endorsed: false,
  })),
  "POST /api/v1/accounts/:id/remove_from_followers": (ask) => {
    const viewer = requireViewer(ask).uri;
    const actor = findActor(ask, ask.params.id);
    ask.world.changeRelation(actor.uri, viewer, { following: false });
    return showRelationship(ask.world, ask.server, viewer, actor);
  },
  "POST /api/v1/accounts/:id/mute": change(({ input }) => {
    const seconds = input.number("duration") ?? 0;
    return {
      muting: true,
      mutesNotifications: input.flag("notifications") ?? true,
      muteEndsAtMs: seconds > 0 ? Date.now() + seconds * 1000 : null,
    };
  }),
  "POST /api/v1/accounts/:id/unmute": change(() => ({ muting: false, muteEndsAtMs: null })),
  "POST /api/v1/accounts/:id/block": change(({ world }, actor, viewer) => {
    world.changeRelation(actor.uri, viewer, { following: false, requested: false });
    return { blocking: true, following: false, requested: false };
  }),
  "POST /api/v1/accounts/:id/unblock": change(() => ({ blocking: false })),
  "POST /api/v1/accounts/:id/endorse": change(() => ({ endorsed: true })),
  "POST /api/v1/accounts/:id/unendorse": change(() => ({ endorsed: false })),
  "POST /api/v1/accounts/:id/pin": change(() => ({ endorsed: true })),
  "POST /api/v1/accounts/:id/unpin": change(() => ({ endorsed: false })),
  "POST /api/v1/accounts/:id/note": change(({ input }) => ({ note: input.text("comment") ?? "" })),
  "GET /api/v1/follow_requests": (ask) => {
    const viewer = requireViewer(ask).uri;
    const asking = [...ask.world.relations].filter(
      ([key, { requested }]) => requested && key.endsWith(` ${viewer}`),
    );
    return pagePeople(ask, asking.map(([key]) => ask.world.getActor(key.split(" ")[0] ?? "")).reverse());
  },
  "POST /api/v1/follow_requests/:id/authorize": (ask) => answerRequest(ask, true),
  "POST /api/v1/follow_requests/:id/reject": (ask) => answerRequest(ask, false),
  "GET /api/v1/mutes": (ask) => {
    const viewer = requireViewer(ask).uri;
    return pagePeople(ask, listRelated(ask, viewer, "muting"));
  },
  "GET /api/v1/blocks": (ask) => pagePeople(ask, listRelated(ask, requireViewer(ask).uri, "blocking")),
  "GET /api/v1/domain_blocks": (ask) => [...(ask.world.blockedDomains.get(requireViewer(ask).uri) ?? [])],
  "POST /api/v1/domain_blocks": (ask) => {
    const viewer = requireViewer(ask).uri;
    const domains = ask.world.blockedDomains.get(viewer) ?? new Set<string>();
    domains.add(ask.input.text("domain") ?? "");
    ask.world.blockedDomains.set(viewer, domains);
    return {};
  },
  "DELETE /api/v1/domain_blocks": (ask) => {
    ask.world.blockedDomains.get(requireViewer(ask).uri)?.delete(ask.input.text("domain") ?? "");
    return {};
  },
  "GET /api/v1/endorsements": (ask) => {
    const viewer = requireViewer(ask).uri;
    return pagePeople(ask, listRelated(ask, viewer, "endorsed"));
  },
  "GET /api/v1/featured_tags": (ask) => {
    const actor = requireViewer(ask);
    return actor.featuredTags.map((tag) => showFeaturedTag(ask, actor, tag));
  },
  "POST /api/v1/featured_tags": (ask) => {
    const actor = requireViewer(ask);
    const name = ask.input.text("name")?.replace(/^#/, "") ?? "";
    if (!name || actor.featuredTags.some((tag) => tag.name === name)) {
      throw new ApiError(422, "Validation failed: Tag has already been taken");
    }
    if (actor.featuredTags.length >= MOST_FEATURED_TAGS) {
      throw new ApiError(422, "Validation failed: You have already featured the maximum number of hashtags");
    }
    const tag = { name, id: ask.world.createId() };
    actor.featuredTags.push(tag);
    return showFeaturedTag(ask, actor, tag);
  },
  "DELETE /api/v1/featured_tags/:id": (ask) => {
    const actor = requireViewer(ask);
    if (!actor.featuredTags.some(({ id }) => id === ask.params.id)) throw notFound();
    actor.featuredTags = actor.featuredTags.filter(({ id }) => id !== ask.params.id);
    return {};
  },
  "GET /api/v1/suggestions": listSuggestions,
  "GET /api/v2/suggestions": listSuggestions,
  "GET /api/v1/directory": (ask) =>
    pagePeople(
      ask,
      [...ask.world.actors.values()].filter(
        (a) => a.isDiscoverable && !a.isLimited && ask.server.knows(a.uri),
      ),
    ),
};

function listSuggestions(ask: Ask) {
  const viewer = requireViewer(ask).uri;
  return [...ask.world.actors.values()]
    .filter(
      ({ uri, isLimited }) =>
        uri !== viewer && !isLimited && !ask.world.isFollowing(viewer, uri) && ask.server.knows(uri),
    )
    .slice(0, 10)
    .map((actor) => ({ source: "featured", sources: ["featured"], account: show(ask, actor) }));
}

function listRelated(ask: Ask, viewer: string, kind: "muting" | "blocking" | "endorsed"): Actor[] {
  return [...ask.world.relations.keys()]
    .filter((key) => key.startsWith(`${viewer} `))
    .map((key) => ask.world.getActor(key.split(" ")[1] ?? ""))
    .filter(({ uri }) => ask.world.getRelation(viewer, uri)[kind])
    .reverse();
}

export function showFeaturedTag(ask: Ask, actor: Actor, { name, id }: { name: string; id: string }) {
  const posts = [...ask.world.posts.values()].filter(
    (post) => post.author === actor.uri && post.tags.some((tag) => tag.toLowerCase() === name.toLowerCase()),
  );
  const last = posts.at(-1);
  return {
    id,
    name,
    url: `${ask.world.getProfileUrl(actor)}/tagged/${name}`,
    statuses_count: String(posts.length),
    last_status_at: last ? toDate(last.createdAtMs).slice(0, 10) : null,
  };
}

function answerRequest(ask: Ask, isAccepted: boolean) {
  const viewer = requireViewer(ask).uri;
  const actor = findActor(ask, ask.params.id);
  if (!ask.world.getRelation(actor.uri, viewer).requested) throw notFound();
  ask.world.changeRelation(actor.uri, viewer, { requested: false, following: isAccepted });
  for (const notice of ask.world.notices.filter(
    (n) => n.to === viewer && n.from === actor.uri && n.type === "follow_request",
  )) {
    ask.world.notices.splice(ask.world.notices.indexOf(notice), 1);
  }
  if (isAccepted) ask.world.notify(viewer, actor.uri, "follow", null);
  return showRelationship(ask.world, ask.server, viewer, actor);
}
