import {
  IN_APP_LINK_DOMAINS,
  KLIPY_GIF_HOSTNAME,
  KLIPY_GIF_PROXY_HOSTNAME,
  TENOR_GIF_HOSTNAME,
  TENOR_GIF_PROXY_URL,
} from "../../core/config.ts";
import { createEmbedFromPost, isEmptyPost, parseUri } from "../../core/dataHelpers.ts";
import type { GifFormat, GifObject, PostView } from "../../core/wire.ts";
import type { IdentityResolver } from "../../network/atproto.ts";
import type { DataLayer } from "../dataLayer.ts";
import { createGifDescription, parseAltFromGifDescription } from "./gifDescriptions.ts";

export { createMinimalGifObject, isValidGif } from "../preferences/gifObjects.ts";
export { createGifDescription, parseAltFromGifDescription } from "./gifDescriptions.ts";

interface RecordLink {
  collection: string;
  didOrHandle: string;
  rkey: string;
}
/** A GIF that somebody is about to post, with the alt text they wrote. */
export interface PickedGif {
  gif: GifObject;
  alt: string;
}

const IDENTIFIER = "([a-zA-Z0-9:.-]+)";
const RECORD_KEY = "([a-zA-Z0-9.-]+)";
const RECORD_LINK_PATTERNS: readonly [pattern: RegExp, collection: string][] = [
  [new RegExp(`^/profile/${IDENTIFIER}/post/${RECORD_KEY}$`), "app.bsky.feed.post"],
  [new RegExp(`^/profile/${IDENTIFIER}/feed/${RECORD_KEY}$`), "app.bsky.feed.generator"],
  [new RegExp(`^/profile/${IDENTIFIER}/lists/${RECORD_KEY}$`), "app.bsky.graph.list"],
  [new RegExp(`^/profile/${IDENTIFIER}/starter-pack/${RECORD_KEY}$`), "app.bsky.graph.starterpack"],
  [new RegExp(`^/starter-pack/${IDENTIFIER}/${RECORD_KEY}$`), "app.bsky.graph.starterpack"],
];

type MaybeText = string | null | undefined;
const parseUrl = (text: MaybeText): URL | null => (text && URL.canParse(text) ? new URL(text) : null);

/** What a link to a page of this client, or of the network's own, stands for. */
export function parseRecordLink(link: string): RecordLink | null {
  const url = parseUrl(link);
  if (!url) return null;
  const ownHostName = globalThis.location?.hostname;
  if (url.hostname !== ownHostName && !IN_APP_LINK_DOMAINS.includes(url.hostname)) return null;
  for (const [pattern, collection] of RECORD_LINK_PATTERNS) {
    const [, didOrHandle, rkey] = pattern.exec(url.pathname) ?? [];
    if (didOrHandle && rkey) return { collection, didOrHandle, rkey };
  }
  return null;
}

async function resolveDid(
  didOrHandle: string,
  identityResolver: Pick<IdentityResolver, "resolveHandle">,
): Promise<string> {
  if (didOrHandle.startsWith("did:")) return didOrHandle;
  const did = await identityResolver.resolveHandle(didOrHandle);
  if (!did) throw new Error(`Could not resolve handle: ${didOrHandle}`);
  return did;
}

type RecordLoader = Pick<
  DataLayer["declarative"],
  "ensurePost" | "ensureFeedGenerator" | "ensureList" | "ensureStarterPack"
>;

/** The view of a record, in the form in which a post or message quotes it. */
export async function loadQuotedRecord(uri: string, declarative: RecordLoader) {
  switch (parseUri(uri).collection) {
    case "app.bsky.feed.generator":
      return {
        ...(await declarative.ensureFeedGenerator(uri)),
        $type: "app.bsky.feed.defs#generatorView" as const,
      };
    case "app.bsky.graph.list":
      return { ...(await declarative.ensureList(uri)), $type: "app.bsky.graph.defs#listView" as const };
    case "app.bsky.graph.starterpack":
      return {
        ...(await declarative.ensureStarterPack(uri)),
        $type: "app.bsky.graph.defs#starterPackViewBasic" as const,
      };
    default: {
      const post = await declarative.ensurePost(uri);
      if (isEmptyPost(post)) throw new Error("Post not found");
      return createEmbedFromPost(post);
    }
  }
}

/** The same for what a link to it stands for. */
export async function resolveRecordFromLink(
  link: string,
  {
    identityResolver,
    dataLayer,
  }: {
    identityResolver: Pick<IdentityResolver, "resolveHandle">;
    dataLayer: { declarative: RecordLoader };
  },
) {
  const recordLink = parseRecordLink(link);
  if (!recordLink) throw new Error(`Not a record link: ${link}`);
  const { collection, didOrHandle, rkey } = recordLink;
  const did = await resolveDid(didOrHandle, identityResolver);
  return loadQuotedRecord(`at://${did}/${collection}/${rkey}`, dataLayer.declarative);
}

