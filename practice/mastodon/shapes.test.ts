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

const CASES: [path: string, type: string, version?: string][] = [
  ["/api/v1/timelines/home", "Status[]"],
  ["/api/v1/timelines/public", "Status[]"],
  ["/api/v1/accounts/1", "Account"],
  ["/api/v1/accounts/1/followers", "Account[]"],
  ["/api/v1/accounts/relationships?id[]=2&id[]=3", "Relationship[]"],
  ["/api/v1/accounts/familiar_followers?id[]=2", "FamiliarFollowers[]"],
  ["/api/v1/accounts/1/collections", "Collections"],
  ["/api/v1/notifications", "Notification[]"],
  ["/api/v2/notifications", "GroupedNotificationsResults"],
  ["/api/v2/notifications/policy", "NotificationPolicy", "v2"],
  ["/api/v1/notifications/requests", "NotificationRequest[]"],
  ["/api/v2/instance", "Instance", "v2"],
  ["/api/v1/instance", "Instance"],
  ["/api/v1/custom_emojis", "CustomEmoji[]"],
  ["/api/v1/lists", "List[]"],
  ["/api/v2/filters", "Filter[]", "v2"],
  ["/api/v1/trends/tags", "Tag[]"],
  ["/api/v1/trends/statuses", "Status[]"],
  ["/api/v1/followed_tags", "Tag[]"],
  ["/api/v1/announcements", "Announcement[]"],
  ["/api/v1/annual_reports/2026", "WrappedAnnualReports"],
  ["/api/v2/search?q=harbour", "Search", "v2"],
];

test.each(CASES)("%s answers in the network's shape %s", async (path, type, version = "v1") => {
  const response = await fetch(`${network.urls.first}${path}`, {
    headers: { authorization: "Bearer practice-token-of-oda" },
  });
  const answer = convert(await response.json());
  expect(response.status).toBe(200);
  const items = type.endsWith("[]") ? (Array.isArray(answer) ? answer : []) : [answer];
  expect(items.length).toBeGreaterThan(0);
  const validate = getSchemas(version).getSchema(`entities#/definitions/${type.replace("[]", "")}`);
  if (!validate) throw new Error(`No shape is called ${type}`);
  const faults = items.flatMap((item) => {
    validate(item);
    return (validate.errors ?? []).map(
      ({ instancePath, message, params }) => `${instancePath} ${message} ${JSON.stringify(params)}`,
    );
  });
  expect(
    [...new Set(faults)].filter((fault) => !KNOWN_OTHERWISE.some((known) => known.test(fault))).slice(0, 12),
  ).toEqual([]);
});
