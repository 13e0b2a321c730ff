import { LongFormArticle } from "nostr-tools/kinds";
import { decode } from "nostr-tools/nip19";
import { prepareArticle } from "../../notes/note/Note.tsx";

function namesArticle(code: string): boolean {
  try {
    const { type, data } = decode(code);
    return (type === "naddr" || type === "nevent") && data.kind === LongFormArticle;
  } catch {
    return false;
  }
}

/**
 * Whoever opens an article's address gets the code that draws it before all that nobody waits for. On a slow phone the
 * text would otherwise come seconds after the rest of its page.
 */
export function prepareOpeningNote(path: string): void {
  if (namesArticle(path.split("/").at(-1) ?? "")) void prepareArticle();
}
