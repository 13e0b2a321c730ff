import { useState } from "react";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";

/**
 * Whether a window is a drawer, as on small screens. While it is open that doesn't change: a device that is turned, or a
 * browser that is narrowed, must not put another window in place of one that somebody writes in.
 */
export function useIsDrawer(isOpen: boolean): boolean {
  const { isSmallScreen } = useScreenSize();
  const [isDrawer, setIsDrawer] = useState(isSmallScreen);
  if (!isOpen && isDrawer !== isSmallScreen) setIsDrawer(isSmallScreen);
  return isDrawer;
}
