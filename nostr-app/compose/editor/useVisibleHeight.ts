import { useEffect } from "react";

/** Keeps the part of the page above an on-screen keyboard in `--visible-top` and `--visible-height`. */
export function useVisibleHeight(isEnabled: boolean): void {
  useEffect(() => {
    const viewport = window.visualViewport;
    if (!isEnabled || !viewport) return;
    const { style } = document.documentElement;
    const update = () => {
      style.setProperty("--visible-top", `${viewport.offsetTop}px`);
      style.setProperty("--visible-height", `${viewport.height}px`);
    };
    update();
    viewport.addEventListener("resize", update);
    viewport.addEventListener("scroll", update);
    return () => {
      viewport.removeEventListener("resize", update);
      viewport.removeEventListener("scroll", update);
      style.removeProperty("--visible-top");
      style.removeProperty("--visible-height");
    };
  }, [isEnabled]);
}
