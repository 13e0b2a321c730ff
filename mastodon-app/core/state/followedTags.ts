import type { mastodon } from "masto";
import { clientApi } from "../api/clients.ts";
import { nullIfMissing } from "../api/isMissing.ts";
import { Paginator } from "../api/paginator.ts";
import { store } from "../storage/store.ts";
import { isRecord } from "../util/isRecord.ts";

type Tag = mastodon.v1.Tag;

const KEY = "followedTags";
const PAGE_SIZE = 200;
const MAX_PAGES = 10;
const MAX_AGE_MS = 86_400_000;

/** An empty list, too: otherwise whoever follows none would ask with every page of their timeline. */
const keep = (tags: Tag[]) => store.account.set(KEY, { tags, updatedAt: Date.now() });

/** The next who wants to know them asks the server. */
export const forgetFollowedTags = () => store.account.del(KEY);

/** Reads the hashtags that the current account follows from its server, and keeps them. */
export async function fetchFollowedTags(): Promise<Tag[]> {
  const { masto } = clientApi();
  const pages = new Paginator((params) => masto.v1.followedTags.list.$raw(params), { limit: PAGE_SIZE });
  const tags: Tag[] = [];
  for (let page = 0; page < MAX_PAGES; page++) {
    const { value } = await pages.next();
    if (!value?.length) break;
    tags.push(...value);
  }
  tags.sort((a, b) => a.name.localeCompare(b.name));
  // Storing them can wait until they are on screen.
  setTimeout(() => keep(tags), 1);
  return tags;
}

async function renew(known: Tag[]): Promise<Tag[]> {
  const tags = await nullIfMissing(fetchFollowedTags()).catch(() => undefined);
  // A server that doesn't know followed hashtags isn't asked again today.
  if (tags === null) keep(known);
  return tags ?? known;
}

/** The followed hashtags as last known, at once; asked for only when nothing is. Never fails. */
export async function getFollowedTags(): Promise<Tag[]> {
  const known = store.account.get(KEY, isKnownTags);
  if (!known) return renew([]);
  // Also when the device's clock was ahead then.
  if (Math.abs(Date.now() - known.updatedAt) > MAX_AGE_MS) void renew(known.tags);
  return known.tags;
}

function isKnownTags(value: unknown): value is { tags: Tag[]; updatedAt: number } {
  return isRecord(value) && Array.isArray(value.tags);
}
