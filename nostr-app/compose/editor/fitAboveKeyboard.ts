/** A ref for what stands in a drawer: keeps the drawer in the part of the page that an on-screen keyboard leaves free. */
export function fitAboveKeyboard(content: Element | null): (() => void) | undefined {
  const drawer = content?.closest<HTMLElement>(".drawer");
  const viewport = window.visualViewport;
  if (!drawer || !viewport) return;
  // On the drawer itself: for a change further up the browser would look at the whole page again.
  const { style } = drawer;
  const update = () => {
    const { scale, offsetTop, height } = viewport;
    // Somebody who has enlarged the page moves about in it, and the drawer stays where it is.
    style.setProperty("--visible-top", `${scale > 1 ? 0 : offsetTop}px`);
    style.setProperty("--visible-height", `${height * scale}px`);
  };
  update();
  viewport.addEventListener("resize", update);
  viewport.addEventListener("scroll", update);
  return () => {
    viewport.removeEventListener("resize", update);
    viewport.removeEventListener("scroll", update);
  };
}
