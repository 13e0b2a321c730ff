/*
 * Finds out whether somebody can get private messages and which key to write to them with. An
 * announced key comes first, then the one kept in the conversation. Only `checkDmSupport` goes
 * further and opens recent gift wraps to learn a key, which it passes on to the conversations. The
 * account comes from the shared engine state; without one, only an announcement counts.
 */
import { ignoreNoAnswer } from "../../services/client/lookups/lookUp.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { sortEventsNewestFirst } from "../../services/events/eventOrder.ts";
import { getTagValues } from "../../services/events/tags.ts";
import { getEncryptionPubkeyFromEvent } from "../keys/keyEvents.ts";
import type { AnnouncedKeys } from "./announcedKeys.ts";
import type { Conversations } from "./conversations.ts";
import type { Engine } from "./engineState.ts";
import type { Receiving } from "./receiving.ts";

/** Whether one can write to somebody. */
export interface DmSupport {
  hasDmRelays: boolean;
  hasEncryptionKey: boolean;
  /**
   * Can be null although `hasEncryptionKey` is true: an announcement was found, but no key could
   * be read from it.
   */
  encryptionPubkey: string | null;
}

const RECENT_WRAPS = 20;

/** Who can get private messages, and with which key they are written. */
export function createDmSupport(
  { client, state }: Engine,
  keys: AnnouncedKeys,
  conversations: Conversations,
  { tryUnwrap }: Receiving,
) {
  /** Somebody who announces no key may have written with one lately. Never fails. */
  async function extractEncryptionPubkeyFromRelays(account: string, peer: string): Promise<string | null> {
    try {
      const relayUrls = await client.fetchDmRelays(account);
      const { run } = state;
      if (relayUrls.length === 0 || !run) return null;
      const filter = { kinds: [AdditionalKind.GIFT_WRAP], "#p": [account], limit: RECENT_WRAPS };
      // The limit holds for each relay, so three relays may return up to 60 gift wraps; only the
      // newest 20 of them all are opened.
      const giftWraps = sortEventsNewestFirst(await client.query(relayUrls, filter)).slice(0, RECENT_WRAPS);
      for (const giftWrap of giftWraps) {
        const unwrapped = tryUnwrap(giftWrap);
        if (unwrapped?.senderPubkey !== peer || peer === account) continue;
        // The key is recorded only after this check, since later messages to the peer may be
        // written with it.
        if (!(await keys.determineVerification(unwrapped, account, run.keypair.pubkey))) continue;
        // The time of the inner message counts, because NIP-59 lets the gift wrap carry a shifted
        // one.
        const at = unwrapped.rumor.created_at;
        await conversations.recordSenderKey(account, peer, { pubkey: unwrapped.senderEncryptionPubkey, at });
        return unwrapped.senderEncryptionPubkey;
      }
    } catch (error) {
      console.error("[checkDmSupport] extractEncryptionPubkeyFromRelays failed:", error);
    }
    return null;
  }

  return {
    extractEncryptionPubkeyFromRelays,

    /**
     * Forced, it asks the relays anew; when none answers, what is stored stands. Fails when nobody could tell where
     * they get messages.
     */
    async checkDmSupport(pubkey: string, isForced = false): Promise<DmSupport> {
      const [relaysEvent, announcement] = await Promise.all([
        client.findReplaceableEvent(pubkey, AdditionalKind.DM_RELAYS, isForced),
        client
          .findReplaceableEvent(pubkey, AdditionalKind.ENCRYPTION_KEY_ANNOUNCEMENT, isForced)
          .catch(ignoreNoAnswer),
      ]);
      const hasDmRelays = relaysEvent !== null && getTagValues(relaysEvent, "relay").length > 0;
      // An announcement settles the matter even when its key can't be read; no learned key takes
      // its place.
      if (announcement) {
        return {
          hasDmRelays,
          hasEncryptionKey: true,
          encryptionPubkey: getEncryptionPubkeyFromEvent(announcement),
        };
      }
      const { account, run } = state;
      const conversation = account ? await conversations.getConversation(account, pubkey) : null;
      // The relays are searched only when a conversation exists without a key and a run is there
      // to open gift wraps with. For somebody without a conversation the answer is null at once.
      const learned =
        conversation?.encryptionPubkey ??
        (account && conversation && run ? await extractEncryptionPubkeyFromRelays(account, pubkey) : null);
      return { hasDmRelays, hasEncryptionKey: learned !== null, encryptionPubkey: learned };
    },

    async getRecipientEncryptionPubkey(peer: string): Promise<string | null> {
      const announced = await keys.getCanonicalEncryptionPubkey(peer);
      if (announced || !state.account) return announced;
      return (await conversations.getConversation(state.account, peer))?.encryptionPubkey ?? null;
    },

    /** Tells of each key that somebody announces from now on. The caller closes the subscription. */
    async subscribeRecipientEncryptionKey(peer: string, onKey: (encryptionPubkey: string) => void) {
      const filter = { kinds: [AdditionalKind.ENCRYPTION_KEY_ANNOUNCEMENT], authors: [peer], limit: 0 };
      // With a limit of 0 the subscription brings no stored events, so the key announced before
      // now has to be fetched separately.
      await keys.refresh(peer);
      return client.subscribe(await client.fetchDmRelays(peer), filter, {
        onevent: (event) => {
          // Not awaited: `onKey` hears of the new key even when storing it fails.
          client
            .updateEncryptionKeyAnnouncementCache(event)
            .catch((error: unknown) => console.error("[DM] a new key could not be stored:", error));
          const encryptionPubkey = getEncryptionPubkeyFromEvent(event);
          if (encryptionPubkey) onKey(encryptionPubkey);
        },
      });
    },
  };
}
