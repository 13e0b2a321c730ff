import type { NostrEvent } from "nostr-tools/core";
import { useState } from "react";
import { getLanguage } from "../../i18n/catalogues.ts";
import { useZap } from "../../providers/contexts/ZapContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Input, Label } from "../../ui/controls/TextFields.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import { useZapping } from "./useZapping.ts";
import { ZapAmountFields, type ZapPreset } from "./ZapAmountFields.tsx";

export interface ZapFormProps {
  setOpen: (isOpen: boolean) => void;
  recipient: string;
  /** What the zap is for. */
  event?: NostrEvent;
  defaultAmount?: number;
  defaultComment?: string;
}

const PRESETS: ZapPreset[] = [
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
const CHINESE_PRESETS: ZapPreset[] = [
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
  const { defaultZapSats, defaultZapComment } = useZap();
  const [sats, setSats] = useState(defaultAmount ?? defaultZapSats);
  const [comment, setComment] = useState(defaultComment ?? defaultZapComment);
  const { isZapping, zap } = useZapping(event ?? recipient);

  return (
    <form
      className="zap-form"
      onSubmit={(submission) => {
        submission.preventDefault();
        zap(sats, comment, () => setOpen(false));
      }}
    >
      <ZapAmountFields sats={sats} onChange={setSats} recipient={recipient} presets={getPresets()} />
      <div>
        <Label htmlFor="zap-comment">{t("zapComment")}</Label>
        <Input
          id="zap-comment"
          dir="auto"
          value={comment}
          onChange={({ target }) => setComment(target.value)}
        />
      </div>
      <Button type="submit" size="lg" disabled={isZapping || sats === 0} aria-busy={isZapping}>
        {isZapping && <Spinner />}
        {t("Zap n sats", { n: sats })}
      </Button>
    </form>
  );
}
