import { pinScrollPosition, raf, wait } from "../../../core/utils.ts";
import type { LoadMoreDetail } from "../../../ui/lists/infinite-scroll-container.ts";

/** So near to its end the list counts as being there. */
const END_DISTANCE_PX = 60;
const PIN_DURATION_MS = 1000;
/** Otherwise the offset that was just put back would ask for the next page at once. */
const RESUME_AFTER_MS = 100;
const RETRY_AFTER_MS = 5000;
const SETTLE_AFTER_MS = 150;
/** What ends under the bar with the field for the next message. */
const UNDER_INPUT =
  ".message-scroller, .message-scroller > .infinite-scroll-container, main > .chat-info-panel";

/** Keeps the newest message in view for a reader who stands at it, and the same messages for one who does not. */
export class MessageScrolling {
  wasAtBottom = true;
  readonly #root: HTMLElement;
  #boundScroller: HTMLElement | null = null;
  #inputHeight = "0px";
  #settleTimer: ReturnType<typeof setTimeout> | undefined;
  #stopPinning: (() => void) | null = null;
  /** Undefined until the list has been drawn once. */
  #newestMessageIds: string | undefined;
  #left: { scrollTop: number; wasAtBottom: boolean } | null = null;
  readonly #onScroll = () => {
    // A hidden page says that it stands at its end.
    if (this.getMessageScroller()?.clientHeight) this.wasAtBottom = this.isScrolledToBottom();
  };
  readonly #inputObserver = new ResizeObserver(([entry]) => {
    const heightPx = entry?.borderBoxSize[0]?.blockSize;
    if (heightPx) this.handleInputHeightChange(heightPx);
  });

  /** The keyboard of a phone takes its room from the list. */
  readonly #listObserver = new ResizeObserver(() => {
    if (this.wasAtBottom) this.scrollToBottom();
  });

  constructor(root: HTMLElement) {
    this.#root = root;
  }

  getMessageScroller(): HTMLElement | null {
    return this.#root.querySelector<HTMLElement>("main infinite-scroll-container");
  }

  isScrolledToBottom(): boolean {
    const scroller = this.getMessageScroller();
    if (!scroller) return true;
    return scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight <= END_DISTANCE_PX;
  }

  scrollToBottom(): void {
    const scroller = this.getMessageScroller();
    if (scroller && scroller.scrollHeight > scroller.clientHeight) scroller.scrollTop = scroller.scrollHeight;
  }

  /** Pictures and cards still grow for a moment after the list was drawn. */
  pinScrollToBottom({ durationMs = PIN_DURATION_MS }: { durationMs?: number } = {}): void {
    const scroller = this.getMessageScroller();
    if (!scroller) return;
    this.#stopPinning?.();
    this.#stopPinning = pinScrollPosition({
      scroller,
      durationMs,
      targetY: () => scroller.scrollHeight - scroller.clientHeight,
      shouldStop: (currentY, lastPinnedY) => lastPinnedY !== undefined && currentY < lastPinnedY - 1,
    });
  }

  /** A reader at the end of the list follows what comes. `onFirstDrawn` is called once the list stands at its end. */
  followNewest(messageIds: string, onFirstDrawn: () => void): void {
    const previousIds = this.#newestMessageIds;
    this.#newestMessageIds = messageIds;
    if (previousIds === undefined) {
      requestAnimationFrame(() => {
        this.pinScrollToBottom();
        onFirstDrawn();
      });
    } else if (messageIds !== previousIds && this.wasAtBottom) {
      requestAnimationFrame(() => this.scrollToBottom());
    }
  }

  /** For a list that may have been drawn anew. */
  attach(): void {
    this.#makeRoomForInput();
    const scroller = this.getMessageScroller();
    if (scroller === this.#boundScroller) return;
    this.#boundScroller?.removeEventListener("scroll", this.#onScroll);
    scroller?.addEventListener("scroll", this.#onScroll, { passive: true });
    this.#boundScroller = scroller;
    this.#listObserver.disconnect();
    if (scroller) this.#listObserver.observe(scroller);
    // Without a frame in which the oldest messages show.
    this.scrollToBottom();
  }

  /** Draws, and leaves what the reader sees in its place when older messages have come above it. */
  keepInView(draw: () => void, hasOlderMessages: boolean): void {
    const scroller = hasOlderMessages ? this.getMessageScroller() : null;
    const belowTopPx = scroller ? scroller.scrollHeight - scroller.scrollTop : 0;
    draw();
    if (scroller) scroller.scrollTop = scroller.scrollHeight - belowTopPx;
  }

  /**
   * Once drawn, messages out of sight keep their height and are left out of the browser's work. To tell it so costs a
   * moment itself, so it has to wait for a pause.
   */
  settle(): void {
    clearTimeout(this.#settleTimer);
    this.#settleTimer = setTimeout(() => {
      for (const child of this.getMessageScroller()?.firstElementChild?.children ?? []) {
        if (child.className === "message-chunk") child.setAttribute("data-settled", "");
      }
    }, SETTLE_AFTER_MS);
  }

  /** `load` tells whether it has succeeded. */
  async handleLoadMore({ detail }: CustomEvent<LoadMoreDetail>, load: () => Promise<boolean>): Promise<void> {
    const isAtEnd = this.isScrolledToBottom();
    const hasLoaded = await load();
    await raf();
    await raf();
    if (hasLoaded && isAtEnd) this.pinScrollToBottom();
    await wait(hasLoaded ? RESUME_AFTER_MS : RETRY_AFTER_MS);
    detail.resume();
  }

  /** The bar lies over the end of the list and grows with the text, a reply or a card. */
  readonly watchInputArea = (inputArea: Element | undefined): void => {
    this.#inputObserver.disconnect();
    if (inputArea) this.#inputObserver.observe(inputArea);
  };

  handleInputHeightChange(heightPx: number): void {
    const { wasAtBottom } = this;
    this.#inputHeight = `${heightPx}px`;
    this.#makeRoomForInput();
    if (wasAtBottom) this.scrollToBottom();
  }

  /** Each is told by itself: in Safari elements that inherit such a property don't hear of its changes. */
  #makeRoomForInput(): void {
    for (const element of this.#root.querySelectorAll<HTMLElement>(UNDER_INPUT))
      element.style.setProperty("--input-bar-height", this.#inputHeight);
  }

  /** Some browsers forget the offset of an inner scroller while its page is hidden. */
  store(): void {
    const scroller = this.getMessageScroller();
    this.#left = scroller && { scrollTop: scroller.scrollTop, wasAtBottom: this.wasAtBottom };
  }
  restore(): void {
    const scroller = this.getMessageScroller();
    if (!scroller || !this.#left) return;
    scroller.scrollTop = this.#left.scrollTop;
    this.wasAtBottom = this.#left.wasAtBottom;
  }
}
