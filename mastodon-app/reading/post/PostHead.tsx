import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { NameText } from "../../core/kit/people/NameText.tsx";
import { LazyRender } from "../../core/kit/view/LazyRender.tsx";
import type { StoredStatus } from "../../core/state/states.ts";
import { PostTime } from "./PostTime.tsx";
import type { StatusViewProps } from "./StatusView.tsx";
import { ThreadBadge } from "./ThreadBadge.tsx";
import type { useRepliedAccount } from "./useRepliedAccount.ts";

const MARKS = [
  { field: "reblogged", icon: "rocket", getText: () => t("Boosted"), class: "reblog" },
  { field: "favourited", icon: "heart", getText: () => t("Liked"), class: "favourite" },
  { field: "bookmarked", icon: "bookmark", getText: () => t("Bookmarked"), class: "bookmark" },
  { field: "_pinned", icon: "pin", getText: () => t("Pinned"), class: "pin" },
] as const;

export interface PostHeadProps extends StatusViewProps {
  post: StoredStatus;
  instance: string;
  postKey: string;
  /** Its place in a thread that its author wrote, as far as it is known */
  threadNumber: number | undefined;
  isSelfThread: boolean;
  /** Whom it answers */
  repliedTo: ReturnType<typeof useRepliedAccount>;
  /** Says by its sign that there are answers. */
  showsReplies: boolean;
}

/** What the user has done with a post */
function Marks({ post }: { post: StoredStatus }) {
  const marks = MARKS.filter(({ field }) => post[field]);
  if (marks.length === 0) return null;
  return (
    <span class="status-badge">
      {marks.map(({ field, icon, getText, class: className }) => (
        <Icon key={field} class={className} icon={icon} size="s" title={getText()} />
      ))}
    </span>
  );
}

/** Who wrote a post, when, and to whom */
export function PostHead(props: PostHeadProps) {
  const { post, instance, size, withinContext, threadNumber, isSelfThread, repliedTo } = props;
  const { account } = post;
  const isLarge = size === "l";
  // Most replies begin with the name of whom they answer.
  const isAnswerNamed = !post.spoilerText && post.mentions?.some(({ id }) => id === post.inReplyToAccountId);
  return (
    <>
      <div class={account.id ? "meta" : "meta no-author"}>
        <span class="meta-name">
          <NameText account={account} instance={instance} showAvatar={size === "s"} showAcct={isLarge} />
        </span>
        {withinContext && isSelfThread && <ThreadBadge index={threadNumber} showIcon={isLarge} />}
        {!isLarge && <Marks post={post} />}
        {!isLarge && <PostTime {...props} />}
      </div>
      <LazyRender id={props.postKey} class="status-badges">
        {post.visibility === "direct" && <span class="status-direct-badge">{t("Private mention")}</span>}
        {!withinContext && isSelfThread && <ThreadBadge index={threadNumber} showIcon showText />}
        {!withinContext && !isSelfThread && repliedTo && !isAnswerNamed && (
          <span class="status-reply-badge">
            <Icon icon="reply" size="s" />{" "}
            <NameText account={repliedTo as StoredStatus["account"]} instance={instance} short />
          </span>
        )}
      </LazyRender>
    </>
  );
}
