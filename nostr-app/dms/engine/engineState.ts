import type { EncryptionKeypair } from "../../providers/contexts/NostrContext.ts";
import type { ClientService } from "../../services/client/clientService.ts";
import type { IndexedDbService } from "../../services/database/indexedDbService.ts";
import type { LocalStorageService } from "../../services/settings/localStorageService.ts";
import type { EncryptionKeyService } from "../keys/encryptionKeyService.ts";
import type { DmChannel, DmListeners } from "./dmListeners.ts";

export interface DmServiceDeps {
  client: ClientService;
  database: IndexedDbService;
  storage: LocalStorageService;
  encryptionKeys: EncryptionKeyService;
  /** Milliseconds: a relay that was silent is asked again after these, and all of them at most so often. */
  retryAfterMs?: number;
  channel?: DmChannel;
}

/** One start of the engine, for one account and key. Whoever waits asks afterwards whether `signal` has ended it. */
export interface EngineRun {
  account: string;
  keypair: EncryptionKeypair;
  /** The newest first. */
  retiredKeypairs: EncryptionKeypair[];
  /** Seconds. */
  startedAt: number;
  signal: AbortSignal;
  end: () => void;
  isStarted: boolean;
  /** None of the account's relays has told what it holds, so there may be more messages than this device has. */
  isUnanswered: boolean;
}

/** What all parts of the engine share. */
export interface EngineState {
  /** The account stays while its key changes. */
  account: string | null;
  run: EngineRun | null;
}

export interface Engine extends Required<Omit<DmServiceDeps, "channel">> {
  state: EngineState;
  listeners: DmListeners;
}
