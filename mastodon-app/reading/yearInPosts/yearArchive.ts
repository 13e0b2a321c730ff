import { MastoHttpError, type mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { PostPaginator } from "../../core/api/paginator.ts";
import { waitForRateLimit } from "../../core/api/rateLimits.ts";
import { supportsSearchFromMe } from "../../core/api/supportsSearchFromMe.ts";
import { t } from "../../core/i18n/t.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { getCurrentAccount, getCurrentAccountKey } from "../../core/storage/accounts.ts";
import { db } from "../../core/storage/databases.ts";
import { store } from "../../core/storage/store.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import { wait } from "../../core/util/wait.ts";

export type YearPost = mastodon.v1.Status;

/** What is known of an archive without opening it. Times in milliseconds, the offset in minutes west of UTC */
export interface YearFacts {
  count: number;
  size: number;
  fetchedAt: number;
  timezoneOffset: number;
  /** The server broke off midway: older posts, or some in between, are missing. */
  isPartial?: boolean;
}

export interface YearRecord extends YearFacts {
  id: string;
  year: number;
  posts: readonly YearPost[];
}

const PAGE_SIZE = 40;
const PAUSE_MS = 500;
const LIST_KEY = "year-in-posts-list";
const TOO_MANY_REQUESTS = 429;

const getRecordKey = (year: number) => `${getCurrentAccountKey()}-${year}`;

/** Whether a date lies in a year as the device's clock counts it. */
export const isInYear = (date: Date, year: number): boolean => date.getFullYear() === year;

const byDate = (a: YearPost, b: YearPost) => Date.parse(a.createdAt) - Date.parse(b.createdAt);

type Page = { done?: boolean; value?: readonly YearPost[] };

/** Asks again for a page that came too early, when the server allows it. */
async function readPage(next: () => Promise<Page>, host: string): Promise<readonly YearPost[]> {
  for (;;) {
    try {
      const { done, value = [] } = await next();
      return done ? [] : value;
    } catch (error) {
      if (!(error instanceof MastoHttpError && error.statusCode === TOO_MANY_REQUESTS)) throw error;
      await waitForRateLimit(host);
    }
  }
}

/** The posts of one year, and how much room they take as text. */
class Collection {
  readonly posts = new Map<string, YearPost>();
  #bytes = 0;

  /** False for a post that is there already. */
  add(post: YearPost): boolean {
    if (this.posts.has(post.id)) return false;
    this.posts.set(post.id, post);
    // Measured bit by bit: the whole year at once would stop the page for seconds.
    this.#bytes += new TextEncoder().encode(JSON.stringify(post)).length + 1;
    return true;
  }

  get size(): number {
    return this.posts.size > 0 ? this.#bytes + 1 : 2;
  }

  list(): YearPost[] {
    return [...this.posts.values()].sort(byDate);
  }
}

interface Walk {
  accountID: string;
  year: number;
  instance: string;
  collection: Collection;
}

const getStatuses = ({ instance, accountID }: Walk) =>
  clientApi({ instance }).masto.v1.accounts.$select(accountID).statuses;

/** From the newest post, or from the given one, back to the first of the year */
async function walkBack(walk: Walk, maxId?: string): Promise<void> {
  const { list } = getStatuses(walk);
  const pages = new PostPaginator(list.$raw, {
    limit: PAGE_SIZE,
    excludeReplies: false,
    excludeReblogs: false,
    ...(maxId && { maxId }),
  });
  for (let isTooNew = true; ; ) {
    const page = await readPage(() => pages.next(), walk.instance);
    if (page.length === 0) return;
    let hasFound = false;
    for (const post of page) {
      const year = new Date(post.createdAt).getFullYear();
      if (year > walk.year) continue;
      isTooNew = false;
      if (year !== walk.year) continue;
      hasFound = true;
      walk.collection.add(post);
    }
    if (!hasFound && !isTooNew) return;
    await wait(PAUSE_MS);
  }
}

/** Forward in time from the oldest post, for what the way back has passed over. Gives whether there was any. */
async function fillGaps(walk: Walk): Promise<boolean> {
  const { list } = getStatuses(walk);
  let minId = walk.collection.list()[0]?.id;
  let hasFilled = false;
  while (minId) {
    const params = { limit: PAGE_SIZE, excludeReplies: false, excludeReblogs: false, minId };
    const page = await readPage(async () => ({ value: await list(params) }), walk.instance);
    if (page.length === 0) break;
    let hasFound = false;
    for (const post of page) {
      if (!isInYear(new Date(post.createdAt), walk.year)) continue;
      hasFound = true;
      if (walk.collection.add(post)) hasFilled = true;
    }
    if (!hasFound) break;
    const newest = [...page].sort(byDate).at(-1)?.id;
    // A server that doesn't know this way gives the same page for ever.
    if (newest === minId) break;
    minId = newest;
    await wait(PAUSE_MS);
  }
  return hasFilled;
}

/** The newest post that isn't too new, where the server can find it. */
async function findStart({ accountID, year, instance }: Walk, acct: string): Promise<string | undefined> {
  try {
    const { masto } = clientApi({ instance });
    const [newest] = await masto.v1.accounts.$select(accountID).statuses.list({ limit: 1 });
    if (!newest || isInYear(new Date(newest.createdAt), year)) return undefined;
    const q = `from:${acct} before:${year + 1}-01-02`;
    const { statuses } = await masto.v2.search.list({ q, type: "statuses", limit: 1 });
    return statuses[0]?.id;
  } catch {
    return undefined;
  }
}

export interface GeneratedYear {
  posts: readonly YearPost[];
  searchEnabled: boolean;
  gapsFilled: boolean;
}

async function gatherYear(year: number): Promise<GeneratedYear> {
  const account = getCurrentAccount();
  if (!account) throw new Error("No current account");
  const { instance } = clientApi();
  const searchEnabled = await supportsSearchFromMe(instance);
  const collection = new Collection();
  const walk: Walk = { accountID: account.info.id, year, instance, collection };
  const start = searchEnabled ? await findStart(walk, account.info.acct) : undefined;
  let gapsFilled = false;
  let failure: unknown;
  try {
    await walkBack(walk, start);
    // The search names its find, which the pages after it leave out, and knows no boosts.
    if (start && collection.posts.size === 0) await walkBack(walk);
    gapsFilled = await fillGaps(walk);
  } catch (error) {
    failure = error;
  }
  if (failure) {
    const known = await readYear(year);
    // A part of the year must not take the place of the whole, or of a larger part.
    const isWorse = known && (!known.isPartial || known.count > collection.posts.size);
    if (collection.posts.size === 0 || isWorse) throw failure;
    showToastNotice(t("Unable to load posts."));
  }

  const posts = collection.list();
  const facts: YearFacts = {
    count: posts.length,
    size: collection.size,
    fetchedAt: Date.now(),
    timezoneOffset: new Date().getTimezoneOffset(),
    ...(failure !== undefined && { isPartial: true }),
  };
  const id = getRecordKey(year);
  await db.yearInPosts.set(id, { id, year, posts, ...facts });
  store.account.set(LIST_KEY, { ...readList(), [year]: facts });
  return { posts, searchEnabled, gapsFilled };
}

/** Years that are on their way */
const generations = new Map<number, Promise<GeneratedYear>>();

/** Fetches what the user has posted in a year, and keeps it on this device. A year that is on its way is not begun again. */
export function generateYearPosts(year: number): Promise<GeneratedYear> {
  const running = generations.get(year) ?? gatherYear(year).finally(() => generations.delete(year));
  generations.set(year, running);
  return running;
}

export const getGeneratingYear = (): number | undefined => [...generations.keys()][0];

const readList = (): Record<string, unknown> => store.account.get(LIST_KEY, isRecord) ?? {};

const isYearFacts = (value: unknown): value is YearFacts =>
  isRecord(value) && typeof value.count === "number" && typeof value.fetchedAt === "number";

/** The years that are kept on this device, newest first */
export function getArchivedYears(): (YearFacts & { year: number })[] {
  return Object.entries(readList())
    .flatMap(([year, facts]) => (isYearFacts(facts) ? [{ year: Number.parseInt(year, 10), ...facts }] : []))
    .sort((a, b) => b.year - a.year);
}

export async function removeYearPosts(year: number): Promise<true> {
  await db.yearInPosts.del(getRecordKey(year));
  const { [year]: _, ...others } = readList();
  store.account.set(LIST_KEY, others);
  return true;
}

/** Nothing for a year that isn't kept. */
export async function readYear(year: number): Promise<YearRecord | undefined> {
  const found = await db.yearInPosts.get(getRecordKey(year));
  return isRecord(found) && found.year === year && Array.isArray(found.posts)
    ? (found as unknown as YearRecord)
    : undefined;
}
