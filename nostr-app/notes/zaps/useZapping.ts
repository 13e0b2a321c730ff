import type { NostrEvent } from "nostr-tools/core";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { getEventKey } from "../../services/events/coordinates.ts";
import type { PaymentResult } from "../../services/lightning/payments.ts";
import { lightningService } from "../../services/singletons.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { stuffStatsService } from "../stats/stuffStatsService.ts";

/**
 * Zaps of the user to the author of an event, or to somebody as a person. Each is paid one after the other: while one is
 * under way, also after its dialog was closed, others to the same are dropped.
 */
export function useZapping(target: NostrEvent | string, whatFailed = "Zap failed") {
  const t = useMessages();
  const { pubkey } = useNostr();
  const event = typeof target === "string" ? undefined : target;
  const runName = `zap ${pubkey} ${event?.id ?? target}`;

  async function payZap(
    sats: number,
    comment: string,
    onInvoiceReady?: () => void,
  ): Promise<PaymentResult | null> {
    try {
      if (!pubkey) throw new Error(t("You need to be logged in to zap"));
      const result = await lightningService.zap(pubkey, target, sats, comment, onInvoiceReady);
      if (result && event) {
        stuffStatsService.addZap(pubkey, getEventKey(event), result.invoice, sats, comment);
      }
      return result;
    } catch (error) {
      showFailure(t(whatFailed), error);
      return null;
    }
  }

  return {
    isZapping: useIsRunning(runName),
    /** `onInvoiceReady` is called once the payment is under way. Gives nothing when nothing was paid. */
    zap: (sats: number, comment: string, onInvoiceReady?: () => void) =>
      runOnce(runName, () => payZap(sats, comment, onInvoiceReady)),
  };
}
