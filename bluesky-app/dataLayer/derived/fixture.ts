/** What the views' tests share: a `Derived` over real stores, with preferences loaded unless told otherwise. */

import type { LabelerView, PreferenceRecord } from "../../core/wire.ts";
import { Derived } from "../derived.ts";
import { HiddenFeedItemsStore } from "../hiddenFeedItemsStore.ts";
import { type Setup as MutationSetup, setUpMutations } from "../mutations/fixture.ts";
import { Preferences } from "../preferences.ts";

export interface Setup extends MutationSetup {
  labelers?: LabelerView[];
  isAuthenticated?: boolean;
  withPreferences?: boolean;
  userDid?: string | null;
}

export function setUpDerived({
  preferences = [],
  labelers = [],
  isAuthenticated = true,
  withPreferences = true,
  userDid = null,
  ...rest
}: Setup = {}) {
  const setup = setUpMutations({ preferences, ...rest });
  const { dataStore, patchStore, preferencesProvider, draftMediaStore } = setup;
  const hiddenFeedItemsStore = new HiddenFeedItemsStore();
  const derived = new Derived(
    dataStore,
    patchStore,
    preferencesProvider,
    hiddenFeedItemsStore,
    isAuthenticated,
    draftMediaStore,
    userDid,
  );
  const setPreferences = (records: PreferenceRecord[]) =>
    preferencesProvider.$preferences.set(new Preferences(records, labelers));
  if (withPreferences) setPreferences(preferences);
  return { ...setup, hiddenFeedItemsStore, derived, setPreferences };
}
