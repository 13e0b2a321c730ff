import { type ReactNode, type Ref, useDeferredValue, useImperativeHandle, useRef } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { DeepBrowsingProvider } from "./DeepBrowsing.tsx";
import { PageActiveContext } from "./PageActiveContext.ts";
import type { PageHandle } from "./PrimaryPageContext.ts";
import { usePageFocus } from "./pageFocus.ts";
import { usePageScroll } from "./pageScroll.ts";
import { ScrollToTopButton } from "./ScrollToTopButton.tsx";
import "./PageBody.css";

interface PageBodyProps {
  ref?: Ref<PageHandle> | undefined;
  isActive: boolean;
  titlebar: ReactNode;
  children: ReactNode;
  /** What a page shows lies under a bar at the bottom of the window, and how much of it. */
  bottomSpace: string;
  displayScrollToTopButton: boolean;
  /** The content is as high as the screen and scrolls by itself. */
  noScrollArea?: boolean;
  /** Another account finds the page at its top. */
  startsAnewWithAccount?: boolean;
}

/**
 * What both kinds of pages have in common. In one column they scroll with the window, in two each for itself; it is one
 * structure, so that a page stays as it is when the layout changes.
 */
export function PageBody({
  ref,
  isActive,
  titlebar,
  children,
  bottomSpace,
  displayScrollToTopButton,
  noScrollArea = false,
  startsAnewWithAccount = false,
}: PageBodyProps) {
  const { enableSingleColumnLayout } = useUserPreferences();
  const { pubkey } = useNostr();
  const area = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const scrollAreaRef = enableSingleColumnLayout ? undefined : area;
  const reader = startsAnewWithAccount ? pubkey : null;
  const { scrollToTop } = usePageScroll(isActive, scrollAreaRef, content, reader);
  useImperativeHandle(ref, () => ({ scrollToTop }), [scrollToTop]);
  usePageFocus(area);
  // The page is there at once; its lists take up the network after that.
  const isFollowing = useDeferredValue(isActive);

  return (
    <PageActiveContext value={isFollowing}>
      <DeepBrowsingProvider active={isActive} scrollAreaRef={scrollAreaRef}>
        <div
          ref={area}
          className="page-area"
          tabIndex={-1}
          data-scrolls={enableSingleColumnLayout ? undefined : true}
          data-fixed={noScrollArea || undefined}
          style={{ paddingBottom: enableSingleColumnLayout && !noScrollArea ? bottomSpace : undefined }}
        >
          {titlebar}
          <div ref={content} className="page-content">
            {children}
          </div>
          {displayScrollToTopButton && !noScrollArea && <ScrollToTopButton scrollAreaRef={scrollAreaRef} />}
        </div>
      </DeepBrowsingProvider>
    </PageActiveContext>
  );
}
