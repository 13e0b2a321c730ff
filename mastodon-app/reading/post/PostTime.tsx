import { t } from "../../core/i18n/t.ts";
import { RelativeTime } from "../../core/kit/dates/RelativeTime.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { VISIBILITY_ICONS, VISIBILITY_LABELS } from "../../core/kit/visibility.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { opensElsewhere } from "../../core/util/opensElsewhere.ts";
import { usePostMenu } from "./postMenuState.ts";
import type { StatusViewProps } from "./StatusView.tsx";
import { statusRoute } from "./statusRoute.ts";

interface PostTimeProps extends StatusViewProps {
  post: StoredStatus;
  instance: string;
  showsReplies: boolean;
}

function TimeIcon({ post, size, showsReplies, withinContext }: PostTimeProps) {
  const { visibility, repliesCount, inReplyToId, editedAt } = post;
  if (showsReplies && visibility === "public" && repliesCount > 0 && !inReplyToId && !withinContext) {
    const title = t("{repliesCount, plural, one {# reply} other {# replies}}", { repliesCount });
    return <Icon icon="comment2" size="s" title={title} />;
  }
  if (visibility !== "public" && visibility !== "direct") {
    return <Icon icon={VISIBILITY_ICONS[visibility]} size="s" title={t(VISIBILITY_LABELS[visibility])} />;
  }
  return size === "s" && editedAt ? <Icon icon="pencil" size="s" title={t("Edited")} /> : null;
}

/** When a post was written; a press opens its menu, with a modifier its page. */
export function PostTime(props: PostTimeProps) {
  const { post, instance, previewMode, readOnly, quoted, onStatusLinkClick } = props;
  const { isUnderButton, openUnder } = usePostMenu();
  if (post._deleted) return <span class="status-deleted-tag">{t("Deleted")}</span>;
  const content = (
    <>
      <TimeIcon {...props} /> <RelativeTime datetime={post.createdAt} format="micro" />
    </>
  );
  if (!post.url || previewMode || readOnly || quoted) return <span class="time">{content}</span>;
  return (
    <Link
      to={statusRoute(post.id, instance)}
      class={`time${isUnderButton ? " is-open" : ""}`}
      onClick={(event) => {
        if (opensElsewhere(event)) return;
        event.preventDefault();
        event.stopPropagation();
        onStatusLinkClick?.(event, post);
        if (event.currentTarget instanceof HTMLElement) openUnder(event.currentTarget);
      }}
    >
      {content} <Icon icon="more" size="s" alt={t("More")} />
    </Link>
  );
}
