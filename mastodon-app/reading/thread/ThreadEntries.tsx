/*
 * Turns the flat entries of a built thread into a list, cut to a limit that the caller holds. Each
 * entry is drawn by its kind: ancestors as links, descendants with their nested replies, and the
 * opened post or a ghost as a plain stop for the keys. A gap marker goes before an entry written
 * at least a month after the one above. Pressing the button at the end asks the caller for a
 * higher limit, and the new value comes back as a prop.
 */
import { type ComponentChildren, Fragment } from "preact";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { StatusView, type StatusViewProps } from "../post/StatusView.tsx";
import { statusRoute } from "../post/statusRoute.ts";
import type { BuiltThread, ThreadEntry } from "./buildThread.ts";
import { NestedReplies } from "./NestedReplies.tsx";
import { clearThreadPageCache, forgetTarget } from "./threadMemory.ts";

/**
 * Serves as the first limit, as the size of each further step, as the cap of the number on the
 * button, and as the count above which nested replies are drawn lazily.
 */
const STEP = 40;
/**
 * With 9 descendants all nested replies start open. With 10 this no longer asks for it.
 */
const OPEN_ALL_BELOW = 10;
const MAX_AVATARS = 5;
const MONTH_MS = 30 * 86_400_000;

/** Whole months of thirty days from one post to the next, when there are any */
function getGapMonths(before: ThreadEntry | undefined, entry: ThreadEntry): number {
  // A missing date, or no entry before this one, parses to NaN, and so does the difference.
  const gapMs = Date.parse(entry.createdAt ?? "") - Date.parse(before?.createdAt ?? "");
  // NaN becomes 0 here, and so does a post older than the one above it. 75 days are 2.5 months and
  // give 2, while 29 days give 0.
  return Math.max(0, Math.trunc(gapMs / MONTH_MS) || 0);
}

/** How much later a post was written than the one above it, when that matters. */
function TimeGap({ months }: { months: number }) {
  // 14 months read as 1 year, and 11 months give 0 years and are named in months. The style value
  // stops growing at 12, so longer gaps look no wider than a year.
  const years = Math.trunc(months / 12);
  return (
    <li class="time-gap" style={{ "--time-gap-range": Math.min(12, months) }}>
      {years > 0
        ? t("{years, plural, one {# year later} other {# years later}}", { years })
        : t("{months, plural, one {# month later} other {# months later}}", { months })}
    </li>
  );
}

/** A place where the keys stop */
const Stop = ({ children }: { children: ComponentChildren }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: j and k stop here
  <div class="status-focus" tabIndex={0}>
    {children}
  </div>
);

/**
 * One shape for all kinds, so that Entry can pass its props on whole. Ancestor and Descendant each
 * take just what they need.
 */
interface EntryProps {
  entry: ThreadEntry;
  instance: string;
  descendantsCount: number;
  isTranslated: boolean;
  onMediaClick: StatusViewProps["onMediaClick"];
}

/**
 * The whole post is a link. A click already handled inside it, as a press on a picture is, arrives
 * with its default prevented and leaves the page cache alone. The reply count is drawn from 2
 * upwards, and a missing count is taken as 0.
 */
function Ancestor({ entry: { id, repliesCount = 0 }, instance, onMediaClick }: EntryProps) {
  return (
    <Link
      class="status-link"
      to={statusRoute(id, instance)}
      onClick={({ defaultPrevented }) => defaultPrevented || clearThreadPageCache(id)}
    >
      <StatusView
        statusID={id}
        instance={instance}
        withinContext
        size="m"
        enableTranslate
        onMediaClick={onMediaClick}
        onStatusLinkClick={forgetTarget}
      />
      {repliesCount > 1 && (
        <span class="replies-link">
          <Icon icon="comment2" alt={t("Replies")} />{" "}
          <span title={String(repliesCount)}>{shortenNumber(repliesCount)}</span>
        </span>
      )}
    </Link>
  );
}

function Descendant({ entry, instance, descendantsCount, onMediaClick }: EntryProps) {
  // Posts with isThread set are drawn larger, and the flag also goes to the nested replies.
  // Between 10 and 40 descendants the replies are neither all opened nor lazily drawn: with 41
  // they become lazy.
  const { id, isThread, replies, weight } = entry;
  return (
    <>
      <Stop>
        <StatusView
          statusID={id}
          instance={instance}
          withinContext
          size={isThread ? "m" : "s"}
          enableTranslate
          showActionsBar
          onMediaClick={onMediaClick}
          onStatusLinkClick={forgetTarget}
        />
      </Stop>
      {replies && (
        <NestedReplies
          replies={replies}
          instance={instance}
          hasParentThread={isThread}
          level={1}
          accWeight={weight}
          openAll={descendantsCount < OPEN_ALL_BELOW}
          lazyRenderReplies={descendantsCount > STEP}
          parentID={id}
          onMediaClick={onMediaClick}
        />
      )}
    </>
  );
}

