/*
 * Turns a post's threadgate into settings that a caller can branch on. Without a record or its
 * allow list everybody may reply, while an empty allow list means nobody; otherwise each entry
 * becomes one rule, in the same order.
 */
import type { ListView, PostView } from "../wire.ts";

export type ThreadgateAllowType = "mention" | "followers" | "following" | "unknown";
export type ThreadgateRule =
  | { type: ThreadgateAllowType }
  | {
      type: "list";
      list: NonNullable<NonNullable<PostView["threadgate"]>["lists"]>[number] | ListView | null;
    };
export type ThreadgateAllowSettings = { type: "everybody" } | { type: "nobody" } | ThreadgateRule[];

const RULE_TYPES: Readonly<Record<string, ThreadgateAllowType>> = {
  "app.bsky.feed.threadgate#mentionRule": "mention",
  "app.bsky.feed.threadgate#followerRule": "followers",
  "app.bsky.feed.threadgate#followingRule": "following",
};

/** Who may reply to the post. */
export function getThreadgateAllowSettings(post: PostView): ThreadgateAllowSettings {
  const { threadgate } = post;
  const record = threadgate?.record as { allow?: { $type?: string; list?: string }[] } | undefined;
  if (!record?.allow) return { type: "everybody" };
  if (record.allow.length === 0) return { type: "nobody" };
  // A list rule whose URI is not among the gate's lists keeps its place with a null list, and an
  // unlisted $type becomes "unknown".
  return record.allow.map((rule) =>
    rule.$type === "app.bsky.feed.threadgate#listRule"
      ? { type: "list", list: threadgate?.lists?.find((list) => list.uri === rule.list) ?? null }
      : { type: RULE_TYPES[rule.$type ?? ""] ?? "unknown" },
  );
}
