import { getLostAddress } from "../utils/images.ts";

const TRY_AGAIN_MS = 10_000;
/** While the browser says that it is online, what can't be loaded may be gone for good. */
const MAX_TRIES = 3;

/** The client's own drawings; as long as they are held, they show without a network, too. */
const STAND_INS = ["avatar", "feed-avatar", "list-avatar", "labeler-avatar"];
const standIns: HTMLImageElement[] = [];

type Medium = HTMLImageElement | HTMLVideoElement;

/** Players that are given their pieces, and what never came over the network, are not meant. */
const isFromNetwork = (address: string): boolean => /^https?:/.test(address);

function getMedium(target: EventTarget | null): Medium | null {
  const medium = target instanceof HTMLSourceElement ? target.parentElement : target;
  if (medium instanceof HTMLImageElement) return isFromNetwork(medium.src) ? medium : null;
  return medium instanceof HTMLVideoElement && isFromNetwork(medium.currentSrc) ? medium : null;
}

function loadAgain(medium: Medium): void {
  if (medium instanceof HTMLImageElement) {
    const address = getLostAddress(medium);
    if (address) medium.src = address;
    return;
  }
  const { currentTime, paused } = medium;
  medium.load();
  medium.currentTime = currentTime;
  if (paused) return;
  medium.play().catch(() => {
    // The platform may not allow it.
  });
}

/** Pictures and films that could not be loaded are asked for again when the network is back, else after a while. */
export function watchForLostMedia(): void {
  for (const name of STAND_INS) {
    const image = new Image();
    image.src = `/img/${name}-fallback.svg`;
    standIns.push(image);
  }
  const lost = new Set<Medium>();
  const tries = new WeakMap<Medium, number>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const askAgain = () => {
    clearTimeout(timer);
    timer = undefined;
    const media = [...lost];
    lost.clear();
    for (const medium of media) loadAgain(medium);
  };
  const add = (medium: Medium) => {
    if (!navigator.onLine) {
      lost.add(medium);
      return;
    }
    const count = (tries.get(medium) ?? 0) + 1;
    if (count > MAX_TRIES) return;
    tries.set(medium, count);
    lost.add(medium);
    timer ??= setTimeout(askAgain, TRY_AGAIN_MS);
  };
  const onError = ({ target }: Event) => {
    const medium = getMedium(target);
    if (medium) add(medium);
  };
  document.addEventListener("error", onError, { capture: true });
  window.addEventListener("online", askAgain);
  // Safari breaks off pictures that are on their way when a page is left, and tells nobody.
  window.addEventListener("pageshow", ({ persisted }) => {
    if (persisted) for (const image of document.images) if (isFromNetwork(image.src)) loadAgain(image);
  });
  for (const image of document.images) if (isFromNetwork(image.src) && getLostAddress(image)) add(image);
  // They failed before this code came, perhaps long ago.
  if (navigator.onLine) askAgain();
}
