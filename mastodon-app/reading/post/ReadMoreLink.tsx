import { t } from "../../core/i18n/t.ts";
import { Link, type LinkProps } from "../../core/kit/links/Link.tsx";
import { useTruncated } from "../../core/kit/view/useTruncated.ts";

/** Opens the menu of the post inside a link, when the link was pressed beside the post. */
export function passContextMenu(event: MouseEvent): void {
  const post = event.target instanceof Element ? event.target.querySelector(".status") : null;
  if (!post || event.metaKey) return;
  event.preventDefault();
  const { clientX, clientY } = event;
  post.dispatchEvent(new PointerEvent("contextmenu", { clientX, clientY, bubbles: true, cancelable: true }));
}

/** A link around a post that may be cut off; it then says that there is more. */
export function ReadMoreLink(props: LinkProps) {
  const ref = useTruncated<HTMLAnchorElement>();
  return <Link {...props} ref={ref} data-read-more={t("Read more →")} />;
}
