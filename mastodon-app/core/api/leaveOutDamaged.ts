import { isRecord } from "../util/isRecord.ts";

const isText = (value: unknown) => typeof value === "string";

/** Members that no entry lacks in a list where others have them, and that nothing can be drawn without. */
const VITAL: [name: string, isWhole: (value: unknown) => boolean][] = [
  ["id", (id) => isText(id) || typeof id === "number"],
  ["acct", isText],
  ["username", isText],
  // Some servers send null for a boost, or a picture without words.
  ["content", (content) => isText(content) || content === null],
  ["createdAt", isText],
  ["title", isText],
  ["name", isText],
  ["type", isText],
  ["context", Array.isArray],
  ["keywords", Array.isArray],
  ["sampleAccountIds", Array.isArray],
  ["params", isRecord],
];

const hasAuthor = ({ account }: Record<string, unknown>) =>
  isRecord(account) && typeof account.id === "string";

/** A post without an author can't be shown, answered or filtered. */
const isOrphan = (entry: unknown) =>
  isRecord(entry) && "visibility" in entry && "content" in entry && !hasAuthor(entry);

/** The entries of a list are of one kind, so that most of them show what the others lack. */
function cleanList(list: unknown[]): void {
  const vital = VITAL.filter(([name, isWhole]) => {
    const whole = list.filter((entry) => isRecord(entry) && isWhole(entry[name]));
    return whole.length * 2 > list.length;
  });
  const isDamaged = (entry: unknown) =>
    entry === null ||
    isOrphan(entry) ||
    vital.some(([name, isWhole]) => !isRecord(entry) || !isWhole(entry[name]));
  if (list.some(isDamaged)) list.splice(0, list.length, ...list.filter((entry) => !isDamaged(entry)));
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
