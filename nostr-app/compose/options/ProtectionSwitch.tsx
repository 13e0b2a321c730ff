import { CircleHelp } from "lucide-react";
import { useId } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Switch } from "../../ui/controls/Switch.tsx";
import { Label } from "../../ui/controls/TextFields.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "../../ui/menus/Popover.tsx";
import "./ProtectionSwitch.css";

/** Whether the post stays on the relays that it is sent to. */
export function ProtectionSwitch({ isOn, onChange }: { isOn: boolean; onChange: (isOn: boolean) => void }) {
  const t = useMessages();
  const id = useId();
  return (
    <div className="protection-switch">
      <Label htmlFor={id}>{t("Protected")}</Label>
      <Popover>
        <PopoverTrigger asChild>
          <Button variant="ghost" size="icon" aria-label={t("Protected event hint")}>
            <CircleHelp aria-hidden />
          </Button>
        </PopoverTrigger>
        <PopoverContent className="protection-hint">{t("Protected event hint")}</PopoverContent>
      </Popover>
      <Switch id={id} checked={isOn} onCheckedChange={onChange} />
    </div>
  );
}
