import { isRecord } from "../util/isRecord.ts";

/** A post without an author can't be shown, answered or filtered. */
const isDamaged = (entry: unknown) =>
  entry === null || (isRecord(entry) && "visibility" in entry && "content" in entry && !hasAuthor(entry));

const hasAuthor = ({ account }: Record<string, unknown>) =>
  isRecord(account) && typeof account.id === "string";

function cleanList(list: unknown[]): void {
  if (!list.some(isDamaged)) return;
  list.splice(0, list.length, ...list.filter((entry) => !isDamaged(entry)));
}

/**
 * Takes single damaged entries out of an answer that has just come, so that they cost nobody the rest of a list. Lists
 * come alone, or by name beside others, like the two halves of a thread.
 */
export function leaveOutDamaged(answer: unknown): void {
  if (Array.isArray(answer)) cleanList(answer);
  else if (isRecord(answer)) {
    for (const member of Object.values(answer)) if (Array.isArray(member)) cleanList(member);
  }
}
