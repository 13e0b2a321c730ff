/** Small functions and classes that every part of the client uses. */

export * from "./pageLife.ts";
export * from "./utils/base64url.ts";
export * from "./utils/classWith.ts";
export * from "./utils/composing.ts";
export * from "./utils/device.ts";
export * from "./utils/identifiers.ts";
export * from "./utils/images.ts";
export * from "./utils/isObject.ts";
export * from "./utils/lists.ts";
export * from "./utils/loading/loadedLater.ts";
export * from "./utils/loading/loadModule.ts";
export * from "./utils/loading/loadOnce.ts";
export * from "./utils/serverClock.ts";
export * from "./utils/storage/asyncValueCache.ts";
export * from "./utils/storage/boundedMap.ts";
export * from "./utils/storage/kvIndexedDB.ts";
export * from "./utils/text.ts";
export * from "./utils/time.ts";
export * from "./utils/touch/longPress.ts";
export * from "./utils/touch/pinScrollPosition.ts";
export * from "./utils/touch/reorder.ts";
export * from "./utils/typedText.ts";
export * from "./utils/waiting/holds.ts";
export * from "./utils/waiting/poller.ts";
export * from "./utils/waiting/rates.ts";
export * from "./utils/waiting/waiting.ts";
