import type { AnchorHTMLAttributes } from "preact";
import { forwardRef } from "preact/compat";
import { states } from "../../state/states.ts";
import { opensElsewhere } from "../../util/opensElsewhere.ts";
import { uncoverPage } from "../../util/uncoverPage.ts";
import { isCurrentRoute } from "./isCurrentRoute.ts";
import { useLocation } from "./router.tsx";

export interface LinkProps extends Omit<AnchorHTMLAttributes<HTMLAnchorElement>, "href" | "onClick"> {
  /** A route of the client, such as "/notifications" */
  to: string;
  class?: string;
  onClick?: (event: MouseEvent) => void;
}

/** Leads to a page of the client. It knows whether that page is shown, and remembers where the reader came from. */
export const Link = forwardRef<HTMLAnchorElement, LinkProps>(
  ({ to, class: className, onClick, ...attributes }, ref) => {
    // Asked for each time, so that links in parents that don't change follow the route too.
    const location = useLocation();
    const isActive = isCurrentRoute(to);

    function handleClick(event: MouseEvent) {
      const { currentTarget } = event;
      if (currentTarget instanceof Element && currentTarget.parentElement?.closest("a"))
        event.stopPropagation();
      states.prevLocation = { ...location };
      onClick?.(event);
      const isHere = to.split("?")[0] === location.pathname;
      if (isHere && !event.defaultPrevented && !opensElsewhere(event)) uncoverPage();
    }

    return (
      <a
        {...attributes}
        ref={ref}
        href={`#${to}`}
        class={[className, isActive && "is-active"].filter(Boolean).join(" ") || undefined}
        aria-current={attributes["aria-current"] ?? (isActive ? "page" : undefined)}
        onClick={handleClick}
      />
    );
  },
);
