import { isRecord } from "../util/isRecord.ts";

/** Some servers send null for one that is empty. */
const LISTS = [
  "emojiReactions",
  "emojis",
  "fields",
  "history",
  "mediaAttachments",
  "mentions",
  "options",
  "taggedCollections",
  "tags",
];

const COUNTS = ["followersCount", "followingCount", "statusesCount"];

/** Makes one of what servers say in different ways, in whatever they send. */
export function amendRecord(record: Record<string, unknown>): void {
  for (const name of LISTS) if (record[name] === null) record[name] = [];
  // Some servers say only that a post quotes another, or which one; its text has the link.
  if ("quote" in record && !isRecord(record.quote)) record.quote = null;
  if (record.spoilerText === null) record.spoilerText = "";
  // For a list of people, chosen in another client: nobody else may see or share it, either.
  if (record.visibility === "list") record.visibility = "direct";
  // Of some people a server knows only the name. Those with a count are known whole; it may keep others to itself.
  if ("acct" in record && COUNTS.some((name) => name in record)) {
    for (const name of COUNTS) record[name] ??= 0;
    record.note ??= "";
  }
}
