import { html, nothing, type TemplateResult } from "lit-html";
import { linkToHashtag, linkToProfileByDid } from "../../core/navigation.ts";
import {
  isEmojiOnlyTokens,
  type NodeToken,
  type RichTextToken,
  tokenizeRichText,
} from "../../core/richText/richTextHelpers.ts";
import { classnames, sanitizeUri, splitGraphemes } from "../../core/utils.ts";
import type { Facet } from "../../core/wire.ts";

const MAX_PATH_LENGTH = 15;
const KEPT_PATH_LENGTH = 13;

/** The UTF-8 bytes of one character beyond ASCII, as addresses write them. */
const CODED_LETTER =
  /%[cd][\da-f]%[89ab][\da-f]|%e[\da-f](?:%[89ab][\da-f]){2}|%f[0-4](?:%[89ab][\da-f]){3}/gi;
/** Blanks and what is invisible or turns the direction: shown as it is, it could hide where a link leads. */
const UNSEEN = /[\p{Z}\p{C}\p{Default_Ignorable_Code_Point}\u2800]/u;
const BEYOND_ASCII = /[^\0-\x7f]/;

const KNOWN_UNSUPPORTED_FACET_TYPES: readonly string[] = [
  "blue.poll.post.facet#option",
  "blue.poll.post.facet#question",
  "blue.moji.richtext.facet",
];

function decodeLetter(code: string): string {
  try {
    const letter = decodeURIComponent(code);
    return UNSEEN.test(letter) ? code : letter;
  } catch {
    return code;
  }
}

/** The host and the beginning of the path; a text that is no web address stays as it is. */
export function truncateUrl(text: string): string {
  if (!URL.canParse(text)) return text;
  const url = new URL(text);
  if (url.protocol !== "http:" && url.protocol !== "https:") return text;
  const code = (url.pathname === "/" ? "" : url.pathname) + url.search + url.hash;
  const path = code.replace(CODED_LETTER, decodeLetter);
  const letters = BEYOND_ASCII.test(path) ? splitGraphemes(path) : [...path];
  const isLong = letters.length > MAX_PATH_LENGTH;
  return url.host + (isLong ? `${letters.slice(0, KEPT_PATH_LENGTH).join("")}...` : path);
}

/** A letter before one of a script so large that the browser searches for the font of each letter. */
const TURN = /(?![\u1100-\u167f\u2e80-\u{3ffff}])\p{L}[\u1100-\u167f\u2e80-\u{3ffff}]/gu;
/** In a post nobody writes more, not even who claps after each word. */
const MAX_TURNS = 75;

/** Scripts that take turns at each letter. A page of such texts would stand still for seconds. */
function hasEndlessTurns(tokens: readonly RichTextToken[]): boolean {
  const texts = tokens.map((token) =>
    token.type === "text" ? token.value : token.type === "facet" ? token.text : "",
  );
  return (texts.join("").match(TURN)?.length ?? 0) > MAX_TURNS;
}

type Warn = (...message: unknown[]) => void;

function facetTemplate(facet: Facet, text: string, truncateUrls: boolean, warn: Warn): unknown {
  const feature = facet.features[0];
  if (!feature) {
    warn("no feature found for facet", facet);
    return text;
  }
  switch (feature.$type) {
    case "app.bsky.richtext.facet#link":
      return html`<a href=${sanitizeUri(feature.uri)} target="_blank" rel="noopener noreferrer" dir="auto"
        >${truncateUrls ? truncateUrl(text) : text}</a
      >`;
    case "app.bsky.richtext.facet#tag":
      return html`<a href=${linkToHashtag(feature.tag)} dir="auto">${text}</a>`;
    case "app.bsky.richtext.facet#mention":
      return html`<a
        href=${feature.did ? linkToProfileByDid(feature.did) : "#"}
        data-hover-did=${feature.did ?? ""}
        dir="auto"
        >${text}</a
      >`;
    default: {
      // The schemas list three kinds of feature; other programs write more.
      const unknown: { $type?: string } = feature;
      if (!KNOWN_UNSUPPORTED_FACET_TYPES.includes(unknown.$type ?? "")) {
        warn(`unknown facet type ${unknown.$type}`, feature);
      }
      return text;
    }
  }
}

/** A block stands on lines of its own, so the line feed next to it would double the gap. */
function textBetweenBlocks(
  value: string,
  before: RichTextToken | undefined,
  after: RichTextToken | undefined,
) {
  let text = value;
  if (before?.type === "block" && text.startsWith("\n")) text = text.slice(1);
  if (after?.type === "block" && text.endsWith("\n")) text = text.slice(0, -1);
  return text;
}

export function richTextTokensTemplate({
  tokens,
  truncateUrls = false,
  renderNodeToken = () => null,
  placeholderFacetTypes = null,
  lang = null,
}: {
  tokens: readonly RichTextToken[];
  truncateUrls?: boolean;
  renderNodeToken?: (token: NodeToken) => Node | null;
  /** Kinds of facet that are about to be replaced; their text keeps its space without being seen. */
  placeholderFacetTypes?: ReadonlySet<string> | null;
  /** Null for that of the element around it. */
  lang?: string | null;
}): TemplateResult {
  // Once a text: a stranger's can hold thousands of them.
  let hasWarned = false;
  const warn: Warn = (...message) => {
    if (!hasWarned) console.warn(...message);
    hasWarned = true;
  };
  const parts = tokens.map((token, position) => {
    if (token.type === "text")
      return textBetweenBlocks(token.value, tokens[position - 1], tokens[position + 1]);
    if (token.type === "facet") {
      return token.facet.features.some((feature) => placeholderFacetTypes?.has(feature.$type))
        ? html`<span class="rich-text-facet-pending" aria-hidden="true">${token.text}</span>`
        : facetTemplate(token.facet, token.text, truncateUrls, warn);
    }
    const element = renderNodeToken(token);
    if (!element) return nothing;
    return token.type === "block" ? html`<div class="rich-text-block">${element}</div>` : element;
  });
  const className = classnames("rich-text", {
    "rich-text-emoji-only": isEmojiOnlyTokens(tokens),
    "rich-text-late": hasEndlessTurns(tokens),
  });
  // For "auto" browsers look through the whole container at each insertion, and a post can hold thousands of links.
  const content = html`<span>${parts}</span>`;
  // White space is shown as it stands, so the container holds none of its own.
  return html`<div class=${className} lang=${lang ?? nothing} dir="auto">${content}</div>`;
}

export function richTextTemplate({
  text,
  facets = [],
  truncateUrls = false,
  lang = "",
}: {
  text: string;
  facets?: Facet[] | null | undefined;
  truncateUrls?: boolean;
  lang?: string;
}): TemplateResult {
  return richTextTokensTemplate({ tokens: tokenizeRichText({ text, facets }), truncateUrls, lang });
}
