import type { ChangeEvent, FocusEvent, ReactNode } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { parseWholeNumber } from "../../services/util/parseWholeNumber.ts";
import "./ZapDialog.css";

export type ZapPreset = [label: ReactNode, sats: number];

interface ZapAmountFieldsProps {
  sats: number;
  onChange: (sats: number) => void;
  recipient: string;
  presets: readonly ZapPreset[];
}

/** How much somebody shall get: typed, or one of the usual amounts. */
export function ZapAmountFields({ sats, onChange, recipient, presets }: ZapAmountFieldsProps) {
  const t = useMessages();
  const { pubkey } = useNostr();

  function handleAmount({ target }: ChangeEvent<HTMLInputElement>) {
    const amount = target.value === "" ? 0 : parseWholeNumber(target.value);
    if (amount >= 0) onChange(amount);
  }
  function handleFocus({ target }: FocusEvent<HTMLInputElement>) {
    requestAnimationFrame(() => target.setSelectionRange(target.value.length, target.value.length));
  }
  return (
    <>
      <label className="zap-amount">
        <input inputMode="numeric" value={sats} onChange={handleAmount} onFocus={handleFocus} />
        {t("Sats")}
      </label>
      {recipient === pubkey && <p className="zap-warning">{t("selfZapWarning")}</p>}
      <div className="zap-presets">
        {presets.map(([label, amount]) => (
          <button key={amount} type="button" aria-pressed={sats === amount} onClick={() => onChange(amount)}>
            {label}
          </button>
        ))}
      </div>
    </>
  );
}
