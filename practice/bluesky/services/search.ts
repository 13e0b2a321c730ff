import type { Pool } from "pg";
import { type Call, getLimit, type Routes } from "./router.ts";

const PREFIX = "/xrpc/app.bsky.unspecced.";
const TREND_DAYS = 14;

class Conditions {
  readonly values: unknown[] = [];
  readonly #parts: string[] = [];

  /** Each "?" of the condition stands for the value. */
  add(condition: string, value: unknown): void {
    this.values.push(value);
    this.#parts.push(condition.replaceAll("?", `$${this.values.length}`));
  }
  toString(): string {
    return this.#parts.length > 0 ? this.#parts.join(" and ") : "true";
  }
}

function escapePattern(text: string): string {
  return `%${text.replace(/[\\%_]/g, "\\$&")}%`;
}

/** Understands words, "exact phrases", #tags, and the filters that people type: from:, mentions:, lang:, since:, until: and domain:. */
function readSearch({ query }: Call): Conditions {
  const conditions = new Conditions();
  const viewer = query.get("viewer");
  const filters = new Map<string, string>();
  for (const name of ["author", "mentions", "lang", "since", "until", "domain", "url"]) {
    const value = query.get(name);
    if (value) filters.set(name, value);
  }
  const words: string[] = query.getAll("tag").map((tag) => `#${tag}`);
  for (const [part] of (query.get("q") ?? "").matchAll(/(?:\w+:)?"[^"]+"|\S+/g)) {
    const [, name, value] = /^(from|mentions|lang|since|until|domain|to):(.+)$/.exec(part) ?? [];
    if (name && value) filters.set(name === "from" ? "author" : name === "to" ? "mentions" : name, value);
    else words.push(part.replaceAll('"', ""));
  }
  for (const word of words) {
    if (word === "*") continue;
    conditions.add(`record.json ilike ?`, escapePattern(word));
    if (!word.startsWith("#")) conditions.add(`post.text ilike ?`, escapePattern(word));
  }
  const isPerson = `(select did from app_view.actor where did = ? or handle = ?)`;
  for (const [name, value] of filters) {
    const person = value === "me" && viewer ? viewer : value.replace(/^@/, "");
    if (name === "author") conditions.add(`post.creator = ${isPerson}`, person);
    if (name === "mentions") conditions.add(`record.json like '%"' || ${isPerson} || '"%'`, person);
    if (name === "lang") conditions.add(`post.langs::text like ?`, `%"${value}%`);
    if (name === "since") conditions.add(`post."sortAt" >= ?`, value);
    if (name === "until") conditions.add(`post."sortAt" < ?`, value);
    if (name === "domain" || name === "url") conditions.add(`record.json ilike ?`, escapePattern(value));
  }
  return conditions;
}

/** The search and the trends that the app view asks for and then fills with what it knows. */
export function createSearchRoutes(pool: Pool): Routes {
  async function findTrends(limit: number) {
    const { rows } = await pool.query<{ tag: string; count: string; first: string; dids: string[] }>(
      `select min(tag) as tag, count(*) as count, min("sortAt") as first, array_agg(distinct creator) as dids
       from (
         select (regexp_matches(text, '#([[:alnum:]_]+)', 'g'))[1] as tag, creator, "sortAt" from app_view.post
         where "sortAt" > $1
       ) tags
       group by lower(tag) order by count(*) desc, min("sortAt") desc limit $2`,
      [new Date(Date.now() - TREND_DAYS * 86_400_000).toISOString(), limit],
    );
    return rows.map(({ tag, count, first, dids }, position) => ({
      topic: tag,
      displayName: `#${tag}`,
      link: `/hashtag/${tag}`,
      startedAt: first,
      postCount: Number(count),
      ...(position === 0 ? { status: "hot" } : {}),
      dids: dids.slice(0, 5),
    }));
  }

  return {
    async [`${PREFIX}searchPostsSkeleton`](call) {
      const limit = getLimit(call, 25);
      const start = Number(call.query.get("cursor") ?? 0);
      const conditions = readSearch(call);
      const order = call.query.get("sort") === "top" ? `coalesce(agg."likeCount", 0) desc,` : "";
      const { rows } = await pool.query<{ uri: string; total: string }>(
        `select post.uri, count(*) over () as total
         from app_view.post join app_view.record on record.uri = post.uri
         left join app_view.post_agg agg on agg.uri = post.uri
         where ${conditions} order by ${order} post."sortAt" desc limit ${limit} offset ${start}`,
        conditions.values,
      );
      const total = Number(rows[0]?.total ?? 0);
      return {
        posts: rows.map(({ uri }) => ({ uri })),
        hitsTotal: total,
        ...(start + limit < total ? { cursor: String(start + limit) } : {}),
      };
    },
    async [`${PREFIX}searchActorsSkeleton`](call) {
      const limit = getLimit(call, 25);
      const start = Number(call.query.get("cursor") ?? 0);
      const text = (call.query.get("q") ?? "").trim().replace(/^@/, "");
      const { rows } = await pool.query<{ did: string }>(
        `select actor.did from app_view.actor
         left join app_view.profile on profile.creator = actor.did
         left join app_view.profile_agg agg on agg.did = actor.did
         where actor.handle is not null and (actor.handle ilike $1 or profile."displayName" ilike $1
           or ($4 and profile.description ilike $1))
         order by (actor.handle ilike $2) desc, (profile."displayName" ilike $2) desc nulls last,
           agg."followersCount" desc nulls last
         limit $3 offset $5`,
        [
          escapePattern(text),
          escapePattern(text).slice(1),
          limit,
          call.query.get("typeahead") !== "true",
          start,
        ],
      );
      return { actors: rows, ...(rows.length === limit ? { cursor: String(start + limit) } : {}) };
    },
    async [`${PREFIX}searchStarterPacksSkeleton`](call) {
      const { rows } = await pool.query<{ uri: string }>(
        `select uri from app_view.starter_pack where name ilike $1 order by "sortAt" desc limit $2`,
        [escapePattern(call.query.get("q") ?? ""), getLimit(call, 25)],
      );
      return { starterPacks: rows };
    },
    async [`${PREFIX}getTrendsSkeleton`](call) {
      return { trends: await findTrends(getLimit(call, 10)) };
    },
    async [`${PREFIX}getTrendingTopics`](call) {
      const trends = await findTrends(getLimit(call, 10));
      return {
        topics: trends.map(({ topic, displayName, link }) => ({ topic, displayName, link })),
        suggested: [],
      };
    },
  };
}
