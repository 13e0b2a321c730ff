import type { RelayInfoRecord } from "../database/records.ts";
import { isValidPubkey } from "../events/userIds.ts";
import { simplifyUrl } from "../util/urlTests.ts";

/** Members that are drawn as text, or lead somewhere. */
const TEXT_MEMBERS = [
  "name",
  "description",
  "banner",
  "icon",
  "pubkey",
  "self",
  "contact",
  "software",
  "version",
  "privacy_policy",
  "terms_of_service",
  "posting_policy",
  "payments_url",
];

function isUsable(member: string, value: unknown): boolean {
  if (member === "pubkey") return typeof value === "string" && isValidPubkey(value);
  if (member === "tags") return Array.isArray(value) && value.every((tag) => typeof tag === "string");
  return !TEXT_MEMBERS.includes(member) || typeof value === "string";
}

/** Characters. Any relay can send a text without end, and each card with its name would stop the page. */
const MAX_LENGTHS: Readonly<Record<string, number>> = {
  name: 500,
  description: 20_000,
  contact: 500,
  software: 500,
  version: 500,
};
const MAX_TAGS = 100;

function cutMember(member: string, value: unknown): unknown {
  if (member === "tags" && Array.isArray(value))
    return value.slice(0, MAX_TAGS).map((tag) => String(tag).slice(0, MAX_LENGTHS.name));
  return typeof value === "string" ? value.slice(0, MAX_LENGTHS[member]) : value;
}

/** What a relay says about itself, without what can't be what it claims to be. Only an object is a document. */
export function readRelayDocument(value: unknown): Record<string, unknown> | undefined {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return undefined;
  return Object.fromEntries(
    Object.entries(value).flatMap(([member, content]) =>
      isUsable(member, content) ? [[member, cutMember(member, content)]] : [],
    ),
  );
}

export function createRelayInfoRecord(url: string, document: Record<string, unknown> = {}): RelayInfoRecord {
  const { supported_nips } = document;
  return {
    ...document,
    url,
    shortUrl: simplifyUrl(url),
    supported_nips: Array.isArray(supported_nips) ? supported_nips : [],
  };
}
