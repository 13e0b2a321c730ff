import { useState } from "preact/hooks";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { StatusView, type StatusViewProps } from "../post/StatusView.tsx";
import { statusRoute } from "../post/statusRoute.ts";
import { countComments, type NestedReply } from "./buildThread.ts";
import { clearThreadPageCache, forgetTarget, threadMemory } from "./threadMemory.ts";

const MAX_OPEN_WEIGHT = 5;
const LIGHT = 2;
const MAX_LEVEL = 4;

export interface NestedRepliesProps {
  replies: readonly NestedReply[];
  instance: string;
  /** They answer a post of the thread's author. */
  hasParentThread?: boolean;
  level: number;
  /** What the blocks above take of the screen */
  accWeight: number;
  openAll: boolean;
  lazyRenderReplies: boolean;
  parentID: string;
  onMediaClick: StatusViewProps["onMediaClick"];
}

/** The replies to one post. Long ones wait behind a line that says who wrote and how much. */
export function NestedReplies(props: NestedRepliesProps) {
  const { replies, instance, hasParentThread, level, accWeight, openAll, lazyRenderReplies, parentID } =
    props;
  const [first] = replies;
  const firstID = first?.id ?? "";
  const total = countComments(replies);
  const weight = replies.reduce((sum, reply) => sum + reply.weight, accWeight);
  const isPlain =
    openAll || weight <= MAX_OPEN_WEIGHT || (!hasParentThread && total === 1 && (first?.weight ?? 0) < LIGHT);
  // What is read stays open when more is said in it.
  if (isPlain && !threadMemory.openBlocks.has(firstID)) threadMemory.openBlocks.set(firstID, true);
  const [isOpen, setIsOpen] = useState(threadMemory.openBlocks.get(firstID) ?? false);

  const list = (!lazyRenderReplies || isPlain || isOpen) && (
    <ul>
      {replies.map((reply) => (
        <li key={reply.id}>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: j and k stop here */}
          <div class="status-focus" tabIndex={0}>
            <StatusView
              statusID={reply.id}
              instance={instance}
              withinContext
              size="s"
              enableTranslate
              showActionsBar
              onMediaClick={props.onMediaClick}
              onStatusLinkClick={forgetTarget}
            />
            {!reply.replies?.length && reply.repliesCount > 0 && (
              <Link
                class="replies-link"
                to={statusRoute(reply.id, instance)}
                onClick={() => clearThreadPageCache(reply.id)}
              >
                <Icon icon="comment2" alt={t("Replies")} />{" "}
                <span title={String(reply.repliesCount)}>{shortenNumber(reply.repliesCount)}</span>
              </Link>
            )}
          </div>
          {Boolean(reply.replies?.length) && (
            <NestedReplies
              {...props}
              hasParentThread={false}
              replies={reply.replies ?? []}
              level={reply.level}
              accWeight={isPlain ? weight : reply.weight}
              parentID={reply.id}
            />
          )}
        </li>
      ))}
    </ul>
  );
  const block = {
    class: "replies",
    style: { "--comments-level": level },
    "data-comments-level": level,
    "data-comments-level-overflow": level > MAX_LEVEL || undefined,
  };
  if (isPlain) return <div {...block}>{list}</div>;

  const authors = [...new Map(replies.map(({ account }) => [account.id, account])).values()].slice(0, 3);
  return (
    <details
      {...block}
      open={isOpen}
      onToggle={({ currentTarget }) => {
        threadMemory.openBlocks.set(firstID, currentTarget.open);
        setIsOpen(currentTarget.open);
      }}
    >
      <summary>
        <span class="avatars">
          {authors.map((account) => (
            <Avatar
              key={account.id}
              url={account.avatarStatic || account.avatar}
              title={`${account.displayName} @${account.username}`}
              squircle={account.bot}
            />
          ))}
        </span>
        <b>
          <RichText
            text="{0, plural, one {# reply} other {<0>{1}</0> replies}}"
            values={[replies.length, shortenNumber(replies.length)]}
            components={[<span title={String(replies.length)} />]}
          />
        </b>
        {total !== replies.length && total > 1 && (
          <span>
            ·{" "}
            <RichText
              text="{totalComments, plural, one {# comment} other {<0>{0}</0> comments}}"
              values={{ totalComments: total, 0: shortenNumber(total) }}
              components={[<span title={String(total)} />]}
            />
          </span>
        )}
        <Icon icon="chevron-down" />
        <Link
          class="replies-parent-link"
          to={statusRoute(parentID, instance)}
          title={t("View post with its replies")}
          onClick={() => clearThreadPageCache(parentID)}
        >
          »
        </Link>
      </summary>
      {list}
    </details>
  );
}
