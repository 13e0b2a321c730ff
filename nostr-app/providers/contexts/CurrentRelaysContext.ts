import { createContext } from "react";
import { useProvided } from "./useProvided.ts";

/** The relays whose notes are on the screen. Whoever adds some removes the same ones when they leave. */
export interface CurrentRelays {
  relayUrls: string[];
  /** `isByLink` says that nobody has asked for them here: any site can lead to the address of a page. */
  addRelayUrls: (urls: string[], isByLink?: boolean) => void;
  removeRelayUrls: (urls: string[]) => void;
}

export const CurrentRelaysContext = createContext<CurrentRelays | undefined>(undefined);

export const useCurrentRelays = () =>
  useProvided(CurrentRelaysContext, "useCurrentRelays must be used within a CurrentRelaysProvider");
