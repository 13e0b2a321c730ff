import type { mastodon } from "masto";
import { subscribeKey } from "valtio/utils";
import { states } from "../state/states.ts";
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

// A post was sent, here or from a window of its own.
subscribeKey(states, "reloadStatusPage", () => fetchRecentOwnPosts.cache.clear());
