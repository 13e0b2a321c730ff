import { decrypt, encrypt } from "nostr-tools/nip49";

/** A private key, or the code that only its password opens. */
export type KeyForm = { key: Uint8Array } | { ncryptsec: string };

export type KeyWork = KeyForm & { password: string };

/** The other form of the key, or why there is none. */
export type KeyAnswer = KeyForm | { error: string };

/** Takes half a second and more, on purpose: nobody shall try out passwords. */
export function changeForm(work: KeyWork): KeyAnswer {
  try {
    if ("key" in work) return { ncryptsec: encrypt(work.key, work.password) };
    return { key: decrypt(work.ncryptsec, work.password) };
  } catch (error) {
    return { error: error instanceof Error ? error.message : String(error) };
  }
}
