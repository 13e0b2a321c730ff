import { getByteLength, isObject, isOnlyEmoji, sliceByByte } from "../utils.ts";
import type { Facet } from "../wire.ts";
import { clampFacetIndex } from "./facetIndex.ts";

/** An element that a plugin has put into a text; the tree itself is checked where it is drawn. */
export interface RichTextNode {
  tag: string;
  [member: string]: unknown;
}
export interface TextToken {
  type: "text";
  value: string;
}
export interface FacetToken {
  type: "facet";
  facet: Facet;
  text: string;
}
export interface NodeToken {
  type: "inline" | "block";
  node: RichTextNode;
  /** The plugin that drew the node; set by the client, never by the plugin. */
  pluginId?: string;
}
export type RichTextToken = TextToken | FacetToken | NodeToken;

/** One for each letter of a post. A stranger can add thousands that cover next to nothing. */
const MAX_FACETS = 300;

/** In the order of the text; one that ends before it starts covers nothing. */
function sortFacets(facets: readonly Facet[], byteLength: number): Facet[] {
  return facets
    .slice(0, MAX_FACETS)
    .map((facet) => clampFacetIndex(facet, { byteStart: 0, byteEnd: byteLength }))
    .filter(({ index }) => index.byteEnd >= index.byteStart)
    .sort((a, b) => a.index.byteStart - b.index.byteStart);
}

/** Cuts a text along its facets, of which the earlier wins where two overlap. Everything is counted in UTF-8 bytes. */
export function tokenizeRichText({
  text,
  facets = [],
}: {
  text: string;
  facets?: readonly Facet[] | null | undefined;
}): RichTextToken[] {
  const byteLength = getByteLength(text);
  const tokens: RichTextToken[] = [];
  let cursor = 0;
  const addText = (end: number) => {
    if (end > cursor) tokens.push({ type: "text", value: sliceByByte(text, cursor, end) });
  };
  for (const facet of sortFacets(facets ?? [], byteLength)) {
    const { byteStart, byteEnd } = facet.index;
    if (byteStart < cursor) continue;
    addText(byteStart);
    tokens.push({ type: "facet", facet, text: sliceByByte(text, byteStart, byteEnd) });
    cursor = byteEnd;
  }
  addText(byteLength);
  return tokens;
}

export function tokensHaveFacetType(
  tokens: readonly RichTextToken[],
  facetTypes: ReadonlySet<string> | null | undefined,
): boolean {
  if (!facetTypes?.size) return false;
  return tokens.some(
    (token) => token.type === "facet" && token.facet.features.some(({ $type }) => facetTypes.has($type)),
  );
}

export function isEmojiOnlyTokens(tokens: readonly RichTextToken[]): boolean {
  if (tokens.length === 0) return false;
  let text = "";
  for (const token of tokens) {
    if (token.type !== "text") return false;
    text += token.value;
  }
  return isOnlyEmoji(text);
}

function isRichTextToken(value: unknown): value is RichTextToken {
  if (!isObject(value)) return false;
  switch (value.type) {
    case "text":
      return typeof value.value === "string";
    case "facet":
      return isObject(value.facet) && isObject(value.facet.index);
    case "inline":
    case "block":
      return isObject(value.node) && typeof value.node.tag === "string";
    default:
      return false;
  }
}

/** Whether a plugin's answer is a stream of tokens; one wrong entry spoils all of it. */
export function validateRichTextTokens(value: unknown): value is RichTextToken[] {
  return Array.isArray(value) && value.every(isRichTextToken);
}

const rangeOf = ({ facet }: FacetToken) => `${facet.index.byteStart}-${facet.index.byteEnd}`;

/** Puts the client's own facets in place of the returned ones: a plugin may move or drop them, not change them. */
export function hydrateRichTextFacets(
  returned: readonly RichTextToken[],
  input: readonly RichTextToken[],
): RichTextToken[] {
  const byRange = new Map(
    input.flatMap((token) => (token.type === "facet" ? [[rangeOf(token), token] as const] : [])),
  );
  return returned.map((token) => {
    if (token.type !== "facet") return token;
    const own = byRange.get(rangeOf(token));
    if (!own) throw new Error(`facet ${rangeOf(token)} does not match any input facet`);
    return own;
  });
}