/**
 * Ancestors and descendants leave early, so what remains is a ghost or the opened post. Only the
 * latter gets isTranslated, which is why a translate request in the address doesn't force the
 * other posts.
 */
function Entry(props: EntryProps) {
  const { entry, instance, isTranslated, onMediaClick } = props;
  // A ghost has no post to look up in the store. The account it answers to is all that its view is
  // given, besides the instance.
  const { id, kind, inReplyToAccountId } = entry;
  if (kind === "ancestor") return <Ancestor {...props} />;
  if (kind === "descendant") return <Descendant {...props} />;
  return (
    <Stop>
      {kind === "ghost" ? (
        <StatusView ghost={{ inReplyToAccountId }} instance={instance} size="m" withinContext />
      ) : (
        <StatusView
          statusID={id}
          instance={instance}
          withinContext
          size="l"
          enableTranslate
          forceTranslate={isTranslated}
          onMediaClick={onMediaClick}
        />
      )}
    </Stop>
  );
}

interface ShowMoreProps {
  rest: readonly ThreadEntry[];
  isLoading: boolean;
  onPress: () => void;
}

/**
 * The slice comes before the check for an account, so fewer than five avatars may show. An author
 * of two waiting posts appears twice. The number is exact up to 40, and 41 reads "40+".
 */
const ShowMore = ({ rest, isLoading, onPress }: ShowMoreProps) => (
  <li class="thread-more">
    <button type="button" class="btn plain block" disabled={isLoading} onClick={onPress}>
      <span class="avatars">
        {rest
          .slice(0, MAX_AVATARS)
          .map(
            ({ id, account }) =>
              account && (
                <Avatar key={id} url={account.avatarStatic || account.avatar} squircle={account.bot} />
              ),
          )}
      </span>
      {t("Show more…")} <small>{rest.length > STEP ? `${STEP}+` : rest.length}</small>
    </button>
  </li>
);

/**
 * The two omitted props are filled in here, the entry for each row and the count from the thread.
 * The others are gathered in common and handed on unchanged.
 */
export interface ThreadEntriesProps extends Omit<EntryProps, "entry" | "descendantsCount"> {
  thread: BuiltThread;
  /** How many the user has asked for */
  limit: number;
  /**
   * Receives the new total, not the number to add.
   */
  onLimitChange: (limit: number) => void;
  isLoading: boolean;
  /** What stands below the post that was opened */
  heroNotes: ComponentChildren;
}

/** The posts of a thread in the order of reading, some at a time. */
export function ThreadEntries({
  thread: { entries, descendantsCount, hasLostReplies },
  limit,
  onLimitChange,
  isLoading,
  heroNotes,
  ...common
}: ThreadEntriesProps) {
  // Is -1 when no entry is the hero. The sum below is then 0 and the limit alone decides.
  const heroIndex = entries.findIndex(({ kind }) => kind === "hero");
  // However many posts stand above, the one that was opened is shown.
  const shown = entries.slice(0, Math.max(limit, heroIndex + 1));
  // The next limit builds on what is shown, not on the old limit. With the opened post at index 55
  // and a limit of 40, 56 posts are drawn and a press asks for 96. Adding to the limit would give
  // 80, just 24 more. The note on lost replies waits until nothing is left here.
  const rest = entries.slice(shown.length);
  return (
    <ul class={`timeline flat contextual${isLoading ? " loading" : ""}`}>
      {shown.map((entry, index) => {
        // The first entry has nothing above it and gets 0, so the list never opens with a gap.
        const months = getGapMonths(shown[index - 1], entry);
        // The key joins kind and id, so a post that turns from descendant into hero is mounted
        // afresh instead of being updated in place.
        return (
          <Fragment key={`${entry.kind} ${entry.id}`}>
            {months > 0 && <TimeGap months={months} />}
            <li class={`${entry.kind}${entry.isThread ? " thread" : ""}`}>
              <Entry entry={entry} descendantsCount={descendantsCount} {...common} />
              {entry.kind === "hero" && heroNotes}
            </li>
          </Fragment>
        );
      })}
      {rest.length > 0 && (
        <ShowMore rest={rest} isLoading={isLoading} onPress={() => onLimitChange(shown.length + STEP)} />
      )}
      {rest.length === 0 && hasLostReplies && (
        <li class="ui-state insignificant">
          {t("Some replies aren't shown, because the posts that they answer are hidden or gone.")}
        </li>
      )}
    </ul>
  );
}

/**
 * The caller starts its limit here, so the first view and each later step have the same size.
 */
export const FIRST_LIMIT = STEP;
