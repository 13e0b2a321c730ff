import type { ReactNode } from "react";
import { useId } from "react";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { SettingsGroup } from "../../../ui/settings/SettingsBlocks.tsx";
import "./OptionTiles.css";

export interface TileOption<Value> {
  value: Value;
  /** In English. */
  label: string;
  /** What the choice looks like. */
  picture: ReactNode;
}

interface OptionTilesProps<Value> {
  title: string;
  /** Undefined when what is stored is none of the options. */
  value: Value | undefined;
  options: readonly TileOption<Value>[];
  onChange: (value: Value) => void;
  /** "wide" has four in a row as soon as there is room, "swatches" as soon as their names fit. */
  layout?: "pairs" | "wide" | "swatches";
}

/** One choice out of a few, each shown as it looks. The arrow keys choose, too. */
export function OptionTiles<Value extends string | boolean>(props: OptionTilesProps<Value>) {
  const { title, value: chosen, options, onChange, layout = "pairs" } = props;
  const t = useMessages();
  const name = useId();
  return (
    <SettingsGroup title={title}>
      <div role="radiogroup" aria-label={title} className="option-tiles" data-layout={layout}>
        {options.map(({ value, label, picture }) => (
          <label key={String(value)} className="option-tile">
            <input type="radio" name={name} checked={value === chosen} onChange={() => onChange(value)} />
            {picture}
            <span className="option-tile-label">{t(label)}</span>
          </label>
        ))}
      </div>
    </SettingsGroup>
  );
}
