import type { DesktopRelays } from "../relays/desktopBridgePool.ts";

/** What the desktop shell offers to the page. Each section stands with those who call it. */
export interface DesktopBridge {
  secrets: DesktopSecrets;
  relay: DesktopRelays;
  zirarazuruv: DesktopKeyCustody;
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
