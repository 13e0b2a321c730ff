import { isInNativeShell, playHapticImpact } from "../page/nativeBridge.ts";

const matches = (query: string) => typeof matchMedia === "function" && matchMedia(query).matches;
const userAgent = () => navigator.userAgent.toLowerCase();

export const isDev = (): boolean => location.hostname === "localhost";
/** As in the styles */
export const MOBILE_VIEWPORT = "(max-width: 799.98px)";
export const isMobileViewport = (): boolean => matches(MOBILE_VIEWPORT);
export const isTouchDevice = (): boolean => navigator.maxTouchPoints > 0;
export const canHover = (): boolean => matches("(hover: hover)");
export const hasKeyboardInput = (): boolean => matches("(hover: hover) and (pointer: fine)");
export const isTouchOnlyDevice = (): boolean => matches("(hover: none) and (pointer: coarse)");
export const isStandalonePWA = (): boolean =>
  matches("(display-mode: standalone)") || ("standalone" in navigator && navigator.standalone === true);
/** On a phone an installed client has no tabs. */
export const isOneWindow = (): boolean => isNative() || (isStandalonePWA() && isTouchOnlyDevice());
/** Whether the page is enlarged with two fingers; one finger then moves the view. */
export const isZoomed = (): boolean => (window.visualViewport?.scale ?? 1) > 1.01;

export const prefersReducedMotion = (): boolean => matches("(prefers-reduced-motion: reduce)");

/** How the page moves on its own: all at once for those who want no motion. */
export const getScrollBehavior = (): ScrollBehavior => (prefersReducedMotion() ? "instant" : "smooth");

export const isSafari = (): boolean => {
  const [before, ...after] = userAgent().split("safari");
  return after.length > 0 && !/chrome|android/.test(before ?? "");
};
/** Safari, and all that is built on its engine: every browser and installed client on an iPhone. */
export const hasSafariEngine = (): boolean => globalThis.navigator?.vendor?.includes("Apple") === true;
export const isAndroid = (): boolean => userAgent().includes("android");
export const isIOS = (): boolean =>
  /iphone|ipad|ipod/.test(userAgent()) || (userAgent().includes("macintosh") && navigator.maxTouchPoints > 1);
export const isFirefox = (): boolean => userAgent().includes("firefox");

/** On some systems a browser calls its language "C", which servers refuse. */
const LANGUAGE_TAG = /^[a-z]{2,3}(-|$)/i;

export function getBrowserLanguages(): string[] {
  const tags = navigator.languages?.length ? navigator.languages : [navigator.language ?? ""];
  return tags.filter((tag) => LANGUAGE_TAG.test(tag));
}
export function getBrowserLanguageCodes(): string[] {
  const codes = getBrowserLanguages().map((tag) => (tag.split("-")[0] ?? "").toLowerCase());
  return [...new Set(codes)];
}
/** The languages that new posts say they are written in. */
export function getPostLangs(): string[] {
  const codes = getBrowserLanguageCodes().slice(0, 3);
  return codes.length > 0 ? codes : ["en"];
}

export const noop = (): void => {};

export const isNative = (): boolean => isInNativeShell();
/** Felt inside the native shell only; never fails. */
export const hapticsImpactLight = (): void => playHapticImpact("light");
export const hapticsImpactMedium = (): void => playHapticImpact("medium");
