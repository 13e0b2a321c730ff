import type { Page } from "playwright-core";
import { resolveLocalhostNames } from "../../practice/shared/localhostNames.ts";

interface Post {
  id: string;
  created_at: string;
  account: { id: string; username: string };
  reblog: Post | null;
  content: string;
}

export interface ManyPosts {
  /** Which requests for posts are answered, as a pattern of addresses */
  address: string;
  count: number;
  /** The times of the first and the last post, in milliseconds */
  from: number;
  to: number;
  authorCount: number;
}

const NEWEST_ID = 9_000_000;
const VOCABULARY = 8000;
const SYLLABLES = "ar be co di el fa go hu in ka lo me na or pe qui ro sa ti ul ve wo ya ze".split(" ");

/** The same for the same number, and without an order */
const scatter = (seed: number): number => (Math.imul(seed + 1, 2_654_435_761) >>> 8) / 2 ** 24;

/** Some words are in every other post and most in hardly any, as in a language. */
function writeText(seed: number): string {
  const length = 5 + Math.floor(scatter(seed) * 50);
  return Array.from({ length }, (_, index) => {
    let rest = Math.floor(VOCABULARY ** scatter(seed * 64 + index));
    let word = "";
    for (; rest > 0 || !word; rest = Math.floor(rest / SYLLABLES.length)) {
      word += SYLLABLES[rest % SYLLABLES.length];
    }
    return word;
  }).join(" ");
}

/** Answers with more posts than the practice network has: its own, each with an id, a date, words and counts of its own. */
export async function giveManyPosts(page: Page, { address, count, from, to, authorCount }: ManyPosts) {
  resolveLocalhostNames();
  let real: Promise<Post[]> | undefined;
  const create = (index: number, { account, reblog, ...post }: Post) => {
    const author = Math.floor(authorCount * scatter(index) ** 2);
    const own = {
      content: `<p>${writeText(index)}</p>`,
      replies_count: Math.floor(scatter(index + 1) * 20),
      favourites_count: Math.floor(scatter(index + 2) * 300),
      reblogs_count: Math.floor(scatter(index + 3) * 90),
    };
    return {
      ...post,
      ...own,
      id: String(NEWEST_ID - index),
      created_at: new Date(to - ((to - from) * index) / count).toISOString(),
      account:
        authorCount === 1 ? account : { ...account, id: `${9000 + author}`, username: `author${author}` },
      reblog: reblog && { ...reblog, ...own, id: String(2 * NEWEST_ID - index) },
    };
  };
  await page.route(address, async (route) => {
    const url = new URL(route.request().url());
    const authorization = (await route.request().headerValue("authorization")) ?? "";
    real ??= fetch(`${url.origin}${url.pathname}?limit=40`, { headers: { authorization } }).then((answer) =>
      answer.json(),
    );
    const plain = await real;
    const [limit, maxId, minId] = ["limit", "max_id", "min_id"].map((name) =>
      Number(url.searchParams.get(name)),
    );
    const first = minId ? Math.max(0, NEWEST_ID - minId - (limit || 20)) : maxId ? NEWEST_ID - maxId + 1 : 0;
    const end = Math.min(count, minId ? NEWEST_ID - minId : first + (limit || 20));
    const json = Array.from({ length: Math.max(0, end - first) }, (_, index) => {
      const post = plain[(first + index) % plain.length];
      return post && create(first + index, post);
    });
    url.searchParams.set("max_id", String(NEWEST_ID - end + 1));
    await route.fulfill({
      json,
      headers: {
        "access-control-allow-origin": "*",
        "access-control-expose-headers": "Link",
        ...(end < count && { link: `<${url}>; rel="next"` }),
      },
    });
  });
}

/** The client leaves servers alone between two pages, for as many milliseconds; nobody waits for that here. */
export const skipPauses = (page: Page, pauseMs: number): Promise<unknown> =>
  page.addInitScript((skipped) => {
    const start = window.setTimeout;
    window.setTimeout = ((work: TimerHandler, ms?: number, ...rest: unknown[]) =>
      start(work, ms === skipped ? 0 : ms, ...rest)) as typeof window.setTimeout;
  }, pauseMs);
