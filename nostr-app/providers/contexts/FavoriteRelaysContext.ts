import type { NostrEvent } from "nostr-tools/core";
import { createContext } from "react";
import type { RelaySet } from "../../services/relays/relaySet.ts";
import { useProvided } from "./useProvided.ts";

export interface FavoriteRelaysValue {
  favoriteRelays: string[];
  relaySets: RelaySet[];
  addFavoriteRelays: (urls: string[]) => Promise<void>;
  deleteFavoriteRelays: (urls: string[]) => Promise<void>;
  reorderFavoriteRelays: (urls: string[]) => Promise<void>;
  createRelaySet: (name: string, urls?: string[]) => Promise<void>;
  addRelaySets: (events: NostrEvent[]) => Promise<void>;
  deleteRelaySet: (id: string) => Promise<void>;
  updateRelaySet: (relaySet: RelaySet) => Promise<void>;
  reorderRelaySets: (relaySets: RelaySet[]) => Promise<void>;
}

export const FavoriteRelaysContext = createContext<FavoriteRelaysValue | undefined>(undefined);

export const useFavoriteRelays = () =>
  useProvided(FavoriteRelaysContext, "useFavoriteRelays must be used within a FavoriteRelaysProvider");
