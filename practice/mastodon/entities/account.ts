/*
 * Turns actors and the relations between them into the account entities that clients read. The
 * public account is the base, and the owner's view spreads it and adds editable source values and
 * a role. What comes out depends on the server asked: an actor of another server gets a domain in
 * its handle, and older server kinds leave out some fields. Post and follower counts are worked
 * out from the world on each call.
 */
import { unwrapText } from "../text.ts";
import type { Actor } from "../types.ts";
import type { Server, World } from "../world.ts";
import { extractEmojis } from "./emojis.ts";

export type Entity = Record<string, unknown>;

/**
 * Throws a RangeError for NaN, so callers with an optional time must deal with its absence first.
 */
export const toDate = (ms: number) => new Date(ms).toISOString();

/**
 * Returns the posts themselves, because the caller needs their dates as well as their number.
 * Boosts are posts too and are included; deleted posts stay in the world and have to be filtered
 * out here.
 */
const countPosts = (world: World, uri: string) =>
  [...world.posts.values()].filter((post) => post.author === uri && !post.isDeleted);

/** Who may put the account into a collection. */
function showFeatureApproval({ isBot, isLocked }: Actor): Entity {
  // The bot check comes first, so a locked bot is denied outright instead of offering manual
  // approval to followers.
  if (isBot) return { automatic: [], manual: [], current_user: "denied" };
  if (isLocked) return { automatic: [], manual: ["followers"], current_user: "denied" };
  return { automatic: ["public"], manual: [], current_user: "automatic" };
}

/**
 * `depth` stops the chain of moves after one step: if A moved to B and B to C, A shows B, and B
 * shows no further move. Without it, two accounts that point at each other would recurse without
 * end.
 */
export function showAccount(world: World, server: Server, actor: Actor, depth = 0): Entity {
  const home = world.getServer(actor.home);
  const posts = countPosts(world, actor.uri);
  // The leading 0 keeps an account without posts from yielding -Infinity; it later turns into a
  // null last_status_at.
  const lastMs = Math.max(0, ...posts.map(({ createdAtMs }) => createdAtMs));
  const picture = (name: string) => `${home.origin}/media/${name}`;
  const moved = actor.movedTo ? world.actors.get(actor.movedTo) : undefined;
  return {
    id: server.learnActor(actor),
    username: actor.username,
    acct: home === server ? actor.username : `${actor.username}@${home.domain}`,
    display_name: actor.displayName,
    locked: actor.isLocked,
    bot: actor.isBot,
    discoverable: actor.isDiscoverable,
    indexable: actor.isIndexable,
    group: actor.isGroup,
    created_at: toDate(Math.floor(actor.createdAtMs / 86_400_000) * 86_400_000),
    note: actor.note,
    url: world.getProfileUrl(actor),
    uri: actor.uri,
    avatar: picture(actor.avatar),
    avatar_static: picture(actor.avatar),
    avatar_description: actor.avatarDescription,
    header: picture(actor.header),
    header_static: picture(actor.header),
    header_description: actor.headerDescription,
    followers_count: world.getFollowers(actor.uri).length + actor.farFollowers,
    following_count: world.getFollowing(actor.uri).length,
    statuses_count: posts.length,
    last_status_at: lastMs ? toDate(lastMs).slice(0, 10) : null,
    hide_collections: actor.hidesFollows,
    noindex: actor.isNoIndex,
    // Some software names no emoji of other servers; clients find them at the person's own.
    emojis:
      server.kind.isOlder && home !== server ? [] : extractEmojis(home, `${actor.displayName} ${actor.note}`),
    ...(!server.kind.isOlder && {
      feature_approval: showFeatureApproval(actor),
      email_subscriptions: actor.sendsEmails,
    }),
    ...(actor.isMemorial && { memorial: true }),
    ...(actor.isLimited && { limited: true }),
    roles: actor.roles.map(({ id, name, color }) => ({ id, name, color })),
    fields: actor.fields.map(({ name, value, verifiedAt }) => ({
      name,
      value,
      verified_at: verifiedAt ?? null,
    })),
    ...(moved && depth < 1 ? { moved: showAccount(world, server, moved, depth + 1) } : {}),
  };
}

export function showOwnAccount(world: World, server: Server, actor: Actor): Entity {
  const { defaults } = actor;
  // Relation keys end in a space and the target's address, so this finds requests made to the
  // actor. The space keeps an address that merely ends in the same characters from matching.
  const requests = [...world.relations].filter(
    ([key, { requested }]) => requested && key.endsWith(` ${actor.uri}`),
  );
  // The spread must come first, so that `source` and `role` add to the public account. Just the
  // first role is shown as `role`; an actor without roles gets a placeholder with id -99.
  return {
    ...showAccount(world, server, actor),
    source: {
      privacy: defaults.visibility,
      sensitive: defaults.sensitive,
      language: defaults.language,
      note: unwrapText(actor.note),
      fields: actor.fields.map(({ name, value }) => ({
        name,
        value: unwrapText(value),
        verified_at: null,
      })),
      follow_requests_count: requests.length,
      hide_collections: actor.hidesFollows,
      discoverable: actor.isDiscoverable,
      indexable: actor.isIndexable,
      attribution_domains: actor.attributionDomains,
      quote_policy: defaults.quotePolicy,
    },
    role: actor.roles[0]
      ? { ...actor.roles[0], permissions: "65535", highlighted: true }
      : { id: "-99", name: "", permissions: "65536", color: "", highlighted: false },
  };
}

/**
 * Relations have a direction, so two are read: the viewer's towards the actor, and the actor's
 * back for followed_by, blocked_by and requested_by.
 */
export function showRelationship(world: World, server: Server, viewer: string, actor: Actor): Entity {
  const mine = world.getRelation(viewer, actor.uri);
  const theirs = world.getRelation(actor.uri, viewer);
  const domain = world.getServer(actor.home).domain;
  // Boost and notification settings are masked by `following`, and muted notifications by
  // `muting`, so a setting left over from an ended follow or mute does not show as active.
  return {
    id: server.learnActor(actor),
    following: mine.following,
    showing_reblogs: mine.following && mine.showsBoosts,
    notifying: mine.following && mine.notifies,
    languages: mine.languages,
    followed_by: theirs.following,
    blocking: mine.blocking,
    blocked_by: theirs.blocking,
    muting: mine.muting,
    muting_notifications: mine.muting && mine.mutesNotifications,
    muting_expires_at: mine.muteEndsAtMs ? toDate(mine.muteEndsAtMs) : null,
    requested: mine.requested,
    requested_by: theirs.requested,
    domain_blocking: world.blockedDomains.get(viewer)?.has(domain) ?? false,
    endorsed: mine.endorsed,
    note: mine.note,
  };
}
