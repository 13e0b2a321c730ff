import type { NostrEvent } from "nostr-tools/core";
import { BoundedMap } from "../../services/util/boundedMap.ts";
import { getUsableEncryptionPubkey } from "../keys/keyEvents.ts";
import type { UnwrappedGiftWrap } from "../wraps/unwrapGiftWrap.ts";
import { askAnew } from "./askAnew.ts";
import type { Engine } from "./engineState.ts";
import { isFromMe } from "./messageRecords.ts";

/** Relays are asked at most so often for the key of one sender, or a long history would never end. */
const FORCED_LOOKUP_PAUSE_MS = 600_000;

export type AnnouncedKeys = ReturnType<typeof createAnnouncedKeys>;

/** The keys that people have announced for their private messages. */
export function createAnnouncedKeys({ client }: Pick<Engine, "client">) {
  const forcedLookups = new BoundedMap<string, { atMs: number; answer: Promise<string | null> }>({
    maxSize: 1000,
  });

  function fetchAnnouncement(pubkey: string, isForced: boolean): Promise<NostrEvent | null> {
    if (!isForced) return client.fetchEncryptionKeyAnnouncementEvent(pubkey);
    return askAnew((isAnew) => client.fetchEncryptionKeyAnnouncementEvent(pubkey, isAnew, isAnew));
  }

  async function getCanonicalEncryptionPubkey(pubkey: string, isForced = false): Promise<string | null> {
    return getUsableEncryptionPubkey(await fetchAnnouncement(pubkey, isForced));
  }

  /** For keys that don't fit: the sender may have a new one since. */
  function lookUpAgain(pubkey: string): Promise<string | null> {
    const last = forcedLookups.get(pubkey);
    if (last && Date.now() - last.atMs < FORCED_LOOKUP_PAUSE_MS) return last.answer;
    const answer = getCanonicalEncryptionPubkey(pubkey, true).catch(() => null);
    forcedLookups.set(pubkey, { atMs: Date.now(), answer });
    return answer;
  }

  return {
    fetchAnnouncement,
    getCanonicalEncryptionPubkey,

    /** Whether the message is proven to be from whom it names. Never fails. */
    async determineVerification(
      unwrapped: UnwrappedGiftWrap,
      account: string,
      ownEncryptionPubkey: string,
    ): Promise<boolean> {
      const { sealSignedByIdentity, senderPubkey, senderEncryptionPubkey } = unwrapped;
      if (sealSignedByIdentity) return true;
      if (isFromMe(senderPubkey, account, ownEncryptionPubkey)) {
        return senderEncryptionPubkey === ownEncryptionPubkey;
      }
      const announced = await getCanonicalEncryptionPubkey(senderPubkey).catch(() => null);
      if (announced === senderEncryptionPubkey) return true;
      return (await lookUpAgain(senderPubkey)) === senderEncryptionPubkey;
    },
  };
}
