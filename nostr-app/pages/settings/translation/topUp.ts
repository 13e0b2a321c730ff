import type { WalletKit } from "../../../services/lightning/wallet.ts";
import type { TransactionService } from "../../../services/translation/transactionService.ts";

const CHECK_EVERY_MS = 2000;
const MAX_FAILED_CHECKS = 3;

type PaymentKit = Pick<WalletKit, "launchPaymentModal" | "closeModal">;

interface TopUpDeps {
  loadKit: () => Promise<PaymentKit>;
  transactions: TransactionService;
}

interface TopUp {
  pubkey: string;
  sats: number;
  /** Ends everything: nobody is there any more whom it concerns. */
  signal: AbortSignal;
  /** The new balance can be asked for; also when it was paid after the dialog had been closed. */
  onSettled: () => void;
}

/**
 * Shows an invoice until it is paid ("settled"), can no longer be paid ("unpaid"), or the user has closed it
 * ("closed"). Fails when it can't be found out whether it was paid. In the last two cases it goes on asking unseen, as
 * the money may be on its way.
 */
export async function topUp(
  { pubkey, sats, signal, onSettled }: TopUp,
  { loadKit, transactions }: TopUpDeps,
): Promise<"settled" | "unpaid" | "closed"> {
  const [kit, { transactionId, invoice }] = await Promise.all([
    loadKit(),
    transactions.createTransaction(pubkey, sats),
  ]);
  if (signal.aborted) return "closed";

  return new Promise((resolve, reject) => {
    /** Another top-up may show its dialog once this one has ended. */
    let hasEnded = false;
    let isDecided = false;
    let failedChecks = 0;

    function end(settle: () => void): void {
      if (hasEnded) return;
      hasEnded = true;
      settle();
    }
    const { setPaid } = kit.launchPaymentModal({ invoice, onCancelled: () => end(() => resolve("closed")) });
    const timer = setInterval(checkPayment, CHECK_EVERY_MS);

    async function checkPayment(): Promise<void> {
      try {
        const state = await transactions.checkTransaction(transactionId);
        if (state === "pending" || isDecided || signal.aborted) return;
        isDecided = true;
        clearInterval(timer);
        if (state === "settled") {
          if (!hasEnded) setPaid({ preimage: "" });
          end(() => resolve("settled"));
          onSettled();
          return;
        }
        const wasOpen = !hasEnded;
        end(() => resolve("unpaid"));
        if (wasOpen) kit.closeModal();
      } catch (error) {
        failedChecks++;
        if (failedChecks > MAX_FAILED_CHECKS) end(() => reject(error));
      }
    }
    signal.addEventListener("abort", () => {
      clearInterval(timer);
      if (!hasEnded) kit.closeModal();
      end(() => resolve("closed"));
    });
  });
}
