import { type ReactNode, type Ref, useMemo } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { BackButton, BackIconButton } from "./BackButton.tsx";
import { PageBody } from "./PageBody.tsx";
import type { PageHandle } from "./PrimaryPageContext.ts";
import { useIsOnTop } from "./SecondaryPageContext.ts";
import { PageTitle, StickyTitlebar, Titlebar } from "./Titlebar.tsx";

interface SecondaryPageTitlebarProps {
  title?: ReactNode;
  /** What can be done, at the end of the bar. */
  controls?: ReactNode;
  hideBackButton?: boolean;
  hideBottomBorder?: boolean;
  /** In place of everything else in the bar. */
  titlebar?: ReactNode;
}

export function SecondaryPageTitlebar({
  title,
  controls,
  hideBackButton = false,
  hideBottomBorder = false,
  titlebar,
}: SecondaryPageTitlebarProps) {
  const { isSmallScreen } = useScreenSize();
  if (titlebar) return <StickyTitlebar hideBottomBorder={hideBottomBorder}>{titlebar}</StickyTitlebar>;
  if (isSmallScreen) {
    return (
      <Titlebar
        left={hideBackButton ? null : <BackIconButton />}
        center={title && <PageTitle>{title}</PageTitle>}
        right={controls}
        hideBottomBorder={hideBottomBorder}
      />
    );
  }
  return (
    <StickyTitlebar hideBottomBorder={hideBottomBorder}>
      {hideBackButton ? (
        <div className="titlebar-start">
          <PageTitle>{title}</PageTitle>
        </div>
      ) : (
        <BackButton>{title}</BackButton>
      )}
      <div className="titlebar-end">{controls}</div>
    </StickyTitlebar>
  );
}

interface SecondaryPageLayoutProps extends Omit<SecondaryPageTitlebarProps, "hideBottomBorder"> {
  /** Both come from the page manager. */
  index: number;
  ref?: Ref<PageHandle> | undefined;
  children?: ReactNode;
  hideTitlebarBottomBorder?: boolean;
  displayScrollToTopButton?: boolean;
  /** The page is as high as the screen, and its content scrolls by itself. */
  noScrollArea?: boolean;
}

/** The frame of a page that lies above the primary ones. */
export function SecondaryPageLayout(props: SecondaryPageLayoutProps) {
  const { index, ref, children, displayScrollToTopButton = false, noScrollArea = false } = props;
  const isOnTop = useIsOnTop(index);
  // A page above this one changes nothing in the bar.
  const titlebar = useMemo(() => {
    const { title, controls, hideBackButton, titlebar: own, hideTitlebarBottomBorder } = props;
    const bar = {
      title,
      controls,
      hideBackButton,
      titlebar: own,
      hideBottomBorder: hideTitlebarBottomBorder,
    };
    return <SecondaryPageTitlebar {...bar} />;
  }, [props]);
  return (
    <PageBody
      ref={ref}
      isActive={isOnTop}
      titlebar={titlebar}
      bottomSpace="var(--bottom-bar-offset, 0px)"
      displayScrollToTopButton={displayScrollToTopButton}
      noScrollArea={noScrollArea}
    >
      {children}
    </PageBody>
  );
}
