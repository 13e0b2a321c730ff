/*
 * Builds the private message engine out of its parts and returns one flat object of actions. The
 * parts share one engine object, whose state holds the current account and its run; each start
 * makes a new run, and ending it aborts the signal that waiting code checks. Incoming events pass
 * through handleEvent to key agreement or to receiving, and key agreement can in turn restart the
 * engine with another key. A switch of account goes through destroy, while a change of key only
 * ends the run and keeps the account and the listeners.
 */
import type { NostrEvent } from "nostr-tools/core";
import type { EncryptionKeypair } from "../../providers/contexts/NostrContext.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import type { DmConversation, DmMessage } from "../../services/database/records.ts";
import { createAnnouncedKeys } from "./announcedKeys.ts";
import { createConversations } from "./conversations.ts";
import { createDmListeners } from "./dmListeners.ts";
import { createDmSupport } from "./dmSupport.ts";
import type { DmServiceDeps, Engine, EngineRun } from "./engineState.ts";
import { createHistorySync } from "./historySync.ts";
import { createKeyAgreement } from "./keyAgreement.ts";
import { createLiveMessages } from "./liveMessages.ts";
import {
  getConversationKey,
  getFilePreviewContent,
  getParticipantsKey,
  isFromMe,
  UNSENT_LASTS_SECONDS,
} from "./messageRecords.ts";
import { createSavedMessages } from "./messages.ts";
import { createMessageFromUnwrapped, createReceiving } from "./receiving.ts";
import { createSending } from "./sending.ts";

const RETRY_AFTER_MS = 60_000;

export type DmService = ReturnType<typeof createDmService>;

