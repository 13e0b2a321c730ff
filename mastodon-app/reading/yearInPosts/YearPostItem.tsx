import { memo } from "preact/compat";
import { useEffect, useRef, useState } from "preact/hooks";
import { Link } from "../../core/kit/links/Link.tsx";
import { StatusView } from "../post/StatusView.tsx";
import { statusRoute } from "../post/statusRoute.ts";
import type { YearPost } from "./yearArchive.ts";

interface YearPostItemProps {
  /** What scrolls */
  root: HTMLElement | null;
  post: YearPost;
  instance: string;
  defaultShow: boolean;
}

const getMargin = () => Math.max(320, screen.height * 0.75);

/** A post of the year, drawn when the reader comes near it */
export const YearPostItem = memo(({ root, post, instance, defaultShow }: YearPostItemProps) => {
  const [isShown, setShown] = useState(defaultShow);
  const placeholder = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (isShown || !placeholder.current) return;
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
        observer.disconnect();
        queueMicrotask(() => setShown(true));
      },
      { root, rootMargin: `${getMargin()}px 0px` },
    );
    observer.observe(placeholder.current);
    return () => observer.disconnect();
  }, [isShown, root]);

  if (!isShown) return <div ref={placeholder} class="year-post-placeholder" />;
  return (
    <Link class="status-link timeline-item" to={statusRoute((post.reblog ?? post).id, instance)}>
      <StatusView status={post} instance={instance} size="m" showCommentCount showQuoteCount />
    </Link>
  );
});
