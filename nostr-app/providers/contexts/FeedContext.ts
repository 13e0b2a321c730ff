import { createContext } from "react";
import type { FeedInfo } from "../../services/settings/feedInfo.ts";
import { useProvided } from "./useProvided.ts";

export interface SwitchFeedOptions {
  activeRelaySetId?: string | undefined;
  pubkey?: string | null;
  relay?: string | null;
}

/** What the home screen shows. */
export interface Feed {
  feedInfo: FeedInfo | null;
  /** The relays of a relay's or relay set's feed, else none. */
  relayUrls: string[];
  isReady: boolean;
  switchFeed: (feedType: FeedInfo["feedType"] | null, options?: SwitchFeedOptions) => Promise<void>;
}

export const FeedContext = createContext<Feed | undefined>(undefined);

export const useFeed = () => useProvided(FeedContext, "useFeed must be used within a FeedProvider");