/** The private messages of the current account: fetches, opens, stores and sends them. */
export function createDmService({ retryAfterMs = RETRY_AFTER_MS, channel, ...deps }: DmServiceDeps) {
  const listeners = createDmListeners(channel);
  // The parts hold on to this very object, so its fields are changed in place. Putting a new
  // object here would leave them looking at the old account and run.
  const state: Engine["state"] = { account: null, run: null };
  const engine: Engine = { ...deps, retryAfterMs, listeners, state };
  const { database, storage, encryptionKeys } = deps;
  /** By this page, for the current account. */
  let hasResentUnsent = false;

  const saved = createSavedMessages(engine);
  const announcedKeys = createAnnouncedKeys(engine);
  const conversations = createConversations(engine, saved);
  const receiving = createReceiving(engine, announcedKeys, saved, conversations);
  const support = createDmSupport(engine, announcedKeys, conversations, receiving);
  // The three functions named here are used inside this service only; the rest of the sending
  // actions are handed out below.
  const { checkUnsent, forgetSending, resumeOwnCopies, ...sending } = createSending({
    engine,
    saved,
    conversations,
    refresh: announcedKeys.refresh,
    ...support,
  });
  // The renamed functions are taken out so that the spread in the returned object doesn't expose
  // them. The other parts still reach them through `conversations`.
  const {
    forgetActiveConversation,
    storeHistory: _,
    storeImported: __,
    receiveMessage: ___,
    storeWritten: ____,
    ...conversationActions
  } = conversations;
  // `restart` and `resetEncryption` use `keyAgreement` themselves. That works because function
  // declarations are hoisted and neither is called before this assignment is done.
  const keyAgreement = createKeyAgreement({ engine, restart, resetEncryption });
  const live = createLiveMessages({
    engine,
    historySync: createHistorySync(engine, receiving),
    refresh: announcedKeys.refresh,
    handleEvent,
    restart,
  });

  // Whatever is not one of the three kinds about keys is taken for a gift wrap, so another kind of
  // event would need its own branch here.
  async function handleEvent(run: EngineRun, event: NostrEvent): Promise<void> {
    if (event.kind === AdditionalKind.CLIENT_KEY_ANNOUNCEMENT) keyAgreement.handleSyncRequest(run, event);
    else if (event.kind === AdditionalKind.KEY_TRANSFER) keyAgreement.handleTransfer(event);
    else if (event.kind === AdditionalKind.ENCRYPTION_KEY_ANNOUNCEMENT) {
      await keyAgreement.handleAnnouncement(run, event);
    } else await receiving.receiveGiftWrap(run, event);
  }

  const getIsLoading = () => state.run !== null && !state.run.isStarted;

  function endRun(): void {
    // Must be read before the run is cleared, because it is worked out from the run. An aborted
    // start returns from `init` silently, so this is where listeners learn that loading is over.
    const wasLoading = getIsLoading();
    state.run?.end();
    state.run = null;
    if (wasLoading) listeners.tell("loadingChanged", false);
  }

  /** Stops. The account stays, and so do the listeners. */
  function resetEncryption(): void {
    endRun();
    keyAgreement.forgetConfirmation();
  }

  /** Stops and forgets whom it has worked for. Screens of the next account register after this. */
  function destroy(): void {
    // Comes before the listeners are dropped, so that they still hear that loading has ended.
    resetEncryption();
    listeners.forgetAll();
    forgetSending();
    keyAgreement.forgetRequests();
    forgetActiveConversation();
    state.account = null;
    hasResentUnsent = false;
  }

  /** A history that is gone from this device is fetched anew. Who has deleted it all has no wish for that. */
  async function checkSyncState(account: string): Promise<void> {
    if (await database.hasDmMessages()) return;
    const known = await database.getAllDmConversations(account);
    if (known.length === 0) storage.clearDmSyncState(account);
  }

  /** A page of the talk, the oldest first. */
  async function getMessages(
    account: string,
    peer: string,
    { limit, before }: { limit?: number; before?: number } = {},
  ): Promise<DmMessage[]> {
    const conversation = await conversations.getConversation(account, peer);
    // A bound that isn't set is left out of the options altogether. `deletedAt` keeps what was
    // deleted with the conversation from showing up again.
    const messages = await database.getDmMessages(getParticipantsKey(account, peer), {
      ...(limit !== undefined && { limit }),
      ...(before !== undefined && { before }),
      ...(conversation?.deletedAt !== undefined && { after: conversation.deletedAt }),
    });
    await checkUnsent(messages.filter(({ senderPubkey }) => senderPubkey === account));
    return Promise.all(messages.map(saved.resolveReplyTo));
  }

  /** An earlier page may have been closed before its messages were out. Those that it had given up stay. */
  async function resendUnsent(account: string): Promise<void> {
    if (hasResentUnsent) return;
    // Set before the first await, so that a restart during the loop doesn't send the same messages
    // a second time.
    hasResentUnsent = true;
    const since = Date.now() / 1000 - UNSENT_LASTS_SECONDS;
    try {
      // In old conversations, too: a reaction doesn't make them new.
      for (const { pubkey, deletedAt = 0 } of await database.getAllDmConversations(account)) {
        // The later bound wins: with `since` at 1000 and a deletion at 1500, messages are read
        // after 1500; without a deletion, after 1000.
        const after = Math.max(since, deletedAt);
        const messages = await database.getDmMessages(getParticipantsKey(account, pubkey), { after });
        // Picked before `checkUnsent` runs, while the stored state still tells messages that were
        // under way from those already given up.
        const unsent = messages.filter(
          ({ senderPubkey, sendState }) => senderPubkey === account && sendState === "sending",
        );
        resumeOwnCopies(messages.filter(({ senderPubkey }) => senderPubkey === account));
        await checkUnsent(unsent);
        for (const { id } of unsent) {
          const isLeft = sending.getSendingStatus(id) === "failed";
          // The account can change during any await in this loop, and a message must not go out
          // once another account is current.
          if (isLeft && state.account === account) await sending.resendMessage(id);
        }
      }
    } catch (error) {
      console.error("[DM] unsent messages could not be read:", error);
    }
  }

  async function init(account: string, keypair: EncryptionKeypair): Promise<void> {
    // A run that is still starting counts too, and so does one with another key: this call then
    // does nothing. To change the key, use `reinitWith`, which ends the run first.
    if (state.run?.account === account) return;
    if (state.account && state.account !== account) destroy();
    const abort = new AbortController();
    const { signal } = abort;
    const retiredKeypairs = encryptionKeys.getValidRetiredKeypairs(account);
    const run: EngineRun = {
      account,
      keypair,
      retiredKeypairs,
      startedAt: Math.floor(Date.now() / 1000),
      signal,
      end: () => abort.abort(),
      isStarted: false,
      isUnanswered: false,
    };
    // Account and run are set before the first await, so a second call for the same account
    // returns at once instead of starting twice.
    state.account = account;
    state.run = run;
    keyAgreement.forgetConfirmation();
    listeners.tell("loadingChanged", true);
    try {
      // Goes before `live.start`, because the history sync reads the marks that this may clear.
      await checkSyncState(account);
      signal.throwIfAborted();
      await live.start(run, () => {
        // Neither task is awaited, so the start doesn't wait for them. `resendUnsent` catches its
        // own errors.
        void resendUnsent(account);
        keyAgreement
          .verifyEncryptionKeyFreshness(run)
          .catch((error: unknown) => console.warn("[DM] failed to verify encryption key freshness", error));
      });
      // Set before the listeners are told, so that one that asks `getIsLoading` in response gets
      // false.
      run.isStarted = true;
      listeners.tell("dataChanged");
      listeners.tell("loadingChanged", false);
    } catch (error) {
      // Whoever ended the start knows.
      if (signal.aborted) return;
      // Leaves no run behind, so that `init` can be called again for this account.
      endRun();
      throw error;
    }
  }

  async function reinitWith(account: string, keypair: EncryptionKeypair): Promise<void> {
    resetEncryption();
    await init(account, keypair);
  }

  function restart(account: string, keypair: EncryptionKeypair): void {
    reinitWith(account, keypair).catch((error: unknown) =>
      console.error("Failed to initialize DM service:", error),
    );
  }

  return {
    ...listeners.registrations,
    ...conversationActions,
    ...sending,
    ...support,
    getConversationKey,
    getParticipantsKey,
    isFromMe,
    getFilePreviewContent,
    createMessageFromUnwrapped,
    saveMessage: saved.saveMessage,
    resolveReplyTo: saved.resolveReplyTo,
    tryUnwrap: receiving.tryUnwrap,
    importMessages: receiving.importMessages,
    determineVerification: announcedKeys.determineVerification,
    getCanonicalEncryptionPubkey: announcedKeys.getCanonicalEncryptionPubkey,
    reconcileEncryptionKey: keyAgreement.reconcileEncryptionKey,
    markSyncRequestProcessed: keyAgreement.markSyncRequestProcessed,
    getOfferedSyncRequest: keyAgreement.getOfferedSyncRequest,
    init,
    reinitWith,
    resetEncryption,
    destroy,
    getIsLoading,
    /** Only once the start is over: until then the relays may still answer. */
    getIsUnanswered: () => state.run?.isStarted === true && state.run.isUnanswered,

    /** Starts anew for the same account and key, with its relays of now. */
    async reinit(): Promise<void> {
      // Taken out first, because `reinitWith` clears `state.run` before it starts again.
      const { run } = state;
      if (run) await reinitWith(run.account, run.keypair);
    },

    /** The one with the newest message first. */
    async getConversations(account: string): Promise<DmConversation[]> {
      const found = await conversations.getConversations(account);
      // An empty array flattens to nothing: of three conversations whose last message is mine, the
      // peer's and missing, one id remains.
      const ownIds = found.flatMap(({ lastMessageRumor: last }) => (last?.pubkey === account ? last.id : []));
      const messages = await Promise.all(ownIds.map(database.getDmMessageById));
      await checkUnsent(messages.filter((message) => message !== null));
      return found;
    },

    getMessages,
  };
}
