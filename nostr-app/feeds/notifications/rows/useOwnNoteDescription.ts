import type { NostrEvent } from "nostr-tools/core";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useLookup } from "../../../providers/hooks/useLookup.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { clientService } from "../../../services/singletons.ts";
import { fetchNamedAuthors } from "./fetchNamedAuthors.ts";

/**
 * The description for a quote or a highlight of something that the user wrote. Anybody can be tagged in one: of others it
 * says only that.
 */
export function useOwnNoteDescription(
  event: NostrEvent | undefined,
  description: "quoted your note" | "highlighted your note",
): string {
  const t = useMessages();
  const { pubkey } = useNostr();
  const { value: authors = [], isFetching } = useLookup(
    pubkey ? event : undefined,
    (about) => fetchNamedAuthors(about, pubkey, clientService.fetchEvent),
    ({ length }) => length > 0,
  );
  if (isFetching) return "";
  return t(pubkey && authors.includes(pubkey) ? description : "mentioned you in a note");
}
