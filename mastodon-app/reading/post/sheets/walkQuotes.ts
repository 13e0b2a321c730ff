import { clientApi } from "../../../core/api/clients.ts";
import type { StoredStatus } from "../../../core/state/states.ts";
import { getStatus } from "../../../core/state/statuses.ts";
import { wait } from "../../../core/util/wait.ts";

const MAX_FETCHES = 30;
const PAUSE_MS = 500;

/** The post that a post quotes, by its id on the same server. */
export function getQuotedId({ quote }: StoredStatus): string | undefined {
  if (!quote) return undefined;
  if ("quotedStatusId" in quote && quote.quotedStatusId) return quote.quotedStatusId;
  return ("quotedStatus" in quote && quote.quotedStatus?.id) || undefined;
}

/**
 * Follows quotes from post to post and hands each one over. Gives the id to go on with later, nothing at the end: a
 * chain that leads back to a known post has ended too.
 */
export async function walkQuotes(
  startId: string,
  instance: string,
  known: readonly string[],
  onPost: (post: StoredStatus) => void,
  signal: AbortSignal,
): Promise<string | undefined> {
  const seen = new Set(known);
  let id: string | undefined = startId;
  let fetched = 0;
  while (id && !signal.aborted && !seen.has(id)) {
    if (fetched === MAX_FETCHES) return id;
    let post: StoredStatus | undefined = getStatus(id, instance);
    const isStored = Boolean(post);
    if (!post) {
      post = await clientApi({ instance }).masto.v1.statuses.$select(id).fetch();
      fetched++;
    }
    if (signal.aborted) return undefined;
    seen.add(id);
    onPost(post);
    id = getQuotedId(post);
    if (id && !isStored && fetched < MAX_FETCHES) await wait(PAUSE_MS);
  }
  return undefined;
}
