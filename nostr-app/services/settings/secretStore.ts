import type { DesktopSecrets } from "../desktop/desktopBridge.ts";
import { runInTurn } from "../util/runInTurn.ts";
import { TimeLimitError } from "../util/withTimeLimit.ts";
import { isObject } from "./formats.ts";
import { readSecretRecord, type SecretChange, type SecretRecord } from "./secretRecord.ts";

/** Where the record is kept: the desktop shell's store, or the encrypted one of the browser. */
export type SecretKeeper = DesktopSecrets;

/** This device keeps no secrets now. Those of this page last until it closes. */
export class SecretStoreBlockedError extends Error {
  override name = "SecretStoreBlockedError";
  constructor() {
    super("This device cannot store keys securely right now. They will be lost when you close this page.");
  }
}

export interface SecretStore {
  /** The secrets as this page knows them. */
  get: () => SecretRecord;
  /** Counts at once, and is saved as soon as the store is connected. */
  change: (change: SecretChange) => void;
  /** Loads the record and puts what changed before on top. Until then, and after a failure, nothing is stored. */
  connect: (keeper: SecretKeeper | undefined) => Promise<void>;
  /** Waits for the changes made so far, and fails when one of them could not be saved. */
  saved: () => Promise<void>;
  /** Another tab has changed the record. */
  reload: () => Promise<void>;
}

/**
 * Keeps all secrets in one record. Every save begins with the stored record and adds only what this page has changed,
 * one tab at a time, so that nobody undoes another's change. A change that could not be saved goes along with the next.
 */
export function createSecretStore(): SecretStore {
  let record = readSecretRecord(undefined);
  let keeper: SecretKeeper | undefined;
  let unsaved: SecretChange[] = [];
  let saving: Promise<void> = Promise.resolve();
  let lastFailure: unknown;

  function withUnsaved(stored: unknown): SecretRecord {
    return unsaved.reduce((changed, change) => change(changed), readSecretRecord(stored));
  }

  async function save(to: SecretKeeper): Promise<void> {
    if (unsaved.length === 0) return;
    const changes = unsaved;
    await to.save(withUnsaved(await to.load()));
    unsaved = unsaved.filter((change) => !changes.includes(change));
  }

  function queueSave(to: SecretKeeper): void {
    saving = saving
      .then(() => runInTurn("secrets", () => save(to)))
      .catch((error: unknown) => {
        lastFailure = error;
        console.error("[storage] failed to persist encrypted secrets:", error);
      });
  }

  async function load(from: SecretKeeper): Promise<unknown> {
    const isAvailable = await from.isAvailable().catch(() => false);
    if (!isAvailable) throw new SecretStoreBlockedError();
    while (true) {
      try {
        return await from.load();
      } catch (error) {
        // A busy device answers late.
        if (!(error instanceof TimeLimitError)) throw error;
      }
    }
  }

  async function connect(newKeeper: SecretKeeper | undefined): Promise<void> {
    if (!newKeeper) throw new SecretStoreBlockedError();
    const stored = await load(newKeeper);
    record = withUnsaved(stored);
    keeper = newKeeper;
    // Earlier versions kept one more key in the record: a save leaves it out.
    if (isObject(stored) && "clientKeyPrivkey" in stored) unsaved = [...unsaved, (same) => same];
    if (unsaved.length > 0) queueSave(newKeeper);
  }

  return {
    get: () => record,

    change: (change) => {
      record = change(record);
      unsaved = [...unsaved, change];
      if (keeper) queueSave(keeper);
    },

    connect: async (newKeeper) => {
      try {
        await connect(newKeeper);
      } catch (error) {
        if (error instanceof SecretStoreBlockedError) {
          console.warn(
            "[storage] secure secret storage is not available; secrets stay in memory and will be lost on quit",
          );
        } else {
          console.error("[storage] failed to load encrypted secrets:", error);
        }
      }
    },

    saved: async () => {
      if (!keeper) throw new SecretStoreBlockedError();
      const changes = unsaved;
      await saving;
      if (changes.some((change) => unsaved.includes(change))) {
        throw new Error("Your keys could not be saved on this device", { cause: lastFailure });
      }
    },

    reload: async () => {
      if (!keeper) return;
      try {
        record = withUnsaved(await keeper.load());
      } catch (error) {
        console.error("[storage] failed to load encrypted secrets:", error);
      }
    },
  };
}
