import { decode } from "nostr-tools/nip19";
import { canNameAfter } from "../../compose/suggestions/canNameAfter.ts";

/** What stands before the cursor and asks for suggestions. */
export interface Trigger {
  kind: "mention" | "emoji";
  query: string;
  /** Where the sign stands in the text. */
  start: number;
}

/** The last such sign that begins a name. */
const findSign = (text: string, sign: RegExp): number =>
  [...text.matchAll(sign)].findLast(({ index }) => canNameAfter(text.slice(0, index)))?.index ?? -1;

/** The sign further right wins. */
export function findTrigger(textBefore: string): Trigger | null {
  const candidates = (["mention", "emoji"] as const).flatMap((kind): Trigger[] => {
    const start = findSign(textBefore, kind === "mention" ? /[@＠]/g : /:/g);
    const query = textBefore.slice(start + 1);
    const isOver = kind === "mention" ? /\s/ : /[\s:]/;
    return start < 0 || isOver.test(query) ? [] : [{ kind, query, start }];
  });
  return candidates.sort((one, other) => other.start - one.start)[0] ?? null;
}

/** Codes by themselves, not those that a Lightning address begins with. */
const REFERENCE = /(^|\s|[@＠])(?:nostr:)?((?:nevent|naddr|nprofile|npub)1[a-z0-9]+)(?![a-z0-9]|@[a-z0-9])/gi;

function isCode(code: string): boolean {
  try {
    decode(code);
    return true;
  } catch {
    return false;
  }
}

/** Codes that were typed bare become references, so that every client shows what they name. */
export function markReferences(text: string): string {
  return text.replace(REFERENCE, (found, lead: string, code: string) =>
    isCode(code) ? `${lead}nostr:${code}` : found,
  );
}
