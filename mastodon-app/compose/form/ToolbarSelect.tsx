import type { ComponentChildren } from "preact";
import "./ToolbarSelect.css";

export interface ToolbarSelectProps {
  name: string;
  label: string;
  value: string;
  disabled?: boolean;
  /** Something else than usual is chosen. */
  highlighted?: boolean;
  onChange: (value: string) => void;
  /** The options */
  children: ComponentChildren;
  /** What the button shows in place of the chosen option */
  face: ComponentChildren;
}

/** A small button that is the platform's own select. */
export function ToolbarSelect(props: ToolbarSelectProps) {
  const { name, label, value, disabled, highlighted, onChange, children, face } = props;
  return (
    <label class={`toolbar-select ${highlighted ? "highlight" : ""}`} title={label}>
      <span class="toolbar-select-face" aria-hidden>
        {face}
      </span>
      <select
        name={name}
        aria-label={label}
        value={value}
        disabled={disabled}
        onChange={({ currentTarget }) => onChange(currentTarget.value)}
      >
        {children}
      </select>
    </label>
  );
}
