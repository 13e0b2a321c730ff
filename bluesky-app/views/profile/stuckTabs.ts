import { ref } from "lit-html/directives/ref.js";

let watcher: IntersectionObserver | null = null;

/** Everything but its first pixel row can be seen while an element sticks to the top. */
function createWatcher(): IntersectionObserver {
  const options = { rootMargin: "-1px 0px 0px 0px", threshold: [0, 1] };
  return new IntersectionObserver((entries) => {
    for (const { target, boundingClientRect, isIntersecting } of entries) {
      target.classList.toggle("stuck", isIntersecting && boundingClientRect.top <= 0);
    }
  }, options);
}

/** Marks a sticky element with the class "stuck" while it stands at the top of the window. */
export function markWhenStuck() {
  let watched: Element | undefined;
  return ref((element) => {
    if (watched) watcher?.unobserve(watched);
    watched = element;
    if (!element) return;
    watcher ??= createWatcher();
    watcher.observe(element);
  });
}
