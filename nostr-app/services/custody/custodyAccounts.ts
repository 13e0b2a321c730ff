import type { Account, AccountPointer } from "../settings/account.ts";
import { localStorageService } from "../settings/localStorageService.ts";

/** Whether the key-custody service signs for an account. */
export function isKeyCustodyAccount({ signerType, zirarazuruvCentral }: Account): boolean {
  return signerType === "bunker" && Boolean(zirarazuruvCentral);
}

export function isKeyCustodyAccountPointer(pointer: AccountPointer): boolean {
  const account = localStorageService.findAccount(pointer);
  return account !== undefined && isKeyCustodyAccount(account);
}
