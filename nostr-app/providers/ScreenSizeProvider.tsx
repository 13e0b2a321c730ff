import { type ReactNode, useEffect, useState } from "react";
import { isDesktopShell } from "../services/desktop/desktopBridge.ts";
import { isMobileDevice } from "../services/util/device.ts";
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

/** Measures once; only in the desktop shell does the layout follow the window. */
export function ScreenSizeProvider({ children }: { children: ReactNode }) {
  const [screenSize, setScreenSize] = useState(measureScreen);

  useEffect(() => {
    if (!isDesktopShell()) return;
    const handleResize = () => setScreenSize(measureScreen());
    window.addEventListener("resize", handleResize);
    return () => window.removeEventListener("resize", handleResize);
  }, []);

  return <ScreenSizeContext value={screenSize}>{children}</ScreenSizeContext>;
}
