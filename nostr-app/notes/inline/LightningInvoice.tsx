import { Check, TriangleAlert, Zap } from "lucide-react";
import { Direction } from "radix-ui";
import { type MouseEvent, useMemo, useSyncExternalStore } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { getInvoiceDetails } from "../../services/lightning/invoices.ts";
import { lightningService } from "../../services/singletons.ts";
import { listenRuns, runOnce } from "../../services/util/singleRuns.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { hasListJustMoved } from "../../ui/lists/listMovement.ts";
import { Spinner } from "../../ui/Spinner.tsx";
import { SatsAmount } from "./SatsAmount.tsx";
import "./LightningInvoice.css";

/** Wherever else they stand, and when the reader comes back to them, nobody is asked to pay them again. */
const paidInvoices = new Set<string>();

async function payInvoice(invoice: string): Promise<void> {
  if (await lightningService.payInvoice(invoice)) paidInvoices.add(invoice);
}

interface LightningInvoiceProps {
  invoice: string;
  className?: string;
  /** Somebody else may ask for the money than the message says. */
  isSenderUnproven?: boolean;
}

/** What somebody asks to be paid, with a button that pays it. */
export function LightningInvoice({ invoice, className, isSenderUnproven = false }: LightningInvoiceProps) {
  const t = useMessages();
  const { checkLogin } = useNostr();
  const { amount, description } = useMemo(() => getInvoiceDetails(invoice), [invoice]);
  const runName = `pay ${invoice}`;
  const isPaying = useIsRunning(runName);
  const isPaid = useSyncExternalStore(listenRuns, () => paidInvoices.has(invoice));

  function handlePay(event: MouseEvent<HTMLElement>) {
    event.stopPropagation();
    // The press was meant for something else that stood here.
    if (mayBeForeign() || hasListJustMoved(event.currentTarget)) return;
    checkLogin(() =>
      runOnce(runName, () => payInvoice(invoice)).catch((error: unknown) =>
        showFailure(t("Lightning payment failed"), error),
      ),
    );
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only keeps presses from the card around it
    <div
      className={joinClasses("lightning-invoice", className)}
      dir={Direction.useDirection()}
      onClick={(event) => event.stopPropagation()}
    >
      <div className="lightning-invoice-title">
        <Zap aria-hidden />
        {t("Lightning Invoice")}
      </div>
      {description && (
        <div className="lightning-invoice-description" dir="auto">
          {description}
        </div>
      )}
      {/* Without one the payer chooses it. */}
      {amount > 0 && (
        <div className="lightning-invoice-amount">
          <SatsAmount sats={amount} isPrice />
        </div>
      )}
      {isSenderUnproven && (
        <p className="lightning-invoice-doubt">
          <TriangleAlert aria-hidden />
          {t("Sender could not be verified")}
        </p>
      )}
      <Button onClick={handlePay} disabled={isPaying || isPaid} aria-busy={isPaying}>
        {isPaying && <Spinner />}
        {isPaid && <Check aria-hidden />}
        {t(isPaid ? "Done" : "Pay")}
      </Button>
    </div>
  );
}
