/*
 * Shows the messages between the account and one other person in a scroller whose zero point is at
 * the bottom. A feed supplies pages, reactions and pending messages; scrolling tells the feed
 * whether the reader is away from the newest message and asks it for older pages near the top.
 * Pending messages wait behind a button until the reader goes down. Jumps to a message come from
 * quotes in the list or from the parent, and set a mark that passes through the page to its
 * bubble. The outer component mounts the list anew with each login.
 */
import { ArrowDown } from "lucide-react";
import {
  type KeyboardEvent,
  memo,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { EventErrorBoundary } from "../../notes/contentPreview/EventErrorBoundary.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { toast } from "../../providers/toast.ts";
import type { DmMessage } from "../../services/database/records.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { listenMinutes } from "../../services/util/minutes.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { ListEntry } from "../../ui/lists/ListEntry.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { useEngineLoading } from "../list/useConversations.ts";
import { moveFocus } from "../moveFocus.ts";
import { dmService } from "../services.ts";
import { DmMessageBubble } from "./DmMessageBubble.tsx";
import { formatDmTime } from "./formatDmTime.ts";
import type { MessageFeed, MessageFeedState, MessagePage } from "./messageFeed.ts";
import { groupMessages } from "./messageGroups.ts";
import { useMessageFeed } from "./useMessageFeed.ts";
import "./DmMessageList.css";

const NEAR_BOTTOM_PX = 100;
/**
 * Loading starts this far before the top, so that older messages can be there before the reader
 * reaches the end.
 */
const NEAR_TOP_PX = 300;
const MAX_COUNT = 99;
const HIGHLIGHTED_MS = 1500;
/**
 * Counted from the start of the jump, as is HIGHLIGHTED_MS: the mark is "highlighted" until 1500
 * ms, then "raised" for the 500 ms that remain. It must stay the larger of the two.
 */
const RAISED_MS = 2000;

/** A wish to see a message. Each is a new object, so that the same message can be wished for again. */
export interface ScrollToMessageRequest {
  id: string;
  nonce: number;
}

interface DmMessageListProps {
  otherPubkey: string;
  onReply: (message: DmMessage) => void;
  scrollToMessageRequest: ScrollToMessageRequest | null;
}

/** The messages of a conversation. It opens at the newest, and loads older ones as the user scrolls up. */
export function DmMessageList(props: DmMessageListProps) {
  const { pubkey, account } = useNostr();
  const [login, setLogin] = useState({ account, count: 0 });
  // Setting state during render makes React render this component again at once, before its
  // children. The comparison is by identity: a new account object with the same public key raises
  // the count from 0 to 1, and the key below changes with it.
  if (login.account !== account) setLogin({ account, count: login.count + 1 });
  if (!pubkey) return <ListLoading />;
  // With each login the engine forgets who listens, also when the account is the same.
  const key = `${login.count} ${pubkey} ${props.otherPubkey}`;
  return <AccountMessageList key={key} {...props} accountPubkey={pubkey} />;
}

const ListLoading = () => (
  <div className="dm-list-state" aria-busy>
    <Spinner />
  </div>
);

function EmptyList() {
  const t = useMessages();
  // Old messages may be on their way.
  if (useEngineLoading()) return <ListLoading />;
  // An empty list can mean two things, so the text tells a conversation without messages from
  // relays that gave no answer.
  const text = dmService.getIsUnanswered() ? "No relay answered" : "No messages yet. Send one!";
  return <div className="dm-list-state">{t(text)}</div>;
}

/** Two frames later what was added has its place. */
function afterLayout(run: () => void): void {
  // The first callback runs before the next frame is painted, the second one a frame later, when
  // the layout of the added elements has been done.
  requestAnimationFrame(() => requestAnimationFrame(run));
}

function AccountMessageList(props: DmMessageListProps & { accountPubkey: string }) {
  const { accountPubkey, otherPubkey, onReply, scrollToMessageRequest } = props;
  const t = useMessages();
  const scroller = useRef<HTMLDivElement>(null);
  const [isAway, setIsAway] = useState(false);
  /** The newest message lies at 0, older ones above have negative places. */
  const scrollToBottom = useCallback(
    () => afterLayout(() => scroller.current?.scrollTo({ top: 0, behavior: "smooth" })),
    [],
  );
  // The feed is given scrollToBottom as a callback. Its identity never changes, because it reads
  // the scroller from the ref only when it runs.
  const { feed, state } = useMessageFeed(accountPubkey, otherPubkey, scrollToBottom);
  const { status, pages, reactions, pending, isLoadingMore } = state;
  const { mark, jumpTo } = useJump(scroller, feed);

  // Runs on each scroll and after each change of the pages. It brings the component and the feed
  // up to date on whether the reader is away, and loads more when the top is near.
  const look = useCallback(() => {
    const element = scroller.current;
    // A covered page has no size.
    if (!element || element.clientHeight === 0) return;
    const { scrollTop, scrollHeight, clientHeight } = element;
    // scrollTop is zero or negative here. Scrolled up by 250 pixels it is -250, and 250 >= 100
    // counts as away; at -40 the reader still counts as being at the bottom.
    const isNowAway = -scrollTop >= NEAR_BOTTOM_PX;
    setIsAway(isNowAway);
    feed.setAway(isNowAway);
    // What is left above the window: with a height of 5000, a window of 800 and a scrollTop of
    // -4000 it is 200, less than 300, so older messages are requested.
    if (scrollHeight - clientHeight + scrollTop < NEAR_TOP_PX) void feed.loadOlder();
  }, [feed]);

  // A list that doesn't fill the window never scrolls.
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each page that was laid out
  useEffect(look, [look, pages]);

  useEffect(() => {
    if (scrollToMessageRequest) jumpTo(scrollToMessageRequest.id);
  }, [scrollToMessageRequest, jumpTo]);

  const handleReact = useCallback(
    async (messageId: string, emoji: string | EmojiInfo) => {
      // The failure text below is looked up without the hook's t, so this callback depends on the
      // two keys alone and memoized pages aren't rendered again because of it.
      const [content, tag] = describeReaction(emoji);
      try {
        await dmService.sendReaction(accountPubkey, otherPubkey, messageId, content, tag);
      } catch (error) {
        console.error("Failed to send reaction:", error);
        toast.error(lookupMessage("Failed to send message"));
      }
    },
    [accountPubkey, otherPubkey],
  );

  function handleDown() {
    // The pending messages must join the list first. The scroll waits for two frames, and so ends
    // at the newest of them rather than at the one that was last before.
    feed.showPending();
    scrollToBottom();
    setIsAway(false);
  }

  function handleKeyDown(event: KeyboardEvent<HTMLElement>) {
    const messages = event.currentTarget.querySelectorAll<HTMLElement>("[data-message]");
    // Keys pressed in something inside a message, such as a reaction chip or a quote, are left
    // alone. Only the scroller itself and the message elements take part in moving the focus.
    const isOnList =
      event.target === event.currentTarget || [...messages].some((one) => one === event.target);
    if (isOnList) moveFocus(event, messages);
  }

  if (status === "loading") return <ListLoading />;
  if (status === "error") {
    return (
      <div className="dm-list-state" role="alert">
        <p>{t("Try again later or check your connection")}</p>
        <Button variant="secondary" onClick={feed.readNewest}>
          {t("Retry")}
        </Button>
      </div>
    );
  }
  // Pending messages alone are enough to show the list, or the button that brings them in would be
  // missing.
  if (pages.length === 0 && pending.length === 0) {
    return <EmptyList />;
  }
  return (
    <div className="dm-list">
      <div
        ref={scroller}
        className="dm-list-scroller"
        role="log"
        // Further up only old messages join the list: nobody wants to hear all of them at once.
        aria-live={isAway ? "off" : "polite"}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys scroll it, and go from message to message
        tabIndex={0}
        onScroll={look}
        onKeyDown={handleKeyDown}
      >
        <div className="dm-list-content">
          {isLoadingMore && (
            <div className="dm-list-more">
              <Spinner />
            </div>
          )}
          {pages.map((page) => (
            <div key={page.key} data-page={page.key}>
              {/* What joins the newest page has its height before the way down begins, or that would end above it. */}
              <ListEntry isKept={page === pages.at(-1)}>
                <PageOfMessages
                  page={page}
                  reactions={reactions}
                  accountPubkey={accountPubkey}
                  mark={mark && page.messages.some(({ id }) => id === mark.id) ? mark : undefined}
                  onReply={onReply}
                  onReact={handleReact}
                  onScrollToMessage={jumpTo}
                />
              </ListEntry>
            </div>
          ))}
        </div>
      </div>
      {pending.length > 0 ? (
        <Button className="dm-list-new" onClick={handleDown}>
          <ArrowDown aria-hidden />
          {t("{{n}} new messages", { n: pending.length > MAX_COUNT ? `${MAX_COUNT}+` : pending.length })}
        </Button>
      ) : (
        isAway && (
          <Button
            variant="outline"
            size="icon"
            className="dm-list-down"
            aria-label={t("Scroll to bottom")}
            onClick={handleDown}
          >
            <ArrowDown aria-hidden />
          </Button>
        )
      )}
    </div>
  );
}

/**
 * A plain emoji is the content by itself. A custom one with the shortcode goat gives ":goat:" and
 * the tag ["emoji", "goat", url], with the set's address as a fourth element if there is one.
 */
function describeReaction(emoji: string | EmojiInfo): [content: string, tag?: string[]] {
  if (typeof emoji === "string") return [emoji];
  const { shortcode, url, setAddress } = emoji;
  return [`:${shortcode}:`, ["emoji", shortcode, url, ...(setAddress ? [setAddress] : [])]];
}

interface Mark {
  id: string;
  name: "highlighted" | "raised";
}

/** Brings a message that is loaded into the middle, and marks it for a moment. */
function useJump(scroller: { current: HTMLElement | null }, feed: MessageFeed) {
  const [mark, setMark] = useState<Mark>();
  const timers = useRef<ReturnType<typeof setTimeout>[]>([]);
  const stop = useCallback(() => {
    for (const timer of timers.current) clearTimeout(timer);
    timers.current = [];
  }, []);
  // Clears the timers when the list goes away, so that none of them sets state afterwards.
  useEffect(() => stop, [stop]);

  const jumpTo = useCallback(
    (id: string) => {
      // Ids and page keys go through CSS.escape, since they stand inside a quoted attribute
      // selector.
      const find = (name: string, value = "") =>
        scroller.current?.querySelector(`[data-${name}="${CSS.escape(value)}"]`);
      const show = () => {
        const message = find("message", id);
        if (!message) return;
        message.scrollIntoView({ block: "center", behavior: "smooth" });
        // Ends the timers of an earlier jump. Without this, a jump to A followed by one to B after
        // 1000 ms would lose B's mark after another 1000 ms instead of 2000.
        stop();
        setMark({ id, name: "highlighted" });
        timers.current = [
          setTimeout(() => setMark({ id, name: "raised" }), HIGHLIGHTED_MS),
          setTimeout(() => setMark(undefined), RAISED_MS),
        ];
      };
      if (find("message", id)) return show();
      // Far out of view a page is only a box with the height of its messages.
      const page = feed.get().pages.find(({ messages }) => messages.some((message) => message.id === id));
      // A message that isn't on a loaded page can't be jumped to; the click then does nothing, and
      // no older pages are fetched for it.
      if (!page) return;
      // First the page's box is brought into view without a smooth scroll, so that its messages
      // get rendered. Only then can show find the message, which is why it waits for four frames;
      // if the message is still absent, show gives up quietly.
      find("page", page.key)?.scrollIntoView({ block: "center" });
      afterLayout(() => afterLayout(show));
    },
    [scroller, feed, stop],
  );
  return { mark, jumpTo };
}

function GroupTime({ createdAt }: { createdAt: number }) {
  const t = useMessages();
  // The text is worked out anew with each tick of the minutes, but React renders again only if the
  // string has changed.
  const text = useSyncExternalStore(listenMinutes, () => formatDmTime(createdAt, t));
  return <time className="dm-group-time">{text}</time>;
}

interface PageOfMessagesProps {
  page: MessagePage;
  reactions: MessageFeedState["reactions"];
  accountPubkey: string;
  /**
   * Set only for the page that holds the marked message. The other pages keep undefined, and a
   * jump doesn't render them again.
   */
  mark: Mark | undefined;
  onReply: (message: DmMessage) => void;
  onReact: (messageId: string, emoji: string | EmojiInfo) => void;
  onScrollToMessage: (id: string) => void;
}

const PageOfMessages = memo(function PageOfMessages(props: PageOfMessagesProps) {
  const { page, reactions, accountPubkey, mark, ...actions } = props;
  // Depends on the page object as a whole, so a page whose messages change has to arrive as a new
  // object. page.previous lets the grouping take account of what came before this page.
  const groups = useMemo(
    () => groupMessages(page.messages, accountPubkey, page.previous),
    [page, accountPubkey],
  );
  return groups.map(({ isOwn, showTime, timeCreatedAt, items }) => (
    <div key={items[0]?.id} className="dm-group" data-own={isOwn || undefined}>
      {showTime && <GroupTime createdAt={timeCreatedAt} />}
      <div className="dm-group-messages">
        {items.map((message) => (
          <EventErrorBoundary key={message.id} event={message.decryptedRumor}>
            <DmMessageBubble
              message={message}
              isOwn={isOwn}
              isLastInGroup={message === items.at(-1)}
              reactions={reactions.get(message.id)}
              currentUserPubkey={accountPubkey}
              mark={mark?.id === message.id ? mark.name : undefined}
              {...actions}
            />
          </EventErrorBoundary>
        ))}
      </div>
    </div>
  ));
});
