import { CircleHelp } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { EncryptedDirectMessage } from "nostr-tools/kinds";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { ClientSelect } from "../inline/ClientSelect.tsx";
import "./UnknownNote.css";

/** An event that this client can't draw; others may. */
export function UnknownNote({ event, className }: { event: NostrEvent; className?: string }) {
  const t = useMessages();
  return (
    <div className={joinClasses("unknown-note", className)}>
      <CircleHelp aria-hidden />
      <span>
        {event.kind === EncryptedDirectMessage
          ? t("Encrypted direct messages not supported")
          : t("Cannot handle event of kind k", { k: event.kind })}
      </span>
      <ClientSelect event={event} className="kind-action" />
    </div>
  );
}
