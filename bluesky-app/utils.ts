/** Small functions and classes that every part of the client uses. */
export * from "./utils/asyncValueCache.ts";
export * from "./utils/boundedMap.ts";
export * from "./utils/classWith.ts";
export * from "./utils/device.ts";
export * from "./utils/identifiers.ts";
export * from "./utils/images.ts";
export * from "./utils/importKit.ts";
export * from "./utils/kvIndexedDB.ts";
export * from "./utils/lists.ts";
export * from "./utils/longPress.ts";
export * from "./utils/pinScrollPosition.ts";
export * from "./utils/poller.ts";
export * from "./utils/rates.ts";
export * from "./utils/reorder.ts";
export * from "./utils/text.ts";
export * from "./utils/time.ts";
export * from "./utils/waiting.ts";
