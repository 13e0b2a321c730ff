import { memo } from "preact/compat";
import { Link } from "../../core/kit/links/Link.tsx";
import { StatusView } from "../post/StatusView.tsx";
import { statusRoute } from "../post/statusRoute.ts";
import type { YearPost } from "./yearArchive.ts";

interface YearPostItemProps {
  post: YearPost;
  instance: string;
}

/** A post of the year, on its way to its own page */
export const YearPostItem = memo(({ post, instance }: YearPostItemProps) => (
  <Link class="status-link timeline-item" to={statusRoute((post.reblog ?? post).id, instance)}>
    <StatusView status={post} instance={instance} size="m" showCommentCount showQuoteCount />
  </Link>
));
