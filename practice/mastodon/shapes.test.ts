import { Ajv } from "ajv";
import { createGenerator } from "ts-json-schema-generator";
import { afterAll, beforeAll, expect, test } from "vitest";
import { claimPorts, type PortClaim } from "../ports.ts";
import { resolveLocalhostNames } from "../shared/localhostNames.ts";
import { type MastodonNetwork, startPractice } from "./index.ts";

const folder = "node_modules/masto/dist/esm/mastodon/entities";
const validators = new Map<string, Ajv>();

/** Members that the clients read although the published types don't know them, or say otherwise. */
const KNOWN_OTHERWISE = [
  /lastStatusAt.*must be string/,
  /statusesCount.*must be/,
  // Servers send null for what there isn't.
  /\/(application|languages|card\/blurhash|expiresAt|status|startsAt|endsAt) must be/,
  /notificationsCount must be number|data\/percentiles must be/,
  /poll\/options\/\d+ must have required property 'emojis'/,
  // What a filter consists of is told only where filters are listed.
  /filtered\/\d+\/filter must have required property '(keywords|statuses)'/,
  // Only custom emoji have a picture.
  /\/reactions\/\d+ must have required property '(url|staticUrl)'/,
  // Servers count.
  /apiVersions\/mastodon must be string/,
  /poll\/options\/\d+\/votesCount must be number|blurhash must be string/,
  // The types name or count these otherwise than servers do.
  /required property 'role'|role must have required property|role\/(id|permissions) must be number|alerts must .* 'admin'/,
  /params must have required property 'id'|applicationId must be string|'detectedLanguageSource'|clientSecretExpiresAt/,
  // Written in snake case in the types alone.
  /'current_user'/,
  /\/roles\/\d+\/id must be number/,
  // Follows from one of the above.
  /must be null|must match a schema in anyOf/,
];

function getSchemas(version: string): Ajv {
  const known = validators.get(version);
  if (known) return known;
  const schema = createGenerator({
    path: `${folder}/${version}/*.d.ts`,
    type: "*",
    skipTypeCheck: true,
    additionalProperties: true,
  }).createSchema("*");
  const ajv = new Ajv({ strict: false, allErrors: true, validateFormats: false });
  ajv.addSchema({ ...schema, $id: "entities" });
  validators.set(version, ajv);
  return ajv;
}

const toCamelCase = (name: string) =>
  name.includes(":")
    ? name
    : name.replace(/(?<=[a-z0-9])_([a-z0-9])/g, (_, letter: string) => letter.toUpperCase());

function convert(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(convert);
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, inner]) => [toCamelCase(name), convert(inner)]),
  );
}

let network: MastodonNetwork;
let ports: PortClaim;

beforeAll(async () => {
  resolveLocalhostNames();
  ports = await claimPorts();
  network = await startPractice({ portBase: ports.base });
});
afterAll(async () => {
  await network.stop();
  await ports.release();
});

interface Case {
  /** Method and path; ":post", ":own" and the like stand for ids. */
  request: string;
  shape: string;
  body?: unknown;
  version?: "v1" | "v2";
  status?: number;
  /** The older server is asked, too. */
  isOld?: true;
}

