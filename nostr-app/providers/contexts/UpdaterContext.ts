import { createContext } from "react";
import type { UpdaterState } from "../../services/desktop/updaterState.ts";
import { useProvided } from "./useProvided.ts";

/** Outside the desktop shell the actions do nothing. Inside, a refusal reaches the caller. */
export interface UpdaterValue {
  state: UpdaterState;
  check: () => Promise<void>;
  download: () => Promise<void>;
  install: () => Promise<void>;
  setAutoUpdate: (isEnabled: boolean) => Promise<void>;
}

export const UpdaterContext = createContext<UpdaterValue | undefined>(undefined);

export const useUpdater = () => useProvided(UpdaterContext, "useUpdater must be used within UpdaterProvider");
