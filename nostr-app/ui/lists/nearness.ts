/** So far beyond the view, in screens, an entry keeps its content. */
const MARGIN = "200% 0px";

type Listener = (entry: IntersectionObserverEntry) => void;

const listeners = new WeakMap<Element, Listener>();
let observer: IntersectionObserver | undefined;

/** Tells whenever the element comes near the view or leaves it. One observer serves all lists. */
export function watchNearness(element: Element, listener: Listener): () => void {
  const options = { rootMargin: MARGIN, scrollMargin: MARGIN };
  observer ??= new IntersectionObserver((entries) => {
    for (const entry of entries) listeners.get(entry.target)?.(entry);
  }, options);
  const current = observer;
  listeners.set(element, listener);
  current.observe(element);
  return () => {
    current.unobserve(element);
    listeners.delete(element);
  };
}
