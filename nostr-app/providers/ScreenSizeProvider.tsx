import { type ReactNode, useEffect, useState } from "react";
import { isDesktopShell } from "../services/desktop/desktopBridge.ts";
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
 * In the desktop shell the layout follows the window, and on phones and tablets, which are turned and folded and show two
 * apps side by side. Elsewhere it is measured once.
 */
export function ScreenSizeProvider({ children }: { children: ReactNode }) {
  const [screenSize, setScreenSize] = useState(measureScreen);

  useEffect(() => {
    if (!isDesktopShell() && !isMobileDevice()) return;
    function handleResize() {
      if (isPageEnlarged()) return;
      const next = measureScreen();
      // The on-screen keyboard changes the height alone, and nothing is drawn for that.
      setScreenSize((size) =>
        size.isSmallScreen === next.isSmallScreen && size.isLargeScreen === next.isLargeScreen ? size : next,
      );
    }
    window.addEventListener("resize", handleResize);
    return () => window.removeEventListener("resize", handleResize);
  }, []);

  return <ScreenSizeContext value={screenSize}>{children}</ScreenSizeContext>;
}
