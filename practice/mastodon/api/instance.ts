/*
 * Describes a server to its clients and to other servers: the instance documents in two versions,
 * its rules and emojis, and the discovery addresses under /.well-known. Nothing here changes the
 * world; the answers are put together on each request from server.kind, the world's actors and
 * posts, and fixed values. Both instance documents share the helpers for limits, contact and
 * streaming address, so a change in one of these shows up in both.
 */
import { Answer } from "../../shared/http.ts";
import { showAccount } from "../entities/account.ts";
import { EMOJIS, showEmoji } from "../entities/emojis.ts";
import { type ApiRoutes, type Ask, notFound } from "./ask.ts";
import { VAPID_KEY } from "./oauth.ts";

/**
 * Served whole by version two and by the rules route. Version one blanks the hints and
 * translations, so a new rule needs just this one entry.
 */
const RULES = [
  {
    id: "1",
    text: "Be as kind as you would be at a kitchen table",
    hint: "Disagreeing is fine. Chasing somebody is not.",
    translations: {},
  },
  { id: "2", text: "No advertising", hint: "", translations: {} },
  { id: "3", text: "Describe your pictures", hint: "Some of us can't see them.", translations: {} },
];

/**
 * Announced to clients as the types they may upload; this list itself checks no upload.
 */
const MIME_TYPES = [
  "image/jpeg",
  "image/png",
  "image/gif",
  "image/webp",
  "image/avif",
  "video/webm",
  "video/mp4",
  "video/quicktime",
  "audio/wave",
  "audio/wav",
  "audio/x-wav",
  "audio/ogg",
  "audio/mpeg",
  "audio/mp3",
  "audio/flac",
];

/**
 * Sits inside "configuration" in both versions. The three limits that differ between servers come
 * from server.kind, the others are the same for all. The poll values are repeated in
 * describeOldLimits, so change them in both places.
 */
function describeLimits({ server }: Ask) {
  const { maxCharacters, maxMedia, maxPollOptions } = server.kind;
  return {
    statuses: {
      max_characters: maxCharacters,
      max_media_attachments: maxMedia,
      characters_reserved_per_url: 23,
    },
    media_attachments: {
      supported_mime_types: MIME_TYPES,
      description_limit: 1500,
      image_size_limit: 16_777_216,
      image_matrix_limit: 33_177_600,
      video_size_limit: 103_809_024,
      video_frame_rate_limit: 120,
      video_matrix_limit: 8_294_400,
    },
    polls: {
      max_options: maxPollOptions,
      max_characters_per_option: 50,
      min_expiration: 300,
      max_expiration: 2_629_746,
    },
  };
}

/** As servers told them before there was a "configuration". */
const describeOldLimits = ({ server: { kind } }: Ask) => ({
  max_toot_chars: kind.maxCharacters,
  max_media_attachments: kind.maxMedia,
  poll_limits: {
    max_options: kind.maxPollOptions,
    max_option_chars: 50,
    min_expiration: 300,
    max_expiration: 2_629_746,
  },
});

function showAccess({ server }: Ask) {
  // closedFeeds holds a feed and a part joined by a space. With "hashtag_feeds remote" in it,
  // hashtag_feeds becomes local "public" and remote "authenticated"; a pair that isn't listed is
  // public.
  const levelOf = (feed: string, part: string) =>
    server.kind.closedFeeds.includes(`${feed} ${part}`) ? "authenticated" : "public";
  const feeds = ["live_feeds", "hashtag_feeds", "trending_link_feeds"];
  return Object.fromEntries(
    feeds.map((feed) => [feed, { local: levelOf(feed, "local"), remote: levelOf(feed, "remote") }]),
  );
}

function findContact({ world, server }: Ask) {
  // A map keeps the order of insertion, so the contact is the first actor added whose home is this
  // server, and the same one each time.
  const actor = [...world.actors.values()].find(({ home }) => home === server.kind.name);
  return actor ? showAccount(world, server, actor) : null;
}

const streamingUrl = ({ server }: Ask) => server.origin.replace(/^http/, "ws");

function showVersionTwo(ask: Ask) {
  const { server } = ask;
  // Older servers have no version two. The 404 tells a client to turn to version one, which
  // describes older limits as well.
  if (server.kind.isOlder) throw notFound();
  // The server's name is part of the file name, so each kind of server has a picture of its own;
  // version one builds the same address.
  const picture = `${server.origin}/media/scene-town-1200x630-${server.kind.name}.jpg`;
  // The limits are spread into "configuration", so "statuses", "media_attachments" and "polls"
  // stand beside "urls" and "accounts" instead of one level deeper.
  return {
    domain: server.domain,
    title: server.kind.title,
    version: server.kind.version,
    source_url: "https://practice.example/source",
    description: server.kind.description,
    usage: { users: { active_month: 31 } },
    thumbnail: {
      url: picture,
      blurhash: "UeKUpFxuo~R%0nW;WCnhF6RjaJt757oJodS$",
      versions: { "@1x": picture, "@2x": picture },
      description: "The town at night",
    },
    icon: [{ src: `${server.origin}/media/emoji-lantern.png`, size: "48x48" }],
    languages: ["en"],
    configuration: {
      urls: {
        streaming: streamingUrl(ask),
        status: null,
        about: `${server.origin}/about`,
        privacy_policy: null,
        terms_of_service: null,
      },
      vapid: { public_key: VAPID_KEY },
      accounts: {
        max_featured_tags: 10,
        max_pinned_statuses: 5,
        max_display_name_length: 30,
        max_note_length: 500,
        max_avatar_description_length: 150,
        max_header_description_length: 150,
        max_profile_fields: 4,
        profile_field_name_limit: 255,
        profile_field_value_limit: 255,
      },
      ...describeLimits(ask),
      translation: { enabled: true },
      limited_federation: false,
      timelines_access: showAccess(ask),
    },
    registrations: {
      enabled: true,
      approval_required: false,
      reason_required: false,
      message: null,
      min_age: null,
      url: null,
    },
    api_versions: { mastodon: server.kind.apiVersion },
    contact: { email: `hello@${server.kind.name}.example`, account: findContact(ask) },
    rules: RULES,
    wrapstodon: null,
  };
}

