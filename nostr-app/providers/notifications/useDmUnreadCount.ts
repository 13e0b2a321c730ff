import { useEffect, useState } from "react";
import { TrustScoreFilterId } from "../../services/constants/policies.ts";
import type { DmConversation } from "../../services/database/records.ts";
import { LatestRun } from "../../services/util/latestRun.ts";
import { useMuteList } from "../contexts/MuteListContext.ts";
import { useNostr } from "../contexts/NostrContext.ts";
import { useUserTrust } from "../contexts/UserTrustContext.ts";

/** Of the service for private messages. */
interface ConversationSource {
  getConversations: (accountPubkey: string) => Promise<DmConversation[]>;
  /** Returns what ends the listening. */
  onDataChanged: (listener: () => void) => () => void;
}

let source: ConversationSource = { getConversations: async () => [], onDataChanged: () => () => {} };

/** The service for private messages hands itself in when it is made. */
export function provideConversations(next: ConversationSource): void {
  source = next;
}

interface UnreadRules {
  mutePubkeySet: Set<string>;
  minScore: number;
  meetsMinTrustScore: (pubkey: string, minScore: number) => Promise<boolean>;
}

/** Requests of strangers don't count, nor do muted people. Whom the account has answered is no stranger. */
async function countUnread(conversations: DmConversation[], rules: UnreadRules): Promise<number> {
  const { mutePubkeySet, minScore, meetsMinTrustScore } = rules;
  let count = 0;
  for (const { pubkey, unreadCount, hasReplied } of conversations) {
    if (unreadCount <= 0 || mutePubkeySet.has(pubkey)) continue;
    if (hasReplied || minScore <= 0 || (await meetsMinTrustScore(pubkey, minScore))) count += unreadCount;
  }
  return count;
}

/** How many private messages the account has not read yet. */
export function useDmUnreadCount(): { hasUnread: boolean; unreadCount: number } {
  const { pubkey } = useNostr();
  const { mutePubkeySet } = useMuteList();
  const { getMinTrustScore, meetsMinTrustScore } = useUserTrust();
  const minScore = getMinTrustScore(TrustScoreFilterId.DM);
  const [latest, setLatest] = useState({ pubkey, count: 0 });

  useEffect(() => {
    if (!pubkey) return;
    const runs = new LatestRun();
    let isCurrent = true;
    async function refresh(account: string) {
      try {
        const rules = { mutePubkeySet, minScore, meetsMinTrustScore };
        const count = await runs.run(async () => countUnread(await source.getConversations(account), rules));
        if (isCurrent && count !== undefined) setLatest({ pubkey: account, count });
      } catch (error) {
        // The last count stays.
        console.error("Failed to count unread messages:", error);
      }
    }
    void refresh(pubkey);
    const stop = source.onDataChanged(() => refresh(pubkey));
    return () => {
      isCurrent = false;
      stop();
    };
  }, [pubkey, mutePubkeySet, minScore, meetsMinTrustScore]);

  const unreadCount = pubkey && latest.pubkey === pubkey ? latest.count : 0;
  return { hasUnread: unreadCount > 0, unreadCount };
}
