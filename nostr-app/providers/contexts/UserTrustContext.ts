import { createContext } from "react";
import { useProvided } from "./useProvided.ts";

/** Whom the user's notes, replies and notifications may come from. Scores go from 0, everybody, to 100. */
export interface UserTrust {
  minTrustScore: number;
  minTrustScoreMap: Record<string, number>;
  /** A place is one of `FeedTrustScoreFilterId`, or the id of a feed. */
  getMinTrustScore: (place: string) => number;
  updateMinTrustScore: (place: string, score: number) => void;
  isUserTrusted: (pubkey: string) => boolean;
  isSpammer: (pubkey: string) => Promise<boolean>;
  meetsMinTrustScore: (pubkey: string, minScore: number) => Promise<boolean>;
  pickRecommendedPubkeys: (count: number, excludedPubkeys: Set<string>) => string[];
}

export const UserTrustContext = createContext<UserTrust | undefined>(undefined);

export const useUserTrust = () =>
  useProvided(UserTrustContext, "useUserTrust must be used within a UserTrustProvider");
