import { isDesktopShell } from "../desktop/desktopBridge.ts";

/** A phone or a tablet. */
export function isMobileDevice(): boolean {
  const { navigator } = globalThis;
  if (!navigator) return false;
  // Some browsers say it themselves; no standard type knows it yet.
  const { mobile }: { mobile?: unknown } = Object(Reflect.get(navigator, "userAgentData"));
  return (
    mobile === true ||
    /Android|iPhone|iPad|iPod|Mobile/i.test(navigator.userAgent) ||
    // A tablet that presents itself as a computer.
    (navigator.platform === "MacIntel" && navigator.maxTouchPoints > 1)
  );
}

export const isMobile = isMobileDevice;

/** Whether there is a pointer that can rest on something without pressing it. */
export function supportsHover(): boolean {
  if (!globalThis.window) return false;
  return window.matchMedia ? window.matchMedia("(hover: hover) and (pointer: fine)").matches : !isMobile();
}

export function canShowDesktopAppTip(): boolean {
  return globalThis.navigator !== undefined && !isDesktopShell() && !isMobileDevice();
}
