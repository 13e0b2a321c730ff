/*
 * Shows the answers to a note or to external content, each with the tree of its own answers below
 * it. A subscription fills the thread, a filtering hook yields the replies that may be seen, and
 * the infinite scroll shows them in steps and asks the thread service for older ones. Loading and
 * failure can each come from the subscription or from the scrolling, so the foot of the list
 * weighs both: failure first, then waiting, then the closing text.
 */
import type { NostrEvent } from "nostr-tools/core";
import { useEffect, useEffectEvent, useRef } from "react";
import { AvatarSkeleton } from "../../../accounts/people/AvatarSkeleton.tsx";
import { useStuff } from "../../../notes/stats/useStuffStats.ts";
import { useContentPolicy } from "../../../providers/contexts/ContentPolicyContext.ts";
import { useFilteredReplies } from "../../../providers/hooks/useFilteredReplies.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { getEventKey } from "../../../services/events/coordinates.ts";
import { threadService } from "../../../services/singletons.ts";
import type { Stuff } from "../../../services/threads/stuff.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { LoadingBar } from "../../../ui/LoadingBar.tsx";
import { ListEntry } from "../../../ui/lists/ListEntry.tsx";
import { useInfiniteScroll } from "../../../ui/lists/useInfiniteScroll.ts";
import { useKeepShown } from "../../../ui/lists/useKeepShown.ts";
import { Skeleton } from "../../../ui/Skeleton.tsx";
import { REPLY_FETCH_LIMIT, useThreadSubscription } from "../useThreadSubscription.ts";
import { SubReplies } from "./SubReplies.tsx";
import { ThreadedReply } from "./ThreadedReply.tsx";
import "../../../ui/lists/listEnd.css";
import "./replies.css";

const REPLY_SHOW_STEP = 10;

interface ReplyListProps {
  stuff: Stuff;
  /** Who began the thread. */
  opPubkey?: string | undefined;
}

/** What people answer to something, the newest first, and below each answer what it has led to. */
export function ReplyList({ stuff, opPubkey }: ReplyListProps) {
  const t = useMessages();
  const { autoLoadProfilePicture } = useContentPolicy();
  const { stuffKey } = useStuff(stuff);
  const { state, retry } = useThreadSubscription(stuff);
  const { replies, isLoading } = useFilteredReplies(stuffKey);
  // Wider than the `isStarting` that each item gets: that one covers only the subscription, this
  // one the filtering too.
  const isStarting = state === "loading" || isLoading;
  // A failed subscription also counts as initial loading here. The reader still sees the error,
  // since `hasFailed` is tested before the placeholder.
  const list = useInfiniteScroll({
    items: replies,
    showCount: REPLY_SHOW_STEP,
    initialLoading: isStarting || state === "error",
    onLoadMore: () => threadService.loadMore(stuff, REPLY_FETCH_LIMIT),
  });
  const section = useRef<HTMLElement>(null);
  useKeepShown(section, replies, list, getEventKey);
  // As an effect event it reads the latest `list` and `stuff` without being a dependency, so the
  // effect below runs for new replies and not for each change of the scroll state. `hasMore` is
  // only ever raised here, never lowered.
  const lookForMore = useEffectEvent(async () => {
    if (!list.hasMore && (await threadService.hasMore(stuff))) list.setHasMore(true);
  });
  useEffect(() => {
    // A relay that was away, or late, sends only the newest.
    if (replies.length > 0) void lookForMore();
  }, [replies]);
  // Either the subscription or a later page can fail, and the button repeats the one that did. If
  // both have, the subscription goes first.
  const hasFailed = state === "error" || list.failed;

  return (
    <section
      ref={section}
      className="reply-list"
      aria-label={t("Replies")}
      data-plain={!autoLoadProfilePicture || undefined}
    >
      {(isStarting || list.loading) && <LoadingBar className="reply-list-bar" />}
      {list.visibleItems.map((reply) => (
        <ListEntry key={getEventKey(reply)} name={getEventKey(reply)}>
          <ReplyTreeItem event={reply} opPubkey={opPubkey} isStarting={state === "loading"} />
        </ListEntry>
      ))}
      <div ref={list.bottomRef} />
      {hasFailed ? (
        <div className="list-end" role="alert">
          <p>{t("Try again later or check your connection")}</p>
          <Button variant="secondary" onClick={state === "error" ? retry : list.retryLoadMore}>
            {t("Retry")}
          </Button>
        </div>
      ) : isStarting || list.shouldShowLoadingIndicator ? (
        <ReplySkeleton />
      ) : (
        <p className="list-end">{t(replies.length > 0 ? "no more replies" : "no replies")}</p>
      )}
    </section>
  );
}

interface ReplyTreeItemProps {
  event: NostrEvent;
  opPubkey: string | undefined;
  isStarting: boolean;
}

/**
 * `thread` carries `opPubkey` and `isStarting` on to the nested answers. The top reply gets no
 * `parentCode`, because what it answers is the subject of the whole list.
 */
const ReplyTreeItem = ({ event, ...thread }: ReplyTreeItemProps) => (
  <div className="reply-tree">
    <ThreadedReply event={event} opPubkey={thread.opPubkey} />
    <SubReplies parentKey={getEventKey(event)} {...thread} />
  </div>
);

const ReplySkeleton = () => (
  <div className="reply reply-skeleton">
    <AvatarSkeleton size="medium" />
    <div className="reply-column">
      <Skeleton className="reply-skeleton-name" />
      <Skeleton />
      <Skeleton />
    </div>
  </div>
);
