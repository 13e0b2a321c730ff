import { Zap } from "nostr-tools/kinds";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { clientService, lightningService } from "../../services/singletons.ts";

/** Who wrote a quoted note, or null when nobody is to be notified of it. Fails while nobody has the note. */
export async function fetchQuotedAuthor(code: string): Promise<string | null> {
  const event = await clientService.fetchEvent(code);
  if (!event) throw new Error("Event not found");
  const isFalse = event.kind === Zap && !(await lightningService.validateZapReceipt(event));
  return isFalse ? null : getEventAuthor(event);
}
