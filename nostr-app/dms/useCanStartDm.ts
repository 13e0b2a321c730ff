import { useLookup } from "../providers/hooks/useLookup.ts";
import { loadDmServices } from "./startDirectMessages.ts";

async function canReceive(pubkey: string): Promise<boolean> {
  const { dmService } = await loadDmServices();
  const check = async (isForced: boolean) => {
    const { hasDmRelays, hasEncryptionKey } = await dmService.checkDmSupport(pubkey, isForced);
    return hasDmRelays && hasEncryptionKey;
  };
  // What is stored may be from before they have set it up.
  return (await check(false)) || check(true);
}

/** Whether one can write to somebody, for a button that begins a private conversation. */
export function useCanStartDm(pubkey: string | undefined): { canStartDm: boolean; isLoading: boolean } {
  const { value, isFetching } = useLookup(pubkey, canReceive, (can) => can);
  return { canStartDm: value ?? false, isLoading: pubkey !== undefined && isFetching };
}
