interface ColorSet {
  primary: string;
  "primary-hover": string;
  "primary-foreground": string;
  ring: string;
}

/** Colours are written as hue, saturation and lightness, for use inside `hsl()`. */
export interface PrimaryColor {
  /** English label, which is also its translation key. */
  name: string;
  light: ColorSet;
  dark: ColorSet;
}

const WHITE_TEXT = "0 0% 98%";
const BLACK_TEXT = "0 0% 10%";

function createPreset(name: string, primary: string, hover: string, lightText = WHITE_TEXT): PrimaryColor {
  const colors = { primary, "primary-hover": hover, ring: primary };
  return {
    name,
    light: { ...colors, "primary-foreground": lightText },
    dark: { ...colors, "primary-foreground": "240 5.9% 10%" },
  };
}

/** In the order of the swatches. */
export const PRIMARY_COLORS = {
  DEFAULT: createPreset("Default", "259 43% 56%", "259 43% 65%"),
  RED: createPreset("Red", "0 65% 55%", "0 65% 65%"),
  ORANGE: createPreset("Orange", "30 100% 50%", "30 100% 60%"),
  AMBER: createPreset("Amber", "42 100% 50%", "42 100% 60%"),
  YELLOW: createPreset("Yellow", "54 100% 50%", "54 100% 60%", BLACK_TEXT),
  LIME: createPreset("Lime", "90 60% 50%", "90 60% 60%"),
  GREEN: createPreset("Green", "140 60% 40%", "140 60% 50%"),
  EMERALD: createPreset("Emerald", "160 70% 40%", "160 70% 50%"),
  TEAL: createPreset("Teal", "180 70% 40%", "180 70% 50%"),
  CYAN: createPreset("Cyan", "200 70% 40%", "200 70% 50%"),
  SKY: createPreset("Sky", "210 70% 50%", "210 70% 60%"),
  BLUE: createPreset("Blue", "220 80% 50%", "220 80% 60%"),
  INDIGO: createPreset("Indigo", "230 80% 50%", "230 80% 60%"),
  VIOLET: createPreset("Violet", "250 80% 50%", "250 80% 60%"),
  PURPLE: createPreset("Purple", "280 80% 50%", "280 80% 60%"),
  FUCHSIA: createPreset("Fuchsia", "310 80% 50%", "310 80% 60%"),
  PINK: createPreset("Pink", "330 80% 60%", "330 80% 70%", BLACK_TEXT),
  ROSE: createPreset("Rose", "350 80% 60%", "350 80% 70%", BLACK_TEXT),
} as const satisfies Record<string, PrimaryColor>;

export type PrimaryColorKey = keyof typeof PRIMARY_COLORS;

/** Whether a stored text names a preset. Anything else is drawn as "DEFAULT". */
export function isPrimaryColorKey(key: string): key is PrimaryColorKey {
  return Object.hasOwn(PRIMARY_COLORS, key);
}
