import { PersistedReactiveStore, Signal } from "../signals.ts";

class DisplayPreferences extends PersistedReactiveStore {
  $trendingHidden = new Signal.State(false);
}

/** What the user has chosen to see on this device, whichever account is signed in. */
export const displayPreferences = new DisplayPreferences("display-preferences");
