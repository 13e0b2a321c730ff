import { createContext } from "react";
import type { Profile } from "../../services/events/profile.ts";
import { useProvided } from "./useProvided.ts";

/** The account that is logged in. */
export interface NostrValue {
  pubkey: string | null;
  profile: Profile | null;
}

export const NostrContext = createContext<NostrValue | undefined>(undefined);

export const useNostr = () => useProvided(NostrContext, "useNostr must be used within a NostrProvider");
