import type { NostrEvent } from "nostr-tools/core";
import { getEventKey } from "../../services/events/coordinates.ts";
import { isMentioningMutedUsers } from "../../services/events/tags.ts";
import type { ThreadMap } from "../../services/threads/threadTree.ts";
import type { EventsById } from "./useFetchEvents.ts";

export interface ReplyFilter {
  /** The reader, who may name anybody. */
  ownPubkey: string | null;
  mutePubkeySet: Set<string>;
  hideContentMentioningMutedUsers: boolean;
  isTrusted: (pubkey: string) => Promise<boolean>;
}

/** The replies that a reader should see. A stranger's reply counts once somebody trusted has answered it. */
export async function filterReplies(
  keys: readonly string[],
  threads: ThreadMap,
  eventsById: EventsById,
  { ownPubkey, mutePubkeySet, hideContentMentioningMutedUsers, isTrusted }: ReplyFilter,
): Promise<NostrEvent[]> {
  const listEvents = (eventKeys: readonly string[] = []) =>
    eventKeys.map((key) => eventsById.get(key)).filter((event) => event !== undefined);

  async function isWorthShowing(reply: NostrEvent): Promise<boolean> {
    if (await isTrusted(reply.pubkey)) return true;
    for (const { pubkey } of listEvents(threads.get(getEventKey(reply)))) {
      if (await isTrusted(pubkey)) return true;
    }
    return false;
  }

  const distinct = new Map(listEvents(keys).map((reply) => [getEventKey(reply), reply]));
  const replies = [...distinct.values()].filter(
    (reply) =>
      !mutePubkeySet.has(reply.pubkey) &&
      (reply.pubkey === ownPubkey ||
        !(hideContentMentioningMutedUsers && isMentioningMutedUsers(reply, mutePubkeySet))),
  );
  const verdicts = await Promise.all(replies.map(isWorthShowing));
  return replies.filter((_, index) => verdicts[index]);
}
