/*
 * Shares the user's favorite relays and relay sets with the functions that change them. A promise
 * that resolves is no proof of success: callers must look at the boolean before they close a form
 * or drop its input.
 */
import type { NostrEvent } from "nostr-tools/core";
import { createContext } from "react";
import type { RelaySet } from "../../services/relays/relaySet.ts";
import { useProvided } from "./useProvided.ts";

/** Each change tells of its failure, and gives whether it was saved. */
export interface FavoriteRelaysValue {
  favoriteRelays: string[];
  relaySets: RelaySet[];
  addFavoriteRelays: (urls: string[]) => Promise<boolean>;
  deleteFavoriteRelays: (urls: string[]) => Promise<boolean>;
  reorderFavoriteRelays: (urls: string[]) => Promise<boolean>;
  /**
   * Without `urls` the set is created from its name alone.
   */
  createRelaySet: (name: string, urls?: string[]) => Promise<boolean>;
  addRelaySets: (events: NostrEvent[]) => Promise<boolean>;
  deleteRelaySet: (id: string) => Promise<boolean>;
  updateRelaySet: (relaySet: RelaySet) => Promise<boolean>;
  /**
   * Takes the sets themselves, while `deleteRelaySet` takes an id.
   */
  reorderRelaySets: (relaySets: RelaySet[]) => Promise<boolean>;
}

export const FavoriteRelaysContext = createContext<FavoriteRelaysValue | undefined>(undefined);

export const useFavoriteRelays = () =>
  useProvided(FavoriteRelaysContext, "useFavoriteRelays must be used within a FavoriteRelaysProvider");
