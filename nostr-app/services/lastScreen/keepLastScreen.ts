import { findBrowserStorage } from "../settings/deviceStore.ts";
import { parseJson } from "../settings/formats.ts";
import { describeSettings, LAST_SCREEN_KEY, type LastScreen, SETTINGS } from "./showLastScreen.ts";

type Owner = Pick<LastScreen, "pubkey" | "muteListId">;

/** What waits or holds for a moment only, comes some time after the notes, or lies beside the page. */
const MOMENTARY =
  "[hidden], [data-radix-popper-content-wrapper], .loading-bar, .new-notes, .translate-button, .layout-audio, .bottom-bar-audio";
const PLAYERS = "video, audio, iframe, canvas";
/** Characters. Those of drawn avatars have 4,200; what is longer would fill the device's small store. */
const LONGEST_PICTURE_ADDRESS = 5000;

const storage = findBrowserStorage();

/** Another tab has changed what this one shows, or knows that it must not be kept. */
let isOutdated = false;
globalThis.window?.addEventListener("storage", ({ key, newValue }) => {
  const isForgotten = key === LAST_SCREEN_KEY && !newValue?.startsWith("{");
  if (key === null || isForgotten || SETTINGS.some((name) => name === key)) isOutdated = true;
});

/** On a full device nothing stays: an older screen would take the room from settings. */
function store(text: string): void {
  try {
    storage?.setItem(LAST_SCREEN_KEY, text);
  } catch {
    storage?.removeItem(LAST_SCREEN_KEY);
  }
}

/** The time tells other tabs of it, also when nothing was kept. */
export const forgetLastScreen = (): void => store(String(Date.now()));

/** Forgets the screen of another account, and one from before the user has muted or unmuted somebody. */
export function forgetOthersScreen({ pubkey, muteListId }: Owner): void {
  const kept: Partial<LastScreen> = Object(parseJson(storage?.getItem(LAST_SCREEN_KEY) ?? null));
  if (!kept.markup) return;
  if (kept.pubkey !== pubkey || (muteListId && kept.muteListId !== muteListId)) forgetLastScreen();
}

/** A media query for a window of this size, with text of this size, in this light. */
function describeWindow(): string {
  const textSize = Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
  const width = window.innerWidth / textSize;
  const light = matchMedia("(prefers-color-scheme: dark)").matches ? "dark" : "light";
  return [
    `(width: ${window.innerWidth}px)`,
    `(min-width: ${width - 0.01}rem)`,
    `(max-width: ${width + 0.01}rem)`,
    `(prefers-color-scheme: ${light})`,
  ].join(" and ");
}

/** The layout with what is in view, less all that would be wrong later. */
function copyLayout(layout: Element): DocumentFragment {
  const copy = document.createDocumentFragment();
  copy.append(layout.cloneNode(true));
  // What loads comes into its place.
  const sized = `.list-entry, img, ${PLAYERS}`;
  const boxes = Array.from(layout.querySelectorAll(sized), (element) => element.getBoundingClientRect());
  for (const [index, element] of copy.querySelectorAll<HTMLElement>(sized).entries()) {
    const { top = 0, width = 0, height = 0 } = boxes[index] ?? {};
    const isOutOfView = height === 0 || top > window.innerHeight;
    if (isOutOfView && element.matches(".list-entry")) element.remove();
    else Object.assign(element.style, { width: `${width}px`, height: `${height}px` });
  }
  for (const player of copy.querySelectorAll<HTMLElement>(PLAYERS)) {
    const box = document.createElement("div");
    box.className = player.className;
    box.style.cssText = player.style.cssText;
    player.replaceWith(box);
  }
  for (const element of copy.querySelectorAll(MOMENTARY)) element.remove();
  for (const dot of copy.querySelectorAll(".unread-dot")) dot.removeAttribute("data-shown");
  for (const element of copy.querySelectorAll<HTMLElement>("[data-live]")) {
    element.style.visibility = "hidden";
  }
  for (const picture of copy.querySelectorAll("img")) {
    if (picture.src.length <= LONGEST_PICTURE_ADDRESS) continue;
    picture.removeAttribute("src");
    // Browsers draw a broken picture there.
    picture.style.visibility = "hidden";
  }
  return copy;
}

/** Keeps the home screen as it stands. It must be at its top, with nothing open above it. */
export function keepLastScreen(owner: Owner): void {
  const layout = document.querySelector(".layout");
  if (!layout || !storage || isOutdated) return;
  const page = document.createElement("div");
  const { className, dir, lang, style } = document.documentElement;
  Object.assign(page, { className: `theme ${className}`, dir, lang });
  for (const name of style) {
    if (name.startsWith("--") && name !== "--vh") page.style.setProperty(name, style.getPropertyValue(name));
  }
  page.append(copyLayout(layout));
  const screen: LastScreen = {
    ...owner,
    settings: describeSettings(),
    media: describeWindow(),
    markup: page.outerHTML,
  };
  store(JSON.stringify(screen));
}
