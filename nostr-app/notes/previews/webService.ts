import { LINK_PREVIEW_PROXY_URL } from "../../services/constants/urls.ts";
import { createLoader } from "../../services/util/loader.ts";
import { type ProxiedResponse, proxiedFetch } from "../../services/util/proxiedFetch.ts";
import { readText } from "../../services/util/readText.ts";

/** What a web page says of itself. Empty when nothing is known. */
export interface WebMetadata {
  title?: string | undefined;
  description?: string | undefined;
  image?: string | undefined;
}

const CACHE_SIZE = 1000;

type Request = (url: string, options: { headers: Record<string, string> }) => Promise<ProxiedResponse>;

/** Asks for each page once. */
export function createWebService(request: Request) {
  async function readMetadata(url: string): Promise<WebMetadata> {
    const address = `${LINK_PREVIEW_PROXY_URL}/?url=${encodeURIComponent(url)}`;
    const { ok, status, body } = await request(address, { headers: { accept: "application/json" } });
    if (!ok) throw new Error(`No preview of this page: ${status}`);
    const answer: unknown = JSON.parse(body);
    const [title, description, image] = ["title", "description", "image"].map((name) =>
      readText(answer, name),
    );
    return { title, description, image };
  }

  const loader = createLoader<string, WebMetadata>({
    loadEach: (urls) => urls.map(readMetadata),
    cacheSize: CACHE_SIZE,
    getCacheKey: (url) => url,
    maxBatchSize: 1,
  });

  return {
    /** Never fails. A page that could not be asked for is asked for again by the next one who wants it. */
    fetchWebMetadata: (url: string): Promise<WebMetadata> => loader.load(url).catch(() => ({})),
  };
}

export const webService = createWebService(proxiedFetch);
