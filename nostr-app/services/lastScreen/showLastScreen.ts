import type { StorageKey } from "../constants/storageKeys.ts";
import type { SignerType } from "../settings/account.ts";
import { readCurrentPointer, readStoredJson } from "../settings/readStoredJson.ts";

// This module stands in every page as a text, so that it brings little with it.
export const LAST_SCREEN_KEY = "lastScreen";

/** What decides how the home screen looks, as it stands on the device. */
export const SETTINGS: readonly (StorageKey | "language")[] = [
  "language",
  "themeSetting",
  "primaryColor",
  "enableSingleColumnLayout",
  "sidebarCollapse",
  "accountFeedInfoMap",
  "feedTabs",
  "showKinds",
  "showKindsMap",
  "mutedWords",
  "hideContentMentioningMutedUsers",
  "nsfwDisplayPolicy",
  "mediaAutoLoadPolicy",
  "profilePictureAutoLoadPolicy",
  "showLinkPreviews",
  "faviconUrlTemplate",
  "allowInsecureConnection",
];

/** The home screen of somebody's last visit. */
export interface LastScreen {
  pubkey: string;
  /** Of the account's list of mutes. */
  muteListId: string | undefined;
  settings: string;
  /** What holds for the window: to ask it for its size would take long so early. */
  media: string;
  markup: string;
}

/** The last screen while it covers the client, which is still to come. */
export interface Cover {
  host: HTMLElement;
  /** Has the styles, so that the page can move there. */
  shadow: ShadowRoot;
  /** The control that the user has pressed last. */
  pressed: Element | undefined;
}

declare global {
  var lastScreen: Cover | undefined;
}

/** Without a client that takes over the page shows what it has. A slow phone may need ten seconds for its code. */
const UNUSED_AFTER_MS = 30_000;

const FORBIDDEN = "script, style, link, meta, base, iframe, frame, object, embed, form, animate, set";
export const CONTROLS = "a, button, input, [role=button], [data-clickable-card]";
const FOCUSABLE = "a, button, input, textarea, select, summary, [tabindex]";

const findSheet = () => document.querySelector<HTMLLinkElement>('link[rel="stylesheet"]');

/** The same text as long as nothing has changed that decides how the home screen looks. */
export const describeSettings = (): string =>
  JSON.stringify([
    findSheet()?.href,
    navigator.language,
    // Some want pictures only where data costs nothing.
    navigator.connection?.type,
    ...SETTINGS.map((key) => localStorage.getItem(key)),
  ]);

/** It was drawn from checked content. Still nothing in it can run, lead elsewhere or take the focus. */
function parseMarkup(markup: string): DocumentFragment {
  const { content } = Object.assign(document.createElement("template"), { innerHTML: markup });
  for (const element of content.querySelectorAll(FORBIDDEN)) element.remove();
  for (const element of content.querySelectorAll("*")) {
    for (const name of element.getAttributeNames())
      if (/^(on|xlink:)/.test(name)) element.removeAttribute(name);
  }
  for (const element of content.querySelectorAll(FOCUSABLE)) element.setAttribute("tabindex", "-1");
  for (const link of content.querySelectorAll("a")) {
    if (!/^(https?:)?\//.test(link.getAttribute("href") ?? "")) link.removeAttribute("href");
  }
  return content;
}

function show(): void {
  const { pathname, search, hash } = window.location;
  // The desktop shell may ask for its password first.
  if (pathname !== "/" || search || hash || "corvaneDesktop" in window) return;
  const kept: Partial<LastScreen> = Object(readStoredJson(LAST_SCREEN_KEY));
  const { pubkey, signerType } = readCurrentPointer();
  if (!kept.markup || !kept.media || kept.pubkey !== pubkey) return;
  // Whose account opens with a password sees nothing before.
  if (signerType === ("ncryptsec" satisfies SignerType)) return;
  if (kept.settings !== describeSettings() || !matchMedia(kept.media).matches) return;

  const host = document.createElement("div");
  host.id = "last-screen";
  host.ariaHidden = "true";
  host.style.cssText =
    "position: absolute; inset: 0 0 auto; z-index: 40; min-height: 100vh; background: var(--air); --vh: 100dvh";
  const cover: Cover = { host, shadow: host.attachShadow({ mode: "closed" }), pressed: undefined };
  cover.shadow.append(findSheet()?.cloneNode() ?? "", document.createElement("slot"));
  host.append(parseMarkup(kept.markup));
  host.addEventListener("mousedown", (event) => event.preventDefault());
  cover.shadow.addEventListener("click", (event) => {
    // The browser itself opens a link in another tab.
    if (!(event instanceof MouseEvent) || event.ctrlKey || event.metaKey || event.shiftKey) return;
    event.preventDefault();
    const [target] = event.composedPath();
    cover.pressed?.removeAttribute("data-awaited");
    cover.pressed = (target instanceof Element && target.closest(CONTROLS)) || undefined;
    cover.pressed?.setAttribute("data-awaited", "");
  });
  globalThis.lastScreen = cover;
  document.body.prepend(host);
  setTimeout(() => host.remove(), UNUSED_AFTER_MS);
}

/**
 * Stands in the page's head: shows the home screen as it was, before any other code is there. In the body a script would
 * wait for the styles, and the browser would draw the empty page before.
 */
export function showLastScreen(): void {
  new MutationObserver((_changes, observer) => {
    if (!document.body) return;
    observer.disconnect();
    show();
  }).observe(document.documentElement, { childList: true });
}
