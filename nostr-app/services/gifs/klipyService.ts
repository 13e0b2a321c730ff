/*
 * Asks a GIF service for popular or matching GIFs, a page at a time, and turns its JSON into
 * `GifItem`s. Both ways of asking go through `request`, which builds the address, fetches it and
 * hands each entry to `readItem`. Nothing is remembered between calls: a caller gets the next page
 * by passing `nextPage` back as `page`. Without a key no request goes out and the result is empty.
 */
import { config } from "../config.ts";
import { isObject, listOf, parseJson } from "../settings/formats.ts";
import { proxiedFetch } from "../util/proxiedFetch.ts";
import { readText } from "../util/readText.ts";
import { toHttpUrl } from "../util/urlTests.ts";

export interface GifItem {
  id: string;
  slug: string;
  description: string;
  url: string;
  /** In pixels, 0 when not known. */
  width: number;
  height: number;
  isAd?: boolean;
}

export interface GifSearchResult {
  items: GifItem[];
  /** None on the last page. */
  nextPage?: number;
}

export interface GifSearchOptions {
  limit?: number;
  page?: number | undefined;
  /** An interface language such as "pt-BR". */
  locale?: string;
}

const DEFAULT_LIMIT = 24;
const [MIN_LIMIT, MAX_LIMIT] = [8, 50];
/** Small ones load fast; the others serve where there is no small one. */
const SIZES = ["sm", "xs", "md", "hd"];

/** With the country where most people speak the language, if it names none. */
function normalizeLocale(locale: string): string {
  // "zh_TW" is first made "zh-TW", as `Intl.Locale` throws on an underscore. `maximize` then fills
  // in what is missing: "ja" becomes "ja-Jpan-JP", of which "ja_JP" is left. An empty text counts
  // as "en".
  const { language, region } = new Intl.Locale(locale.replace("_", "-") || "en").maximize();
  return `${language}_${region}`;
}

const readSize = (value: unknown) => (typeof value === "number" && Number.isFinite(value) ? value : 0);
/**
 * Gives undefined for what isn't an object, so that calls can be nested without checking each
 * level.
 */
const readMember = (value: unknown, name: string): unknown => (isObject(value) ? value[name] : undefined);

function readItem(value: unknown): GifItem | undefined {
  if (!isObject(value)) return undefined;
  const files = value.file || value.files;
  // Goes by the order of `SIZES`, not by that of the answer, and takes the first size that has a
  // `gif`.
  const rendition = SIZES.map((size) => readMember(readMember(files, size), "gif")).find(Boolean);
  const url = toHttpUrl(readText(rendition, "url") ?? "");
  // Numbers are taken as ids, too, but made strings below: the collection compares ids with `===`,
  // where 1 and "1" would be two GIFs.
  if (!url || (typeof value.id !== "string" && typeof value.id !== "number")) return undefined;
  const id = String(value.id);
  return {
    id,
    slug: readText(value, "slug") || id,
    description: readText(value, "title") ?? "",
    url,
    width: readSize(readMember(rendition, "width")),
    height: readSize(readMember(rendition, "height")),
    isAd: value.type === "ad",
  };
}

/** Finds moving pictures. What can't be read counts as nothing found; without an answer, or refused, the search fails. */
export function createKlipyService({ url, key }: { url: string; key: string }, fetchPage = proxiedFetch) {
  async function request(
    operation: "trending" | "search",
    { limit = DEFAULT_LIMIT, page = 1, locale }: GifSearchOptions,
    query?: string,
  ): Promise<GifSearchResult> {
    if (!key) return { items: [] };
    // Spreading `false` or an empty string adds nothing, so a parameter that isn't needed is left
    // out altogether instead of being sent empty.
    const parameters = new URLSearchParams({
      per_page: String(Math.min(Math.max(limit, MIN_LIMIT), MAX_LIMIT)),
      rating: "pg-13",
      ...(page > 1 && { page: String(page) }),
      ...(locale !== undefined && { locale: normalizeLocale(locale) }),
      ...(query && { q: query }),
    });
    const address = `${url}/${encodeURIComponent(key)}/gifs/${operation}?${parameters}`;
    const { ok, body } = await fetchPage(address, { headers: { accept: "application/json" } });
    // Busy services refuse: that says nothing about what they have.
    if (!ok) throw new Error("The GIF service refused the search");
    const answer = parseJson(body);
    // `data` counts only where `result` is truthy; otherwise the answer ends as an empty page.
    const data = readMember(answer, "result") ? readMember(answer, "data") : undefined;
    if (!isObject(data)) return { items: [] };
    // The page that the service names goes before the one asked for, so `nextPage` follows what
    // was really delivered.
    const currentPage = typeof data.current_page === "number" ? data.current_page : page;
    return {
      items: listOf(readItem)(data.data) ?? [],
      ...(data.has_next === true && { nextPage: currentPage + 1 }),
    };
  }

  return {
    isEnabled: (): boolean => key !== "",
    trending: (options: GifSearchOptions = {}) => request("trending", options),
    async search(query: string, options: GifSearchOptions = {}): Promise<GifSearchResult> {
      // A blank query sends no request; passed on, it would be a search without `q`.
      return query.trim() ? request("search", options, query.trim()) : { items: [] };
    },
  };
}

export const klipyService = createKlipyService({ url: config.gifServiceUrl, key: config.gifServiceKey });
