import { type ReactNode, useId } from "react";
import { Switch } from "../../ui/controls/Switch.tsx";
import { SettingsRow } from "../../ui/settings/SettingsRow.tsx";

interface SwitchRowProps {
  /** How the control's id begins: the page may lie open twice. */
  id: string;
  title: string;
  description?: ReactNode;
  isOn: boolean;
  onChange: (isOn: boolean) => void;
}

/** A setting that is on or off. */
export function SwitchRow({ id, title, description, isOn, onChange }: SwitchRowProps) {
  const controlId = `${id}${useId()}`;
  return (
    <SettingsRow
      title={title}
      description={description}
      htmlFor={controlId}
      control={<Switch id={controlId} checked={isOn} onCheckedChange={onChange} />}
    />
  );
}
