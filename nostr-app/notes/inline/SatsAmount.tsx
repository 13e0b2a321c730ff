import { useMessages } from "../../providers/hooks/useMessages.ts";
import { formatAmount } from "../../services/lightning/formatAmount.ts";

/** The number stands before its unit also where Latin letters stand among words that run from right to left. */
export function SatsAmount({ sats }: { sats: number }) {
  const t = useMessages();
  return (
    <bdi>
      {formatAmount(sats)} {t("sats")}
    </bdi>
  );
}
