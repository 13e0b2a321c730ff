/*
 * Estimates reading time by stripping what is not prose and counting the rest at two rates, one
 * for single CJK characters and one for whole words.
 */
import { findLinks } from "./findLinks.ts";

const CJK_CHARACTERS = /[\u3040-\u30FF\u3400-\u4DBF\u4E00-\u9FFF\uAC00-\uD7AF]/g;
const CJK_PER_MINUTE = 300;
const WORDS_PER_MINUTE = 220;

function replaceLinks(text: string, opening: "[" | "![", replace: (label: string) => string): string {
  const parts: string[] = [];
  let end = 0;
  for (const link of findLinks(text, opening)) {
    parts.push(text.slice(end, link.start), replace(link.label));
    end = link.end;
  }
  return parts.join("") + text.slice(end);
}

/** Whole minutes, at least one. Code, pictures and addresses are not read. */
export function estimateReadingMinutes(content: string): number {
  const prose = content.replace(/```[\s\S]*?```/g, " ").replace(/`[^`]*`/g, " ");
  // Pictures go first: the search for "[" would also match inside "![alt](b.png)" and keep its
  // label as prose.
  const text = replaceLinks(
    replaceLinks(prose, "![", () => " "),
    "[",
    (label) => label,
  )
    .replace(/https?:\/\/\S+/g, " ")
    .replace(/nostr:[a-z0-9]+/gi, " ");
  const cjkCount = text.match(CJK_CHARACTERS)?.length ?? 0;
  // CJK characters are letters too, so a run of them would count again as a word if it were left
  // in.
  const wordCount = text.replace(CJK_CHARACTERS, " ").match(/[\p{L}\p{N}]+/gu)?.length ?? 0;
  return Math.max(1, Math.round(cjkCount / CJK_PER_MINUTE + wordCount / WORDS_PER_MINUTE));
}
