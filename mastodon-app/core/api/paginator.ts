import { isRecord } from "../util/isRecord.ts";
import { isSameValue } from "../util/isSameValue.ts";

type Direction = "next" | "prev";

/**
 * The pages of a list: `new Paginator((params) => masto.v1.bookmarks.list.$raw(params), { limit: 20 })`. `next` gives
 * one page a call and at last `done` without a value. A page that failed can be asked for again.
 */
export class Paginator<Page, Params extends object> implements AsyncIterableIterator<Page, undefined> {
  readonly #list: (params: Params) => PromiseLike<{ headers: Headers; data: Page }>;
  readonly #direction: Direction;
  #params: Params | undefined;
  #loading: Promise<IteratorResult<Page, undefined>> | undefined;

  /** @param direction "prev" goes forward in time; begin with a `minId` then. */
  constructor(
    list: (params: Params) => PromiseLike<{ headers: Headers; data: Page }>,
    params: Params,
    direction: Direction = "next",
  ) {
    this.#list = list;
    this.#params = params;
    this.#direction = direction;
  }

  /** Whether the server has named another page */
  get hasMore(): boolean {
    return this.#params !== undefined;
  }

  /** Asked again while a page is under way, it gives that page. */
  next(): Promise<IteratorResult<Page, undefined>> {
    this.#loading ??= this.#load().finally(() => {
      this.#loading = undefined;
    });
    return this.#loading;
  }

  async #load(): Promise<IteratorResult<Page, undefined>> {
    if (!this.#params) return { done: true, value: undefined };
    const { headers, data } = await this.#list(this.#params);
    const link = readLink(headers.get("Link") ?? "", this.#direction);
    const next = link && ({ ...getLeftOut(this.#params, link), ...link } as Params);
    // A server that pays no heed to the place would give the same page for ever.
    if (next) this.#params = isSameValue(next, this.#params) ? undefined : next;
    else this.#params = headers.has("Link") ? undefined : this.guessNext(data, this.#params);
    return { done: false, value: data };
  }

  /** Where the next page begins, when the server doesn't say */
  protected guessNext(_page: Page, _params: Params): Params | undefined {
    return undefined;
  }

  [Symbol.asyncIterator](): this {
    return this;
  }
}

/**
 * For posts and notifications, whose next page begins behind the last one's id: some servers don't name it, or keep the
 * header that does from other sites.
 */
export class PostPaginator<Page, Params extends object> extends Paginator<Page, Params> {
  protected override guessNext(page: Page, params: Params): Params | undefined {
    const entries = isRecord(page) && "notificationGroups" in page ? page.notificationGroups : page;
    const last: unknown = Array.isArray(entries) ? entries.at(-1) : undefined;
    // A group names its oldest notification on the page.
    const id = isRecord(last) ? (last.id ?? last.pageMinId) : undefined;
    const maxId = typeof id === "string" ? id : undefined;
    return maxId && !("maxId" in params && params.maxId === maxId) ? { ...params, maxId } : undefined;
  }
}

/** Thrown behind a full page when the server has kept to itself how the list goes on. */
export class UnnamedPageError extends Error {
  override name = "UnnamedPageError";
}

/**
 * For what is listed by the time at which somebody saved or followed it: only the server knows where the next page
 * begins. Without a word of it the list must not end as if it were whole.
 */
export class PlacePaginator<Page, Params extends { limit: number }> extends Paginator<Page, Params> {
  #isCut = false;

  protected override guessNext(page: Page, { limit }: Params): undefined {
    this.#isCut = Array.isArray(page) && page.length === Number(limit);
  }

  override async next(): Promise<IteratorResult<Page, undefined>> {
    if (this.#isCut) throw new UnnamedPageError("The server doesn't name the next page");
    return super.next();
  }
}

/** They say where a page is, or how long, which is for the server to name. */
const PLACE = /^(max_id|min_id|since_id|offset|limit)$/;

/**
 * What was asked for and isn't in the link. Some servers name only the place there, and the next page would hold other
 * kinds of things.
 */
function getLeftOut(params: object, next: object): object {
  const named = new Set(Object.keys(next).map((name) => name.replace(/\[.*/, "")));
  return Object.fromEntries(
    Object.entries(params).filter(([key]) => {
      const name = key.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);
      return !PLACE.test(name) && !named.has(name);
    }),
  );
}

/** Servers name the next page by the whole address that gives it. */
export function readLink(header: string, direction: Direction): object | undefined {
  for (const [, address = "", relation] of header.matchAll(/<([^<>]+)>;\s*rel="?(\w+)"?/g)) {
    if (relation !== direction) continue;
    const search = new URLSearchParams(address.replace(/^[^?]*/, ""));
    // Behind the last page some servers name one that begins nowhere, which would be the first again.
    if (search.get("max_id") === "") return undefined;
    return Object.fromEntries(
      [...search.keys()].map((name) =>
        name.endsWith("[]") ? [name.slice(0, -2), search.getAll(name)] : [name, search.get(name)],
      ),
    );
  }
  return undefined;
}
