/*
 * Four servers of the fediverse and the services around them, in memory and new at every start.
 *
 * - "first" is current. "second" nearly is, keeps the federated timeline from visitors, gives some of first's ids to
 *   other people and posts, and answers 500 to an idempotency key that it knows. "mill" is older and of other software:
 *   ids with letters, limits told the old way, no quotes, filters, collections, trends or grouped news, no PKCE, no push,
 *   no idempotency keys, and no scheduling: what was meant for later is out at once. "first" and "second" refuse media beside a poll.
 *   "pebble" is tiny and as poor as "mill": its pages hold posts twice, an edit gives a post another id and is refused when it
 *   changes nothing, a poll is left out without a word, and a post for later comes back as an ordinary one that is dated in
 *   the future.
 * - One port serves them all: http://first.localhost:PORT, http://second.localhost:PORT, http://mill.localhost:PORT.
 *   Every other name is a service: parlon.localhost translates, describe.localhost describes pictures, and
 *   gifs.localhost has moving pictures under /v1/gifs/search (none for "nothing").
 *
 * People to sign in as: oda, ilse and juno on "first", amara and edda on "second", lukas and miller on "mill", wick on
 * "pebble"; the password is the name and "-harbour", the access token "practice-token-of-" and the name.
 *
 * oda has news of every kind, lists, filters in force and expired, collections, posts for later, private conversations,
 * requests to follow, and somebody muted and somebody blocked. kenji (second) reviews quotes, hal (second) allows none,
 * priya (second) is locked, brook hides whom they follow, amara sends posts by e-mail, harriet is remembered, oldjuno
 * (mill) has moved, grumble (second) is limited. Posts with a name (`id` in seed/posts.ts and seed/rarePosts.ts) stand in
 * `urls.posts`: "night" has two hundred answers, half of which "first" doesn't know.
 *
 * Tests rule over the answers with `new PracticeControl(network.urls.first)` (practice/control.ts): by part of the
 * address, method, host, access token or the page's origin, a request can fail, wait, be held and released in any order,
 * be dropped, or be carried out with its answer lost; open streams can be cut. Name the token or the origin, and tests
 * beside yours notice nothing. The servers count requests but refuse none by themselves; "too many" is a rule, too:
 *   control.add({ match: "/api/v1/statuses", token, answer: { status: 429, headers: { "retry-after": "30" } } })
 */
import type { Settings } from "../../mastodon-app/settings.ts";
import { settings as publicSettings } from "../../mastodon-app/settings.ts";
import type { PracticeNetwork, PracticeOptions } from "../network.ts";
import { requireFreePorts } from "../ports.ts";
import { type PracticeAccount, seedWorld } from "./seed.ts";
import { startServers } from "./server.ts";
import { Server, type ServerKind, World } from "./world.ts";

export type { PracticeAccount } from "./seed.ts";

const KINDS: ServerKind[] = [
  {
    name: "first",
    title: "Lantern",
    description: "A small server in an old lighthouse. Tea, tides and timetables.",
    software: "mastodon",
    version: "4.6.1",
    apiVersion: 10,
    isOlder: false,
    maxCharacters: 500,
    maxMedia: 4,
    maxPollOptions: 4,
    hasLetterIds: false,
    idShiftMs: 0,
    closedFeeds: [],
    canSchedule: true,
    canEdit: true,
    canPush: true,
    takesMediaWithPolls: false,
    knownKeys: "gives the post",
  },
  {
    name: "second",
    title: "Tidepool",
    description: "For people who look into puddles.",
    software: "mastodon",
    version: "4.5.0",
    apiVersion: 7,
    isOlder: false,
    maxCharacters: 1000,
    maxMedia: 4,
    maxPollOptions: 6,
    hasLetterIds: false,
    idShiftMs: 3_600_000,
    closedFeeds: ["live_feeds remote"],
    canSchedule: true,
    canEdit: true,
    canPush: true,
    takesMediaWithPolls: false,
    knownKeys: "breaks the server",
  },
  {
    name: "mill",
    title: "Old Mill",
    description: "It turns. It has always turned.",
    software: "gotosocial",
    version: "0.16.0",
    apiVersion: 0,
    isOlder: true,
    maxCharacters: 5000,
    maxMedia: 6,
    maxPollOptions: 6,
    hasLetterIds: true,
    idShiftMs: 0,
    closedFeeds: [],
    canSchedule: false,
    canEdit: false,
    canPush: false,
    takesMediaWithPolls: true,
    knownKeys: "makes another post",
  },
  {
    name: "pebble",
    title: "Pebble",
    description: "One stone, one keeper.",
    software: "pebble",
    version: "2.7.0",
    apiVersion: 0,
    isOlder: true,
    maxCharacters: 5000,
    maxMedia: 4,
    maxPollOptions: 4,
    hasLetterIds: true,
    idShiftMs: 0,
    closedFeeds: [],
    canSchedule: true,
    datesPostsAhead: true,
    canEdit: true,
    renumbersEdits: true,
    repeatsPosts: true,
    canPush: false,
    takesMediaWithPolls: true,
    dropsPolls: true,
    refusesSameEdits: true,
    knownKeys: "makes another post",
  },
];

export interface MastodonNetwork extends PracticeNetwork {
  settings: Settings;
  accounts: PracticeAccount[];
  urls: {
    first: string;
    second: string;
    mill: string;
    /** Pages of the posts that have a name in the seed. */
    posts: Record<string, string>;
  };
}

export async function startPractice({ portBase }: PracticeOptions): Promise<MastodonNetwork> {
  await requireFreePorts({ servers: portBase });
  const world = new World(KINDS.map((kind) => new Server(kind, portBase)));
  const [{ accounts, posts }, servers] = await Promise.all([seedWorld(world), startServers(world, portBase)]);
  const origin = (name: string) => world.getServer(name).origin;
  return {
    settings: {
      ...publicSettings,
      MIRELO_DEFAULT_INSTANCE: world.getServer("first").domain,
      MIRELO_DEFAULT_INSTANCE_REGISTRATION_URL: `${origin("first")}/auth/sign_up`,
      MIRELO_PRIVACY_POLICY_URL: `${origin("first")}/privacy-policy`,
      MIRELO_SOURCE_URL: `${origin("first")}/source`,
      MIRELO_AUTHOR_ACCOUNT: `ilse@${world.getServer("first").domain}`,
      MIRELO_CLIENT_ACCOUNT: `ferrytimes@${world.getServer("first").domain}`,
      MIRELO_TRANSLATIONS_URL: `${origin("first")}/translations`,
      MIRELO_SPONSOR_URL: `${origin("first")}/sponsor`,
      MIRELO_DONATE_URL: `${origin("first")}/donate`,
      MIRELO_CHANGES_URL: `${origin("first")}/changes`,
      MIRELO_PARLON_INSTANCES: `parlon.localhost:${portBase}`,
      MIRELO_GIPHY_API_KEY: "practice",
      MIRELO_FERROWIN_URL: `http://describe.localhost:${portBase}/`,
      MIRELO_VISITOR_INSTANCE: world.getServer("first").domain,
      MIRELO_PRACTICE: true,
    },
    accounts,
    urls: {
      first: origin("first"),
      second: origin("second"),
      mill: origin("mill"),
      posts: Object.fromEntries([...posts].map(([id, post]) => [id, world.getPostUrl(post)])),
    },
    stop: servers.stop,
  };
}
