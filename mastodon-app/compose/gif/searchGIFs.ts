/*
 * Asks the GIF search service for one page of results at a time and reduces its entries to what
 * the composer needs. searchGIFs checks the shape of the answer, so that getThumbnail and toChoice
 * can read the images of each entry without further guards. Both of these pass addresses through
 * toBareAddress, which keeps the origin and path alone.
 */
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { fetchWhole } from "../../core/util/fetchWhole.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import { settings } from "../../settings.ts";

const SEARCH_URL = "https://api.giphy.com/v1/gifs/search";
const TIMEOUT_MS = 30_000;
export const PAGE_SIZE = 20;

interface Rendition {
  url?: string;
  webp?: string;
  mp4?: string;
  width?: string | number;
  height?: string | number;
}

export interface GIF {
  id: string;
  title?: string;
  alt_text?: string;
  images: Partial<Record<string, Rendition>>;
}

export interface GIFPage {
  data: GIF[];
  pagination: { offset: number; count: number; total_count: number };
}

/** What the composer attaches. */
export interface GIFChoice {
  url: string;
  type: "video/mp4" | "image/gif";
  alt_text: string;
}

const isPage = (value: unknown): value is GIFPage =>
  isRecord(value) && Array.isArray(value.data) && isRecord(value.pagination);

const isGIF = (value: unknown): value is GIF => isRecord(value) && isRecord(value.images);

export async function searchGIFs(query: string, offset: number): Promise<GIFPage> {
  const address = new URL(SEARCH_URL);
  address.search = String(
    new URLSearchParams({
      api_key: settings.MIRELO_GIPHY_API_KEY ?? "",
      q: query,
      rating: "g",
      limit: String(PAGE_SIZE),
      bundle: "messaging_non_clips",
      offset: String(offset),
      lang: getInterfaceLanguage() || "en",
    }),
  );
  const readPage = async (response: Response) => {
    const answer: unknown = response.ok ? await response.json() : undefined;
    // A failed status leaves the answer undefined, so it ends in the same error as a body of the
    // wrong shape.
    if (!isPage(answer)) throw new Error(`The search answered ${response.status}`);
    // Entries without images are dropped, so a page may hold fewer than PAGE_SIZE of them; its
    // length doesn't tell the next offset.
    return { ...answer, data: answer.data.filter(isGIF) };
  };
  return fetchWhole(address, readPage, { referrerPolicy: "no-referrer", limitMs: TIMEOUT_MS });
}

/** An address without what tells the service who looks. */
function toBareAddress(address: string | undefined): string | undefined {
  // URL.parse gives null for a malformed address where the constructor would throw.
  const url = address ? URL.parse(address) : null;
  return url ? url.origin + url.pathname : undefined;
}

const TALLEST_PX = 100;

/** What to show of a GIF in a list: the smallest of it, as high as a row at most. */
export function getThumbnail({ images }: GIF) {
  const found =
    (images.fixed_height_small?.url && images.fixed_height_small) ||
    (images.fixed_height_downsampled?.url && images.fixed_height_downsampled) ||
    images.fixed_height;
  // Sizes may come as strings; a missing, unreadable or zero one counts as 100, which also keeps
  // the division below from a zero height.
  const [width, height] = [Number(found?.width) || TALLEST_PX, Number(found?.height) || TALLEST_PX];
  // This only shrinks: 400×200 gets the factor 0.5 and becomes 200×100, while 80×50 stays as it
  // is.
  const scale = Math.min(1, TALLEST_PX / height);
  return {
    url: toBareAddress(found?.url),
    webp: toBareAddress(found?.webp),
    width: Math.round(width * scale),
    height: Math.round(height * scale),
  };
}

/** The whole of it, as a film where there is one: that is much smaller. */
export function toChoice({ images, alt_text, title }: GIF): GIFChoice | undefined {
  const { mp4, url } = images.original ?? {};
  const address = toBareAddress(mp4 || url);
  return address
    ? { url: address, type: mp4 ? "video/mp4" : "image/gif", alt_text: alt_text || title || "" }
    : undefined;
}
