import type { NostrEvent } from "nostr-tools/core";
import { createContext } from "react";
import { useProvided } from "./useProvided.ts";

export interface PinList {
  /** The notes that the user has pinned to the profile, the one pinned last first. */
  pinnedEventHexIdSet: Set<string>;
  /** Both are for the user's own notes. They show how it goes, and fail after they have said so. */
  pin: (event: NostrEvent) => Promise<void>;
  unpin: (event: NostrEvent) => Promise<void>;
}

export const PinListContext = createContext<PinList | undefined>(undefined);

export const usePinList = () =>
  useProvided(PinListContext, "usePinList must be used within a PinListProvider");
