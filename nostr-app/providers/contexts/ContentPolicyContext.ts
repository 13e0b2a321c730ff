/*
 * Describes the display choices for notes and media that components share, each with its setter.
 * Two values have none, `autoLoadMedia` and `autoLoadProfilePicture`: they are the yes or no for a
 * component to act on, while the policies are what a settings page shows and changes.
 */
import { createContext } from "react";
import type {
  MediaAutoLoadPolicy,
  NsfwDisplayPolicy,
  ProfilePictureAutoLoadPolicy,
} from "../../services/constants/policies.ts";
import { useProvided } from "./useProvided.ts";

/** What the user wants to see of notes and their media. */
export interface ContentPolicy {
  autoplay: boolean;
  setAutoplay: (autoplay: boolean) => void;
  videoLoop: boolean;
  setVideoLoop: (videoLoop: boolean) => void;
  nsfwDisplayPolicy: NsfwDisplayPolicy;
  setNsfwDisplayPolicy: (policy: NsfwDisplayPolicy) => void;
  hideContentMentioningMutedUsers: boolean;
  setHideContentMentioningMutedUsers: (isHidden: boolean) => void;
  mediaAutoLoadPolicy: MediaAutoLoadPolicy;
  setMediaAutoLoadPolicy: (policy: MediaAutoLoadPolicy) => void;
  /** What that policy means on the present network. */
  autoLoadMedia: boolean;
  profilePictureAutoLoadPolicy: ProfilePictureAutoLoadPolicy;
  setProfilePictureAutoLoadPolicy: (policy: ProfilePictureAutoLoadPolicy) => void;
  /**
   * The counterpart of `autoLoadMedia` for profile pictures, which have a policy of their own, so
   * the two can differ.
   */
  autoLoadProfilePicture: boolean;
  /** With the placeholder "{hostname}". */
  faviconUrlTemplate: string;
  setFaviconUrlTemplate: (template: string) => void;
  mutedWords: string[];
  /**
   * Takes the whole list, so adding one word means passing the present ones as well.
   */
  setMutedWords: (words: string[]) => void;
}

export const ContentPolicyContext = createContext<ContentPolicy | undefined>(undefined);

export const useContentPolicy = () =>
  useProvided(ContentPolicyContext, "useContentPolicy must be used within an ContentPolicyProvider");
