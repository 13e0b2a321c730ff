const isInstalled = () =>
  matchMedia("(display-mode: standalone), (display-mode: window-controls-overlay)").matches ||
  ("standalone" in navigator && navigator.standalone === true);

/** An installed app doesn't zoom by a double tap. */
export function applyStandaloneViewport(): void {
  const meta = document.querySelector<HTMLMetaElement>("meta[name=viewport]");
  if (!meta || !isInstalled() || meta.content.includes("user-scalable=no")) return;
  meta.content += ", user-scalable=no";
}

export function setupStandaloneViewport(): void {
  if (document.readyState === "loading") addEventListener("DOMContentLoaded", applyStandaloneViewport);
  else applyStandaloneViewport();
}
