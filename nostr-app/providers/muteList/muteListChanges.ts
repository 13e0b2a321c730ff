import type { NostrEvent } from "nostr-tools/core";
import { Mutelist } from "nostr-tools/kinds";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { withSignerTimeout } from "../../services/client/signerRequests.ts";
import { createMuteListDraftEvent } from "../../services/events/listDrafts.ts";
import { clientService, indexedDbService } from "../../services/singletons.ts";
import type { NostrValue } from "../contexts/NostrContext.ts";
import { type MuteChange, parseTags, renewEncryption } from "./muteTags.ts";

type Decryption = Pick<NostrValue, "nip04Decrypt" | "nip44Decrypt">;

/** The account as it was when an action began. */
export interface MuteListOwner
  extends Decryption,
    Pick<NostrValue, "publish" | "updateMuteListEvent" | "nip44Encrypt"> {
  pubkey: string;
  /** Ends the action once another account is current. */
  checkAccount: () => void;
}

const isNip04 = ({ content }: NostrEvent): boolean => content.includes("?iv=");

/** The private part of an own mute list. Fails when it can't be read: it must not be taken for empty then. */
export async function readPrivateTags(
  event: NostrEvent,
  { nip04Decrypt, nip44Decrypt }: Decryption,
): Promise<string[][]> {
  if (!event.content) return [];
  const known = parseTags(await indexedDbService.getDecryptedContent(event.id));
  if (known) return known;
  const decrypt = isNip04(event) ? nip04Decrypt : nip44Decrypt;
  const text = await decrypt(event.pubkey, event.content);
  const tags = parseTags(text);
  if (!tags) throw new Error("Failed to decrypt mute list content");
  // It is decrypted once more when it can't be kept.
  await indexedDbService.putDecryptedContent(event.id, text).catch(() => {});
  return tags;
}

async function encryptTags(tags: string[][], { pubkey, nip44Encrypt }: MuteListOwner): Promise<string> {
  if (tags.length === 0) return "";
  const content = await withSignerTimeout(nip44Encrypt(pubkey, JSON.stringify(tags)));
  if (!content) throw new Error(lookupMessage("You need to login first"));
  return content;
}

/** Changes the newest list there is, and publishes it. A first list is only made when the user agrees. */
export async function changeMuteList(owner: MuteListOwner, change: MuteChange): Promise<void> {
  const { pubkey, checkAccount, nip04Decrypt, nip44Decrypt, publish, updateMuteListEvent } = owner;
  const decryption: Decryption = {
    nip04Decrypt: (...request) => withSignerTimeout(nip04Decrypt(...request)),
    nip44Decrypt: (...request) => withSignerTimeout(nip44Decrypt(...request)),
  };
  let newPrivateTags: string[][] = [];

  await clientService.changeOwnEvent({
    pubkey,
    kind: Mutelist,
    async change(event) {
      checkAccount();
      const privateTags = event ? await readPrivateTags(event, decryption) : [];
      const changed = change({
        publicTags: event?.tags ?? [],
        privateTags,
        isNip04: event !== null && isNip04(event),
      });
      if (!changed) return undefined;
      if (!event && !window.confirm(lookupMessage("MuteListNotFoundConfirmation"))) {
        throw new Error(lookupMessage("Mute list not found"));
      }
      checkAccount();
      newPrivateTags = changed.privateTags;
      const isKept = newPrivateTags === privateTags;
      const content = isKept ? (event?.content ?? "") : await encryptTags(newPrivateTags, owner);
      return createMuteListDraftEvent(changed.publicTags, content);
    },
    async save(draft) {
      checkAccount();
      await updateMuteListEvent(await publish(draft), newPrivateTags);
    },
  });
}

/** Replaces the old encryption of the private part. Without an answer of the relays that waits for the next change. */
export async function moveToNip44(event: NostrEvent, owner: MuteListOwner): Promise<void> {
  if (!isNip04(event)) return;
  try {
    await clientService.fetchReplaceableEvent(owner.pubkey, Mutelist, undefined, false, true);
    await changeMuteList(owner, renewEncryption);
  } catch (error) {
    console.error("[MuteList] Failed to migrate to NIP-44", error);
  }
}
