/*
 * Draws what a "nostr:" code in a Markdown text stands for. The code is decoded only to learn its
 * type, which chooses between a mention, an embedded note and the raw text.
 */
import { decode } from "nostr-tools/nip19";
import { useContext, useMemo } from "react";
import { EmbeddedNoteContext } from "../content/EmbeddedNoteContext.ts";
import { InlineMention } from "../inline/InlineMention.tsx";

function readType(code: string): string | undefined {
  if (!code) return undefined;
  // A code can match the pattern for references and still have a wrong checksum, for which decode
  // throws.
  try {
    return decode(code).type;
  } catch (error) {
    console.error("Invalid bech32 ID:", code, error);
    return undefined;
  }
}

/** The person or note that a code stands for, or the text when it stands for neither. */
export function EmbeddedNostrReference({ rawText, bech32Id }: { rawText: string; bech32Id: string }) {
  const EmbeddedNote = useContext(EmbeddedNoteContext);
  const type = useMemo(() => readType(bech32Id), [bech32Id]);
  if (type === "npub" || type === "nprofile") return <InlineMention userId={bech32Id} />;
  if (type === "note" || type === "nevent" || type === "naddr") return <EmbeddedNote noteId={bech32Id} />;
  return rawText;
}