function showVersionOne(ask: Ask) {
  const { server, world } = ask;
  // The world holds actors of several servers; user_count takes just those at home here.
  const people = [...world.actors.values()].filter(({ home }) => home === server.kind.name);
  // An older server puts its limits at the top level, with a "configuration" that holds no more
  // than the push key. Newer ones put the limits inside "configuration", as in version two. A
  // client can tell the two by where the limits are.
  return {
    uri: server.domain,
    title: server.kind.title,
    short_description: server.kind.description,
    description: server.kind.description,
    email: `hello@${server.kind.name}.example`,
    version: server.kind.version,
    urls: { streaming_api: streamingUrl(ask) },
    stats: { user_count: people.length, status_count: world.posts.size, domain_count: 3 },
    thumbnail: `${server.origin}/media/scene-town-1200x630-${server.kind.name}.jpg`,
    languages: ["en"],
    registrations: true,
    approval_required: false,
    invites_enabled: false,
    ...(server.kind.isOlder
      ? { ...describeOldLimits(ask), configuration: { vapid: { public_key: "" } } }
      : { configuration: { accounts: { max_featured_tags: 10 }, ...describeLimits(ask) } }),
    contact_account: findContact(ask),
    rules: RULES.map(({ id, text }) => ({ id, text, hint: "", translations: {} })),
  };
}

/**
 * The discovery routes lead on to others: nodeinfo under /.well-known names the address of the
 * real document, and host-meta names the webfinger address. Their paths have to change together.
 * The "{uri}" in these templates has no dollar sign, so it goes out literally for the reader to
 * fill in.
 */
export const instanceRoutes: ApiRoutes = {
  "GET /api/v2/instance": showVersionTwo,
  "GET /api/v1/instance": showVersionOne,
  "GET /api/v1/instance/rules": () => RULES,
  "GET /api/v1/instance/peers": ({ world }) => world.servers.map(({ domain }) => domain),
  "GET /api/v1/instance/activity": () => [],
  "GET /api/v1/custom_emojis": ({ server }) => Object.keys(EMOJIS).map((name) => showEmoji(server, name)),
  "GET /.well-known/nodeinfo": ({ server }) => ({
    links: [
      { rel: "http://nodeinfo.diaspora.software/ns/schema/2.0", href: `${server.origin}/nodeinfo/2.0` },
    ],
  }),
  "GET /nodeinfo/2.0": ({ server, world }) => ({
    version: "2.0",
    software: { name: server.kind.software, version: server.kind.version },
    protocols: ["activitypub"],
    services: { outbound: [], inbound: [] },
    usage: {
      users: { total: world.actors.size, activeMonth: 31, activeHalfyear: 40 },
      localPosts: world.posts.size,
    },
    openRegistrations: true,
    metadata: { nodeName: server.kind.title },
  }),
  "GET /.well-known/host-meta": ({ server }) =>
    new Answer(
      200,
      `<?xml version="1.0" encoding="UTF-8"?>\n<XRD xmlns="http://docs.oasis-open.org/ns/xri/xrd-1.0"><Link rel="lrdd" template="${server.origin}/.well-known/webfinger?resource={uri}"/></XRD>`,
      { "content-type": "application/xrd+xml; charset=utf-8" },
    ),
  "GET /.well-known/webfinger": (ask) => {
    const handle = ask.input.text("resource")?.replace(/^acct:/, "") ?? "";
    const actor = ask.world.findActor(handle, ask.server);
    // A server vouches just for its own accounts: an actor known here but at home elsewhere gives
    // a 404, like an unknown one.
    if (!actor || actor.home !== ask.server.kind.name) throw notFound();
    // The subject is built from the actor found, not echoed from the request, so the asker gets
    // the account's full name with this server's domain. The "self" link leads to the actor's
    // ActivityPub address.
    return {
      subject: `acct:${actor.username}@${ask.server.domain}`,
      aliases: [ask.world.getProfileUrl(actor), actor.uri],
      links: [
        { rel: "self", type: "application/activity+json", href: actor.uri },
        {
          rel: "http://ostatus.org/schema/1.0/subscribe",
          template: `${ask.server.origin}/authorize_interaction?uri={uri}`,
        },
      ],
    };
  },
};
