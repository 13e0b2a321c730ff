import { useEffect, useState } from "react";
import { TrustScoreFilter } from "../../feeds/tabs/TrustScoreFilter.tsx";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useUserTrust } from "../../providers/contexts/UserTrustContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { TrustScoreFilterId } from "../../services/constants/policies.ts";
import type { DmConversation } from "../../services/database/records.ts";
import { toDm } from "../../services/links.ts";
import { isMobileDevice } from "../../services/util/device.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import { fireAndForget } from "../../services/util/fireAndForget.ts";
import { runWhenIdle } from "../../services/util/runWhenIdle.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { LoadingBar } from "../../ui/LoadingBar.tsx";
import { PullToRefresh } from "../../ui/lists/PullToRefresh.tsx";
import { RefreshButton } from "../../ui/navigation/RefreshButton.tsx";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { Tabs } from "../../ui/navigation/Tabs.tsx";
import { dmService } from "../services.ts";
import { ConversationList, ConversationSkeletons, type ConversationTab } from "./ConversationList.tsx";
import { DeleteConversationDialog } from "./DeleteConversationDialog.tsx";
import { useConversations, useEngineLoading } from "./useConversations.ts";
import { useTrustedPeers } from "./useTrustedPeers.ts";
import "./MessagesPage.css";

/** The account's conversations: those that it has written in, and the requests of others. */
export function MessagesPage() {
  const t = useMessages();
  const { push } = useSecondaryPage();
  const { mutePubkeySet } = useMuteList();
  const { getMinTrustScore } = useUserTrust();
  const { conversations, status, isUnanswered, reload, deleteConversation } = useConversations();
  const isFetching = useEngineLoading();
  const trustedPeers = useTrustedPeers(conversations, getMinTrustScore(TrustScoreFilterId.DM));
  const [tab, setTab] = useState<ConversationTab>("messages");
  const [toDelete, setToDelete] = useState<DmConversation | null>(null);
  const [isFilterOpen, setIsFilterOpen] = useState(false);
  const [isPullable, setIsPullable] = useState(true);
  const [isMobile] = useState(isMobileDevice);

  const heard = conversations.filter((conversation) => !mutePubkeySet.has(conversation.pubkey));
  const lists: Record<ConversationTab, DmConversation[]> = {
    messages: heard.filter(({ hasReplied }) => hasReplied),
    requests: heard.filter(
      (conversation) =>
        !conversation.hasReplied && (trustedPeers === null || trustedPeers.has(conversation.pubkey)),
    ),
  };
  const hasUnread = (list: DmConversation[]) => list.some(({ unreadCount }) => unreadCount > 0);

  useEffect(() => {
    // Somebody will open a conversation next.
    runWhenIdle(() => fireAndForget(() => fetchCode(() => import("../conversation/DmConversationPage.tsx"))));
  }, []);

  function handleDelete() {
    if (toDelete) void deleteConversation(toDelete);
    setToDelete(null);
  }

  const isLoading = status === "loading" || (isFetching && lists[tab].length === 0 && status !== "error");
  return (
    <>
      <Tabs
        tabs={[
          { value: "messages", label: "Messages", dot: hasUnread(lists.messages) },
          { value: "requests", label: "Requests", dot: hasUnread(lists.requests) },
        ]}
        value={tab}
        onTabChange={setTab}
        active={isFilterOpen}
        options={
          <>
            {!isMobile && <RefreshButton loading={isFetching} onClick={dmService.reinit} />}
            {tab === "requests" && (
              <TrustScoreFilter filterId={TrustScoreFilterId.DM} onOpenChange={setIsFilterOpen} />
            )}
          </>
        }
      />
      {(isFetching || status === "loading") && <LoadingBar className="messages-loading" />}
      <PullToRefresh onRefresh={dmService.reinit} isPullable={isPullable}>
        {isLoading ? (
          <ConversationSkeletons />
        ) : status === "error" ? (
          <div className="messages-failure" role="alert">
            <p>{t("Try again later or check your connection")}</p>
            <Button variant="secondary" onClick={reload}>
              {t("Retry")}
            </Button>
          </div>
        ) : (
          <ConversationList
            conversations={lists[tab]}
            tab={tab}
            isUnanswered={isUnanswered}
            onConversationClick={(conversation) => push(toDm(conversation.pubkey))}
            onDelete={setToDelete}
            onSwipeStateChange={setIsPullable}
          />
        )}
      </PullToRefresh>
      <DeleteConversationDialog
        open={toDelete !== null}
        setOpen={(isOpen) => !isOpen && setToDelete(null)}
        onConfirm={handleDelete}
      />
    </>
  );
}
