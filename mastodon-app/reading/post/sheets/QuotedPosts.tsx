import { t } from "../../../core/i18n/t.ts";
import { Link } from "../../../core/kit/links/Link.tsx";
import { useTruncated } from "../../../core/kit/view/useTruncated.ts";
import type { StoredStatus } from "../../../core/state/states.ts";
import { StatusView, type StatusViewProps } from "../StatusView.tsx";
import { statusRoute } from "../statusRoute.ts";
import "./sheets.css";

/** A post opens its own menu, also through the link around it. */
function passContextMenu(event: MouseEvent): void {
  const post = event.target instanceof Element ? event.target.querySelector(".status") : null;
  if (!post || event.metaKey) return;
  event.preventDefault();
  const { clientX, clientY } = event;
  post.dispatchEvent(new PointerEvent("contextmenu", { clientX, clientY, bubbles: true, cancelable: true }));
}

interface QuotedPostsProps {
  posts: readonly StoredStatus[];
  instance: string;
  isCut?: boolean;
  showQuoteCount: StatusViewProps["showQuoteCount"];
}

/** Posts in a sheet, each a link to its page. */
export const QuotedPosts = ({ posts, ...props }: QuotedPostsProps) => (
  <ul class="quoted-posts-list">
    {posts.map((post) => (
      <QuotedPost key={post.id} post={post} {...props} />
    ))}
  </ul>
);

function QuotedPost({
  post,
  instance,
  isCut,
  showQuoteCount,
}: Omit<QuotedPostsProps, "posts"> & { post: StoredStatus }) {
  const ref = useTruncated<HTMLAnchorElement>();
  return (
    <li class="quoted-post-item">
      <Link
        ref={isCut ? ref : undefined}
        to={statusRoute(post.id, instance)}
        class="status-link"
        data-read-more={isCut ? t("Read more →") : undefined}
        onContextMenu={passContextMenu}
      >
        <StatusView
          status={post}
          instance={instance}
          size="s"
          readOnly
          showCommentCount
          showQuoteCount={showQuoteCount}
        />
      </Link>
    </li>
  );
}
