import { store } from "../storage/store.ts";

export type Theme = "light" | "dark" | "auto";

export const DEFAULT_TEXT_SIZE = 16;

/** What the user has chosen for this device. */
export function getTheme(): Theme {
  const theme = store.local.get("theme");
  return theme === "light" || theme === "dark" ? theme : "auto";
}

export function getTextSize(): number {
  return Number(store.local.get("textSize")) || DEFAULT_TEXT_SIZE;
}

/** Gives the page the chosen theme and text size; before the first drawing, so that nothing flashes. */
export function applyAppearance(): void {
  applyTheme(getTheme());
  applyTextSize(getTextSize());
}

export function applyTheme(theme: Theme): void {
  const { classList } = document.documentElement;
  classList.toggle("is-light", theme === "light");
  classList.toggle("is-dark", theme === "dark");
  const scheme = document.querySelector<HTMLMetaElement>("meta[name=color-scheme]");
  if (scheme) scheme.content = theme === "auto" ? "light dark" : theme;
  // The browser's bars take their colour from the meta elements that have the name.
  const isAuto = theme === "auto";
  const manual = document.querySelector<HTMLMetaElement>("meta[data-theme-setting=manual]");
  if (manual) {
    const { themeLightColor, themeDarkColor } = manual.dataset;
    manual.name = isAuto ? "" : "theme-color";
    if (!isAuto) manual.content = (theme === "light" ? themeLightColor : themeDarkColor) ?? "";
  }
  for (const meta of document.querySelectorAll<HTMLMetaElement>("meta[data-theme-setting=auto]")) {
    meta.name = isAuto ? "theme-color" : "";
  }
}

export function applyTextSize(pixels: number): void {
  const { style } = document.documentElement;
  if (pixels === DEFAULT_TEXT_SIZE) style.removeProperty("--text-size");
  else style.setProperty("--text-size", `${pixels}px`);
}
