function updateViewportHeight(): void {
  document.documentElement.style.setProperty("--vh", `${window.innerHeight}px`);
}

/** Keeps the variable by which full-height areas are sized: the unit for it counts the browser's own bars in. */
export function followViewportHeight(): void {
  updateViewportHeight();
  window.addEventListener("resize", updateViewportHeight);
  window.addEventListener("orientationchange", updateViewportHeight);
}
