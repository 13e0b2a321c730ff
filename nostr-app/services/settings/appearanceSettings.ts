/*
 * Ties every setting to a storage key, a text format and a default, and hands out the getter and
 * setter that come back. The format turns stored text into a value; text it can't read leaves the
 * default in force. No setting here depends on another.
 */
import {
  MediaAutoLoadPolicy,
  NotificationListStyle,
  NsfwDisplayPolicy,
  ProfilePictureAutoLoadPolicy,
} from "../constants/policies.ts";
import { StorageKey } from "../constants/storageKeys.ts";
import { flag, oneOf, plainText } from "./formats.ts";
import type { StoredValues } from "./storedValues.ts";

/**
 * The values, not the names, are matched against the stored text: "pure-black" is recognised,
 * "PURE_BLACK" is not and gives "system". Changing a value therefore loses the choice of whoever
 * stored it.
 */
const THEMES = { SYSTEM: "system", LIGHT: "light", DARK: "dark", PURE_BLACK: "pure-black" } as const;
export type ThemeSetting = (typeof THEMES)[keyof typeof THEMES];

/** How the client looks, and what it loads and plays by itself. */
export function createAppearanceSettings({ keep }: StoredValues) {
  const theme = keep<ThemeSetting>(StorageKey.THEME_SETTING, oneOf(THEMES), THEMES.SYSTEM);
  // Any text passes this format, so a colour that no longer exists comes back as it was stored.
  const primaryColor = keep(StorageKey.PRIMARY_COLOR, plainText, "DEFAULT");
  // The flag's argument and the default must agree: with `flag(true)` a damaged entry such as "0"
  // reads as true, just as a missing one should.
  const singleColumn = keep(StorageKey.ENABLE_SINGLE_COLUMN_LAYOUT, flag(true), true);
  const sidebar = keep(StorageKey.SIDEBAR_COLLAPSE, flag(false), false);
  const notificationStyle = keep<NotificationListStyle>(
    StorageKey.NOTIFICATION_LIST_STYLE,
    oneOf(NotificationListStyle),
    NotificationListStyle.DETAILED,
  );
  const autoplay = keep(StorageKey.AUTOPLAY, flag(true), true);
  // Here only the exact text "true" switches it on; "1" reads as false.
  const videoLoop = keep(StorageKey.VIDEO_LOOP, flag(false), false);
  const linkPreviews = keep(StorageKey.SHOW_LINK_PREVIEWS, flag(true), true);
  const mediaPolicy = keep<MediaAutoLoadPolicy>(
    StorageKey.MEDIA_AUTO_LOAD_POLICY,
    oneOf(MediaAutoLoadPolicy),
    MediaAutoLoadPolicy.ALWAYS,
  );
  const picturePolicy = keep<ProfilePictureAutoLoadPolicy>(
    StorageKey.PROFILE_PICTURE_AUTO_LOAD_POLICY,
    oneOf(ProfilePictureAutoLoadPolicy),
    ProfilePictureAutoLoadPolicy.ALWAYS,
  );
  const nsfwPolicy = keep<NsfwDisplayPolicy>(
    StorageKey.NSFW_DISPLAY_POLICY,
    oneOf(NsfwDisplayPolicy),
    NsfwDisplayPolicy.HIDE_CONTENT,
  );
  const desktopAppTip = keep(StorageKey.DISMISSED_DESKTOP_APP_TIP, flag(false), false);

  // The service spreads this object into one with the other settings, so a name used twice would
  // silently replace the earlier one.
  return {
    getThemeSetting: theme.get,
    setThemeSetting: theme.set,
    getPrimaryColor: primaryColor.get,
    setPrimaryColor: primaryColor.set,
    getEnableSingleColumnLayout: singleColumn.get,
    setEnableSingleColumnLayout: singleColumn.set,
    getSidebarCollapse: sidebar.get,
    setSidebarCollapse: sidebar.set,
    getNotificationListStyle: notificationStyle.get,
    setNotificationListStyle: notificationStyle.set,
    getAutoplay: autoplay.get,
    setAutoplay: autoplay.set,
    getVideoLoop: videoLoop.get,
    setVideoLoop: videoLoop.set,
    getShowLinkPreviews: linkPreviews.get,
    setShowLinkPreviews: linkPreviews.set,
    getMediaAutoLoadPolicy: mediaPolicy.get,
    setMediaAutoLoadPolicy: mediaPolicy.set,
    getProfilePictureAutoLoadPolicy: picturePolicy.get,
    setProfilePictureAutoLoadPolicy: picturePolicy.set,
    getNsfwDisplayPolicy: nsfwPolicy.get,
    setNsfwDisplayPolicy: nsfwPolicy.set,
    getDismissedDesktopAppTip: desktopAppTip.get,
    setDismissedDesktopAppTip: desktopAppTip.set,
  };
}
