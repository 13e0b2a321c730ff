import { decode } from "nostr-tools/nip19";
import {
  BARE_EVENT_REGEX,
  BARE_MENTION_REGEX,
  EMBEDDED_EVENT_REGEX,
  EMBEDDED_MENTION_REGEX,
  EMOJI_SHORT_CODE_REGEX,
  HASHTAG_REGEX,
  LN_INVOICE_REGEX,
  URL_REGEX,
  WS_URL_REGEX,
  X_URL_REGEX,
  YOUTUBE_URL_REGEX,
} from "../../services/constants/patterns.ts";
import { isImageUrl, isMediaUrl } from "../../services/util/urlTests.ts";
import type { ContentParser, RawContentNode } from "./contentNode.ts";

export const eventParser: ContentParser = { type: "event", regex: EMBEDDED_EVENT_REGEX };
export const mentionParser: ContentParser = { type: "mention", regex: EMBEDDED_MENTION_REGEX };
export const websocketUrlParser: ContentParser = { type: "websocket-url", regex: WS_URL_REGEX };
export const invoiceParser: ContentParser = { type: "invoice", regex: LN_INVOICE_REGEX };
export const hashtagParser: ContentParser = { type: "hashtag", regex: HASHTAG_REGEX };
export const emojiParser: ContentParser = { type: "emoji", regex: EMOJI_SHORT_CODE_REGEX };

/** Cuts a text at the finds; `index` is where a find begins, `length` how much of the text it takes. */
export function splitAtFinds(
  text: string,
  finds: { index: number; length: number; node: RawContentNode }[],
): RawContentNode[] {
  const nodes: RawContentNode[] = [];
  let end = 0;
  for (const { index, length, node } of finds) {
    if (index > end) nodes.push({ type: "text", data: text.slice(end, index) });
    nodes.push(node);
    end = index + length;
  }
  if (end < text.length) nodes.push({ type: "text", data: text.slice(end) });
  return nodes;
}

const count = (text: string, character: string) => text.split(character).length - 1;

/** Without the bracket that closes one opened before the address. */
function dropOuterBracket(url: string): string {
  return url.endsWith(")") && count(url, ")") > count(url, "(") ? url.slice(0, -1) : url;
}

function classifyUrl(url: string): RawContentNode["type"] {
  if (isImageUrl(url)) return "image";
  if (isMediaUrl(url)) return "media";
  if (YOUTUBE_URL_REGEX.test(url)) return "youtube";
  return X_URL_REGEX.test(url) ? "x-post" : "url";
}

export function urlParser(text: string): RawContentNode[] {
  const finds = [...text.matchAll(URL_REGEX)].map(({ 0: match, index }) => {
    const url = dropOuterBracket(match);
    return { index, length: url.length, node: { type: classifyUrl(url), data: url } };
  });
  return splitAtFinds(text, finds);
}

function canDecode(code: string): boolean {
  try {
    decode(code);
    return true;
  } catch {
    return false;
  }
}

/**
 * Finds codes that stand by themselves, not those within a word, a host name, a path or a Lightning address. Not every
 * script has blanks between its words.
 */
export function createRegexParser(regex: RegExp, type: RawContentNode["type"]) {
  return (text: string): RawContentNode[] => {
    const finds = [...text.matchAll(regex)].flatMap(({ 0: match, index }) => {
      const end = index + match.length;
      const startsAlone = index === 0 || /[\s([<"']|\P{ASCII}/u.test(text.charAt(index - 1));
      const endsAlone = !/^(?:[.@][a-z\d-]|\/)/i.test(text.slice(end, end + 2));
      const code = match.replace(/^[@＠]/, "");
      if (!startsAlone || !endsAlone || !canDecode(code)) return [];
      return [{ index, length: match.length, node: { type, data: `nostr:${code}` } }];
    });
    return splitAtFinds(text, finds);
  };
}

export const bareEventParser = createRegexParser(BARE_EVENT_REGEX, "event");
export const bareMentionParser = createRegexParser(BARE_MENTION_REGEX, "mention");
