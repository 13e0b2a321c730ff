import { DEFAULT_HANDLE_DOMAIN } from "../config.ts";
import { getByteIndex, getByteLength, sliceByByte } from "../utils.ts";
import type { Facet, FacetFeature } from "../wire.ts";
import { TOP_LEVEL_DOMAINS } from "./topLevelDomains.ts";

export { clampFacetIndex } from "./facetIndex.ts";

/** A mention as it was typed. It is drawn while somebody writes, and never stored or sent. */
export interface UnresolvedMention {
  $type: "app.bsky.richtext.facet#mention";
  handle: string;
}
export interface DetectedFacet {
  index: Facet["index"];
  features: (FacetFeature | UnresolvedMention)[];
}
/** The one operation of the identity resolver that facets need. */
export interface HandleResolver {
  resolveHandle(handle: string): Promise<string | null | undefined>;
}
type MaybeText = string | null | undefined;

/** A network of its own may hand out handles under a domain that the DNS root doesn't know. */
const TOP_LEVEL_DOMAIN_SET = new Set([...TOP_LEVEL_DOMAINS, DEFAULT_HANDLE_DOMAIN.replace(/^.*\./, "")]);
const MAX_TAG_LENGTH = 64;

/** In scripts without spaces the sentence goes on right behind these; addresses hardly ever contain them. */
const ADDRESS_LETTER = "[^\\s。、，「」『』【】《》]";
/** The letters and punctuation of such scripts. An address that has a scheme may stand right behind them. */
const WITHOUT_SPACES = "[\\u0e00-\\u0e7f\\u3001-\\u30ff\\u3400-\\u9fff\\uff01-\\uff9f]";
const LINK = new RegExp(
  `(^|\\s|\\(|(?<=${WITHOUT_SPACES})(?=https?:))` +
    `(https?://${ADDRESS_LETTER}+|([a-z][a-z0-9]*(?:\\.[a-z0-9]+)+)${ADDRESS_LETTER}*)`,
  "gim",
);
/** A host with the rest of a word behind it, as in "example.comを" and "example.com에서". */
const HOST_IN_WORD = /^((?:https?:\/\/)?[a-z0-9.-]+\.[a-z]+)\P{ASCII}[^/?#.]*$/iu;
/** Particles and endings of Japanese, as in "/123です"; names in addresses begin after a slash or hold other letters. */
const ENDING_BEHIND_PATH = /([a-z0-9])[\u3041-\u3096][^/?#]*$/i;
/** A scheme alone, or one followed by a slash, is no address, and the server refuses a record that names it. */
const LINK_WITH_SCHEME = /^https?:\/\/[^/]/i;
/** Invisible characters end a tag as spaces do; a variation selector makes the sign part of a keycap emoji. */
const HASHTAG = /(^|\s)([#＃])(?!\ufe0f)((?:(?!\u00ad|\u2060|\u200b|\u200c|\u200d|\u20e2)\S)+)/g;
const TAG_LETTER = /[^\d\p{P}]/u;
const PUNCTUATION = /^\p{P}$/u;
const CASHTAG = /(^|\s|\()(\$[a-z][a-z0-9]{0,4})(?=$|[\s.,;:!?)"'\u2019])/gi;
const MENTION = /(^|\s|\()[@＠]([a-z0-9.-]+)\b/gi;

function isValidDomain(domain: string): boolean {
  const dot = domain.lastIndexOf(".");
  return dot >= 0 && TOP_LEVEL_DOMAIN_SET.has(domain.slice(dot + 1));
}

function createFacet<Feature>(text: string, start: number, length: number, feature: Feature) {
  const byteStart = getByteIndex(text, start);
  const byteEnd = byteStart + getByteLength(text.slice(start, start + length));
  return { index: { byteStart, byteEnd }, features: [feature] };
}

/** Whether a link that was typed last is written to its end. */
export const endsWithGap = (text: string): boolean => /[\s。、，]$/.test(text);

/** Without the punctuation of the sentence around the link: one character, then one closing parenthesis. */
function trimUri(candidate: string): string {
  const host = HOST_IN_WORD.exec(candidate)?.[1] ?? "";
  if (isValidDomain(host)) return host;
  const trimmed = candidate.replace(ENDING_BEHIND_PATH, "$1").replace(/[.,;:!?．；：！？،؛؟।]$/, "");
  const isClosed = (open: string, close: string) => trimmed.endsWith(close) && !trimmed.includes(open);
  return isClosed("(", ")") || isClosed("（", "）") ? trimmed.slice(0, -1) : trimmed;
}

function getLinkFacetsFromText(text: string) {
  return [...text.matchAll(LINK)].flatMap(({ index, 1: delimiter = "", 2: candidate = "", 3: domain }) => {
    const hasScheme = /^https?:\/\//i.test(candidate);
    if (!hasScheme && !(domain && isValidDomain(domain))) return [];
    const link = trimUri(candidate);
    if (hasScheme && !LINK_WITH_SCHEME.test(link)) return [];
    // Phones begin a sentence with "Https"; not every client opens an address that is stored so.
    const uri = hasScheme ? link.replace(/^https?/i, (scheme) => scheme.toLowerCase()) : `https://${link}`;
    const feature = { $type: "app.bsky.richtext.facet#link" as const, uri };
    return [createFacet(text, index + delimiter.length, link.length, feature)];
  });
}

function trimTrailingPunctuation(text: string): string {
  const characters = [...text];
  const last = characters.findLastIndex((character) => !PUNCTUATION.test(character));
  return characters.slice(0, last + 1).join("");
}

function getHashtags(text: string) {
  return [...text.matchAll(HASHTAG)].flatMap(({ index, 1: delimiter = "", 2: sign = "", 3: body = "" }) => {
    if (!TAG_LETTER.test(body)) return [];
    const tag = trimTrailingPunctuation(body);
    if (tag.length > MAX_TAG_LENGTH) return [];
    const feature = { $type: "app.bsky.richtext.facet#tag" as const, tag };
    return [createFacet(text, index + delimiter.length, sign.length + tag.length, feature)];
  });
}

function getCashtags(text: string) {
  return [...text.matchAll(CASHTAG)].map(({ index, 1: delimiter = "", 2: ticker = "" }) => {
    const feature = { $type: "app.bsky.richtext.facet#tag" as const, tag: ticker.toUpperCase() };
    return createFacet(text, index + delimiter.length, ticker.length, feature);
  });
}

function getUnresolvedMentions(text: string) {
  return [...text.matchAll(MENTION)].flatMap(({ index, 1: delimiter = "", 2: handle = "" }) => {
    if (!isValidDomain(handle)) return [];
    const feature: UnresolvedMention = { $type: "app.bsky.richtext.facet#mention", handle };
    return [createFacet(text, index + delimiter.length, 1 + handle.length, feature)];
  });
}

/** The links, tags and mentions of a text, by the detection that other clients of the network use too. */
export function getUnresolvedFacetsFromText(text: MaybeText): DetectedFacet[] {
  if (!text) return [];
  return [
    ...getLinkFacetsFromText(text),
    ...getHashtags(text),
    ...getCashtags(text),
    ...getUnresolvedMentions(text),
  ];
}

const getUnresolvedHandle = ({ features: [feature] }: DetectedFacet): string | null =>
  feature?.$type === "app.bsky.richtext.facet#mention" && !("did" in feature) ? feature.handle : null;

/** Mentions in the order in which their accounts were found; one without an account stays plain text. */
async function resolveMentions(
  mentions: readonly { index: Facet["index"]; handle: string }[],
  identityResolver: HandleResolver,
): Promise<Facet[]> {
  const resolved: Facet[] = [];
  await Promise.all(
    mentions.map(async ({ index, handle }) => {
      try {
        const did = await identityResolver.resolveHandle(handle);
        if (did) resolved.push({ index, features: [{ $type: "app.bsky.richtext.facet#mention", did }] });
      } catch {
        // Whatever the reason, the text is worth more than the link on the name.
      }
    }),
  );
  return resolved;
}

/** Never rejects. The facets are not in the order of the text. */
export async function resolveFacets(
  facets: readonly DetectedFacet[],
  identityResolver: HandleResolver,
): Promise<Facet[]> {
  const ready: Facet[] = [];
  const mentions: { index: Facet["index"]; handle: string }[] = [];
  for (const facet of facets) {
    const handle = getUnresolvedHandle(facet);
    if (handle === null) ready.push(facet as Facet);
    else mentions.push({ index: facet.index, handle });
  }
  return [...ready, ...(await resolveMentions(mentions, identityResolver))];
}

export async function getFacetsFromText(text: MaybeText, identityResolver: HandleResolver): Promise<Facet[]> {
  return resolveFacets(getUnresolvedFacetsFromText(text), identityResolver);
}

export function getLinkUrlsFromText(text: MaybeText): string[] {
  if (!text) return [];
  return getLinkFacetsFromText(text).flatMap(({ features }) => features.map(({ uri }) => uri));
}

/** The text without the link when it stands at either end; a link within the text is part of the sentence. */
export function stripLeadingOrTrailingLink(text: string, url: string): string {
  for (const { index, features } of getLinkFacetsFromText(text)) {
    if (features[0]?.uri !== url) continue;
    const before = sliceByByte(text, 0, index.byteStart);
    const after = sliceByByte(text, index.byteEnd);
    if (before.trim() === "") return after.trimStart();
    if (after.trim() === "") return before.trimEnd();
  }
  return text;
}

/** Hashtags and cashtags. */
export function getTagsFromFacets<T extends { features: readonly { $type: string }[] }>(
  facets: readonly T[],
): T[] {
  return facets.filter(({ features }) => features[0]?.$type === "app.bsky.richtext.facet#tag");
}

/** The text with every shortened link written out. */
export function richTextToString(text: MaybeText, facets: readonly Facet[] | null | undefined): string {
  if (!text) return "";
  const byteLength = getByteLength(text);
  const links = (facets ?? []).flatMap(({ index, features: [feature] }) =>
    feature?.$type === "app.bsky.richtext.facet#link" && feature.uri ? [{ ...index, uri: feature.uri }] : [],
  );
  let result = "";
  let cursor = 0;
  for (const { byteStart, byteEnd, uri } of links.sort((a, b) => a.byteStart - b.byteStart)) {
    if (byteStart < cursor || byteEnd < byteStart || byteEnd > byteLength) continue;
    result += sliceByByte(text, cursor, byteStart) + uri;
    cursor = byteEnd;
  }
  return result + sliceByByte(text, cursor);
}
