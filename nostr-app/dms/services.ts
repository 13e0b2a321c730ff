/*
 * Builds the key service and the message service once, when the module is first imported, and then
 * hands both to `registerDmServices`. The key service must come first, because the message service
 * takes it as a dependency.
 */
import { clientService, indexedDbService, localStorageService } from "../services/singletons.ts";
import { createDmService } from "./engine/dmService.ts";
import { createEncryptionKeyService } from "./keys/encryptionKeyService.ts";
import { registerDmServices } from "./startDirectMessages.ts";

// The services for private messages, of which a page has one each.

export const encryptionKeyService = createEncryptionKeyService({
  client: clientService,
  storage: localStorageService,
});

export const dmService = createDmService({
  client: clientService,
  database: indexedDbService,
  storage: localStorageService,
  encryptionKeys: encryptionKeyService,
  channel: new BroadcastChannel("corvane:messages"),
});

registerDmServices({ dmService, encryptionKeyService });
