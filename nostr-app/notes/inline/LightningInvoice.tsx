import { Zap } from "lucide-react";
import { Direction } from "radix-ui";
import { type MouseEvent, useMemo } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { showFailure } from "../../providers/showFailure.ts";
import { formatAmount } from "../../services/lightning/formatAmount.ts";
import { getInvoiceDetails } from "../../services/lightning/invoices.ts";
import { lightningService } from "../../services/singletons.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { Spinner } from "../../ui/Spinner.tsx";
import "./LightningInvoice.css";

/** What somebody asks to be paid, with a button that pays it. */
export function LightningInvoice({ invoice, className }: { invoice: string; className?: string }) {
  const t = useMessages();
  const { checkLogin } = useNostr();
  const { amount, description } = useMemo(() => getInvoiceDetails(invoice), [invoice]);
  const runName = `pay ${invoice}`;
  const isPaying = useIsRunning(runName);

  function handlePay(event: MouseEvent) {
    event.stopPropagation();
    checkLogin(() =>
      runOnce(runName, () => lightningService.payInvoice(invoice)).catch((error: unknown) =>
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
      <div className="lightning-invoice-amount">
        {formatAmount(amount)} {t("sats")}
      </div>
      <Button onClick={handlePay} disabled={isPaying} aria-busy={isPaying}>
        {isPaying && <Spinner />}
        {t("Pay")}
      </Button>
    </div>
  );
}
