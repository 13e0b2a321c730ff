/*
 * Checks in a browser which classes and colours `ThemeProvider` puts on the root element, and what
 * it stores. The device's colour scheme is emulated through the DevTools protocol, so the browser
 * has to speak that. Each test starts on a dark device, and storage and the root element are reset
 * after it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { cdp } from "vitest/browser";
import { renderHook } from "vitest-browser-react";
import { PRIMARY_COLORS } from "../services/constants/primaryColors.ts";
import { localStorageService } from "../services/singletons.ts";
import { useTheme } from "./contexts/ThemeContext.ts";
import { ThemeProvider } from "./ThemeProvider.tsx";

const { documentElement } = document;

function setDeviceScheme(value: "light" | "dark" | ""): Promise<unknown> {
  const devTools = cdp() as { send(method: string, parameters: object): Promise<unknown> };
  return devTools.send("Emulation.setEmulatedMedia", { features: [{ name: "prefers-color-scheme", value }] });
}

beforeEach(() => setDeviceScheme("dark"));
afterEach(async () => {
  await setDeviceScheme("");
  localStorageService.setThemeSetting("system");
  localStorageService.setPrimaryColor("DEFAULT");
  // The classes stay on the root element when the provider goes away, and would reach the next
  // test.
  for (const name of ["class", "style"]) documentElement.removeAttribute(name);
});

/**
 * Sorted, so that the order in which classes were added doesn't matter.
 */
const getClasses = () => [...documentElement.classList].sort().join(" ");

test("the theme follows the device until another one is chosen, which is remembered", async () => {
  const { result, act } = await renderHook(useTheme, { wrapper: ThemeProvider });
  expect(getClasses()).toBe("dark");
  await setDeviceScheme("light");
  // The browser reports the new scheme at a time of its own, outside `act`, so the test waits for
  // the class.
  await vi.waitFor(() => expect(getClasses()).toBe("light"));
  await act(() => result.current.setThemeSetting("pure-black"));
  expect(getClasses()).toBe("dark pure-black");
  await act(() => result.current.setThemeSetting("light"));
  // The device turns dark again, which must not move a theme that was chosen.
  await setDeviceScheme("dark");
  expect(getClasses()).toBe("light");
  expect(localStorageService.getThemeSetting()).toBe("light");
});

test("a colour that nobody knows is drawn as the default and stays stored", async () => {
  localStorageService.setPrimaryColor("CHARTREUSE");
  const { result, act } = await renderHook(useTheme, { wrapper: ThemeProvider });
  const getPrimary = () => documentElement.style.getPropertyValue("--primary");
  expect(getPrimary()).toBe(PRIMARY_COLORS.DEFAULT.dark.primary);
  // The fallback is for drawing alone; the stored name changes only when a colour is set.
  expect(localStorageService.getPrimaryColor()).toBe("CHARTREUSE");
  await act(() => result.current.setPrimaryColor("TEAL"));
  expect(getPrimary()).toBe(PRIMARY_COLORS.TEAL.dark.primary);
});
