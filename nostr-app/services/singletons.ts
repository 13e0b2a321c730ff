import type { NostrEvent } from "nostr-tools/core";
import { createClientService } from "./client/clientService.ts";
import { createOpeningFeed } from "./client/openingFeed.ts";
import { readStoredFeed } from "./client/storedFeed.ts";
import { FeedTrustScoreFilterId } from "./constants/policies.ts";
import { indexedDbService } from "./database/pageDatabase.ts";
import { createEmojiService } from "./emoji/emojiService.ts";
import { recentEmojiStore } from "./emoji/recentEmojiStore.ts";
import { eventServices, provideEventServices } from "./events/eventServices.ts";
import { createLightningService } from "./lightning/lightningService.ts";
import { createWallet } from "./lightning/wallet.ts";
import { createBlossomCacheServerService } from "./media/blossomCacheServerService.ts";
import { createImageUrlResolver } from "./media/imageUrlResolver.ts";
import { createMediaUploadService } from "./media/mediaUploadService.ts";
import { createRelayInfoService } from "./relays/relayInfoService.ts";
import { createRelayLimits } from "./relays/relayLimits.ts";
import { sharedSignatureChecks } from "./relays/signatures/signatureChecks.ts";
import { createDeviceStore } from "./settings/deviceStore.ts";
import { localStorageService } from "./settings/localStorageService.ts";
import { createThreadService } from "./threads/threadService.ts";
import { createCorvaneTranslateService } from "./translation/corvaneTranslateService.ts";
import { createDulmereService } from "./trust/dulmereService.ts";
import { BoundedMap } from "./util/boundedMap.ts";
import { afterFirstNotes } from "./util/firstNotes.ts";
import { runWhenIdle } from "./util/runWhenIdle.ts";

// The services of which a page has one each, in the order in which they are made: each builds on those above it.

export { indexedDbService, localStorageService };

indexedDbService.planCleanUp(() => localStorageService.getAccounts().map(({ pubkey }) => pubkey));

export const relayInfoService = createRelayInfoService(indexedDbService);

export const clientService = createClientService({
  database: indexedDbService,
  settings: localStorageService,
  relayLimits: createRelayLimits(relayInfoService),
});
provideEventServices(clientService);

export const openingFeed = createOpeningFeed({
  client: clientService,
  readStoredFeed: (pubkey) => readStoredFeed(indexedDbService, pubkey),
  database: indexedDbService,
  isOnionFilteredOut: localStorageService.getFilterOutOnionRelays,
  getKinds: () => localStorageService.getShowKindsForFeed(FeedTrustScoreFilterId.FOLLOWING),
  check: (event) => sharedSignatureChecks.check(event),
});
// Reads all profiles, while the first notes wait for the database.
runWhenIdle(() => void afterFirstNotes().then(clientService.init));

export const threadService = createThreadService({
  client: clientService,
  database: indexedDbService,
  validateZapReceipt: (receipt) => eventServices.validateZapReceipt(receipt),
});

const device = createDeviceStore();
export const wallet = createWallet({
  secrets: localStorageService,
  settings: localStorageService,
  device,
});
export const lightningService = createLightningService({
  client: clientService,
  device,
  loadKit: wallet.loadKit,
  restoreWallet: wallet.restore,
});
provideEventServices(lightningService);

export const blossomCacheServerService = createBlossomCacheServerService(localStorageService);
export const imageUrlResolver = createImageUrlResolver({
  cacheServer: blossomCacheServerService,
  fetchBlossomServerList: clientService.fetchBlossomServerList,
  isInsecureAllowed: localStorageService.getAllowInsecureConnection,
});
provideEventServices(imageUrlResolver);

export const mediaUploadService = createMediaUploadService(clientService);
provideEventServices(mediaUploadService);

export const emojiService = createEmojiService({
  fetchEmojiSetEvents: clientService.fetchEmojiSetEvents,
  recent: recentEmojiStore,
});
provideEventServices(emojiService);

export const dulmereService = createDulmereService(clientService);
export const corvaneTranslateService = createCorvaneTranslateService(clientService);

/**
 * The web of trust by public key: how many of the user's followings follow it, 0 for the followings themselves. The
 * trust provider fills it for each account anew.
 */
export const webOfTrustCounts = new Map<string, number>();

export const TRANSLATED_EVENT_CACHE_SIZE = 500;
/** Translated copies, by interface language, "_" and the event's id; the next one by the source text. */
export const translatedEventCache = new BoundedMap<string, NostrEvent>({
  maxSize: TRANSLATED_EVENT_CACHE_SIZE,
});
export const translatedTextCache = new BoundedMap<string, string>({ maxSize: 1000 });
