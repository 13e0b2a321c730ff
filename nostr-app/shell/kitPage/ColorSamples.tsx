/*
 * Draws a grid of themes by primary colours, each cell with a filled button and a line of accent
 * text. The colour reaches them through the --primary custom property set on the cell, which
 * overrides that of the theme.
 */
import type { CSSProperties } from "react";
import { PRIMARY_COLORS } from "../../services/constants/primaryColors.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Sample } from "./Sample.tsx";

/**
 * Each entry is used as class names, so the last one sets two classes: dark and pure-black.
 */
const THEMES = ["light", "dark", "dark pure-black"];

/** Every colour that the user can choose, in each theme: a fill with its text, and text in that colour. */
export function ColorSamples() {
  return (
    <Sample title="Colours">
      <div className="kit-themes">
        {THEMES.map((theme) => (
          <div key={theme} className={`theme kit-theme ${theme}`}>
            {Object.values(PRIMARY_COLORS).map(({ name, ...colors }) => {
              // Both dark themes share the dark variant of a colour.
              const { primary } = theme === "light" ? colors.light : colors.dark;
              const style: CSSProperties & { "--primary": string } = { "--primary": primary };
              return (
                <div key={name} className={`theme kit-color ${theme}`} style={style}>
                  <Button size="sm">{name}</Button>
                  <span className="kit-accent">12 replies</span>
                </div>
              );
            })}
          </div>
        ))}
      </div>
    </Sample>
  );
}
