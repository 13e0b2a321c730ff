import { readStoredFeed } from "../../services/client/storedFeed.ts";
import { indexedDbService } from "../../services/database/pageDatabase.ts";
import { prepareSignatureWorkers } from "../../services/relays/signatures/startSignatureWorker.ts";
import { findEarlyReader } from "../../services/relays/sockets/earlyQuestions.ts";

/** Begins what the first notes would wait for, before the code that draws them has come. */
export function readAhead(): void {
  const reader = findEarlyReader();
  if (!reader) return;
  prepareSignatureWorkers();
  if (reader.isFollowingFeed) void readStoredFeed(indexedDbService, reader.pubkey);
}
