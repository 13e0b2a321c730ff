/*
 * Creates the one statistics service that the page shares and, on import, connects it with the
 * accounts and with the news of deletions.
 */
import { provideAccountServices } from "../../accounts/accountServices.ts";
import { listenDeletions } from "../../services/events/deletions.ts";
import { eventServices } from "../../services/events/eventServices.ts";
import { clientService } from "../../services/singletons.ts";
import { createStuffStatsService } from "./createStuffStatsService.ts";

export const stuffStatsService = createStuffStatsService({
  client: clientService,
  // Called through `eventServices`, so that the method keeps its `this`.
  validateZapReceipt: (receipt) => eventServices.validateZapReceipt(receipt),
});
provideAccountServices({ updateStuffStatsByEvents: stuffStatsService.updateStuffStatsByEvents });
listenDeletions(stuffStatsService.forgetReaction);
