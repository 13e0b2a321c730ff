import { useMessages } from "../../providers/hooks/useMessages.ts";
import { formatAmount } from "../../services/lightning/formatAmount.ts";

/** The number stands before its unit, in whose direction both run: Arabic texts have a Latin one, Persian ones their own. */
export function SatsAmount({ sats }: { sats: number }) {
  const t = useMessages();
  return (
    <bdi>
      <bdi>{formatAmount(sats)}</bdi> {t("sats")}
    </bdi>
  );
}
