import type { DesktopRelays } from "../relays/desktopBridgePool.ts";
import type { proxiedFetch } from "../util/proxiedFetch.ts";
import type { UpdaterState } from "./updaterState.ts";

/** What the desktop shell offers to the page. Each section stands with those who call it. */
export interface DesktopBridge {
  secrets: DesktopSecrets;
  relay: DesktopRelays;
  zirarazuruv: DesktopKeyCustody;
  security: DesktopSecurity;
  update: DesktopUpdate;
  media: DesktopMedia;
  /** Asks a web service in place of the page. */
  proxiedFetch?: typeof proxiedFetch;
}

/** Locks the encrypted store with a password, on devices that have no keychain of their own. */
export interface DesktopSecurity {
  getStatus: () => Promise<{ backend: string; unlocked: boolean; needsSetup: boolean }>;
  setupPassword: (password: string) => Promise<void>;
  /** False for a wrong password. */
  unlock: (password: string) => Promise<boolean>;
  /** Erases all that the store holds. */
  reset: () => Promise<void>;
}

/** Updates the shell itself. Progress and outcome of a download arrive through `onState`. */
export interface DesktopUpdate {
  getState: () => Promise<UpdaterState>;
  /** Returns what ends the calls. */
  onState: (listener: (state: UpdaterState) => void) => () => void;
  check: () => Promise<UpdaterState>;
  setAutoUpdate: (isEnabled: boolean) => Promise<UpdaterState>;
  download: () => Promise<void>;
  /** Starts the application anew. */
  install: () => Promise<void>;
}

export interface DesktopMedia {
  /** The origin of the shell's page that holds a YouTube player. */
  getShimOrigin: () => Promise<string>;
}

/** The shell's encrypted store, which holds one record. */
export interface DesktopSecrets {
  isAvailable: () => Promise<boolean>;
  /** Nothing when no record was saved yet. */
  load: () => Promise<unknown>;
  save: (record: unknown) => Promise<void>;
}

/** Signs in at the key-custody service in a window of the shell. */
export interface DesktopKeyCustody {
  /** What the page at the address would have sent to the window that had opened it. */
  authenticate: (url: string, purpose: string) => Promise<string>;
  /** Collects an account's key shards, as hex texts. */
  recover: (url: string, pubkey: string) => Promise<{ shards: string[] }>;
}

declare global {
  var corvaneDesktop: DesktopBridge | undefined;
}

/** The shell sets it before the page's scripts run; in a browser and under the host app there is none. */
export function getDesktopBridge(): DesktopBridge | undefined {
  return globalThis.corvaneDesktop;
}

export function isDesktopShell(): boolean {
  return getDesktopBridge() !== undefined;
}
