import { ZirarazuruvPopupBlockedError, ZirarazuruvPopupClosedError } from "./custodyErrors.ts";

export const KEY_CUSTODY_POPUP_TIMEOUT = 300_000;
const CLOSE_CHECK_INTERVAL_MS = 300;
const [WIDTH, HEIGHT] = [600, 700];

/** Opens a window in the middle of this one. */
export function openPopup(url: string, name: string): Window {
  const left = Math.max(0, Math.round(window.screenX + (window.outerWidth - WIDTH) / 2));
  const top = Math.max(0, Math.round(window.screenY + (window.outerHeight - HEIGHT) / 2));
  const features = `popup=yes,width=${WIDTH},height=${HEIGHT},left=${left},top=${top}`;
  const popup = window.open(url, name, features);
  if (!popup) throw new ZirarazuruvPopupBlockedError();
  return popup;
}

/** What a page says to this one after its user has signed in there. */
export function authenticateInPopup<T>(
  url: string,
  name: string,
  extract: (message: unknown) => T | undefined,
): Promise<T> {
  return awaitPopupMessage(openPopup(url, name), new URL(url).origin, extract);
}

/**
 * The first message of the window in which `extract` finds something. Messages of other windows, and of other pages in
 * that window, don't count.
 */
export function awaitPopupMessage<T>(
  popup: Window,
  origin: string,
  extract: (message: unknown) => T | undefined,
): Promise<T> {
  return new Promise((resolve, reject) => {
    const ended = new AbortController();
    const end = () => {
      ended.abort();
      clearInterval(closeCheck);
      clearTimeout(timer);
    };
    const closeCheck = setInterval(() => {
      if (!popup.closed) return;
      end();
      reject(new ZirarazuruvPopupClosedError());
    }, CLOSE_CHECK_INTERVAL_MS);
    const timer = setTimeout(() => {
      end();
      popup.close();
      reject(new Error("Timed out waiting for the popup"));
    }, KEY_CUSTODY_POPUP_TIMEOUT);
    const handleMessage = ({ origin: sender, source, data }: MessageEvent<unknown>) => {
      if (sender !== origin || source !== popup) return;
      const value = extract(data);
      if (value === undefined) return;
      end();
      popup.close();
      resolve(value);
    };
    window.addEventListener("message", handleMessage, { signal: ended.signal });
  });
}
