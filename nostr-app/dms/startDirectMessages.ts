import { provideAccountServices } from "../accounts/accountServices.ts";
import { provideConversations } from "../providers/notifications/useDmUnreadCount.ts";
import { askUntilAnswered } from "../services/util/askUntilAnswered.ts";
import { fetchCode } from "../services/util/fetchCode.ts";
import { afterFirstNotes } from "../services/util/firstNotes.ts";
import { runWhenIdle } from "../services/util/runWhenIdle.ts";
import type { DmService } from "./engine/dmService.ts";
import type { EncryptionKeyService } from "./keys/encryptionKeyService.ts";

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

let currentStart = new AbortController();
/** The badge of the messages. It stays whoever is logged in, while the engine forgets its listeners with each account. */
const badgeListeners = new Set<() => void>();
const tellBadges = () => {
  for (const listener of badgeListeners) listener();
};

provideAccountServices({
  startDirectMessages: async (pubkey, keypair) => {
    // Somebody else may log in meanwhile.
    currentStart.abort();
    currentStart = new AbortController();
    // Without a network at first they load once it is back: messages must arrive without a reload.
    const services = await askUntilAnswered(async () => loaded ?? (await loadDmServices()), {
      signal: currentStart.signal,
      onFailure: (error) => console.error("[DM] the code for private messages could not be loaded:", error),
    });
    await services?.dmService.init(pubkey, keypair);
  },
  stopDirectMessages: () => {
    currentStart.abort();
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
