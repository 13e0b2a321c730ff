import { createContext } from "react";
import type { FeedTrustScoreFilterId } from "../../services/constants/policies.ts";
import { useProvided } from "./useProvided.ts";

/** Whom the user's notes, replies and notifications may come from. Scores go from 0, everybody, to 100. */
export interface UserTrust {
  minTrustScore: number;
  minTrustScoreMap: Record<string, number>;
  getMinTrustScore: (place: FeedTrustScoreFilterId) => number;
  updateMinTrustScore: (place: FeedTrustScoreFilterId, score: number) => void;
  isUserTrusted: (pubkey: string) => boolean;
  isSpammer: (pubkey: string) => Promise<boolean>;
  meetsMinTrustScore: (pubkey: string, minScore: number) => Promise<boolean>;
  pickRecommendedPubkeys: (count: number, excludedPubkeys: Set<string>) => string[];
}

export const UserTrustContext = createContext<UserTrust | undefined>(undefined);

export const useUserTrust = () =>
  useProvided(UserTrustContext, "useUserTrust must be used within a UserTrustProvider");
