import { clientApi } from "../api/clients.ts";

/** The key of an account in `accounts` of `states`: servers number their accounts each for itself. */
export function accountKey(id: string, instance?: string | null): string {
  return !instance || instance === clientApi().instance ? id : `${id}@${instance}`;
}
