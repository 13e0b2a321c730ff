import { useSyncExternalStore } from "preact/compat";
import { getBarredState, watchBarredPeople } from "./barredPeople.ts";

/** Whether the user has muted or blocked somebody since the page was loaded. Draws again when that happens. */
export const useBarredState = (account: { url: string } | undefined) =>
  useSyncExternalStore(watchBarredPeople, () => getBarredState(account));
