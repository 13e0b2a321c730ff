import { CONSTELLATION_URL } from "../core/config.ts";
import { buildQueryString } from "../core/utils.ts";

const PAGE_SIZE = 100;

/** A record that links to the subject. */
export interface Backlink {
  did: string;
  collection: string;
  rkey: string;
}

const isBacklink = (record: Partial<Backlink> | null): record is Backlink =>
  [record?.did, record?.collection, record?.rkey].every((member) => typeof member === "string");

export interface BacklinksQuery {
  subject: string;
  /** Collection and path of the linking field, such as `app.bsky.feed.post:reply.parent.uri`. */
  source: string;
  limit?: number;
  timeout?: number;
}

/** The index of which records link to a record or an account. */
export class Constellation {
  /** Without a limit and a time-out it reads on until the index has no more. */
  async getLinks({ subject, source, limit, timeout }: BacklinksQuery): Promise<Backlink[]> {
    const controller = new AbortController();
    // Callers tell a time-out by the name "AbortError", which the platform's own time-out signal does not give.
    const timer = timeout === undefined ? undefined : setTimeout(() => controller.abort(), timeout);
    try {
      const links: Backlink[] = [];
      let cursor = "";
      do {
        const page = await this.#readPage(
          { subject, source, limit: PAGE_SIZE, ...(cursor ? { cursor } : {}) },
          controller.signal,
        );
        links.push(...page.records);
        cursor = page.cursor;
      } while (cursor && (limit === undefined || links.length < limit));
      return limit === undefined ? links : links.slice(0, limit);
    } finally {
      clearTimeout(timer);
    }
  }

  async #readPage(query: object, signal: AbortSignal): Promise<{ records: Backlink[]; cursor: string }> {
    const url = `${CONSTELLATION_URL}/xrpc/blue.microcosm.links.getBacklinks?${buildQueryString(query)}`;
    const response = await fetch(url, { headers: { Accept: "application/json" }, signal });
    if (!response.ok) {
      const body: { error?: string; message?: string } | null = await response.json().catch(() => null);
      throw new Error(`getLinks: ${body?.error || `HTTP ${response.status}`} ${body?.message ?? ""}`.trim());
    }
    const body: { records?: unknown; cursor?: string | null } | null = await response.json();
    if (!Array.isArray(body?.records)) throw new Error("getLinks: malformed response");
    return { records: body.records.filter(isBacklink), cursor: body.cursor ?? "" };
  }
}
