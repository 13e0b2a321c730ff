import { useZap } from "../../../providers/contexts/ZapContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { Switch } from "../../../ui/controls/Switch.tsx";
import { SettingsRow } from "../../../ui/settings/SettingsRow.tsx";

const SWITCH_ID = "quick-zap-switch";

export function QuickZapSwitch() {
  const t = useMessages();
  const { quickZap, updateQuickZap } = useZap();
  return (
    <SettingsRow
      title={t("Quick zap")}
      description={t("If enabled, you can zap with a single click. Click and hold for custom amounts")}
      htmlFor={SWITCH_ID}
      control={<Switch id={SWITCH_ID} checked={quickZap} onCheckedChange={updateQuickZap} />}
    />
  );
}
