import { createContext } from "react";
import type { PRIMARY_COLORS } from "../../services/constants/primaryColors.ts";

export interface ThemeValue {
  theme: "light" | "dark" | "pure-black";
  themeSetting: ThemeValue["theme"] | "system";
  setThemeSetting: (setting: ThemeValue["themeSetting"]) => void;
  primaryColor: keyof typeof PRIMARY_COLORS;
  setPrimaryColor: (color: ThemeValue["primaryColor"]) => void;
}

export const ThemeContext = createContext<ThemeValue | undefined>(undefined);
