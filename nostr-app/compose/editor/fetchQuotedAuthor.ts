import { Zap } from "nostr-tools/kinds";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { clientService, lightningService } from "../../services/singletons.ts";

/** Who wrote a quoted note, or null when nobody is to be notified of it. */
export async function fetchQuotedAuthor(code: string): Promise<string | null> {
  const event = await clientService.fetchEvent(code);
  if (!event) return null;
  const isFalse = event.kind === Zap && !(await lightningService.validateZapReceipt(event));
  return isFalse ? null : getEventAuthor(event);
}
