/** What servers take for the address of a page: it ends before punctuation that only ends the sentence. */
const HOST = String.raw`(?:[\p{L}\p{N}](?:[\p{L}\p{N}_-]*[\p{L}\p{N}])?\.)+(?:xn--[a-z0-9-]+|[a-z]{2,}(?![a-z\u00c0-\u024f])|\p{L}{2,})`;
const LETTER = String.raw`a-z0-9\u00c0-\u024f\u0400-\u04ff`;
const IN_PATH = String.raw`[${LETTER}!*';:=+,.$/%#\[\]\-_~@|&]`;
const PATH = String.raw`(?:${IN_PATH}*\(${IN_PATH}*\)|${IN_PATH}*[${LETTER}=_#/+\-])+`;
const QUERY = String.raw`[a-z0-9!?*'();:&=+$/%#\[\]\-_.,~|@]*[a-z0-9_&=#/\-]`;

/** Japanese and Chinese put no space around an address: their letters may stand right before it, and behind its host. */
const URL_SOURCE = String.raw`(^|[^a-z0-9@＠$#＃])(https?:\/\/${HOST}(?::\d+)?(?:\/(?:${PATH})?)?(?:\?${QUERY})?)`;

/** Finds addresses, each with the character before it as the first group. */
export const createURLPattern = () => new RegExp(URL_SOURCE, "giu");

const URL_LENGTH = 23;
const FULL_MENTION = /(^|[^/\w])([@＠])([a-z0-9_]+)@[a-z0-9.-]*[a-z0-9]/gi;

/** The text as the server counts it: every address has the same length, and of a mention only the name counts. */
export function normalizeTextForCount(text: string): string {
  return text
    .replace(createURLPattern(), (_, before: string) => before + "x".repeat(URL_LENGTH))
    .replace(FULL_MENTION, "$1@$3");
}

let segmenter: Intl.Segmenter | undefined;

export function splitGraphemes(text: string): Intl.SegmentData[] {
  segmenter ??= new Intl.Segmenter();
  return [...segmenter.segment(text)];
}

/** The number of characters as people see them: a flag is one. */
export function countGraphemes(text: string): number {
  return text ? splitGraphemes(text).length : 0;
}

/** Also a content warning that is switched off counts. */
export const countPost = ({ status, spoilerText }: { status: string; spoilerText: string }) =>
  countGraphemes(normalizeTextForCount(status)) + countGraphemes(spoilerText);
