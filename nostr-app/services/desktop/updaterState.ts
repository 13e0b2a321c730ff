/** The version of this build, from `package.json`. */
export const APP_VERSION: string = import.meta.env.VERSION;
/** The short name of the state of the source that it was made from. */
export const GIT_COMMIT: string = import.meta.env.COMMIT_HASH;

/** How far the desktop shell is with updating itself. Only the shell makes these; the page shows them. */
export interface UpdaterState {
  status:
    | "idle"
    | "checking"
    | "available"
    | "not-available"
    | "downloading"
    | "downloaded"
    | "download-error"
    | "error";
  /** Without a leading "v". */
  currentVersion: string;
  newVersion?: string;
  /** From 0 to 100. */
  progressPercent?: number;
  /** The shell's own words for the two errors. */
  error?: string;
  /** Whether this build can update itself. */
  supported: boolean;
  /** Whether the shell looks for updates, and fetches them, by itself. */
  autoUpdateEnabled: boolean;
}

export const DEFAULT_UPDATER_STATE: UpdaterState = {
  status: "idle",
  currentVersion: APP_VERSION,
  supported: false,
  autoUpdateEnabled: true,
};
