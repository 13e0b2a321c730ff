import {
  type CSSProperties,
  cloneElement,
  memo,
  type ReactNode,
  Suspense,
  useDeferredValue,
  useMemo,
  useRef,
  useState,
} from "react";
import { DraftEditorHost } from "../../compose/drafts/DraftEditorHost.tsx";
import { DraftsPanel } from "../../compose/drafts/DraftsPanel.tsx";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { PageChosenContext } from "../../ui/navigation/PageActiveContext.ts";
import { type PrimaryPageName, usePrimaryPage } from "../../ui/navigation/PrimaryPageContext.ts";
import { findOpener, OpenerContext } from "../../ui/navigation/pageFocus.ts";
import { ScrollMemoryContext } from "../../ui/navigation/pageScroll.ts";
import { PageUrlContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { OptimizeRelaySettingsPrompt } from "../account/OptimizeRelaySettingsPrompt.tsx";
import { BottomNavigationBar } from "../sidebar/BottomNavigationBar.tsx";
import { Sidebar } from "../sidebar/Sidebar.tsx";
import { ErrorBoundary } from "../start/ErrorBoundary.tsx";
import { BackgroundAudioHost } from "./BackgroundAudioHost.tsx";
import { PageSkeleton } from "./PageSkeleton.tsx";
import type { StackItem } from "./pageRules.ts";
import type { PrimaryPageState } from "./primaryPageState.ts";
import { primaryPageElements } from "./primaryPages.tsx";
import type { SecondaryPage } from "./routes.tsx";
import { useHiddenLayout } from "./useHiddenLayout.ts";
import "./PageLayout.css";

type LayoutStyle = CSSProperties & { "--bottom-bar-offset"?: string };

/** They open over the pages, whichever those are. */
const WINDOWS = (
  <>
    <OptimizeRelaySettingsPrompt />
    <DraftsPanel />
    <DraftEditorHost />
  </>
);

interface PageLayoutProps {
  primaryPages: PrimaryPageState["mounted"];
  stack: readonly StackItem<SecondaryPage>[];
}

/**
 * One, or beside a sidebar one or two columns. All three are one structure, so that a page stays as it is when the user
 * chooses another layout.
 */
export function PageLayout({ primaryPages, stack }: PageLayoutProps) {
  const t = useMessages();
  const pages = useRef<HTMLElement>(null);
  const { isSmallScreen } = useScreenSize();
  const { enableSingleColumnLayout, sidebarCollapse } = useUserPreferences();
  const { current, display } = usePrimaryPage();
  const [startPages] = useState(primaryPages);
  const wideLayout = enableSingleColumnLayout ? "single" : "columns";
  const top = stack.at(-1);
  const pagesAbove = useWithLeaving(stack);
  const isBarHidden = top?.page?.hideBottomBar ?? false;
  const style: LayoutStyle = isSmallScreen
    ? { "--bottom-bar-offset": isBarHidden ? "0px" : "calc(env(safe-area-inset-bottom) + 3rem)" }
    : {};

  return (
    <div
      className="layout"
      data-layout={isSmallScreen ? "small" : wideLayout}
      data-collapsed={sidebarCollapse || undefined}
      style={style}
    >
      {!isSmallScreen && (
        <>
          <Button className="layout-skip" onClick={() => pages.current?.focus()}>
            {t("Skip to content")}
          </Button>
          <div className="layout-sidebar">
            <Sidebar />
          </div>
        </>
      )}
      <main ref={pages} className="layout-pages" tabIndex={-1}>
        <div className="layout-column">
          {primaryPages.map(({ name, props }) => (
            <PrimaryPage
              key={name}
              name={name}
              props={props}
              isChosen={name === current}
              isShown={display && name === current}
              isFirst={startPages.some((page) => page.name === name)}
            />
          ))}
        </div>
        <div className="layout-column" data-empty={!top || undefined}>
          {pagesAbove.map((item) => (
            <PageFrame key={getKey(item)} url={item.url} isShown={item === top} isOpening>
              {item.page?.element}
            </PageFrame>
          ))}
        </div>
      </main>
      {isSmallScreen && !isBarHidden && <BottomNavigationBar />}
      {/* One for all layouts, so that the sound goes on when the window is narrowed or the tablet turned. */}
      {!(isSmallScreen && isBarHidden) && (
        <BackgroundAudioHost className={isSmallScreen ? "bottom-bar-audio" : "layout-audio"} />
      )}
      {WINDOWS}
    </div>
  );
}

type Stack = PageLayoutProps["stack"];
const getKey = ({ index, url }: Stack[number]) => `${index} ${url}`;

/** A page that was closed goes off the screen at once. To take it apart can take long, so that waits a moment. */
function useWithLeaving(stack: Stack): Stack {
  const earlier = useDeferredValue(stack);
  const keys = new Set(stack.map(getKey));
  return [...stack, ...earlier.filter((item) => !keys.has(getKey(item)))];
}

interface PrimaryPageProps {
  name: PrimaryPageName;
  props: object | undefined;
  isChosen: boolean;
  isShown: boolean;
  isFirst: boolean;
}

function PrimaryPage({ name, props, isChosen, ...frame }: PrimaryPageProps) {
  const element = useMemo(() => cloneElement(primaryPageElements[name], props), [name, props]);
  return (
    <PageChosenContext value={useDeferredValue(isChosen)}>
      <PageFrame url="/" {...frame}>
        {element}
      </PageFrame>
    </PageChosenContext>
  );
}

interface PageFrameProps {
  url: string;
  isShown: boolean;
  /** Comes in with a movement the first time it shows. */
  isOpening?: boolean;
  /** The client begins with it. */
  isFirst?: boolean;
  children: ReactNode;
}

/** Keeps a page that is not on view, and draws it only when something in it changes. */
const PageFrame = memo(function PageFrame(props: PageFrameProps) {
  const { url, isShown, isOpening = false, isFirst = false, children } = props;
  const frame = useRef<HTMLDivElement>(null);
  useHiddenLayout(frame, !isShown);
  const [isMoving, setIsMoving] = useState(isOpening);
  // A page that was covered on its way doesn't set out again when it comes back.
  if (isMoving && !isShown) setIsMoving(false);
  const [scrollMemory] = useState(() => ({ top: 0 }));
  const [opener] = useState(() => (isOpening ? findOpener() : undefined));
  // A press is answered at once, however long the page takes to draw.
  const skeleton = <PageSkeleton isSecondary={isOpening} />;
  const drawn = useDeferredValue(children, isFirst ? undefined : skeleton);
  // A page that lay too deep to be kept is made anew.
  const content = drawn ?? (isShown && skeleton);
  return (
    <div
      ref={frame}
      className="layout-page"
      hidden={!isShown}
      data-opening={isMoving || undefined}
      onAnimationEnd={(event) => event.target === event.currentTarget && setIsMoving(false)}
    >
      <PageUrlContext value={url}>
        <ScrollMemoryContext value={scrollMemory}>
          <OpenerContext value={opener}>
            <ErrorBoundary>
              <Suspense fallback={skeleton}>{content}</Suspense>
            </ErrorBoundary>
          </OpenerContext>
        </ScrollMemoryContext>
      </PageUrlContext>
    </div>
  );
});
