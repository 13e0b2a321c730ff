import { runInTurn } from "../../services/util/runInTurn.ts";

/**
 * For all that chooses the key of an account's private messages, in whatever tab: nobody acts on a key that somebody else
 * is just replacing.
 */
export const runInKeyTurn = <T>(pubkey: string, step: () => Promise<T>): Promise<T> =>
  runInTurn(`encryption key ${pubkey}`, step);
