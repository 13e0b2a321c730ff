import type { NostrEvent } from "nostr-tools/core";
import { type ChangeEvent, type FocusEvent, useState } from "react";
import { getLanguage } from "../../i18n/catalogues.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useZap } from "../../providers/contexts/ZapContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Input, Label } from "../../ui/controls/TextFields.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { useZapping } from "./useZapping.ts";

export interface ZapFormProps {
  setOpen: (isOpen: boolean) => void;
  recipient: string;
  /** What the zap is for. */
  event?: NostrEvent;
  defaultAmount?: number;
  defaultComment?: string;
}

type Preset = [label: string, sats: number];

const PRESETS: Preset[] = [
  ["21", 21],
  ["42", 42],
  ["210", 210],
  ["420", 420],
  ["1k", 1000],
  ["2.1k", 2100],
  ["4.2k", 4200],
  ["10k", 10_000],
  ["21k", 21_000],
  ["42k", 42_000],
  ["100k", 100_000],
  ["210k", 210_000],
];

/** Numbers that bring luck. */
const CHINESE_PRESETS: Preset[] = [
  ["21", 21],
  ["66", 66],
  ["210", 210],
  ["666", 666],
  ["1k", 1000],
  ["2.1k", 2100],
  ["6.6k", 6666],
  ["10k", 10_000],
  ["21k", 21_000],
  ["66k", 66_666],
  ["100k", 100_000],
  ["210k", 210_000],
];

const getPresets = () => (getLanguage().startsWith("zh") ? CHINESE_PRESETS : PRESETS);

export function ZapForm({ setOpen, recipient, event, defaultAmount, defaultComment }: ZapFormProps) {
  const t = useMessages();
  const { pubkey } = useNostr();
  const { defaultZapSats, defaultZapComment } = useZap();
  const [sats, setSats] = useState(defaultAmount ?? defaultZapSats);
  const [comment, setComment] = useState(defaultComment ?? defaultZapComment);
  const { isZapping, zap } = useZapping(event ?? recipient);

  function handleAmount({ target }: ChangeEvent<HTMLInputElement>) {
    const amount = target.value === "" ? 0 : Number.parseInt(target.value, 10);
    if (amount >= 0) setSats(amount);
  }
  function handleFocus({ target }: FocusEvent<HTMLInputElement>) {
    requestAnimationFrame(() => target.setSelectionRange(target.value.length, target.value.length));
  }
  return (
    <form
      className="zap-form"
      onSubmit={(submission) => {
        submission.preventDefault();
        zap(sats, comment, () => setOpen(false));
      }}
    >
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the field inside is one */}
      <label className="zap-amount">
        <input inputMode="numeric" value={sats} onChange={handleAmount} onFocus={handleFocus} />
        {t("Sats")}
      </label>
      {recipient === pubkey && <p className="zap-warning">{t("selfZapWarning")}</p>}
      <div className="zap-presets">
        {getPresets().map(([label, amount]) => (
          <button key={label} type="button" aria-pressed={sats === amount} onClick={() => setSats(amount)}>
            {label}
          </button>
        ))}
      </div>
      <div>
        <Label htmlFor="zap-comment">{t("zapComment")}</Label>
        <Input id="zap-comment" value={comment} onChange={({ target }) => setComment(target.value)} />
      </div>
      <Button type="submit" size="lg" disabled={isZapping || sats === 0} aria-busy={isZapping}>
        {isZapping && <Spinner />}
        {t("Zap n sats", { n: sats })}
      </Button>
    </form>
  );
}
