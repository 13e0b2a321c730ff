import { type ReactNode, useEffect, useState } from "react";
import { isMobileDevice } from "../services/util/device.ts";
import { isPageEnlarged } from "../services/util/viewport.ts";
import { type ScreenSize, ScreenSizeContext } from "./contexts/ScreenSizeContext.ts";

const MAX_SMALL_WIDTH = 768;
const MIN_LARGE_WIDTH = 1280;
const PHONE_WIDTH = 600;

/** A phone stays small when it is held sideways: it is turned back before long. */
function isPhone(): boolean {
  return isMobileDevice() && Math.min(screen.width, screen.height) < PHONE_WIDTH;
}

function measureScreen(): ScreenSize {
  const isSmallScreen = window.innerWidth <= MAX_SMALL_WIDTH || isPhone();
  return { isSmallScreen, isLargeScreen: !isSmallScreen && window.innerWidth >= MIN_LARGE_WIDTH };
}

/**
 * The layout follows the window: phones and tablets are turned and folded and show two apps side by side, and elsewhere
 * windows are narrowed, or pages magnified, until a sidebar would leave no room beside it.
 */
export function ScreenSizeProvider({ children }: { children: ReactNode }) {
  const [screenSize, setScreenSize] = useState(measureScreen);

  useEffect(() => {
    const ended = new AbortController();
    const { signal } = ended;
    function handleResize() {
      if (isPageEnlarged()) return;
      const next = measureScreen();
      // The on-screen keyboard changes the height alone, and nothing is drawn for that.
      setScreenSize((size) =>
        size.isSmallScreen === next.isSmallScreen && size.isLargeScreen === next.isLargeScreen ? size : next,
      );
    }
    window.addEventListener("resize", handleResize, { signal });
    // Who turns a tablet while the page is enlarged gets the layout that fits once it no longer is.
    window.visualViewport?.addEventListener("resize", handleResize, { signal });
    return () => ended.abort();
  }, []);

  return <ScreenSizeContext value={screenSize}>{children}</ScreenSizeContext>;
}