/** In a post, everybody else would find nothing in the place of a quote that its author doesn't allow. */
export async function requireQuotable(
  uri: string,
  declarative: Pick<RecordLoader, "ensurePost">,
): Promise<void> {
  if (parseUri(uri).collection !== "app.bsky.feed.post") return;
  const post = await declarative.ensurePost(uri);
  if (!isEmptyPost(post) && post.viewer?.embeddingDisabled) throw new Error("Quote posts disabled");
}

const GIF_HOSTNAMES: readonly string[] = [TENOR_GIF_HOSTNAME, KLIPY_GIF_HOSTNAME];
const GIF_LINK_KEYS = ["ww", "hh", "alt", "mp4", "webm"];

/** The GIF's address on its provider's host, with the size and alt text that the link carries. */
export function parseGifFromUrl(
  link: string,
): { url: string; width: number; height: number; alt: string } | null {
  const url = parseUrl(link);
  if (!url || !GIF_HOSTNAMES.includes(url.hostname)) return null;
  const width = Number(url.searchParams.get("ww"));
  const height = Number(url.searchParams.get("hh"));
  if (!(width > 0 && height > 0)) return null;
  return { url: link, width, height, alt: url.searchParams.get("alt") ?? "" };
}

/** The still picture and alt text of a post's GIF. */
export function getGifFromPost({ embed }: Pick<PostView, "embed">): { thumb: string; alt: string } | null {
  const media = embed?.$type === "app.bsky.embed.recordWithMedia#view" ? embed.media : embed;
  if (media?.$type !== "app.bsky.embed.external#view") return null;
  const { uri, thumb, description } = media.external;
  if (!thumb || !parseGifFromUrl(uri)) return null;
  return { thumb, alt: parseAltFromGifDescription(description).alt };
}

/** The address at which the network serves a provider's file, so that the provider learns nothing of the reader. */
export function gifProxyUrl(link: MaybeText): string | null {
  const url = parseUrl(link);
  if (!url || !link) return null;
  if (url.hostname === TENOR_GIF_HOSTNAME) return `${TENOR_GIF_PROXY_URL}${url.pathname}${url.search}`;
  if (url.hostname !== KLIPY_GIF_HOSTNAME) return link;
  url.host = KLIPY_GIF_PROXY_HOSTNAME;
  return url.href;
}

/** The file's name without its ending. */
export function getFileSlug(link: MaybeText): string | null {
  const fileName = link?.slice(link.lastIndexOf("/") + 1) ?? "";
  const dot = fileName.lastIndexOf(".");
  return dot > 0 ? fileName.slice(0, dot) : null;
}

function chooseFormat({
  media_formats: { gif, tinygif },
}: GifObject): { url: string; width: number; height: number } | null {
  const format: GifFormat | undefined = gif ?? tinygif;
  const [width, height] = format?.dims ?? [];
  return format?.url && width && height ? { url: format.url, width, height } : null;
}

function addQuery(url: string, query: Record<string, string | number | null>): string {
  const parameters = new URLSearchParams();
  for (const [name, value] of Object.entries(query)) if (value) parameters.set(name, String(value));
  return `${url}${url.includes("?") ? "&" : "?"}${parameters}`;
}

/** The link card under which a GIF is posted; null when the provider gave no usable file. */
export function buildGifExternal({
  gif,
  alt,
}: PickedGif): { url: string; title: string; description: string; image: string | null } | null {
  const format = chooseFormat(gif);
  if (!format) return null;
  const { mp4, webm, preview } = gif.media_formats;
  const hasSlugs = parseUrl(format.url)?.hostname === KLIPY_GIF_HOSTNAME;
  const title = gif.content_description || gif.title || "";
  return {
    url: addQuery(format.url, {
      hh: format.height,
      ww: format.width,
      mp4: hasSlugs ? getFileSlug(mp4?.url) : null,
      webm: hasSlugs ? getFileSlug(webm?.url) : null,
    }),
    title,
    description: createGifDescription(title, alt),
    image: gifProxyUrl(preview?.url),
  };
}

/** The link under which drafts keep a GIF, in the form that other clients of the network read. */
export function buildGifDraftUri({ gif, alt }: PickedGif): string | null {
  const format = chooseFormat(gif);
  return format && addQuery(format.url, { ww: format.width, hh: format.height, alt: alt.trim() });
}

/** The GIF of a draft. It has no id, so it never enters the history of picked GIFs. */
export function restoreGifFromDraftUri(link: string): PickedGif | null {
  const parsed = parseGifFromUrl(link);
  if (!parsed) return null;
  const { width, height, alt } = parsed;
  const address = new URL(link);
  for (const name of GIF_LINK_KEYS) address.searchParams.delete(name);
  const url = address.href;
  const media = { url, dims: [width, height], duration: 0, size: 0 };
  const gif = {
    id: "",
    title: "",
    content_description: alt,
    itemurl: "",
    url,
    created: 0,
    flags: "",
    hasaudio: false,
    hascaption: false,
    tags: [],
    media_formats: { gif: media, tinygif: media, preview: media },
  };
  return { gif, alt };
}
