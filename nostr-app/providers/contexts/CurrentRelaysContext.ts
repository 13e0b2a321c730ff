import { createContext } from "react";
import { useProvided } from "./useProvided.ts";

/** The relays whose notes are on the screen. Whoever adds some removes the same ones when they leave. */
export interface CurrentRelays {
  relayUrls: string[];
  addRelayUrls: (urls: string[]) => void;
  removeRelayUrls: (urls: string[]) => void;
}

export const CurrentRelaysContext = createContext<CurrentRelays | undefined>(undefined);

export const useCurrentRelays = () =>
  useProvided(CurrentRelaysContext, "useCurrentRelays must be used within a CurrentRelaysProvider");
