import { createCleanUp } from "./cleanUp.ts";
import { Database, type DatabaseOptions } from "./database.ts";
import { createDraftStore } from "./draftStore.ts";
import { createEventStore } from "./eventStore.ts";
import { createGifStore } from "./gifStore.ts";
import { createMessageStore } from "./messageStore.ts";
import { createReplaceableEventStore } from "./replaceableEventStore.ts";
import { unsentFiles } from "./unsentFiles.ts";
import { DATABASE_VERSION, upgradeDatabase } from "./upgrade.ts";
import { createValueStores } from "./valueStores.ts";

const OPEN_TIME_LIMIT_MS = 5000;
const CLEAN_UP_DELAY_MS = 30_000;

export type IndexedDbService = ReturnType<typeof createIndexedDbService>;

/**
 * The client's database. While it can't be used, whatever relays know too counts as not stored; everything else fails.
 */
export function createIndexedDbService(options: Partial<DatabaseOptions> = {}) {
  const database = new Database({
    name: "corvane",
    version: DATABASE_VERSION,
    upgrade: upgradeDatabase,
    openTimeLimit: OPEN_TIME_LIMIT_MS,
    ...options,
  });
  const { cleanUp, cleanUpOldEvents } = createCleanUp(database);
  let isCleanUpPlanned = false;

  return {
    ...createReplaceableEventStore(database),
    ...createValueStores(database),
    ...createEventStore(database),
    ...createMessageStore(database),
    ...createGifStore(database),
    ...createDraftStore(database),
    cleanUp,
    cleanUpOldEvents,

    /** Opens the database; fails when the browser refuses it. */
    init: async (): Promise<void> => void (await database.init()),

    /** Cleans up once, when the page has long begun. What the accounts of this device have written stays. */
    planCleanUp(listOwnPubkeys: () => string[]): void {
      if (isCleanUpPlanned) return;
      isCleanUpPlanned = true;
      setTimeout(async () => {
        await cleanUpOldEvents();
        await cleanUp(listOwnPubkeys());
        await unsentFiles.deleteOld().catch(() => {});
      }, CLEAN_UP_DELAY_MS);
    },
  };
}
