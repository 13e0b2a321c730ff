/*
 * Draws posts as a list of read-only previews, each wrapped in a link to the post on the given
 * instance. Both the quote chain and the list of quotes use it, and they differ in the kind of
 * link and in when a quote count shows.
 */
import { Link } from "../../../core/kit/links/Link.tsx";
import type { StoredStatus } from "../../../core/state/states.ts";
import { passContextMenu, ReadMoreLink } from "../ReadMoreLink.tsx";
import { StatusView, type StatusViewProps } from "../StatusView.tsx";
import { statusRoute } from "../statusRoute.ts";
import "./sheets.css";

interface QuotedPostsProps {
  /**
   * Ids serve as keys, so a post may appear only once.
   */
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
  // The two are different components, so switching isCut on a drawn list would mount its previews
  // anew.
  const PostLink = isCut ? ReadMoreLink : Link;
  return (
    <li class="quoted-post-item">
      <PostLink to={statusRoute(post.id, instance)} class="status-link" onContextMenu={passContextMenu}>
        <StatusView
          status={post}
          instance={instance}
          size="s"
          readOnly
          showCommentCount
          showQuoteCount={showQuoteCount}
        />
      </PostLink>
    </li>
  );
}
