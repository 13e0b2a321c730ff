/*
 * Decides when the profile card shows and when it goes, as a small state machine kept in signals.
 * A hover observer reports targets entered and left; these reports, the pointer events of the card
 * itself and a single timer change the view state. An effect turns the state, the target, the did
 * and the loaded card class into an open or a closed card. Nothing happens before install, and
 * after dispose it can be installed again.
 */
import { effect, Signal, untrack } from "../../core/signals.ts";
import { addFromModule, noop } from "../../core/utils.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { InteractionHandlers } from "../../interactionHandlers/interactionHandlers.ts";
import { HoverObserver } from "./hoverObserver.ts";
import type { ProfileHoverCard } from "./profile-hover-card.ts";

const SHOW_DELAY = 500;
const HIDE_DELAY = 150;
const HOVER_ELEMENT_SELECTOR = "[data-hover-did]";

/**
 * Entering a target leads from "hidden" to "might-show", and 500 ms later to "showing". Leaving
 * leads to "might-hide", and from there to "hidden" after 150 ms or back to "showing" if the
 * pointer returns. The card is open in "showing" and "might-hide".
 */
type ViewState = "hidden" | "might-show" | "showing" | "might-hide";
type HoverCardClass = typeof ProfileHoverCard;

/** Shows a small profile beside a name or avatar on which the pointer rests. */
export class ProfileHoverCardService {
  readonly #dataLayer: DataLayer;
  readonly #interactionHandlers: InteractionHandlers;
  readonly #$viewState = new Signal.State<ViewState>("hidden");
  readonly #$target = new Signal.State<HTMLElement | null>(null);
  readonly #$did = new Signal.State<string | null>(null);
  /** The card's code is fetched when the pointer first rests on somebody. */
  readonly #$cardClass = new Signal.State<HoverCardClass | null>(null);
  /**
   * One timer serves both delays, since no state waits for more than one.
   */
  #timer: ReturnType<typeof setTimeout> | undefined;
  #card: ProfileHoverCard | null = null;
  #root: HTMLElement | null = null;
  #observer: HoverObserver | null = null;
  #listeners = new AbortController();
  #stopDrawing: () => void = noop;

  constructor(dataLayer: DataLayer, interactionHandlers: InteractionHandlers) {
    this.#dataLayer = dataLayer;
    this.#interactionHandlers = interactionHandlers;
  }

