import type { NostrEvent } from "nostr-tools/core";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { getClientTagValue } from "../../services/events/tags.ts";
import "./ClientTag.css";

/** The client that an event was written with, when it says so. */
export function ClientTag({ event }: { event: NostrEvent }) {
  const t = useMessages();
  const client = getClientTagValue(event);
  return client ? <span className="client-tag">{t("via {{client}}", { client })}</span> : null;
}