const READING: [request: string, shape: string, more?: Partial<Case>][] = [
  ["GET /api/v1/timelines/home?limit=40", "Status[]", { isOld: true }],
  ["GET /api/v1/timelines/public", "Status[]", { isOld: true }],
  ["GET /api/v1/timelines/tag/harbour", "Status[]"],
  ["GET /api/v1/timelines/list/:list", "Status[]"],
  ["GET /api/v1/accounts/:other", "Account", { isOld: true }],
  ["GET /api/v1/accounts/:me/statuses?limit=40", "Status[]"],
  ["GET /api/v1/accounts/:me/followers", "Account[]", { isOld: true }],
  ["GET /api/v1/accounts/:me/featured_tags", "FeaturedTag[]"],
  ["GET /api/v1/accounts/verify_credentials", "AccountCredentials", { isOld: true }],
  ["GET /api/v1/accounts/relationships?id[]=:other", "Relationship[]", { isOld: true }],
  ["GET /api/v1/accounts/familiar_followers?id[]=:other", "FamiliarFollowers[]"],
  ["GET /api/v1/accounts/:me/collections", "Collections"],
  ["GET /api/v1/accounts/:me/in_collections", "Collections"],
  ["GET /api/v1/collections/:collection", "CollectionWithAccounts"],
  ["GET /api/v1/profile", "Profile"],
  ["GET /api/v1/statuses/:post/context", "Context", { isOld: true }],
  ["GET /api/v1/statuses/:edited/history", "StatusEdit[]"],
  ["GET /api/v1/statuses/:own/source", "StatusSource"],
  ["GET /api/v1/statuses/:edited/favourited_by", "Account[]"],
  ["GET /api/v1/notifications?limit=80", "Notification[]", { isOld: true }],
  ["GET /api/v2/notifications?limit=80", "GroupedNotificationsResults"],
  ["GET /api/v2/notifications/policy", "NotificationPolicy", { version: "v2" }],
  ["GET /api/v1/notifications/requests", "NotificationRequest[]"],
  ["GET /api/v2/instance", "Instance", { version: "v2" }],
  ["GET /api/v1/instance", "Instance", { isOld: true }],
  ["GET /api/v1/custom_emojis", "CustomEmoji[]", { isOld: true }],
  ["GET /api/v1/lists", "List[]"],
  ["GET /api/v2/filters", "Filter[]", { version: "v2" }],
  ["GET /api/v1/conversations", "Conversation[]"],
  ["GET /api/v1/scheduled_statuses", "ScheduledStatus[]"],
  ["GET /api/v1/trends/tags", "Tag[]"],
  ["GET /api/v1/trends/links", "TrendLink[]"],
  ["GET /api/v1/trends/statuses", "Status[]"],
  ["GET /api/v1/followed_tags", "Tag[]"],
  ["GET /api/v1/follow_requests", "Account[]"],
  ["GET /api/v1/mutes", "Account[]"],
  ["GET /api/v1/suggestions", "Suggestion[]"],
  ["GET /api/v1/announcements", "Announcement[]"],
  ["GET /api/v1/annual_reports/:year", "WrappedAnnualReports"],
  ["GET /api/v2/search?q=harbour", "Search", { version: "v2", isOld: true }],
];

const ALERTS = Object.fromEntries(
  ["mention", "follow", "favourite", "reblog", "poll", "status", "update"].map((name) => [name, true]),
);

const WRITING: [request: string, shape: string, body?: unknown, more?: Partial<Case>][] = [
  [
    "POST /api/v1/statuses",
    "Status",
    { status: "Look: https://a.example/x #tea", quoted_status_id: ":post" },
  ],
  [
    "POST /api/v1/statuses",
    "Status",
    { status: "?", poll: { options: ["a", "b"], expires_in: 300 }, spoiler_text: "Poll" },
    { isOld: true },
  ],
  ["POST /api/v1/statuses", "ScheduledStatus", { status: "Later", scheduled_at: "2099-01-01T00:00:00Z" }],
  ["PUT /api/v1/statuses/:own", "Status", { status: "New words", media_ids: [] }],
  ["POST /api/v1/statuses/:post/reblog", "Status"],
  ["POST /api/v1/statuses/:post/favourite", "Status"],
  ["POST /api/v1/statuses/:post/translate", "Translation", { lang: "de" }],
  ["POST /api/v1/accounts/:other/follow", "Relationship", { notify: true }],
  ["POST /api/v1/accounts/:other/mute", "Relationship", { duration: 60 }],
  ["POST /api/v1/accounts/:other/note", "Relationship", { comment: "Kind" }],
  ["POST /api/v1/lists", "List", { title: "New" }],
  ["POST /api/v1/tags/tea/follow", "Tag"],
  ["POST /api/v1/featured_tags", "FeaturedTag", { name: "tea" }],
  [
    "POST /api/v2/filters",
    "Filter",
    { title: "New", context: ["home"], filter_action: "warn", keywords_attributes: [{ keyword: "tea" }] },
    { version: "v2" },
  ],
  ["POST /api/v1/collections", "WrappedCollection", { name: "New" }],
  ["POST /api/v1/collections/:collection/items", "WrappedCollectionItem", { account_id: ":other" }],
  ["POST /api/v1/reports", "Report", { account_id: ":other", category: "spam" }],
  [
    "POST /api/v1/push/subscription",
    "WebPushSubscription",
    { subscription: { endpoint: "https://push.example/1" }, data: { alerts: ALERTS } },
  ],
  ["POST /api/v1/apps", "Client", { client_name: "Test", redirect_uris: "http://a.localhost/" }],
  ["PATCH /api/v1/accounts/update_credentials", "AccountCredentials", { note: "New words" }],
  ["PATCH /api/v1/profile", "Profile", { avatar_description: "A face" }],
];

