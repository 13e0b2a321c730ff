declare global {
  /** Whether nobody has touched the page for a while; work that can wait is done then. */
  var __IDLE__: boolean;
}

const REST_MS = 3000;
const SIGNS_OF_LIFE = [
  "mousemove",
  "mousedown",
  "resize",
  "keydown",
  "touchstart",
  "pointerdown",
  "pointermove",
  "wheel",
];

globalThis.__IDLE__ = true;

/** Keeps `__IDLE__` true to life while the page is open. */
export function watchIdle(): void {
  let rest: ReturnType<typeof setTimeout>;
  const setIdle = () => {
    globalThis.__IDLE__ = true;
  };
  const setBusy = () => {
    globalThis.__IDLE__ = false;
    clearTimeout(rest);
    rest = setTimeout(setIdle, REST_MS);
  };
  for (const sign of SIGNS_OF_LIFE) addEventListener(sign, setBusy, { passive: true, capture: true });
  addEventListener("blur", setIdle);
  document.documentElement.addEventListener("mouseleave", setIdle);
}
