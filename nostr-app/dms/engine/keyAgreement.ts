import type { NostrEvent } from "nostr-tools/core";
import type { EncryptionKeypair } from "../../providers/contexts/NostrContext.ts";
import { BoundedMap } from "../../services/util/boundedMap.ts";
import {
  getClientPubkeyFromEvent,
  getTransferRecipientClientPubkeyFromEvent,
  getUsableEncryptionPubkey,
} from "../keys/keyEvents.ts";
import { runInKeyTurn } from "../keys/runInKeyTurn.ts";
import type { KeyAgreement } from "./dmListeners.ts";
import type { Engine, EngineRun } from "./engineState.ts";

const MAX_REQUESTS = 100;

export interface KeyAgreementDeps {
  engine: Engine;
  restart: (account: string, keypair: EncryptionKeypair) => void;
  resetEncryption: () => void;
}

/** Keeps this device's key the one that the account has announced, and hears when other devices ask for it. */
export function createKeyAgreement({ engine, restart, resetEncryption }: KeyAgreementDeps) {
  const { storage, listeners, encryptionKeys, state } = engine;
  const syncRequestsByClientPubkey = new BoundedMap<string, NostrEvent>({ maxSize: MAX_REQUESTS });
  const respondedSyncRequestClientPubkeys = new BoundedMap<string, true>({ maxSize: MAX_REQUESTS });
  /** The run whose key is known to be the announced one: only that key may be handed on. */
  let confirmedRun: EngineRun | null = null;
  let pendingSyncRequestEvent: NostrEvent | null = null;
  /** For who registers after it was told. */
  let offeredSyncRequest: NostrEvent | null = null;

  function offer(request: NostrEvent): void {
    offeredSyncRequest = request;
    listeners.tell("syncRequest", request);
  }

  /** Takes what this device has when the announced key is among it. Otherwise its key opens only what is old. */
  async function reconcileEncryptionKey(account: string, announcedPubkey: string): Promise<KeyAgreement> {
    const stored = encryptionKeys.getEncryptionKeypair(account);
    const isStored = stored?.pubkey === announcedPubkey;
    const adopted = isStored ? stored : encryptionKeys.restoreRetiredKey(account, announcedPubkey);
    if (adopted) {
      const isCurrentAccount = state.account === account;
      if (isCurrentAccount && state.run?.keypair.pubkey !== announcedPubkey) restart(account, adopted);
      return "adopted";
    }
    encryptionKeys.removeEncryptionKey(account);
    if (state.account === account) {
      // Who has asked for the key that was would wait for it in vain.
      if (offeredSyncRequest) markSyncRequestProcessed(offeredSyncRequest.id);
      resetEncryption();
    }
    return "needs_sync";
  }

  async function reconcileAndTell(account: string, announcedPubkey: string): Promise<void> {
    listeners.tell("encryptionKeyChanged", await reconcileEncryptionKey(account, announcedPubkey));
  }

  function markSyncRequestProcessed(requestId: string): void {
    storage.addProcessedSyncRequestId(requestId);
    if (pendingSyncRequestEvent?.id === requestId) pendingSyncRequestEvent = null;
    if (offeredSyncRequest?.id === requestId) offeredSyncRequest = null;
    for (const [clientPubkey, { id }] of syncRequestsByClientPubkey) {
      if (id !== requestId) continue;
      syncRequestsByClientPubkey.delete(clientPubkey);
      break;
    }
    listeners.tell("syncRequestProcessed", requestId);
  }

  function confirmEncryptionKeyCurrent(run: EngineRun): void {
    if (run.signal.aborted) return;
    confirmedRun = run;
    const held = pendingSyncRequestEvent;
    pendingSyncRequestEvent = null;
    if (held && !storage.hasProcessedSyncRequestId(held.id)) offer(held);
  }

  /** What the account has announced, unless it is the key of this run. */
  async function findOtherKey({ account, keypair }: EngineRun): Promise<string | null> {
    const announcement = await encryptionKeys.queryEncryptionKeyAnnouncement(account);
    const announcedPubkey = getUsableEncryptionPubkey(announcement);
    return announcedPubkey === keypair.pubkey ? null : announcedPubkey;
  }

  return {
    reconcileEncryptionKey,
    markSyncRequestProcessed,
    getOfferedSyncRequest: () => offeredSyncRequest,

    /** After each start. Without an answer the key stays unconfirmed. */
    async verifyEncryptionKeyFreshness(run: EngineRun): Promise<void> {
      if (!(await findOtherKey(run))) return confirmEncryptionKeyCurrent(run);
      await runInKeyTurn(run.account, async () => {
        // Another tab may have been about to announce the key of this run.
        const otherPubkey = await findOtherKey(run);
        if (!otherPubkey) confirmEncryptionKeyCurrent(run);
        else if (!run.signal.aborted) await reconcileAndTell(run.account, otherPubkey);
      });
    },

    async handleAnnouncement(run: EngineRun, event: NostrEvent): Promise<void> {
      const announcedPubkey = getUsableEncryptionPubkey(event);
      const isNews = announcedPubkey !== run.keypair.pubkey && event.created_at >= run.startedAt;
      if (!announcedPubkey || !isNews) return;
      await runInKeyTurn(run.account, async () => {
        if (!run.signal.aborted) await reconcileAndTell(run.account, announcedPubkey);
      });
    },

    handleSyncRequest(run: EngineRun, request: NostrEvent): void {
      const clientPubkey = getClientPubkeyFromEvent(request);
      if (!clientPubkey || storage.hasProcessedSyncRequestId(request.id)) return;
      syncRequestsByClientPubkey.set(clientPubkey, request);
      if (respondedSyncRequestClientPubkeys.has(clientPubkey)) markSyncRequestProcessed(request.id);
      else if (confirmedRun !== run) pendingSyncRequestEvent = request;
      else offer(request);
    },

    /** Another device, or this one, has answered. */
    handleTransfer(transfer: NostrEvent): void {
      const clientPubkey = getTransferRecipientClientPubkeyFromEvent(transfer);
      if (!clientPubkey) return;
      respondedSyncRequestClientPubkeys.set(clientPubkey, true);
      const request = syncRequestsByClientPubkey.get(clientPubkey);
      if (request) markSyncRequestProcessed(request.id);
    },

    forgetConfirmation(): void {
      confirmedRun = null;
      pendingSyncRequestEvent = null;
      offeredSyncRequest = null;
    },
    forgetRequests(): void {
      syncRequestsByClientPubkey.clear();
      respondedSyncRequestClientPubkeys.clear();
    },
  };
}
