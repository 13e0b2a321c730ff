import type { RefObject } from "preact";
import { useEffect, useRef } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { EditHistoryProvider } from "../../core/kit/EditHistoryProvider.tsx";
import { useSearchParams } from "../../core/kit/links/router.tsx";
import { holdInert } from "../../core/kit/sheets/holdInert.ts";
import { states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { WIDE } from "../media/growFromPreview.ts";
import { closePost, isPostPath } from "./closePost.ts";
import { PostMediaView, useMediaView } from "./PostMediaView.tsx";
import { StatusThread } from "./StatusThread.tsx";

export interface StatusPageProps {
  id: string;
  instance?: string;
}

/** Where closing a post leads: the page behind it. */
function getCloseLink(): string {
  const { pathname, search = "" } = states.prevLocation ?? {};
  return pathname && !isPostPath(pathname) ? `${pathname}${search}` : "/";
}

/** Names the post's own address as the one to share and to find. */
function useCanonicalLink(url: string | null | undefined) {
  useEffect(() => {
    if (!url) return;
    const known = document.head.querySelector<HTMLLinkElement>('link[rel="canonical"]');
    const link = known ?? Object.assign(document.createElement("link"), { rel: "canonical" });
    const before = known?.href;
    link.href = url;
    if (!known) document.head.append(link);
    return () => {
      if (before) link.href = before;
      else link.remove();
    };
  }, [url]);
}

/** Puts everything out of reach that the post covers, and its thread too while a picture lies over it. */
function useCovered(backdrop: RefObject<HTMLElement>, isMediaShown: boolean, hasThread: boolean) {
  useEffect(() => {
    const wide = matchMedia(WIDE);
    let release = () => {};
    function hold() {
      release();
      const thread = backdrop.current?.querySelector(".deck-container");
      release = holdInert((!isMediaShown || wide.matches) && thread ? thread : undefined);
    }
    hold();
    wide.addEventListener("change", hold);
    return () => {
      wide.removeEventListener("change", hold);
      release();
    };
  }, [isMediaShown, hasThread]);
}

/**
 * A post with its thread, over the page that it was opened from; or one of its pictures. It stays while the reader
 * goes from post to post, so that Back finds each as it was left and "Close" leads to the page behind them all.
 */
export function StatusPage({ id, instance: given }: StatusPageProps) {
  const { instance } = clientApi({ instance: given });
  const closeLink = useRef(getCloseLink()).current;
  const backdrop = useRef<HTMLDivElement>(null);
  const [search] = useSearchParams();
  const post = useEntry(states.statuses, statusKey(id, instance));
  const view = useMediaView(id, instance, closeLink);
  const isMediaOnly = view.isShown && search.has("media-only");
  useCanonicalLink(post?.url);
  useCovered(backdrop, view.isShown, !isMediaOnly);

  return (
    <EditHistoryProvider statusID={id}>
      <div ref={backdrop} class={`deck-backdrop${view.isShown ? " has-media" : ""}`}>
        {!view.isShown && (
          <a
            class="deck-close"
            href={`#${closeLink}`}
            aria-label={t("Close")}
            tabIndex={-1}
            onClick={(event) => closePost(closeLink, event)}
          />
        )}
        {view.isShown && <PostMediaView {...view} />}
        {!isMediaOnly && (
          <StatusThread id={id} instance={given} closeLink={closeLink} isMediaOpen={view.isShown} />
        )}
      </div>
    </EditHistoryProvider>
  );
}
