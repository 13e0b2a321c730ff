import { MastoTimeoutError, type mastodon } from "masto";
import { type ApiClient, clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { takeHomePage } from "../../core/start/earlyHomePage.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { markFollowedTags } from "./markFollowedTags.ts";

export const CHECK_SIZE = 5;
const TAGS_DELAY_MS = 100;

type Post = mastodon.v1.Status;

export const byTime = (a: StoredStatus, b: StoredStatus) => Date.parse(b.createdAt) - Date.parse(a.createdAt);

/** What some servers want to hear before they send boosts */
export const getBoostParams = (): { includeReblogs?: boolean } =>
  supportsFeature("@pixelfed/home-include-reblogs") ? { includeReblogs: true } : {};

/** The newest posts, if they were asked for before anybody knew what this server wants to hear and it wants nothing. */
export const takeEarlyPage = (client: ApiClient): ReturnType<typeof takeHomePage> =>
  getBoostParams().includeReblogs ? undefined : takeHomePage(client);

/** Asks anew when the early question has failed, unless the server has let all of its time pass: that is said at once. */
export const askAgain =
  <Answer>(ask: () => Answer) =>
  (error: unknown): Answer => {
    if (error instanceof MastoTimeoutError) throw error;
    return ask();
  };

/** Stores a page of the home timeline, so that its rows can be drawn. */
export function keepHomePage(posts: readonly Post[]): void {
  const { instance } = clientApi();
  // Drawn in the next step, so they must be there.
  for (const post of posts) saveStatus(post, instance, { sync: true });
  setTimeout(() => void markFollowedTags(posts, instance).catch(() => {}), TAGS_DELAY_MS);
}
