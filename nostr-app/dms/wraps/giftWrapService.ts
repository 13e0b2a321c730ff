/*
 * Turns one private message into the events that relays receive, in two encrypted layers. The
 * private key passed around here belongs to an encryption key pair, while the account's own key
 * stays behind the signer. wrapRumor leads each copy through a seal, which proves who wrote it,
 * and then through a wrap signed with a key made for that wrap alone. measureGiftWrap takes the
 * same path with a throwaway key in all roles, to learn the size beforehand.
 */
import type { NostrEvent } from "nostr-tools/core";
import { encrypt, getConversationKey } from "nostr-tools/nip44";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { getCachedConversationKey } from "../../accounts/signers/conversationKeys.ts";
import { type EventSigner, signEventWith } from "../../services/client/signer.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import type { Rumor } from "../../services/database/records.ts";
import { withRumorId } from "./rumor.ts";
import { getRecipientPubkeyFromGiftWrap, unwrapGiftWrap, unwrapGiftWrapWithKeys } from "./unwrapGiftWrap.ts";

const MAX_BACKDATING_SECONDS = 172_800;

/** Hides when a message was sent. */
export function randomGiftWrapTimestamp(): number {
  // Seconds, as events count time. A random value of 0.5 gives 86,400 seconds, so the wrap is
  // dated one day back; the furthest is two days.
  return Math.round(Date.now() / 1000 - Math.random() * MAX_BACKDATING_SECONDS);
}

/** Two of each: the current form first, then the one for older clients. */
export interface GiftWraps {
  recipientGiftWraps: NostrEvent[];
  selfGiftWraps: NostrEvent[];
}

function buildRumor(
  content: string,
  senderPubkey: string,
  recipientPubkey: string,
  createdAt: number,
  extraTags: string[][] = [],
  kind: number = AdditionalKind.RUMOR_CHAT,
): Rumor {
  // The id is a hash over the other fields, so it is computed last, when all tags are in place.
  return withRumorId({
    created_at: createdAt,
    kind,
    tags: [["p", recipientPubkey], ...extraTags],
    content,
    pubkey: senderPubkey,
  });
}

function sealContent(rumor: Rumor, senderPrivkey: Uint8Array, targetEncryptionPubkey: string): string {
  // The key pair works from both ends: the reader derives the same key from their private key and
  // the sender's encryption pubkey.
  return encrypt(JSON.stringify(rumor), getCachedConversationKey(senderPrivkey, targetEncryptionPubkey));
}

/** Signed by the account itself. An extension may work for somebody else by now: that must not come out. */
async function createSeal(
  rumor: Rumor,
  signer: EventSigner,
  senderPrivkey: Uint8Array,
  targetEncryptionPubkey: string,
): Promise<NostrEvent> {
  // The seal is signed by the account but encrypted with another key, so the "n" tag tells the
  // reader which public key to decrypt with. It keeps the message's real time, which only the
  // wrap's reader sees.
  const seal = await signEventWith(signer, {
    kind: AdditionalKind.SEAL,
    content: sealContent(rumor, senderPrivkey, targetEncryptionPubkey),
    created_at: rumor.created_at,
    tags: [["n", getPublicKey(senderPrivkey)]],
  });
  if (seal.pubkey !== rumor.pubkey) throw new Error("The message was signed by another account");
  return seal;
}

/**
 * Signed by the encryption key itself and without an "n" tag: unwrapping then takes the seal's own
 * pubkey for decryption and reports sealSignedByIdentity as false.
 */
function createLegacySeal(
  rumor: Rumor,
  senderPrivkey: Uint8Array,
  targetEncryptionPubkey: string,
): NostrEvent {
  const content = sealContent(rumor, senderPrivkey, targetEncryptionPubkey);
  const draft = { kind: AdditionalKind.SEAL, content, created_at: rumor.created_at, tags: [] };
  return finalizeEvent(draft, senderPrivkey);
}

function createGiftWrap(seal: NostrEvent, targetEncryptionPubkey: string, tags: string[][]): NostrEvent {
  const onceKey = generateSecretKey();
  // Picks the seven standard fields, so that anything else a signer has put on the event stays out
  // of the encrypted text.
  const { id, pubkey, created_at, kind, tags: sealTags, content, sig } = seal;
  const sealText = JSON.stringify({ id, pubkey, created_at, kind, tags: sealTags, content, sig });
  const wrap = finalizeEvent(
    {
      kind: AdditionalKind.GIFT_WRAP,
      content: encrypt(sealText, getConversationKey(onceKey, targetEncryptionPubkey)),
      created_at: randomGiftWrapTimestamp(),
      tags,
    },
    onceKey,
  );
  return wrap;
}

/** Asks the signer twice: for the recipient's copy and for the sender's own. */
async function wrapRumor(
  rumor: Rumor,
  signer: EventSigner,
  senderPrivkey: Uint8Array,
  recipientPubkey: string,
  recipientEncryptionPubkey: string,
): Promise<GiftWraps> {
  // Both seals hold the same rumor with the same id, so a reader who opens both wraps can tell
  // that they are one message.
  async function wrapFor(targetPubkey: string, encryptionPubkey: string): Promise<NostrEvent[]> {
    const seals = [
      await createSeal(rumor, signer, senderPrivkey, encryptionPubkey),
      createLegacySeal(rumor, senderPrivkey, encryptionPubkey),
    ];
    const tags = [
      ["p", encryptionPubkey],
      ["p", targetPubkey],
    ];
    return seals.map((seal) => createGiftWrap(seal, encryptionPubkey, tags));
  }
  // The second copy is asked for after the first is done, so the signer gets one request at a
  // time. If either is refused, the whole call rejects and no wraps are returned.
  return {
    recipientGiftWraps: await wrapFor(recipientPubkey, recipientEncryptionPubkey),
    selfGiftWraps: await wrapFor(rumor.pubkey, getPublicKey(senderPrivkey)),
  };
}

/** The bytes of what a relay gets. Nobody is asked to sign for that. */
async function measureGiftWrap(rumor: Rumor): Promise<number> {
  const key = generateSecretKey();
  const pubkey = getPublicKey(key);
  const signer: EventSigner = { signEvent: async (draft) => finalizeEvent(draft, key) };
  // The rumor takes the throwaway pubkey, or createSeal would reject the signature as another
  // account's. Keys have a fixed length, so the size stays the same.
  const seal = await createSeal({ ...rumor, pubkey }, signer, key, pubkey);
  const wrap = createGiftWrap(seal, pubkey, [
    ["p", pubkey],
    ["p", pubkey],
  ]);
  return new TextEncoder().encode(JSON.stringify(["EVENT", wrap])).length;
}

/** Packs private messages: a rumor in a seal in a gift wrap, so that relays see neither sender nor content. */
export const giftWrapService = {
  buildRumor,
  createSeal,
  createLegacySeal,
  createGiftWrap,
  wrapRumor,
  measureGiftWrap,
  unwrapGiftWrap,
  unwrapGiftWrapWithKeys,
  getRecipientPubkeyFromGiftWrap,
};
