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
  "roles",
  "taggedCollections",
  "tags",
];

/** More than any post or account has. The page would stand still over what a stranger's server can make up. */
const MOST_ENTRIES = 500;

/** Short texts that are drawn in many places; some servers bound none of what others tell them. */
const SHORT_TEXTS = ["acct", "authorName", "displayName", "name", "providerName", "title", "username"];
const LONGEST_TEXT = 2000;

/** Both ends stay: the last of a handle is its server. What is no text would take the page with it that draws it. */
function amendTexts(record: Record<string, unknown>, names: readonly string[]): void {
  for (const name of names) {
    const text = record[name];
    if (typeof text === "object") record[name] = null;
    if (typeof text !== "string" || text.length <= LONGEST_TEXT) continue;
    const shortened = `${text.slice(0, LONGEST_TEXT / 2)}…${text.slice(-LONGEST_TEXT / 2)}`;
    // Half an emoji can't be part of an address.
    record[name] = shortened.replace(/\p{Cs}/gu, "");
  }
}

const hasOptions = (poll: unknown) => isRecord(poll) && Array.isArray(poll.options);

const COUNTS = ["followersCount", "followingCount", "statusesCount"];

/** Makes one of what servers say in different ways, in whatever they send. */
export function amendRecord(record: Record<string, unknown>): void {
  for (const name of LISTS) {
    const list = record[name];
    if (list === null) record[name] = [];
    else if (Array.isArray(list) && list.length > MOST_ENTRIES) list.length = MOST_ENTRIES;
  }
  amendTexts(record, SHORT_TEXTS);
  // Of a picture or a server it may well be as long.
  if ("providerName" in record) amendTexts(record, ["description"]);
  // Some servers say only that a post quotes another, or which one; its text has the link.
  if ("quote" in record && !isRecord(record.quote)) record.quote = null;
  // Without its choices it can't be shown, and its post would take the whole thread with it.
  if ("poll" in record && "content" in record && !hasOptions(record.poll)) record.poll = null;
  if (record.spoilerText === null) record.spoilerText = "";
  // For a list of people, chosen in another client: nobody else may see or share it, either.
  if (record.visibility === "list") record.visibility = "direct";
  // Of some people a server knows only the name. Those with a count are known whole; it may keep others to itself.
  if ("acct" in record && COUNTS.some((name) => name in record)) {
    for (const name of COUNTS) record[name] ??= 0;
    record.note ??= "";
  }
}
