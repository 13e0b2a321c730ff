/*
 * Shares two flags about the window's size. Not small doesn't mean large, so check the flag that
 * is meant.
 */
import { createContext } from "react";
import { useProvided } from "./useProvided.ts";

/** A window can be neither. */
export interface ScreenSize {
  isSmallScreen: boolean;
  isLargeScreen: boolean;
}

export const ScreenSizeContext = createContext<ScreenSize | undefined>(undefined);

export const useScreenSize = () =>
  useProvided(ScreenSizeContext, "useScreenSize must be used within a ScreenSizeProvider");
