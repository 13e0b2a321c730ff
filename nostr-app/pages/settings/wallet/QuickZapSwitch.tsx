import { useZap } from "../../../providers/contexts/ZapContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { SwitchRow } from "../SwitchRow.tsx";

export function QuickZapSwitch() {
  const t = useMessages();
  const { quickZap, updateQuickZap } = useZap();
  return (
    <SwitchRow
      id="quick-zap-switch"
      title={t("Quick zap")}
      description={t("If enabled, you can zap with a single click. Click and hold for custom amounts")}
      isOn={quickZap}
      onChange={updateQuickZap}
    />
  );
}
