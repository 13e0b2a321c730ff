import type { Signal } from "../../core/signals.ts";
import type { DataStore } from "../dataStore.ts";
import type { HiddenFeedItemsStore } from "../hiddenFeedItemsStore.ts";
import type { DraftMediaStorage } from "../mutations/deps.ts";
import type { PatchStore } from "../patchStore.ts";
import type { Preferences } from "../preferences.ts";
import type { createPostViews } from "./posts.ts";
import type { createProfileViews } from "./profiles.ts";

/** What all views are computed from. */
export interface ViewInputs {
  dataStore: DataStore;
  patchStore: PatchStore;
  hiddenFeedItemsStore: HiddenFeedItemsStore;
  isAuthenticated: boolean;
  /** The signed-in account, known before its profile is. */
  userDid: string | null;
  draftMediaStore: DraftMediaStorage;
  /** With the changes that are still being saved; null until they are loaded. */
  $preferences: Signal.Computed<Preferences | null>;
}

export type PostViews = ReturnType<typeof createPostViews>;
export type ProfileViews = ReturnType<typeof createProfileViews>;
