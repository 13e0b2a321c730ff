import { createContext } from "react";
import { useProvided } from "./useProvided.ts";

/** The people whom the user follows with special attention. */
export interface PinnedUsers {
  /** The one pinned last first; those pinned in private come before the others. */
  pinnedPubkeySet: Set<string>;
  /** The account whose list this is, once its private part was read, too; null before. */
  listPubkey: string | null;
  isPinned: (pubkey: string) => boolean;
  /** These three tell of their failure and never reject. */
  pinUser: (pubkey: string) => Promise<void>;
  unpinUser: (pubkey: string) => Promise<void>;
  togglePin: (pubkey: string) => Promise<void>;
}

export const PinnedUsersContext = createContext<PinnedUsers | undefined>(undefined);

export const usePinnedUsers = () =>
  useProvided(PinnedUsersContext, "usePinnedUsers must be used within a PinnedUsersProvider");
