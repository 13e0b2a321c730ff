/** What lies above this line of the window is under the bars and counts as out of view. */
export const TOP_INSET = 48;

export interface ViewWatch extends IntersectionObserverInit {
  trackVisibility?: boolean;
  /** Milliseconds between two reports */
  delay?: number;
}

/** Reports whether an element is in view, until it has been or the returned function is called. */
export function watchView(
  element: Element,
  report: (isInView: boolean, entry: IntersectionObserverEntry) => void,
  options: ViewWatch = {},
): () => void {
  const observer = new IntersectionObserver(
    (entries) => {
      const entry = entries.at(-1);
      if (!entry) return;
      if (entry.isIntersecting) observer.disconnect();
      report(entry.isIntersecting, entry);
    },
    { rootMargin: `-${TOP_INSET}px 0px 0px`, ...options },
  );
  observer.observe(element);
  return () => observer.disconnect();
}
