import type { mastodon } from "masto";
import type { StoredStatus } from "../../core/state/states.ts";

/** The post as it was in one version, which leaves out a poll that it didn't have. */
export const showVersion = (post: StoredStatus, version: mastodon.v1.StatusEdit): StoredStatus =>
  ({ ...post, poll: null, ...version }) as StoredStatus;
