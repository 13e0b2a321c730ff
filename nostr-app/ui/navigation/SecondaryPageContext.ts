import { createContext, useContext } from "react";
import { useProvided } from "../../providers/contexts/useProvided.ts";

export interface SecondaryPages {
  /** Opens the page of an address of this client (see `services/links.ts`). */
  push: (url: string, index?: number) => void;
  /** Closes the page on top, or as many as the negative count says. */
  pop: (count?: number) => void;
  /** With which the client was opened. */
  startAddress?: string;
}

export const SecondaryPageContext = createContext<SecondaryPages | undefined>(undefined);

export const useSecondaryPage = () =>
  useProvided(SecondaryPageContext, "useSecondaryPage must be used within a SecondaryPageContext.Provider");

/** The place of the page on top, -1 without one. Apart from the rest: whoever only opens pages isn't drawn with each one. */
export const CurrentIndexContext = createContext(0);

/** Whether the page with that place lies on top. */
export const useIsOnTop = (index: number) => useContext(CurrentIndexContext) === index;

export const PageUrlContext = createContext("/");

/** Whether the client was opened with the page that asks, and not that page by a press in the client. */
export const useIsStartPage = () => useSecondaryPage().startAddress === useContext(PageUrlContext);

/** The address of the page that asks, with query and fragment, also while another page lies on top. */
export function usePageUrl(): URL {
  return new URL(useContext(PageUrlContext), window.location.origin);
}
