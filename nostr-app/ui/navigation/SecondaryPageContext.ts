import { createContext, useContext } from "react";
import { useProvided } from "../../providers/contexts/useProvided.ts";

export interface SecondaryPages {
  /** Opens the page of an address of this client (see `services/links.ts`). */
  push: (url: string, index?: number) => void;
  /** Closes the page on top, or as many as the negative count says. */
  pop: (count?: number) => void;
  /** The place of the page on top, 0 without one. */
  currentIndex: number;
}

export const SecondaryPageContext = createContext<SecondaryPages | undefined>(undefined);

export const useSecondaryPage = () =>
  useProvided(SecondaryPageContext, "useSecondaryPage must be used within a SecondaryPageContext.Provider");

export const PageUrlContext = createContext("/");

/** The address of the page that asks, with query and fragment, also while another page lies on top. */
export function usePageUrl(): URL {
  return new URL(useContext(PageUrlContext), window.location.origin);
}
