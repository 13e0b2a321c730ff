import type { ReactNode } from "react";
import { Switch } from "../../ui/controls/Switch.tsx";
import { SettingsRow } from "../../ui/settings/SettingsRow.tsx";

interface SwitchRowProps {
  id: string;
  title: string;
  description?: ReactNode;
  isOn: boolean;
  onChange: (isOn: boolean) => void;
}

/** A setting that is on or off. */
export const SwitchRow = ({ id, title, description, isOn, onChange }: SwitchRowProps) => (
  <SettingsRow
    title={title}
    description={description}
    htmlFor={id}
    control={<Switch id={id} checked={isOn} onCheckedChange={onChange} />}
  />
);
