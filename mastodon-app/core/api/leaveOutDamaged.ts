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

const isPost = (entry: unknown): entry is Record<string, unknown> =>
  isRecord(entry) && "visibility" in entry && "content" in entry;

/** A post without an author can't be shown, answered or filtered, nor can its boost. */
const isOrphan = (entry: unknown) =>
  isPost(entry) && !(hasAuthor(entry) && (!isRecord(entry.reblog) || hasAuthor(entry.reblog)));

/** Tells which posts have stood in a list before: some servers repeat them. */
function createRepeatCheck(): (entry: unknown) => boolean {
  const seen = new Set<unknown>();
  return (entry) => {
    if (!isPost(entry)) return false;
    const isRepeated = seen.has(entry.id);
    seen.add(entry.id);
    return isRepeated;
  };
}

/** Notifications and conversations stay without the post that they tell of. */
function dropOrphan(entry: unknown): void {
  if (!isRecord(entry)) return;
  for (const name of ["status", "lastStatus"]) if (isOrphan(entry[name])) entry[name] = null;
}

/** The entries of a list are of one kind, so that most of them show what the others lack. */
function cleanList(list: unknown[]): void {
  for (const entry of list) dropOrphan(entry);
  const vital = VITAL.filter(([name, isWhole]) => {
    const whole = list.filter((entry) => isRecord(entry) && isWhole(entry[name]));
    return whole.length * 2 > list.length;
  });
  const isDamaged = (entry: unknown) =>
    entry === null ||
    isOrphan(entry) ||
    vital.some(([name, isWhole]) => !isRecord(entry) || !isWhole(entry[name]));
  const isRepeated = createRepeatCheck();
  const whole = list.filter((entry) => !isDamaged(entry) && !isRepeated(entry));
  if (whole.length < list.length) list.splice(0, list.length, ...whole);
}

/**
 * Takes single damaged entries out of an answer that has just come, so that they cost nobody the rest of a list, and posts
 * that a server repeats. Lists come alone, or by name beside others, like the two halves of a thread.
 */
export function leaveOutDamaged(answer: unknown): void {
  if (Array.isArray(answer)) cleanList(answer);
  else if (isRecord(answer)) {
    for (const member of Object.values(answer)) if (Array.isArray(member)) cleanList(member);
  }
}
