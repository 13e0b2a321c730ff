/*
 * Shares the theme and primary color. `themeSetting` is the choice and may be "system", while
 * `theme` is a concrete one to draw with, such as "dark".
 */
import { createContext } from "react";
import type { PRIMARY_COLORS } from "../../services/constants/primaryColors.ts";
import { useProvided } from "./useProvided.ts";

export interface ThemeValue {
  theme: "light" | "dark" | "pure-black";
  themeSetting: ThemeValue["theme"] | "system";
  setThemeSetting: (setting: ThemeValue["themeSetting"]) => void;
  primaryColor: keyof typeof PRIMARY_COLORS;
  setPrimaryColor: (color: ThemeValue["primaryColor"]) => void;
}

export const ThemeContext = createContext<ThemeValue | undefined>(undefined);

export const useTheme = () => useProvided(ThemeContext, "useTheme must be used within a ThemeProvider");
