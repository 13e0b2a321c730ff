import { prefersReducedMotion } from "../utils.ts";
import { scrollLocks } from "./scrollLocks.ts";

const EXIT_MOTION_LIMIT_MS = 400;

function hasExitMotion(dialog: HTMLDialogElement): boolean {
  if (typeof dialog.getAnimations !== "function") return false;
  const { animationDuration, transitionDuration } = getComputedStyle(dialog);
  return `${animationDuration},${transitionDuration}`
    .split(",")
    .some((duration) => Number.parseFloat(duration) > 0);
}

function waitForExitMotion(dialog: HTMLDialogElement): Promise<void> {
  return new Promise((resolve) => {
    const listeners = new AbortController();
    const finish = () => {
      clearTimeout(timer);
      listeners.abort();
      resolve();
    };
    const timer = setTimeout(finish, EXIT_MOTION_LIMIT_MS);
    const onEnd = (event: AnimationEvent | TransitionEvent) => {
      // The backdrop reports its own fade on the dialog.
      if (event.target === dialog && !event.pseudoElement) finish();
    };
    dialog.addEventListener("animationend", onEnd, { signal: listeners.signal });
    dialog.addEventListener("transitionend", onEnd, { signal: listeners.signal });
  });
}

/** Closes a dialog through the exit motion that the style sheet gives to `data-closing`, if it has one. */
export async function closeWithAnimation(dialog: HTMLDialogElement): Promise<void> {
  if (!dialog.open || dialog.dataset.closing !== undefined) return;
  dialog.dataset.closing = "";
  dialog.inert = true;
  if (!prefersReducedMotion() && hasExitMotion(dialog)) await waitForExitMotion(dialog);
  if (dialog.open) dialog.close();
  delete dialog.dataset.closing;
  dialog.inert = false;
}

/**
 * Whether somebody clicked beside the dialog, on whose own listener this is asked. The second click of a double
 * click isn't meant for a dialog that the first one has opened.
 */
export const isBackdropClick = (event: MouseEvent): boolean =>
  event.target === event.currentTarget && event.detail < 2;

/** Whether this happened beside the sheet, and not between the things on it, where a sheet is its own target too. */
export function isBesideSheet({ target, clientX, clientY }: MouseEvent, sheet: HTMLElement): boolean {
  const { left, right, top, bottom } = sheet.getBoundingClientRect();
  return target === sheet && (clientX < left || clientX > right || clientY < top || clientY > bottom);
}

function isTextField(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLInputElement ||
    target instanceof HTMLTextAreaElement ||
    (target instanceof HTMLElement && target.getAttribute("contenteditable") === "true")
  );
}

/**
 * On iOS the keyboard's done key can leave the dialog's scroll area out of place, so that its buttons take no taps;
 * this puts it back whenever a text field loses focus.
 */
export function resetScrollOnBlur(
  dialog: HTMLDialogElement,
  scrollArea: HTMLElement | null | undefined,
): void {
  let isPressed = false;
  dialog.addEventListener(
    "mousedown",
    () => {
      isPressed = true;
      const press = new AbortController();
      const onRelease = () => {
        isPressed = false;
        // The window would keep the dialog otherwise.
        press.abort();
      };
      const options = { capture: true, signal: press.signal };
      window.addEventListener("mouseup", onRelease, options);
      window.addEventListener("dragend", onRelease, options);
    },
    { capture: true },
  );
  dialog.addEventListener(
    "blur",
    (event) => {
      // A press that takes the focus would otherwise miss: what it aims at moves away before the click.
      if (isPressed || !isTextField(event.target)) return;
      if (scrollArea) scrollArea.scrollTop = 0;
      // A page that has come behind the dialog stands where its reader left it.
      if (scrollLocks.isHolding) window.scrollTo(0, 0);
    },
    { capture: true },
  );
}
