/*
 * Checks a name against a public key in a lookup whose key is one string made of both, as an array
 * made at each drawing would start it again.
 */
import { fetchNip05Verification, type Nip05Verification } from "../../services/nip05.ts";
import { useLookup } from "./useLookup.ts";

const SEPARATOR = "\n";

function verify(key: string): Promise<Nip05Verification> {
  const [nip05 = "", pubkey = ""] = key.split(SEPARATOR);
  return fetchNip05Verification(nip05, pubkey);
}

/** Whether the name that somebody gives himself is known to its domain. */
export function useFetchNip05(nip05?: string, pubkey?: string) {
  // Without line breaks in the name, the first separator is the one before the public key.
  const key = nip05 && pubkey ? [nip05.replaceAll(SEPARATOR, ""), pubkey].join(SEPARATOR) : undefined;
  const { isFetching, value } = useLookup(key, verify, ({ isVerified }) => isVerified);
  return {
    nip05IsVerified: value?.isVerified ?? false,
    nip05Name: value?.nip05Name ?? "",
    nip05Domain: value?.nip05Domain ?? "",
    isFetching,
  };
}