  /**
   * While installed, a further call does nothing, even with another root.
   */
  install(root: HTMLElement): void {
    if (this.#root) return;
    this.#root = root;
    this.#observer = new HoverObserver(root, {
      selector: HOVER_ELEMENT_SELECTOR,
      ignore: (element) => element.closest("dialog, [popover]") !== null,
      onEnter: (element) => this.#onEnterTarget(element),
      onLeave: () => this.#onLeaveTarget(),
    });
    this.#listeners = new AbortController();
    const { signal } = this.#listeners;
    root.addEventListener(
      "mouseup",
      ({ target }) => {
        // Pressing a name also ends a delay that is still running, so that its card doesn't pop up
        // after the click.
        if (target instanceof Element && target.closest(HOVER_ELEMENT_SELECTOR)) this.dismiss();
      },
      { signal },
    );
    window.addEventListener("page-transition", () => this.dismiss(), { signal });
    this.#stopDrawing = effect(() => this.#draw());
  }

  dispose(): void {
    if (!this.#root) return;
    this.#observer?.disconnect();
    this.#observer = null;
    this.#listeners.abort();
    // Hiding clears a timer that is still running, so none fires after the disposal. The effect
    // ends next, and the card is then taken out directly.
    this.#hide();
    this.#stopDrawing();
    this.#card?.remove();
    this.#card = null;
    this.#root = null;
  }

  dismiss(): void {
    this.#hide();
    this.#observer?.clear();
  }

  #hide(): void {
    this.#setViewState("hidden");
    this.#clearTarget();
  }

  #clearTarget(): void {
    this.#$target.set(null);
    this.#$did.set(null);
  }

  #getViewState(): ViewState {
    return untrack(() => this.#$viewState.get());
  }

  /**
   * Asking for the present state returns early and lets its timer run on instead of starting it
   * again. A real change clears the old timer first, so a delay can't act on a state that was
   * already left.
   */
  #setViewState(next: ViewState): void {
    if (next === this.#getViewState()) return;
    clearTimeout(this.#timer);
    this.#$viewState.set(next);
    if (next === "might-show") this.#timer = setTimeout(() => this.#setViewState("showing"), SHOW_DELAY);
    if (next === "might-hide") this.#timer = setTimeout(() => this.#hide(), HIDE_DELAY);
  }

  #onEnterTarget(element: HTMLElement): void {
    const did = element.dataset.hoverDid;
    if (!did) return;
    const previous = untrack(() => this.#$target.get());
    // A different element starts over even for the same account: going from an avatar to the name
    // beside it hides the card and waits another 500 ms.
    if (previous && previous !== element) this.#setViewState("hidden");
    this.#$target.set(element);
    // Coming back to the same target during "might-hide" fetches nothing again. Once hidden, the
    // did is null and the next entry asks anew.
    if (did !== untrack(() => this.#$did.get())) {
      this.#$did.set(did);
      this.#prefetch(did);
    }
    // Read only after the reset above, so that a change of target is found as "hidden" and begins
    // its own delay.
    const state = this.#getViewState();
    if (state === "hidden") this.#setViewState("might-show");
    if (state === "might-hide") this.#setViewState("showing");
  }

  /**
   * A card that shows gets 150 ms, in which the pointer can cross over to it. A target left before
   * its card showed is dropped at once, and a hide under way keeps its timer.
   */
  #onLeaveTarget(): void {
    const state = this.#getViewState();
    if (state === "showing") this.#setViewState("might-hide");
    else if (state !== "might-hide") this.#hide();
  }

  /**
   * Starts on entering, so that the 500 ms are already used for loading. If the module takes
   * longer, setting the class signal runs the draw again and the card opens then, provided that
   * the state is still "showing" or "might-hide".
   */
  #prefetch(did: string): void {
    // The card shows what is known until then.
    this.#dataLayer.declarative.ensureDetailedProfile(did).catch(noop);
    void addFromModule(
      () => import("./profile-hover-card.ts"),
      ({ ProfileHoverCard }) => this.#$cardClass.set(ProfileHoverCard),
    );
  }

  #draw(): void {
    // All four signals are read before the first return, so the effect follows each of them
    // whichever one keeps the card closed.
    const state = this.#$viewState.get();
    const target = this.#$target.get();
    const did = this.#$did.get();
    const Card = this.#$cardClass.get();
    if ((state !== "showing" && state !== "might-hide") || !target || !did || !Card) {
      this.#card?.close();
      return;
    }
    // The page may have been redrawn meanwhile; what is gone has no place to open the card at.
    if (!this.#root?.contains(target)) {
      this.dismiss();
      // Closes directly as well, without relying on a further run of this effect.
      this.#card?.close();
      return;
    }
    this.#card ??= this.#createCard(Card);
    this.#card.did = did;
    // The step from "showing" to "might-hide" and back also runs this, so open is called on an
    // open card too, with the target's place at that moment.
    this.#card.open(target.getBoundingClientRect());
  }

  #createCard(Card: HoverCardClass): ProfileHoverCard {
    const card = new Card();
    // Has to be set before the card is appended below, because connecting it starts an effect that
    // reads this plain field.
    card.dataLayer = this.#dataLayer;
    card.interactionHandlers = this.#interactionHandlers;
    card.addEventListener("pointerenter", () => {
      if (this.#getViewState() === "might-hide") this.#setViewState("showing");
    });
    card.addEventListener("pointerleave", () => {
      if (this.#getViewState() === "showing") this.#setViewState("might-hide");
    });
    card.addEventListener("mouseup", () => this.dismiss());
    document.body.append(card);
    return card;
  }
}
