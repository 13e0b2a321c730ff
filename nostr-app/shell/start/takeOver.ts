import { CONTROLS, type Cover } from "../../services/lastScreen/showLastScreen.ts";
import { afterFirstNotes } from "../../services/util/firstNotes.ts";
import { isElementInViewport } from "../../services/util/viewport.ts";
import { pressBelatedly } from "../../ui/controls/foreignPresses.ts";
import "./takeOver.css";

/** So long after the first notes the client may still draw what was in view, or pressed. */
const LONGEST_COVER_MS = 2000;

/** What the client shows when it has no notes to show. */
const OTHER_SCREENS = ".welcome, .error-page, .start-failure";
/** What a stranger's server has yet to say of a name may take seconds, and moves nothing. */
const UNFINISHED = "[data-pending]:not(.nip05 *), .skeleton:not(.nip05-skeleton)";

const awaitFrame = () => new Promise(requestAnimationFrame);

/**
 * Takes the last screen out of everybody's reach: for all but the eye there is the client alone from here on. To be
 * called right before the first drawing.
 */
export function hideLastScreen(): void {
  const { host, shadow } = globalThis.lastScreen ?? {};
  if (!host || !shadow) return;
  const area = host.querySelector(".page-area");
  const top = area?.scrollTop ?? 0;
  // The page's own styles don't reach there.
  if (shadow.querySelector("link")?.sheet) shadow.append(...host.childNodes);
  else host.remove();
  if (area) area.scrollTop = top;
}

const findNotes = (parent: ParentNode) => [...parent.querySelectorAll<HTMLElement>(".note-card[data-note]")];

/** Notes of the last screen that are in view, each with the client's own card. */
function pairNotes(shadow: ShadowRoot): [HTMLElement, HTMLElement | undefined][] {
  const own = new Map(findNotes(document).map((card) => [card.dataset.note, card]));
  return findNotes(shadow)
    .filter(isElementInViewport)
    .map((card) => [card, own.get(card.dataset.note)]);
}

/** Whether all that was in view is there again as it was, so that nothing jumps. */
const isDrawn = (shadow: ShadowRoot) =>
  pairNotes(shadow).every(([{ offsetHeight }, own]) => own?.offsetHeight === offsetHeight) &&
  ![...document.querySelectorAll(UNFINISHED)].some(isElementInViewport);

/** The same text for the same control of the same note, whenever it was drawn: pictures come later than their names. */
function describeControl(control: Element): string {
  const note = control.closest("[data-note]")?.getAttribute("data-note");
  const [href, title, label] = ["href", "title", "aria-label"].map((name) => control.getAttribute(name));
  const picture = control.querySelector("img")?.getAttribute("src");
  const isCard = control.matches("[data-clickable-card]");
  return JSON.stringify([
    note,
    control.tagName,
    isCard || href || title || label || picture || control.textContent,
  ]);
}

/** The client's own control in place of a pressed one; none when its note or what it did is no longer there. */
function findControl({ pressed }: Cover): Element | undefined {
  if (!pressed) return undefined;
  const description = describeControl(pressed);
  const findAlike = (parent: ParentNode | null) =>
    [...(parent?.querySelectorAll(CONTROLS) ?? [])].filter((each) => describeControl(each) === description);
  // Two pictures of a note may have the same name.
  return findAlike(document)[findAlike(pressed.closest(".theme")).indexOf(pressed)];
}

function press(control: Element): void {
  const options = { bubbles: true, cancelable: true, composed: true, isPrimary: true, detail: 1 };
  control.dispatchEvent(new PointerEvent("pointerdown", options));
  control.dispatchEvent(new PointerEvent("pointerup", options));
  control.dispatchEvent(new PointerEvent("click", options));
}

/** Whoever has scrolled goes on reading where he is. */
function keepPlace(shadow: ShadowRoot): void {
  const areas = [document.documentElement, ...shadow.querySelectorAll(".page-area")];
  const [last, own] = pairNotes(shadow).find(([, card]) => card) ?? [];
  if (!last || !own || areas.every(({ scrollTop }) => scrollTop <= 0)) return;
  const area = own.closest("[data-scrolls]") ?? document.documentElement;
  area.scrollTop += own.getBoundingClientRect().top - last.getBoundingClientRect().top;
}

/** Puts the client in the place of the last screen as soon as it shows the same. */
export async function takeOver(): Promise<void> {
  const cover = globalThis.lastScreen;
  if (!cover) return;
  const begin = performance.now();
  let notesAt = Number.POSITIVE_INFINITY;
  void afterFirstNotes().then(() => {
    notesAt = performance.now();
  });
  let hasKey = false;
  const handleKey = () => {
    hasKey = true;
  };
  window.addEventListener("keydown", handleKey, { once: true });
  // On a slow device the first notes take long. Those of the last screen stay until then, and so does what was pressed.
  const isReady = () => {
    const now = performance.now();
    if (cover.pressed && findControl(cover)) return true;
    if (now >= notesAt + LONGEST_COVER_MS) return true;
    if (hasKey) return now >= Math.min(notesAt, begin + LONGEST_COVER_MS);
    return now >= notesAt && !cover.pressed && isDrawn(cover.shadow);
  };
  const isElsewhere = () => location.pathname !== "/" || document.querySelector(OTHER_SCREENS) !== null;
  while (cover.host.isConnected && !isElsewhere() && !isReady()) await awaitFrame();

  window.removeEventListener("keydown", handleKey);
  keepPlace(cover.shadow);
  const control = findControl(cover);
  cover.host.remove();
  globalThis.lastScreen = undefined;
  if (control) pressBelatedly(() => press(control));
}
