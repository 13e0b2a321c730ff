import type { ComponentProps, MouseEvent } from "react";
import { leaveOverlay } from "../overlays/modalManager.ts";
import { useSecondaryPage } from "./SecondaryPageContext.ts";

interface SecondaryPageLinkProps extends Omit<ComponentProps<"a">, "href"> {
  to: string;
}

/** Whether the browser itself should follow the link: into another tab, or as a download. */
const isForBrowser = (event: MouseEvent) =>
  event.button !== 0 || event.metaKey || event.ctrlKey || event.shiftKey || event.altKey;

/** A link within the client. */
export function SecondaryPageLink({ to, onClick, ...props }: SecondaryPageLinkProps) {
  const { push } = useSecondaryPage();

  function handleClick(event: MouseEvent<HTMLAnchorElement>) {
    onClick?.(event);
    if (isForBrowser(event)) return;
    event.preventDefault();
    leaveOverlay(event.currentTarget);
    push(to);
  }

  return <a href={to} onClick={handleClick} {...props} />;
}
