import type { NostrEvent } from "nostr-tools/core";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { withSignerTimeout } from "../../services/client/signerRequests.ts";
import type { DraftEvent } from "../../services/events/draftEvent.ts";
import { clientService, indexedDbService } from "../../services/singletons.ts";
import type { NostrValue } from "../contexts/NostrContext.ts";
import { guardAccount } from "../guardAccount.ts";
import { type ListChange, parseTags, renewEncryption } from "./listParts.ts";

type Decryption = Pick<NostrValue, "nip04Decrypt" | "nip44Decrypt">;

/** The account as it was when an action began. */
export interface ListOwner extends Decryption, Pick<NostrValue, "publish" | "nip44Encrypt"> {
  pubkey: string;
  /** Ends the action once another account is current. */
  checkAccount: () => void;
}

/** A list of people of which the owner may keep a part private. */
export interface PeopleList {
  kind: number;
  /** What the console calls it. */
  name: string;
  /** Stands before its lines there. */
  tag: string;
  createDraft: (tags: string[][], content: string) => DraftEvent;
  /** Stores and shows the newest list. Without private tags those at hand are unknown. */
  update: (event: NostrEvent, privateTags?: string[][]) => Promise<void>;
  /** Public changes go on when the private part can't be read: it stays as it is then. */
  allowsUnreadablePart?: boolean;
  /** Asked before a first list is made; fails when the user doesn't want one. */
  confirmFirst?: () => Promise<void>;
  /** The user knows nothing of the change. */
  isUnattended?: boolean;
}

export const createListOwner = (nostr: NostrValue, pubkey: string): ListOwner => ({
  ...nostr,
  pubkey,
  checkAccount: guardAccount(nostr.followAccount),
});

const isNip04 = ({ content }: NostrEvent): boolean => content.includes("?iv=");

/** The private part of an own list. Fails when it can't be read: it must not be taken for empty then. */
export async function readPrivateTags(
  event: NostrEvent,
  { nip04Decrypt, nip44Decrypt }: Decryption,
  { tag }: Pick<PeopleList, "tag">,
): Promise<string[][]> {
  if (!event.content) return [];
  const wasNip04 = isNip04(event);
  const known = parseTags(await indexedDbService.getDecryptedContent(event.id));
  if (known) {
    console.info(`[${tag}] Using cached decrypted content for event`, event.id);
    return known;
  }
  console.info(`[${tag}] Decrypting content with`, wasNip04 ? "NIP-04" : "NIP-44", "for event", event.id);
  const decrypt = wasNip04 ? nip04Decrypt : nip44Decrypt;
  const text = await decrypt(event.pubkey, event.content);
  const tags = parseTags(text);
  if (!tags) throw new Error("Failed to decrypt the private part of a list");
  console.info(`[${tag}] Decrypted privateTags count:`, tags.length, "wasNip04:", wasNip04);
  // It is decrypted once more when it can't be kept.
  await indexedDbService.putDecryptedContent(event.id, text).catch(() => {});
  return tags;
}

async function encryptTags(tags: string[][], { pubkey, nip44Encrypt }: ListOwner): Promise<string> {
  if (tags.length === 0) return "";
  const content = await withSignerTimeout(nip44Encrypt(pubkey, JSON.stringify(tags)));
  if (!content) throw new Error(lookupMessage("You need to login first"));
  return content;
}

/** Changes the newest list there is, and publishes it. */
export async function changePeopleList(
  owner: ListOwner,
  list: PeopleList,
  change: ListChange,
): Promise<void> {
  const { pubkey, checkAccount, nip04Decrypt, nip44Decrypt, publish } = owner;
  const decryption: Decryption = {
    nip04Decrypt: (...request) => withSignerTimeout(nip04Decrypt(...request)),
    nip44Decrypt: (...request) => withSignerTimeout(nip44Decrypt(...request)),
  };
  let newPrivateTags: string[][] | undefined;

  async function readPart(event: NostrEvent): Promise<string[][] | undefined> {
    try {
      return await readPrivateTags(event, decryption, list);
    } catch (error) {
      if (!list.allowsUnreadablePart) throw error;
      console.error(`Failed to decrypt ${list.name} content`, error);
      return undefined;
    }
  }

  await clientService.changeOwnEvent({
    pubkey,
    kind: list.kind,
    isUnattended: list.isUnattended === true,
    confirmsFirst: list.confirmFirst !== undefined,
    async change(event) {
      checkAccount();
      const privateTags = event ? await readPart(event) : [];
      const changed = change({
        publicTags: event?.tags ?? [],
        privateTags: privateTags ?? [],
        isNip04: event !== null && isNip04(event),
      });
      if (!changed) {
        // Another device has done it already, or an answer was lost, and this one doesn't show it yet.
        if (event) await list.update(event, privateTags);
        return undefined;
      }
      if (!event) await list.confirmFirst?.();
      checkAccount();
      newPrivateTags = privateTags && changed.privateTags;
      const isKept = newPrivateTags === privateTags;
      const content = isKept ? (event?.content ?? "") : await encryptTags(changed.privateTags, owner);
      return list.createDraft(changed.publicTags, content);
    },
    async save(draft) {
      checkAccount();
      await list.update(await publish(draft), newPrivateTags);
    },
  });
}

/** Replaces the old encryption of the private part. Without an answer of the relays that waits for the next change. */
export async function moveToNip44(event: NostrEvent, owner: ListOwner, list: PeopleList): Promise<void> {
  if (!isNip04(event)) return;
  const { tag, update } = list;
  const renew: ListChange = (parts) => {
    const renewed = renewEncryption(parts);
    const count = renewed?.privateTags.length;
    if (count) console.info(`[${tag}] Migrating from NIP-04 to NIP-44, privateTags count:`, count);
    return renewed;
  };
  const tellAndUpdate: PeopleList["update"] = (published, privateTags) => {
    console.info(`[${tag}] Migration successful, new event id:`, published.id);
    return update(published, privateTags);
  };
  try {
    await clientService.fetchReplaceableEvent(owner.pubkey, list.kind, undefined, false, true);
    await changePeopleList(owner, { ...list, update: tellAndUpdate, isUnattended: true }, renew);
  } catch (error) {
    console.error(`[${list.tag}] Failed to migrate to NIP-44`, error);
  }
}
