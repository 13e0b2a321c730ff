/** Back can bring a page again as it was left. Safari then begins at its top, since pages here keep their place themselves. */
export function resumePlace(): void {
  let top = 0;
  window.addEventListener("pagehide", () => {
    top = window.scrollY;
  });
  window.addEventListener("pageshow", ({ persisted }) => {
    if (persisted) window.scrollTo({ top, behavior: "instant" });
  });
}
