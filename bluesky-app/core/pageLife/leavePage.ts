import { afterLockedWork } from "../utils.ts";
import { leaveUncounted } from "./distressReloads.ts";

/** Sends the browser elsewhere. Never completes, so that nothing of the page that is being left goes on. */
export function leaveTo(url: string): Promise<never> {
  afterLockedWork(() => {
    leaveUncounted();
    window.location.href = url;
  });
  return new Promise(() => {});
}

let isAskingWanted = true;
// Browsers call a window's listeners in the order in which they came, so this one has to be there before all that ask.
globalThis.window?.addEventListener("beforeunload", (event) => {
  if (!isAskingWanted) event.stopImmediatePropagation();
});

/** For a page of which all that is unsent comes back: the browser doesn't ask when it is left next. */
export function skipQuestion(): void {
  isAskingWanted = false;
  // "Back" can bring this very page again.
  const onReturn = () => {
    isAskingWanted = true;
  };
  window.addEventListener("pageshow", onReturn, { once: true });
}

/** For a page that has nothing (more) to show: "Back" leads to the one before it, not here again. */
export function redirectTo(url: string): Promise<never> {
  afterLockedWork(() => void redirectAtOnce(url));
  return new Promise(() => {});
}

/** The same from within work under a lock, which would wait for its own end. */
export function redirectAtOnce(url: string): Promise<never> {
  leaveUncounted();
  window.location.replace(url);
  return new Promise(() => {});
}

export function reloadPage(): Promise<never> {
  afterLockedWork(() => {
    leaveUncounted();
    window.location.reload();
  });
  return new Promise(() => {});
}
