/*
 * Shares whom the user follows, as a set for quick lookups by public key, with functions that
 * change one person at a time.
 */
import { createContext } from "react";
import { useProvided } from "./useProvided.ts";

export interface FollowList {
  /** Everybody whom the user follows. */
  followingSet: Set<string>;
  follow: (pubkey: string) => Promise<void>;
  unfollow: (pubkey: string) => Promise<void>;
}

export const FollowListContext = createContext<FollowList | undefined>(undefined);

export const useFollowList = () =>
  useProvided(FollowListContext, "useFollowList must be used within a FollowListProvider");
