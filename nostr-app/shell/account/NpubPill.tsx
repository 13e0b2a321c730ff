/*
 * A button with a shortened key that copies the full one. While isCopied holds, a labelled check
 * mark replaces the copy icon, which tells screen readers too. An empty npub still draws the
 * button, but a click then copies nothing.
 */
import { Check, Copy } from "lucide-react";
import { useCopied } from "../../accounts/forms/useCopied.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { formatNpub } from "../../services/events/userIds.ts";

/** Shows the beginning and end of a public key, and copies it whole. */
export function NpubPill({ npub }: { npub: string }) {
  const t = useMessages();
  const { isCopied, copy } = useCopied();
  return (
    <button
      type="button"
      className="npub-pill"
      title={t("Copy to Clipboard")}
      onClick={() => npub && copy(npub)}
    >
      <span dir="ltr">{formatNpub(npub, 20)}</span>
      {isCopied ? <Check aria-label={t("Copied to Clipboard")} role="img" /> : <Copy aria-hidden />}
    </button>
  );
}
