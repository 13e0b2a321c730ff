import type { mastodon } from "masto";
import type { ShownAccount } from "../../core/state/sheetRequests.ts";

/** Whether everything is there that a profile shows. */
export const isWholeAccount = (account: ShownAccount): account is mastodon.v1.Account =>
  typeof account.note === "string" &&
  typeof account.url === "string" &&
  typeof account.username === "string" &&
  typeof account.followersCount === "number";
