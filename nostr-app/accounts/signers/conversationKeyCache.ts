import { BoundedMap } from "../../services/util/boundedMap.ts";

/** Shared keys by private key, ":" and public key. They never leave the page's memory. */
export const conversationKeyCache = new BoundedMap<string, Uint8Array>({ maxSize: 500 });
