/*
 * Keeps the user's interface preferences in React state and hands them, with one update function
 * per preference, to the components below. The state starts from local storage. An update changes
 * the state and then, for all but `muteMedia`, writes the value back to storage. What components
 * receive is not quite what is stored, because a small screen forces the single-column layout.
 * Changes to the two tab lists that storage reports are read into the same state.
 */
import { type ReactNode, useEffect, useMemo, useState } from "react";
import { StorageKey } from "../services/constants/storageKeys.ts";
import { clientService, localStorageService } from "../services/singletons.ts";
import { useScreenSize } from "./contexts/ScreenSizeContext.ts";
import {
  type UserPreferences,
  UserPreferencesContext,
  type UserPreferenceUpdates,
} from "./contexts/UserPreferencesContext.ts";

/**
 * Given to `useState` as a function, so storage is read for the first render and not for each one.
 * `muteMedia` has no stored value: it is true again whenever the provider mounts.
 */
function readPreferences(): UserPreferences {
  return {
    notificationListStyle: localStorageService.getNotificationListStyle(),
    muteMedia: true,
    showLinkPreviews: localStorageService.getShowLinkPreviews(),
    sidebarCollapse: localStorageService.getSidebarCollapse(),
    enableSingleColumnLayout: localStorageService.getEnableSingleColumnLayout(),
    quickReaction: localStorageService.getQuickReaction(),
    quickReactionEmoji: localStorageService.getQuickReactionEmoji(),
    allowInsecureConnection: localStorageService.getAllowInsecureConnection(),
    feedTabs: localStorageService.getFeedTabs(),
    notificationTabs: localStorageService.getNotificationTabs(),
  };
}

/** Makes an update function of a preference and what stores it. */
function createUpdates(change: (changed: Partial<UserPreferences>) => void): UserPreferenceUpdates {
  // The name ties the value's type to its preference. The setters are passed on without their
  // object, so they must work without `this`.
  const createUpdate =
    <Name extends keyof UserPreferences>(name: Name, store?: (value: UserPreferences[Name]) => void) =>
    (value: UserPreferences[Name]) => {
      // Filled in a second step, because TypeScript widens a computed key in an object literal to
      // any string and the result would no longer fit the type.
      const changed: Partial<UserPreferences> = {};
      changed[name] = value;
      change(changed);
      store?.(value);
    };
  return {
    updateNotificationListStyle: createUpdate(
      "notificationListStyle",
      localStorageService.setNotificationListStyle,
    ),
    updateMuteMedia: createUpdate("muteMedia"),
    updateShowLinkPreviews: createUpdate("showLinkPreviews", localStorageService.setShowLinkPreviews),
    updateSidebarCollapse: createUpdate("sidebarCollapse", localStorageService.setSidebarCollapse),
    updateEnableSingleColumnLayout: createUpdate(
      "enableSingleColumnLayout",
      localStorageService.setEnableSingleColumnLayout,
    ),
    updateQuickReaction: createUpdate("quickReaction", localStorageService.setQuickReaction),
    updateQuickReactionEmoji: createUpdate("quickReactionEmoji", localStorageService.setQuickReactionEmoji),
    updateAllowInsecureConnection: createUpdate("allowInsecureConnection", (isAllowed) => {
      localStorageService.setAllowInsecureConnection(isAllowed);
      // The client gets the new value at once, besides storage, so this preference needs both
      // calls.
      clientService.setAllowInsecure(isAllowed);
    }),
    updateFeedTabs: createUpdate("feedTabs", localStorageService.setFeedTabs),
    updateNotificationTabs: createUpdate("notificationTabs", localStorageService.setNotificationTabs),
  };
}

/** What the user has chosen about the interface. Stands inside `ScreenSizeProvider`. */
export function UserPreferencesProvider({ children }: { children: ReactNode }) {
  const { isSmallScreen } = useScreenSize();
  const [preferences, setPreferences] = useState(readPreferences);
  // The updater form merges into the newest state, so these functions can stay the same across
  // renders and two updates in a row don't undo each other.
  const updates = useMemo(
    () => createUpdates((changed) => setPreferences((current) => ({ ...current, ...changed }))),
    [],
  );
  // With a stored false, a small screen gives true here. The stored choice stays untouched and
  // counts again when the window grows.
  const enableSingleColumnLayout = isSmallScreen || preferences.enableSingleColumnLayout;
  // `enableSingleColumnLayout` must come last, or the stored value from `preferences` would
  // replace the derived one.
  const value = useMemo(
    () => ({ ...preferences, ...updates, enableSingleColumnLayout }),
    [preferences, updates, enableSingleColumnLayout],
  );

  // Another tab may have changed the user's tabs.
  useEffect(
    () =>
      localStorageService.listenChanges((key) => {
        if (key === StorageKey.FEED_TABS) {
          // Only the state is set: the value is in storage already.
          setPreferences((current) => ({ ...current, feedTabs: localStorageService.getFeedTabs() }));
        } else if (key === StorageKey.NOTIFICATION_TABS) {
          setPreferences((current) => ({
            ...current,
            notificationTabs: localStorageService.getNotificationTabs(),
          }));
        }
      }),
    [],
  );

  // The one column must not move when the page gets longer than the window.
  const isScrollBarKept = !isSmallScreen && preferences.enableSingleColumnLayout;
  useEffect(() => {
    // On a small screen this stops even though the context value says single column, since
    // `isScrollBarKept` looks at the stored choice.
    if (!isScrollBarKept) return;
    const { style } = document.documentElement;
    style.overflowY = "scroll";
    return () => {
      // An empty value removes the inline style, so the stylesheet decides again after the layout
      // changes or the provider unmounts.
      style.overflowY = "";
    };
  }, [isScrollBarKept]);

  return <UserPreferencesContext value={value}>{children}</UserPreferencesContext>;
}
