import { useLookup } from "../providers/hooks/useLookup.ts";
import { loadDmServices } from "./startDirectMessages.ts";

async function canReceive(pubkey: string): Promise<boolean> {
  const { dmService } = await loadDmServices();
  const { hasDmRelays, hasEncryptionKey } = await dmService.checkDmSupport(pubkey);
  return hasDmRelays && hasEncryptionKey;
}

/** Whether one can write to somebody, for a button that begins a private conversation. */
export function useCanStartDm(pubkey: string | undefined): { canStartDm: boolean; isLoading: boolean } {
  const { value, isFetching } = useLookup(pubkey, canReceive, (can) => can);
  return { canStartDm: value ?? false, isLoading: pubkey !== undefined && isFetching };
}
