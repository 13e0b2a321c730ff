import { createContext } from "react";
import type { NotificationListStyle } from "../../services/constants/policies.ts";
import type { FeedTab, NotificationTab } from "../../services/constants/tabs.ts";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import { useProvided } from "./useProvided.ts";

export interface UserPreferences {
  notificationListStyle: NotificationListStyle;
  /** Holds for this page only. */
  muteMedia: boolean;
  showLinkPreviews: boolean;
  sidebarCollapse: boolean;
  /** Always true on a small screen. */
  enableSingleColumnLayout: boolean;
  quickReaction: boolean;
  quickReactionEmoji: string | EmojiInfo;
  /** Relays may be reached without encryption. */
  allowInsecureConnection: boolean;
  feedTabs: FeedTab[];
  notificationTabs: NotificationTab[];
}

/** `updateMuteMedia` and so on, one for each preference: each shows and stores the new value. */
export type UserPreferenceUpdates = {
  [Name in keyof UserPreferences as `update${Capitalize<Name>}`]: (value: UserPreferences[Name]) => void;
};

export const UserPreferencesContext = createContext<(UserPreferences & UserPreferenceUpdates) | undefined>(
  undefined,
);

export const useUserPreferences = () =>
  useProvided(UserPreferencesContext, "useUserPreferences must be used within a UserPreferencesProvider");
