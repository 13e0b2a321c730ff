import type { NostrEvent } from "nostr-tools/core";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { toast } from "../../providers/toast.ts";
import { getEventKey } from "../../services/events/coordinates.ts";
import type { PaymentResult } from "../../services/lightning/payments.ts";
import { EarlierPaymentError } from "../../services/lightning/unpaidZaps.ts";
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
    onInvoiceReady: (() => void) | undefined,
    isSure: boolean,
  ): Promise<PaymentResult | null> {
    if (!pubkey) throw new Error(t("You need to be logged in to zap"));
    const result = await lightningService.zap(pubkey, target, sats, comment, onInvoiceReady, isSure);
    if (result && event) {
      stuffStatsService.addZap(pubkey, getEventKey(event), result.invoice, sats, comment);
    }
    return result;
  }

  async function zap(
    sats: number,
    comment: string,
    onInvoiceReady?: () => void,
    isSure = false,
  ): Promise<PaymentResult | null | undefined> {
    try {
      return await runOnce(runName, () => payZap(sats, comment, onInvoiceReady, isSure));
    } catch (error) {
      if (error instanceof EarlierPaymentError) {
        const payAgain = () => zap(sats, comment, onInvoiceReady, true);
        return new Promise((resolve) => {
          toast.warning(error.message, {
            id: runName,
            duration: Number.POSITIVE_INFINITY,
            closeButton: true,
            action: { label: t("Pay"), onClick: () => resolve(payAgain()) },
          });
        });
      }
      showFailure(t(whatFailed), error);
      return null;
    }
  }

  return {
    isZapping: useIsRunning(runName),
    /** `onInvoiceReady` is called once the payment is under way. Gives nothing when nothing was paid. */
    zap: (sats: number, comment: string, onInvoiceReady?: () => void) => zap(sats, comment, onInvoiceReady),
  };
}
