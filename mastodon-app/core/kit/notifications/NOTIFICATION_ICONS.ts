import type { IconName } from "../icons/ICONS.ts";

/** By notification type; one that isn't here is drawn as "notification". */
export const NOTIFICATION_ICONS: Readonly<Record<string, IconName | undefined>> = {
  mention: "comment",
  status: "notification",
  reblog: "rocket",
  follow: "follow",
  follow_request: "follow-add",
  favourite: "heart",
  poll: "poll",
  update: "pencil",
  "admin.sign_up": "account-edit",
  "admin.report": "account-warning",
  severed_relationships: "heart-break",
  moderation_warning: "alert",
  emoji_reaction: "emoji2",
  reaction: "emoji2",
  "pleroma:emoji_reaction": "emoji2",
  annual_report: "celebrate",
  quote: "quote",
  quoted_update: "pencil",
  added_to_collection: "collections",
  collection_update: "collections",
};
