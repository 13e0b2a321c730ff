type Listener = (entry: IntersectionObserverEntry) => void;

interface Watcher {
  observer: IntersectionObserver;
  listeners: WeakMap<Element, Listener>;
}

const watchers = new WeakMap<Element, Watcher>();

/** Tells whenever the element comes within two screens of the view of a column, or leaves it. One observer a column. */
export function watchNearness(element: Element, root: Element, listener: Listener): () => void {
  const known = watchers.get(root);
  const listeners = known?.listeners ?? new WeakMap<Element, Listener>();
  const observer =
    known?.observer ??
    new IntersectionObserver(
      (entries) => {
        for (const entry of entries) listeners.get(entry.target)?.(entry);
      },
      { root, rootMargin: "200% 0px" },
    );
  if (!known) watchers.set(root, { observer, listeners });
  listeners.set(element, listener);
  observer.observe(element);
  return () => {
    observer.unobserve(element);
    listeners.delete(element);
  };
}
