import { useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";

/**
 * Whose things are edited. Who is logged out meanwhile keeps what was typed, and can save it after logging in again;
 * another account begins anew.
 */
export function useEditorOwner(): string | null {
  const { pubkey } = useNostr();
  const [owner, setOwner] = useState(pubkey);
  if (pubkey && pubkey !== owner) setOwner(pubkey);
  return pubkey ?? owner;
}
