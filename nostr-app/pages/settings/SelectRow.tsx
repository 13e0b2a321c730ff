import { useId } from "react";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "../../ui/controls/Select.tsx";
import { SettingsRow } from "../../ui/settings/SettingsRow.tsx";
import "./SelectRow.css";

interface SelectRowProps<Value extends string> {
  /** How the control's id begins: the page may lie open twice. */
  id: string;
  title: string;
  /** A value that is none of the options shows as none. */
  value: Value;
  /** By value, in the order in which they are offered. */
  options: readonly (readonly [value: Value, label: string])[];
  onChange: (value: Value) => void;
  placeholder?: string;
}

/** A setting of which one value out of a few holds. */
export function SelectRow<Value extends string>(props: SelectRowProps<Value>) {
  const { id, title, value, options, onChange, placeholder } = props;
  const controlId = `${id}${useId()}`;

  function handleChange(text: string) {
    const option = options.find(([name]) => name === text);
    if (option) onChange(option[0]);
  }
  return (
    <SettingsRow
      title={title}
      htmlFor={controlId}
      control={
        <Select value={value} onValueChange={handleChange}>
          <SelectTrigger id={controlId} className="select-row-trigger">
            <SelectValue placeholder={placeholder} />
          </SelectTrigger>
          <SelectContent align="end">
            {options.map(([name, label]) => (
              <SelectItem key={name} value={name}>
                {label}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
      }
    />
  );
}
