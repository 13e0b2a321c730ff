import { getTheme } from "./appearance.ts";

const REPAINT_MS = 10;

/**
 * iOS forgets the colour of its status bar when the client comes back to the front; a short other colour reminds it.
 */
export function keepStatusBarColor(): void {
  if (!/iPad|iPhone|iPod/.test(navigator.userAgent)) return;
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "visible") repaintStatusBar();
  });
}

export function repaintStatusBar(): void {
  // An open picture has a colour of its own.
  if (document.querySelector(".media-modal-container")) return;
  const theme = getTheme();
  const scheme = matchMedia("(prefers-color-scheme: dark)").matches ? "dark" : "light";
  const meta = document.querySelector<HTMLMetaElement>(
    theme === "auto"
      ? `meta[data-theme-setting=auto][media*=${scheme}]`
      : "meta[data-theme-setting=manual][name=theme-color]",
  );
  if (!meta) return;
  const { content, dataset } = meta;
  const ownColor = theme === "auto" ? dataset.content : content;
  const otherColor = {
    auto: dataset.contentTemp,
    light: dataset.themeLightColorTemp,
    dark: dataset.themeDarkColorTemp,
  };
  meta.content = otherColor[theme] ?? content;
  setTimeout(() => {
    meta.content = ownColor ?? content;
  }, REPAINT_MS);
}
