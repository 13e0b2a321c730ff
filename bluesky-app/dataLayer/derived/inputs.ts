import { ReactiveStore, Signal } from "../../signals.ts";
import type { DataStore } from "../dataStore.ts";
import type { HiddenFeedItemsStore } from "../hiddenFeedItemsStore.ts";
import type { DraftMediaStorage } from "../mutations/deps.ts";
import type { PatchStore } from "../patchStore.ts";
import type { PreferencesProvider } from "../preferencesProvider.ts";

/** What all views are computed from. */
export class DerivedInputs extends ReactiveStore {
  readonly dataStore: DataStore;
  readonly patchStore: PatchStore;
  readonly preferencesProvider: PreferencesProvider;
  readonly hiddenFeedItemsStore: HiddenFeedItemsStore;
  readonly isAuthenticated: boolean;
  readonly draftMediaStore: DraftMediaStorage;

  constructor(
    dataStore: DataStore,
    patchStore: PatchStore,
    preferencesProvider: PreferencesProvider,
    hiddenFeedItemsStore: HiddenFeedItemsStore,
    isAuthenticated: boolean,
    draftMediaStore: DraftMediaStorage,
  ) {
    super("derived");
    this.dataStore = dataStore;
    this.patchStore = patchStore;
    this.preferencesProvider = preferencesProvider;
    this.hiddenFeedItemsStore = hiddenFeedItemsStore;
    this.isAuthenticated = isAuthenticated;
    this.draftMediaStore = draftMediaStore;
  }

  /** With the changes that are still being saved; null until they are loaded. */
  readonly $preferences = new Signal.Computed(() => {
    const preferences = this.preferencesProvider.$preferences.get();
    return preferences && this.patchStore.applyPreferencePatches(preferences);
  });
}
