import { toNote, toProfile } from "../../services/links.ts";

/** The page that a link's target names by a person's or an event's code; nothing for web addresses. */
export function getCodePath(target: string): string | undefined {
  if (/^n(pub|profile)1/.test(target)) return toProfile(target);
  return /^(note|nevent|naddr)1/.test(target) ? toNote(target) : undefined;
}
