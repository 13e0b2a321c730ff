import type { mastodon } from "masto";
import { memoizeAsync } from "../util/memoize.ts";

/** The newest posts of an account, without replies and boosts. */
export const fetchRecentOwnPosts = memoizeAsync(
  async (masto: mastodon.rest.Client, accountID: string): Promise<mastodon.v1.Status[]> => {
    const posts = await masto.v1.accounts
      .$select(accountID)
      .statuses.list({ limit: 3, excludeReplies: true, excludeReblogs: true });
    return posts ?? [];
  },
  { expires: 60_000 },
);