const CASES: Case[] = [
  ...READING.map(([request, shape, more]) => ({ request, shape, ...more })),
  ...WRITING.map(([request, shape, body, more]) => ({ request, shape, body: body ?? {}, ...more })),
];

/** Ids that the requests need, on one server. */
async function findIds(url: string, name: string): Promise<Record<string, string>> {
  const get = async (path: string) =>
    (await fetch(`${url}${path}`, { headers: { authorization: `Bearer practice-token-of-${name}` } })).json();
  const me = await get("/api/v1/accounts/verify_credentials");
  const [other] = await get("/api/v1/accounts/search?q=tomas");
  const [post] = await get(`/api/v1/accounts/${other.id}/statuses?exclude_replies=true`);
  const own: { id: string; edited_at: string | null }[] = await get(
    `/api/v1/accounts/${me.id}/statuses?limit=40&exclude_reblogs=true`,
  );
  const lists = await get("/api/v1/lists");
  const { collections } = await get(`/api/v1/accounts/${me.id}/collections`);
  return {
    me: me.id,
    other: other.id,
    post: post.id,
    own: own[0]?.id ?? "",
    edited: own.find((each) => each.edited_at)?.id ?? "",
    list: lists[0]?.id ?? "",
    collection: collections?.[0]?.id ?? "",
    year: String(new Date().getFullYear()),
  };
}

/** What an answer has against the published type; of the older server only the members that it sends count. */
async function findFaults(url: string, name: string, { request, shape, body, version = "v1" }: Case) {
  const ids = await findIds(url, name);
  const fill = (text: string) => text.replace(/:([a-z]+)/g, (whole, id: string) => ids[id] ?? whole);
  const [method = "", path = ""] = request.split(" ");
  const response = await fetch(`${url}${fill(path)}`, {
    method,
    headers: { authorization: `Bearer practice-token-of-${name}`, "content-type": "application/json" },
    ...(body !== undefined && { body: fill(JSON.stringify(body)) }),
  });
  const answer = convert(await response.json());
  if (response.status !== 200) return [`Status ${response.status} ${JSON.stringify(answer)}`];
  const items = shape.endsWith("[]") && Array.isArray(answer) ? answer : [answer];
  if (items.length === 0) return ["The list is empty"];
  const validate = getSchemas(version).getSchema(`entities#/definitions/${shape.replace("[]", "")}`);
  if (!validate) throw new Error(`No shape is called ${shape}`);
  const faults = items.flatMap((item) => {
    validate(item);
    return (validate.errors ?? []).map(
      ({ instancePath, message, params }) => `${instancePath} ${message} ${JSON.stringify(params)}`,
    );
  });
  return [...new Set(faults)].filter((fault) => !KNOWN_OTHERWISE.some((known) => known.test(fault)));
}

test.each(CASES)("$request answers in the network's shape $shape", async (each) => {
  expect((await findFaults(network.urls.first, "oda", each)).slice(0, 12)).toEqual([]);
});

test.each(CASES.filter(({ isOld }) => isOld))("the older server's $request keeps to $shape", async (each) => {
  const faults = await findFaults(network.urls.mill, "lukas", each);
  expect(faults.filter((fault) => !fault.includes("required property")).slice(0, 12)).toEqual([]);
});
