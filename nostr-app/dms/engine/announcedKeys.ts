import { BoundedMap } from "../../services/util/boundedMap.ts";
import { hasComeOnlineSince } from "../../services/util/online.ts";
import { getUsableEncryptionPubkey } from "../keys/keyEvents.ts";
import type { UnwrappedGiftWrap } from "../wraps/unwrapGiftWrap.ts";
import type { Engine } from "./engineState.ts";
import { isFromMe } from "./messageRecords.ts";

/** Relays are asked at most so often about one person, or a long history would never end. */
const REFRESH_PAUSE_MS = 600_000;

interface Refresh {
  /** By the clock, which goes on while the device sleeps. */
  atMs: number;
  /** By `performance.now()`. */
  startMs: number;
  /** Whether a relay has told where the person gets messages, and with which key. */
  end: Promise<boolean>;
}

/** One without a network has found nothing out. */
const isOver = ({ atMs, startMs }: Refresh, pauseMs: number): boolean =>
  // The clock may be set back.
  Math.abs(Date.now() - atMs) >= pauseMs || hasComeOnlineSince(startMs);

export type AnnouncedKeys = ReturnType<typeof createAnnouncedKeys>;

/** The keys that people have announced for their private messages. */
export function createAnnouncedKeys({ client }: Pick<Engine, "client">) {
  const refreshes = new BoundedMap<string, Refresh>({ maxSize: 1000 });

  /**
   * Asks the relays with which key and on which relays somebody gets messages, unless they were asked so short a time
   * ago. Never fails: when none answers, what is stored still counts. Gives whether one has answered.
   */
  async function refresh(pubkey: string, pauseMs = REFRESH_PAUSE_MS): Promise<boolean> {
    let last = refreshes.get(pubkey);
    if (!last || isOver(last, pauseMs)) {
      const end = Promise.allSettled([
        client.fetchEncryptionKeyAnnouncementEvent(pubkey, false, true),
        client.fetchDmRelaysEvent(pubkey, false, true),
      ]).then((answers) => answers.every(({ status }) => status === "fulfilled"));
      last = { atMs: Date.now(), startMs: performance.now(), end };
      refreshes.set(pubkey, last);
    }
    return last.end;
  }

  async function getCanonicalEncryptionPubkey(pubkey: string): Promise<string | null> {
    return getUsableEncryptionPubkey(await client.fetchEncryptionKeyAnnouncementEvent(pubkey));
  }

  return {
    refresh,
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
      const isAnnounced = async () =>
        (await getCanonicalEncryptionPubkey(senderPubkey).catch(() => null)) === senderEncryptionPubkey;
      if (await isAnnounced()) return true;
      // The sender may have a new key since.
      await refresh(senderPubkey);
      return isAnnounced();
    },
  };
}
