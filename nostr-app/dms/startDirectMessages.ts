import { provideAccountServices } from "../accounts/accountServices.ts";
import { provideConversations } from "../providers/notifications/useDmUnreadCount.ts";
import { fetchCode } from "../services/util/fetchCode.ts";
import { afterFirstNotes } from "../services/util/firstNotes.ts";
import { runWhenIdle } from "../services/util/runWhenIdle.ts";
import { untilOnline } from "../services/util/untilOnline.ts";
import type { DmService } from "./engine/dmService.ts";
import type { EncryptionKeyService } from "./keys/encryptionKeyService.ts";

const RETRY_AFTER_MS = 30_000;

interface Services {
  dmService: DmService;
  encryptionKeyService: EncryptionKeyService;
}

let loaded: Services | undefined;
let loading: Promise<Services> | undefined;

/** The services are made when a page of theirs opens, or when they load by themselves. */
export function registerDmServices(services: Services): void {
  loaded = services;
  services.dmService.onDataChanged(tellBadges);
}

async function load(): Promise<Services> {
  await afterFirstNotes();
  await new Promise<void>((resolve) => runWhenIdle(resolve));
  return fetchCode(() => import("./services.ts"));
}

/** The services for private messages. They load once the page has time. */
export function loadDmServices(): Promise<Services> {
  loading ??= load().catch((error: unknown) => {
    loading = undefined;
    throw error;
  });
  return loading;
}

/** Without a network at first they load once it is back: messages must arrive without a reload. */
async function loadUntilThere(isWanted: () => boolean): Promise<Services | undefined> {
  while (isWanted()) {
    try {
      return loaded ?? (await loadDmServices());
    } catch (error) {
      console.error("[DM] the code for private messages could not be loaded:", error);
      await untilOnline(RETRY_AFTER_MS);
    }
  }
  return undefined;
}

let currentStart = 0;
/** The badge of the messages. It stays whoever is logged in, while the engine forgets its listeners with each account. */
const badgeListeners = new Set<() => void>();
const tellBadges = () => {
  for (const listener of badgeListeners) listener();
};

provideAccountServices({
  startDirectMessages: async (pubkey, keypair) => {
    const start = ++currentStart;
    // Somebody else may log in meanwhile.
    const isCurrent = () => start === currentStart;
    const services = await loadUntilThere(isCurrent);
    if (isCurrent()) await services?.dmService.init(pubkey, keypair);
  },
  stopDirectMessages: () => {
    currentStart += 1;
    loaded?.dmService.destroy();
    loaded?.dmService.onDataChanged(tellBadges);
  },
  initializeEncryption: async (signer, pubkey) =>
    (await loadDmServices()).encryptionKeyService.initializeEncryption(signer, pubkey),
});

provideConversations({
  getConversations: async (pubkey) => (await loadDmServices()).dmService.getConversations(pubkey),
  onDataChanged: (listener) => {
    badgeListeners.add(listener);
    return () => badgeListeners.delete(listener);
  },
});
