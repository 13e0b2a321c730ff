/*
 * Works out theme and primary colour from the stored settings and the device's scheme, draws them
 * on the page and offers them with their setters. A setter stores its value and then changes the
 * state; layout effects draw the new state before the browser paints, so the old colours don't
 * flash up.
 */
import { type ReactNode, useLayoutEffect, useMemo, useState, useSyncExternalStore } from "react";
import { applyPrimaryColor } from "../services/applyPrimaryColor.ts";
import { isPrimaryColorKey } from "../services/constants/primaryColors.ts";
import { localStorageService } from "../services/singletons.ts";
import { ThemeContext, type ThemeValue } from "./contexts/ThemeContext.ts";

/**
 * One object for the whole module: listeners are removed from where they were added, and `matches`
 * is always current.
 */
const devicePrefersDark = window.matchMedia("(prefers-color-scheme: dark)");

function followDevice(onChange: () => void): () => void {
  devicePrefersDark.addEventListener("change", onChange);
  return () => devicePrefersDark.removeEventListener("change", onChange);
}

/** Pure black is the dark theme with one class more. `index.html` sets the same classes before the first paint. */
function applyTheme(theme: ThemeValue["theme"]): void {
  const { classList } = document.documentElement;
  // The second argument switches each class on or off, so those of the theme before go without
  // anyone having to know it.
  classList.toggle("light", theme === "light");
  classList.toggle("dark", theme !== "light");
  classList.toggle("pure-black", theme === "pure-black");
}

function readPrimaryColor(): ThemeValue["primaryColor"] {
  const stored = localStorageService.getPrimaryColor();
  return isPrimaryColorKey(stored) ? stored : "DEFAULT";
}

/** The user's colours, on the page and for who asks. */
export function ThemeProvider({ children }: { children: ReactNode }) {
  // Read once, when the provider mounts; after that the state changes only through the setter.
  const [themeSetting, showThemeSetting] = useState(localStorageService.getThemeSetting);
  const [primaryColor, showPrimaryColor] = useState(readPrimaryColor);
  const isDeviceDark = useSyncExternalStore(followDevice, () => devicePrefersDark.matches);
  const deviceTheme = isDeviceDark ? "dark" : "light";
  // "system" on a dark device gives "dark", while "pure-black" stays whatever the device says.
  const theme = themeSetting === "system" ? deviceTheme : themeSetting;

  useLayoutEffect(() => applyTheme(theme), [theme]);
  // Depends on the theme, too, because a colour's values differ between themes.
  useLayoutEffect(() => applyPrimaryColor(primaryColor, theme), [primaryColor, theme]);

  const value = useMemo(
    (): ThemeValue => ({
      theme,
      themeSetting,
      setThemeSetting: (setting) => {
        localStorageService.setThemeSetting(setting);
        showThemeSetting(setting);
      },
      primaryColor,
      setPrimaryColor: (color) => {
        localStorageService.setPrimaryColor(color);
        showPrimaryColor(color);
      },
    }),
    [theme, themeSetting, primaryColor],
  );
  return <ThemeContext value={value}>{children}</ThemeContext>;
}
