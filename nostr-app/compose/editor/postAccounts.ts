import { nsecEncode } from "nostr-tools/nip19";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { NostrValue } from "../../providers/contexts/NostrContext.ts";
import type { Signer } from "../../services/client/signer.ts";
import type { WrittenDraft } from "../../services/database/records.ts";
import type { MediaAuthor } from "../../services/media/mediaUploadService.ts";
import { type Account, type AccountPointer, isSameAccount } from "../../services/settings/account.ts";
import { localStorageService } from "../../services/singletons.ts";

/** By the pointer itself: a copy doesn't count as anonymous. */
const ownerPubkeys = new WeakMap<AccountPointer, string>();

/** An identity for a single post. Its key is never stored. */
export function createAnonymousAccount(ownerPubkey: string): Account {
  const key = generateSecretKey();
  const account: Account = { pubkey: getPublicKey(key), signerType: "nsec", nsec: nsecEncode(key) };
  ownerPubkeys.set(account, ownerPubkey);
  return account;
}

export const isAnonymousAccount = (account: AccountPointer | null): boolean =>
  account !== null && ownerPubkeys.has(account);

export const canPostWithAccount = ({ signerType }: AccountPointer): boolean => signerType !== "npub";

export interface PostSigner {
  signer: Signer;
  /** Relays must not be asked where somebody writes who doesn't exist otherwise. */
  skipAuthorRelayLookup: boolean;
}

export async function resolvePostSigner(
  account: AccountPointer,
  getSignerForAccount: NostrValue["getSignerForAccount"],
): Promise<PostSigner | undefined> {
  const signer = await getSignerForAccount(account);
  return signer ? { signer, skipAuthorRelayLookup: isAnonymousAccount(account) } : undefined;
}

export const createMediaAuthor = (account: AccountPointer, signer: Signer): MediaAuthor => ({
  pubkey: account.pubkey,
  signer,
  ...(!isAnonymousAccount(account) && {
    serviceConfig: localStorageService.getMediaUploadServiceConfig(account.pubkey),
  }),
});

/** Who uploads the files of a post under another name than that of the current account. */
export async function resolveOtherAuthor(
  account: AccountPointer | null,
  { pubkey, getSignerForAccount }: Pick<NostrValue, "pubkey" | "getSignerForAccount">,
): Promise<MediaAuthor | undefined> {
  if (!account || account.pubkey === pubkey) return undefined;
  const signer = await getSignerForAccount(account);
  if (!signer) throw new Error(lookupMessage("Failed to get the signer for the selected account"));
  return createMediaAuthor(account, signer);
}

interface Accounts {
  current: AccountPointer | null;
  stored: AccountPointer[];
}

/** As whom a composer begins to write. */
export function initialPostAsAccount(
  draft: WrittenDraft | undefined,
  { current, stored }: Accounts,
): AccountPointer | null {
  const ownerPubkey = draft?.pubkey ?? current?.pubkey;
  if (draft?.isAnonymous && ownerPubkey) return createAnonymousAccount(ownerPubkey);
  return stored.find((account) => isSameAccount(account, draft?.postAsAccount)) ?? current;
}

/** Whose name and picture a preview shows; an anonymous post has neither. */
export const getPreviewPubkey = (account: AccountPointer | null): string | undefined =>
  account && !isAnonymousAccount(account) ? account.pubkey : undefined;
