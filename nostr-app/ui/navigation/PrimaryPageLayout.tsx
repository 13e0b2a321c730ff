import { type ReactNode, type Ref, useContext, useMemo } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { AccountButtonContext } from "./AccountButtonContext.ts";
import { PageBody } from "./PageBody.tsx";
import { type PageHandle, type PrimaryPageName, usePrimaryPage } from "./PrimaryPageContext.ts";
import { PageTitle, PrimaryTitlebar, Titlebar } from "./Titlebar.tsx";

interface PrimaryPageLayoutProps {
  ref?: Ref<PageHandle> | undefined;
  pageName: PrimaryPageName;
  children?: ReactNode;
  title?: ReactNode;
  icon?: ReactNode;
  /** What can be done, at the end of the title bar. */
  controls?: ReactNode;
  /** In place of icon, title and controls. */
  titlebar?: ReactNode;
  /** The same on a small screen, where the account button goes too. */
  mobileTitlebar?: ReactNode;
  /** On a small screen: the room for the controls, and as much on the other side. */
  sideWidth?: string;
  displayScrollToTopButton?: boolean;
  hideTitlebarBottomBorder?: boolean;
}

/** The frame of a page that sidebar or bottom bar lead to. */
export function PrimaryPageLayout(props: PrimaryPageLayoutProps) {
  const { ref, pageName, children, displayScrollToTopButton = false } = props;
  const { current, display } = usePrimaryPage();
  // A way to another page changes nothing in the bar.
  const titlebar = useMemo(() => <PageTitlebar {...props} />, [props]);
  return (
    <PageBody
      ref={ref}
      isActive={display && current === pageName}
      titlebar={titlebar}
      bottomSpace="calc(env(safe-area-inset-bottom) + 3rem)"
      displayScrollToTopButton={displayScrollToTopButton}
      startsAnewWithAccount
    >
      {children}
    </PageBody>
  );
}

function PageTitlebar(props: PrimaryPageLayoutProps) {
  const { title, icon, controls, titlebar, mobileTitlebar, sideWidth } = props;
  const { hideTitlebarBottomBorder = false } = props;
  const { isSmallScreen } = useScreenSize();
  const accountButton = useContext(AccountButtonContext);

  if (isSmallScreen && !mobileTitlebar) {
    return (
      <Titlebar
        left={accountButton}
        center={title}
        right={controls}
        sideWidth={sideWidth}
        hideBottomBorder={hideTitlebarBottomBorder}
      />
    );
  }
  const row = (
    <>
      <div className="titlebar-start">
        {icon}
        <PageTitle>{title}</PageTitle>
      </div>
      <div className="titlebar-end">{controls}</div>
    </>
  );
  return (
    <PrimaryTitlebar hideBottomBorder={hideTitlebarBottomBorder}>
      {isSmallScreen ? mobileTitlebar : (titlebar ?? row)}
    </PrimaryTitlebar>
  );
}
