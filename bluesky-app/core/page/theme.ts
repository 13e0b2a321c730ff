/*
 * Keeps the user's colours and colour scheme in signals, and carries a change to the page, the
 * browser's bars, the native shell and local storage. An update sets its signal, applies all three
 * values and then saves the one that changed. Default colours come from the style sheet, which has
 * to be in force when `theme` is built at import if no colour is stored. A value equal to its
 * default is not stored, so it follows the style sheet.
 */
import { Signal } from "../signals.ts";
import { setStatusBarColor } from "./nativeBridge.ts";

export type ColorScheme = "system" | "light" | "dark";
export interface ThemeValues {
  highlightColor: string;
  likeColor: string;
  colorScheme: ColorScheme;
}

const STORAGE_KEYS = {
  highlightColor: "theme-highlightColorv2",
  likeColor: "theme-likeColor",
  colorScheme: "theme-colorScheme",
} satisfies Record<keyof ThemeValues, string>;

/**
 * Trimmed because a custom property's text can keep the spaces around it, and `save` compares it
 * exactly.
 */
function readRootProperty(name: string): string {
  return getComputedStyle(document.documentElement).getPropertyValue(name).trim();
}
export const getDefaultHighlightColor = (): string => readRootProperty("--blue");
export const getDefaultLikeColor = (): string => readRootProperty("--pink");
export const getDefaultColorScheme = (): ColorScheme => "system";
const DEFAULTS = {
  highlightColor: getDefaultHighlightColor,
  likeColor: getDefaultLikeColor,
  colorScheme: getDefaultColorScheme,
} satisfies Record<keyof ThemeValues, () => string>;

/** The page's background in the chosen scheme, as the style sheet resolves it. */
export function getBackgroundColor(): string {
  // A custom property read directly gives its text, possibly with functions unresolved; as the
  // `color` of an element it comes out as a computed colour.
  const probe = document.createElement("span");
  probe.hidden = true;
  probe.style.color = "var(--background-color)";
  document.documentElement.append(probe);
  // Read before the probe goes: a computed style is live and turns empty once its element has left
  // the document.
  const { color } = getComputedStyle(probe);
  probe.remove();
  return color;
}

function getThemeColorElement(): HTMLMetaElement {
  const existing = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]');
  if (existing) return existing;
  const element = document.createElement("meta");
  element.name = "theme-color";
  document.head.append(element);
  return element;
}

/** The colours and the colour scheme that the user has chosen on this device. */
export class Theme {
  readonly $highlightColor: Signal.State<string>;
  readonly $likeColor: Signal.State<string>;
  readonly $colorScheme: Signal.State<ColorScheme>;

  constructor({ highlightColor, likeColor, colorScheme }: ThemeValues) {
    this.$highlightColor = new Signal.State(highlightColor);
    this.$likeColor = new Signal.State(likeColor);
    this.$colorScheme = new Signal.State(colorScheme);
  }

  static fromLocalStorage(): Theme {
    const colorScheme = localStorage.getItem(STORAGE_KEYS.colorScheme);
    // `||` also replaces an empty text; a stored scheme other than light or dark counts as
    // "system".
    return new Theme({
      highlightColor: localStorage.getItem(STORAGE_KEYS.highlightColor) || getDefaultHighlightColor(),
      likeColor: localStorage.getItem(STORAGE_KEYS.likeColor) || getDefaultLikeColor(),
      colorScheme: colorScheme === "light" || colorScheme === "dark" ? colorScheme : getDefaultColorScheme(),
    });
  }

  updateHighlightColor(color: string): void {
    this.$highlightColor.set(color);
    this.#applyAndSave("highlightColor");
  }
  updateLikeColor(color: string): void {
    this.$likeColor.set(color);
    this.#applyAndSave("likeColor");
  }
  updateColorScheme(scheme: ColorScheme): void {
    this.$colorScheme.set(scheme);
    this.#applyAndSave("colorScheme");
  }

  apply(): void {
    const { style } = document.documentElement;
    const scheme = this.$colorScheme.get();
    style.setProperty("--highlight-color", this.$highlightColor.get());
    style.setProperty("--like-color", this.$likeColor.get());
    style.colorScheme = scheme === "system" ? "light dark" : scheme;
    // Has to come after `colorScheme` is set, or the bars would get the former scheme's
    // background.
    const background = getBackgroundColor();
    getThemeColorElement().content = background;
    setStatusBarColor(background);
  }

  /** What was changed here alone: another tab may have changed the rest. */
  save(name: keyof ThemeValues): void {
    const value = this[`$${name}`].get();
    if (value === DEFAULTS[name]()) localStorage.removeItem(STORAGE_KEYS[name]);
    else localStorage.setItem(STORAGE_KEYS[name], value);
  }

  /**
   * Applying first lets the change show even if storage refuses the write.
   */
  #applyAndSave(name: keyof ThemeValues): void {
    this.apply();
    this.save(name);
  }
}

/**
 * Building it only reads; the page stays as it is until `apply` or an update runs.
 */
export const theme = Theme.fromLocalStorage();
