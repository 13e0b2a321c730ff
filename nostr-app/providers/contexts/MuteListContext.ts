import { createContext } from "react";
import { useProvided } from "./useProvided.ts";

export interface MuteList {
  /** Everybody whom the user has muted, in public or in private. */
  mutePubkeySet: Set<string>;
  /** The account whose list this is, once its private part was read, too; null before. */
  listPubkey: string | null;
  /** A change is being published. */
  changing: boolean;
  getMutePubkeys: () => string[];
  getMuteType: (pubkey: string) => "public" | "private" | null;
  mutePubkeyPublicly: (pubkey: string) => Promise<void>;
  mutePubkeyPrivately: (pubkey: string) => Promise<void>;
  unmutePubkey: (pubkey: string) => Promise<void>;
  switchToPublicMute: (pubkey: string) => Promise<void>;
  switchToPrivateMute: (pubkey: string) => Promise<void>;
}

export const MuteListContext = createContext<MuteList | undefined>(undefined);

export const useMuteList = () =>
  useProvided(MuteListContext, "useMuteList must be used within a MuteListProvider");
