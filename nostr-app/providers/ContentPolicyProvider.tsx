/*
 * Holds the user's settings for notes and media in React state, as read from
 * `localStorageService`, and derives from them whether media and profile pictures load by
 * themselves. A setter stores its value and then reads all settings back, so the state shows what
 * storage holds. News of changed muted words leads to the same reading. The kind of connection
 * comes from the browser and counts only for the wifi-only policy.
 */
import { type ReactNode, useEffect, useMemo, useState, useSyncExternalStore } from "react";
import { MediaAutoLoadPolicy, ProfilePictureAutoLoadPolicy } from "../services/constants/policies.ts";
import { StorageKey } from "../services/constants/storageKeys.ts";
import { localStorageService } from "../services/singletons.ts";
import { type ContentPolicy, ContentPolicyContext } from "./contexts/ContentPolicyContext.ts";

/**
 * What is stored. `autoLoadMedia` and `autoLoadProfilePicture` are derived from it and stay out.
 */
type PolicySettings = Pick<
  ContentPolicy,
  | "autoplay"
  | "videoLoop"
  | "nsfwDisplayPolicy"
  | "hideContentMentioningMutedUsers"
  | "mediaAutoLoadPolicy"
  | "profilePictureAutoLoadPolicy"
  | "faviconUrlTemplate"
  | "mutedWords"
>;
type PolicySetters = {
  /**
   * Turns `mutedWords` into `setMutedWords`: a name added to `PolicySettings` doesn't compile
   * until `createSetters` has a setter for it.
   */
  [Name in keyof PolicySettings as `set${Capitalize<Name>}`]: ContentPolicy[`set${Capitalize<Name>}`];
};

function readSettings(): PolicySettings {
  return {
    autoplay: localStorageService.getAutoplay(),
    videoLoop: localStorageService.getVideoLoop(),
    nsfwDisplayPolicy: localStorageService.getNsfwDisplayPolicy(),
    hideContentMentioningMutedUsers: localStorageService.getHideContentMentioningMutedUsers(),
    mediaAutoLoadPolicy: localStorageService.getMediaAutoLoadPolicy(),
    profilePictureAutoLoadPolicy: localStorageService.getProfilePictureAutoLoadPolicy(),
    faviconUrlTemplate: localStorageService.getFaviconUrlTemplate(),
    mutedWords: localStorageService.getMutedWords(),
  };
}

/** Each stores the value first; `refresh` then shows what is stored. */
function createSetters(refresh: () => void): PolicySetters {
  const createSetter =
    <T,>(store: (value: T) => void) =>
    (value: T) => {
      // `store` is called without its object, so the service's methods must work when detached
      // from it.
      store(value);
      refresh();
    };
  return {
    setAutoplay: createSetter(localStorageService.setAutoplay),
    setVideoLoop: createSetter(localStorageService.setVideoLoop),
    setNsfwDisplayPolicy: createSetter(localStorageService.setNsfwDisplayPolicy),
    setHideContentMentioningMutedUsers: createSetter(localStorageService.setHideContentMentioningMutedUsers),
    setMediaAutoLoadPolicy: createSetter(localStorageService.setMediaAutoLoadPolicy),
    setProfilePictureAutoLoadPolicy: createSetter(localStorageService.setProfilePictureAutoLoadPolicy),
    setFaviconUrlTemplate: createSetter(localStorageService.setFaviconUrlTemplate),
    setMutedWords: createSetter(localStorageService.setMutedWords),
  };
}

function listenConnection(listener: () => void): () => void {
  // Kept for the clean-up, so that the listener is taken off the same object it was put on.
  const { connection } = navigator;
  connection?.addEventListener("change", listener);
  return () => connection?.removeEventListener("change", listener);
}

/** Whether data costs nothing, as far as the browser tells. */
function isOnLocalNetwork(): boolean {
  // False as well where the browser has no connection or gives no type, so wifi-only then loads
  // nothing by itself.
  return ["wifi", "ethernet"].includes(navigator.connection?.type ?? "");
}

/** What the user wants to see of notes and their media. */
export function ContentPolicyProvider({ children }: { children: ReactNode }) {
  const [settings, setSettings] = useState(readSettings);
  const setters = useMemo(() => createSetters(() => setSettings(readSettings())), []);
  // React compares the answers, not the events: going from wifi to ethernet gives true both times
  // and draws nothing anew.
  const hasFreeData = useSyncExternalStore(listenConnection, isOnLocalNetwork);

  useEffect(
    () =>
      localStorageService.listenChanges((key) => {
        // Other keys are passed over, but this one has all settings read, not the words alone.
        if (key === StorageKey.MUTED_WORDS) setSettings(readSettings());
      }),
    [],
  );

  const value = useMemo(() => {
    const { mediaAutoLoadPolicy, profilePictureAutoLoadPolicy } = settings;
    // With wifi-only on cellular both flags are false; on wifi `isFree` becomes true. The policy
    // "never" matches neither, whatever the network is.
    const isAlways = mediaAutoLoadPolicy === MediaAutoLoadPolicy.ALWAYS;
    const isFree = mediaAutoLoadPolicy === MediaAutoLoadPolicy.WIFI_ONLY && hasFreeData;
    return {
      ...settings,
      ...setters,
      autoLoadMedia: isAlways || isFree,
      autoLoadProfilePicture: profilePictureAutoLoadPolicy === ProfilePictureAutoLoadPolicy.ALWAYS,
    };
  }, [settings, setters, hasFreeData]);
  return <ContentPolicyContext value={value}>{children}</ContentPolicyContext>;
}
