import { DEFAULT_HANDLE_DOMAIN, IN_APP_LINK_DOMAINS } from "../core/config.ts";
import type { Router } from "../core/router.ts";

const MIDDLE_BUTTON = 1;

/** The path inside the client that a link leads to; null when the browser should follow it. */
function getInAppPath(href: string, router: Pick<Router, "hasRoute">): string | null {
  if (!URL.canParse(href)) return null;
  const { protocol, hostname, origin, pathname, search, hash } = new URL(href);
  if (protocol !== "http:" && protocol !== "https:" && origin !== window.location.origin) return null;
  if (hostname.endsWith(`.${DEFAULT_HANDLE_DOMAIN}`)) return `/profile/${hostname}`;
  const isOwnHost = hostname === window.location.hostname || IN_APP_LINK_DOMAINS.includes(hostname);
  if (!isOwnHost || !router.hasRoute(pathname) || pathname.startsWith("/messages/settings")) return null;
  return pathname + search + hash;
}

/** Keeps links that the client knows inside it. The `go` runs during the click, so modifier keys open a new tab. */
export function interceptLinks(router: Router): void {
  const followLink = (event: MouseEvent) => {
    const link = event.target instanceof Element ? event.target.closest("a[href]") : null;
    if (
      !(link instanceof HTMLAnchorElement) ||
      link.dataset.external ||
      event.defaultPrevented ||
      event.altKey
    )
      return;
    if (
      event.type === "auxclick" &&
      (event.button !== MIDDLE_BUTTON || link.origin === window.location.origin)
    )
      return;
    const path = getInAppPath(link.href, router);
    if (path === null) return;
    event.preventDefault();
    router.go(path).catch((error: unknown) => console.error("[router] could not show the page", error));
  };
  document.addEventListener("click", followLink);
  // A middle click is no click to the platform. On the client's own addresses it does the right thing by itself.
  document.addEventListener("auxclick", followLink);
}
