import { useEffect } from "react";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { isPageEnlarged } from "../../services/util/viewport.ts";

const START_DISTANCE_PX = 8;
const MIN_CLOSE_DISTANCE_PX = 80;
const CLOSE_SHARE = 0.25;
const FLICK_SPEED_PX_PER_MS = 0.6;
const SPRING_BACK = "transform 200ms cubic-bezier(0.32, 0.72, 0, 1)";

interface Swipe {
  startY: number;
  lastY: number;
  lastTimeMs: number;
  speed: number;
  isDragging: boolean;
  scroller: Element | undefined;
}

/** The nearest scrolling element around the touched one, which can be the panel itself. */
function findScroller(touched: Element, panel: Element): Element | undefined {
  for (let element: Element | null = touched; element; element = element.parentElement) {
    const canScroll = element.scrollHeight > element.clientHeight;
    if (canScroll && /^(auto|scroll)$/.test(getComputedStyle(element).overflowY)) return element;
    if (element === panel) break;
  }
  return undefined;
}

interface SwipeToCloseOptions {
  contentEl: HTMLElement | null;
  enabled: boolean;
  onClose: () => void;
}

/**
 * Lets a finger pull a bottom panel down to close it. What is marked "data-drawer-swipe-lock" never begins a swipe. The
 * panel is moved directly, without a drawing of components for each touch.
 */
export function useSwipeToClose({ contentEl, enabled, onClose }: SwipeToCloseOptions): void {
  const getOnClose = useLatest(onClose);

  useEffect(() => {
    if (!enabled || !contentEl) return;
    const { style } = contentEl;
    let swipe: Swipe | undefined;

    function springBack() {
      style.transition = SPRING_BACK;
      style.transform = "";
    }

    function handleStart(event: TouchEvent) {
      const { target, touches } = event;
      const touch = touches[0];
      if (swipe?.isDragging) springBack();
      swipe = undefined;
      const isLocked =
        isPageEnlarged() ||
        (target instanceof Element && target.closest("[data-drawer-swipe-lock]") !== null);
      if (!(target instanceof Element) || isLocked || !touch || touches.length !== 1 || !contentEl) return;
      swipe = {
        startY: touch.clientY,
        lastY: touch.clientY,
        lastTimeMs: event.timeStamp,
        speed: 0,
        isDragging: false,
        scroller: findScroller(target, contentEl),
      };
    }

    function handleMove(event: TouchEvent) {
      const touch = event.touches[0];
      if (!swipe || !touch || event.touches.length !== 1) return;
      const distance = touch.clientY - swipe.startY;
      if (!swipe.isDragging) {
        if (distance <= START_DISTANCE_PX || (swipe.scroller && swipe.scroller.scrollTop > 0)) return;
        swipe.isDragging = true;
        style.transition = "none";
      }
      if (event.cancelable) event.preventDefault();
      style.transform = `translateY(${distance}px)`;
      const elapsedMs = event.timeStamp - swipe.lastTimeMs;
      if (elapsedMs > 0) swipe.speed = (touch.clientY - swipe.lastY) / elapsedMs;
      swipe.lastY = touch.clientY;
      swipe.lastTimeMs = event.timeStamp;
    }

    function handleEnd(event: TouchEvent) {
      const ended = swipe;
      swipe = undefined;
      if (!ended?.isDragging || !contentEl) return;
      const touch = event.changedTouches[0];
      const distance = touch ? touch.clientY - ended.startY : 0;
      const enough = Math.max(contentEl.offsetHeight * CLOSE_SHARE, MIN_CLOSE_DISTANCE_PX);
      // The panel slides out by another property, so both movements add up to one.
      springBack();
      if (distance > enough || ended.speed > FLICK_SPEED_PX_PER_MS) getOnClose()();
    }

    function handleCancel() {
      if (swipe?.isDragging) springBack();
      swipe = undefined;
    }

    contentEl.addEventListener("touchstart", handleStart, { passive: true });
    contentEl.addEventListener("touchmove", handleMove, { passive: false });
    contentEl.addEventListener("touchend", handleEnd, { passive: true });
    contentEl.addEventListener("touchcancel", handleCancel, { passive: true });
    return () => {
      contentEl.removeEventListener("touchstart", handleStart);
      contentEl.removeEventListener("touchmove", handleMove);
      contentEl.removeEventListener("touchend", handleEnd);
      contentEl.removeEventListener("touchcancel", handleCancel);
    };
  }, [contentEl, enabled, getOnClose]);
}
