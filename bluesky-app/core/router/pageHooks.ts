import type { EventEmitter } from "../eventEmitter.ts";
import { announce } from "../page/announce.ts";
import { type EffectOptions, effect } from "../signals.ts";
import type { Layout } from "./layout.ts";

export interface PageShowDetail {
  /** The offset at which the page stood when it was last left. */
  scrollY: number;
  action: "restore" | "advance";
}

/** The document's own title, before any page has set one. */
const APP_TITLE = typeof document === "undefined" ? "" : document.title;

export function onPageShow(root: HTMLElement, handler: (detail: PageShowDetail) => unknown): void {
  root.addEventListener("page-show", (event) => {
    if (event instanceof CustomEvent) handler(event.detail);
  });
}

export function onPageHide(root: HTMLElement, handler: () => unknown): void {
  root.addEventListener("page-hide", () => handler());
}

/** Attaches at every showing of the page and detaches at every leaving. */
export function bindActive(root: HTMLElement, attach: () => void, detach: () => void): void {
  let isAttached = false;
  const stop = () => {
    if (isAttached) detach();
    isAttached = false;
  };
  onPageShow(root, () => {
    // A page that is shown while its first drawing still runs is shown once more at the end of it.
    stop();
    isAttached = true;
    attach();
  });
  onPageHide(root, stop);
}

/** Starts something at every showing of the page; what `start` gives back ends it when the page is left. */
export function whileActive(root: HTMLElement, start: () => () => unknown): void {
  let end: (() => unknown) | null = null;
  bindActive(
    root,
    () => {
      end = start();
    },
    () => {
      end?.();
      end = null;
    },
  );
}

/** An effect that lives only while the page is shown. */
export function pageEffect(root: HTMLElement, callback: () => unknown, options?: EffectOptions): void {
  whileActive(root, () => effect(callback, options));
}

/** Names the page in the window's title and, whenever that changes, aloud. */
export function bindPageTitle(
  root: HTMLElement,
  callback: () => string | null | undefined,
  options?: EffectOptions,
): void {
  const setTitle = () => {
    const title = callback();
    const fullTitle = title ? `${title} \u2014 ${APP_TITLE}` : APP_TITLE;
    if (document.title === fullTitle) return;
    document.title = fullTitle;
    if (title) announce(title);
  };
  pageEffect(root, setTitle, options);
  onPageHide(root, () => {
    document.title = APP_TITLE;
  });
}

/** What `off` and `on` need of an emitter, whatever its events carry. */
interface Emitter {
  on: unknown;
  off: unknown;
}
type Source = Emitter | EventTarget | Layout | null | undefined;

/** Listens to an emitter or an event target only while the page is shown. */
export function bindToPage<Data = never>(
  root: HTMLElement,
  source: Source,
  event: string,
  handler: (data: Data) => unknown,
): void {
  if (!source) return;
  if ("on" in source) {
    const emitter = source as unknown as EventEmitter;
    const listener = handler as (data: unknown) => unknown;
    bindActive(
      root,
      () => emitter.on(event, listener),
      () => emitter.off(event, listener),
    );
  } else {
    const listener = handler as unknown as (event: Event) => unknown;
    bindActive(
      root,
      () => source.addEventListener(event, listener),
      () => source.removeEventListener(event, listener),
    );
  }
}
