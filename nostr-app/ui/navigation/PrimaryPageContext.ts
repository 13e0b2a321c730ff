import { createContext } from "react";
import { useProvided } from "../../providers/contexts/useProvided.ts";

/** The destinations of sidebar and bottom bar. */
export const PRIMARY_PAGE_NAMES = [
  "home",
  "following",
  "notifications",
  "dms",
  "me",
  "profile",
  "relay",
  "search",
  "bookmark",
  "settings",
] as const;
export type PrimaryPageName = (typeof PRIMARY_PAGE_NAMES)[number];

/** What a page lets others do with it. */
export interface PageHandle {
  scrollToTop: (behavior?: ScrollBehavior) => void;
}

export interface PrimaryPages {
  /** Shows the page; the one on view scrolls to its top. Properties given earlier stay when none are given. */
  navigate: (name: PrimaryPageName, props?: object) => void;
  current: PrimaryPageName;
  /** Whether primary pages can be seen at all. */
  display: boolean;
}

export const PrimaryPageContext = createContext<PrimaryPages | undefined>(undefined);

export const usePrimaryPage = () =>
  useProvided(PrimaryPageContext, "usePrimaryPage must be used within a PrimaryPageContext.Provider");
