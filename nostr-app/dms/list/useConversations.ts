import { useCallback, useEffect, useMemo, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import type { DmConversation } from "../../services/database/records.ts";
import { LatestRun } from "../../services/util/latestRun.ts";
import { dmService } from "../services.ts";

interface ConversationList {
  owner: unknown;
  status: "loading" | "default" | "error";
  conversations: DmConversation[];
  /** There may be more that no relay could tell of. */
  isUnanswered?: boolean;
}

const NONE: DmConversation[] = [];

/** The account's conversations, the one with the newest message first. */
export function useConversations() {
  const { account, pubkey } = useNostr();
  const [list, setList] = useState<ConversationList>({ owner: null, status: "loading", conversations: NONE });
  const [runs] = useState(() => new LatestRun());
  /** The keys of those that are being deleted. */
  const [hidden, setHidden] = useState<ReadonlySet<string>>(new Set());

  const reload = useCallback(async () => {
    if (!pubkey) return;
    try {
      const conversations = await runs.run(() => dmService.getConversations(pubkey));
      if (!conversations) return;
      const isUnanswered = dmService.getIsUnanswered();
      setList({ owner: account, status: "default", conversations, isUnanswered });
    } catch (error) {
      console.error("Failed to load conversations:", error);
      setList((shown) =>
        shown.owner === account && shown.conversations.length > 0
          ? shown
          : { owner: account, status: "error", conversations: NONE },
      );
    }
  }, [account, pubkey, runs]);
  // After a wait somebody else may have logged in.
  const getReload = useLatest(reload);

  useEffect(() => {
    void reload();
    const stop = dmService.onDataChanged(reload);
    return () => {
      stop();
      // What is still being read belongs to the account before.
      void runs.run(async () => {});
    };
  }, [reload, runs]);

  const isOwn = list.owner === account;
  const conversations = useMemo(
    () => list.conversations.filter(({ key }) => !hidden.has(key)),
    [list.conversations, hidden],
  );
  return {
    status: isOwn ? list.status : "loading",
    conversations: isOwn ? conversations : NONE,
    isUnanswered: isOwn && list.isUnanswered === true,
    reload,

    /** It leaves the list at once, and comes back when it could not be deleted. */
    async deleteConversation({ key, pubkey: peer }: DmConversation): Promise<void> {
      if (!pubkey) return;
      setHidden((keys) => new Set(keys).add(key));
      try {
        await dmService.deleteConversation(pubkey, peer);
      } catch (error) {
        console.error("Failed to delete conversation:", error);
      }
      await getReload()();
      setHidden((keys) => new Set([...keys].filter((other) => other !== key)));
    },
  };
}

/** Whether the engine is fetching what the relays hold. */
export function useEngineLoading(): boolean {
  const { account } = useNostr();
  const [isLoading, setIsLoading] = useState(dmService.getIsLoading);
  useEffect(() => {
    if (!account) return;
    setIsLoading(dmService.getIsLoading());
    return dmService.onLoadingChanged(setIsLoading);
  }, [account]);
  return isLoading;
}
