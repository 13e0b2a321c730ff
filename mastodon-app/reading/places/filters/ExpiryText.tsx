import { useReducer } from "preact/hooks";
import { RichText } from "../../../core/i18n/RichText.tsx";
import { t } from "../../../core/i18n/t.ts";
import { RelativeTime } from "../../../core/kit/dates/RelativeTime.tsx";
import { useInterval } from "../../../core/kit/useInterval.ts";

const RENEWAL_MS = 30_000;

export interface ExpiryTextProps {
  expiresAt: string | null | undefined;
  showNeverExpires?: boolean;
}

/** When a filter ends, kept current. */
export function ExpiryText({ expiresAt, showNeverExpires }: ExpiryTextProps) {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const isExpired = Boolean(expiresAt && Date.parse(expiresAt) <= Date.now());
  useInterval(() => redraw(undefined), expiresAt && !isExpired ? RENEWAL_MS : null);
  if (isExpired) return <>{t("Expired")}</>;
  if (expiresAt)
    return <RichText text="Expiring <0/>" components={[<RelativeTime datetime={expiresAt} />]} />;
  return showNeverExpires ? <>{t("Never expires")}</> : null;
}
