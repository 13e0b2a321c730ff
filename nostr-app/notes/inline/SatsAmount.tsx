import { getIntlLanguage } from "../../i18n/intlLanguage.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { formatAmount } from "../../services/lightning/formatAmount.ts";

interface SatsAmountProps {
  sats: number;
  /** Somebody is to pay it: nothing of it is rounded away. */
  isPrice?: boolean;
}

const isRounded = (sats: number) => sats >= 1000 && sats % (sats < 1_000_000 ? 100 : 100_000) !== 0;

/** The number stands before its unit, in whose direction both run: Arabic texts have a Latin one, Persian ones their own. */
export function SatsAmount({ sats, isPrice = false }: SatsAmountProps) {
  const t = useMessages();
  const isExact = isPrice && isRounded(sats);
  return (
    <bdi>
      <bdi>{isExact ? sats.toLocaleString(getIntlLanguage()) : formatAmount(sats)}</bdi> {t("sats")}
    </bdi>
  );
}
