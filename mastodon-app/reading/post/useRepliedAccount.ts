/*
 * Finds the account that a post replies to in what is at hand: its mentions, its own author, then
 * the shared account store. When none of them has it, the hook starts a throttled lookup that
 * writes its answer to that store, under the same key of ID and server that the hook reads.
 */
import type { mastodon } from "masto";
import { useEffect } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { accountKey } from "../../core/state/accountKey.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { serialThrottle } from "../../core/util/serialThrottle.ts";

type Named = Pick<mastodon.v1.Account, "id" | "acct" | "url" | "username"> & Partial<mastodon.v1.Account>;

const lookUp = serialThrottle(async (id: string, instance: string, signal: AbortSignal) => {
  const key = accountKey(id, instance);
  // Several posts can wait for the same account. Once one answer is stored, the lookups after it
  // end here without a request, as do those that were aborted before their turn.
  if (signal.aborted || states.accounts[key]) return;
  try {
    states.accounts[key] = await clientApi({ instance }).masto.v1.accounts.$select(id).fetch();
  } catch {
    // The reply is shown without a name.
  }
}, 1000);

/** Whom a post answers. Somebody whom it doesn't mention is looked up. */
export function useRepliedAccount(
  post: StoredStatus,
  instance: string,
  isInThread = false,
): Named | undefined {
  const { inReplyToAccountId: id, account, mentions } = post;
  const known = useEntry(states.accounts, id ? accountKey(id, instance) : undefined);
  const mention = mentions?.find((one) => one.id === id);
  const isSelf = id === account.id;
  const found = id
    ? mention
      ? { ...mention, displayName: mention.username }
      : isSelf
        ? account
        : known
    : undefined;
  const isWanted = Boolean(id) && !found && !isInThread;

  useEffect(() => {
    if (!id || !isWanted) return;
    const abort = new AbortController();
    lookUp(id, instance, abort.signal);
    // Runs when the post goes or the account turns up, so a lookup still waiting makes no request.
    return () => abort.abort();
  }, [id, instance, isWanted]);
  return found;
}
