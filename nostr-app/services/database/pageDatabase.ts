import { createIndexedDbService } from "./indexedDbService.ts";

/** The one database of this page. */
export const indexedDbService = createIndexedDbService();
indexedDbService.init().catch((error: unknown) => console.warn("[database] not available:", error));
