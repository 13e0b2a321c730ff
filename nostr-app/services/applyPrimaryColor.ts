import { PRIMARY_COLORS, type PrimaryColor } from "./constants/primaryColors.ts";

/** Gives the page the colours of a preset; an unknown one is the default. Pure black is a dark theme. */
export function applyPrimaryColor(key: string, theme: "light" | "dark" | "pure-black"): void {
  const presets: Record<string, PrimaryColor | undefined> = PRIMARY_COLORS;
  const { light, dark } = (Object.hasOwn(presets, key) && presets[key]) || PRIMARY_COLORS.DEFAULT;
  for (const [name, color] of Object.entries(theme === "light" ? light : dark)) {
    document.documentElement.style.setProperty(`--${name}`, color);
  }
}
