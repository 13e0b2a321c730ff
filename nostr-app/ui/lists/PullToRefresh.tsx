/*
 * Lets a finger pull a list down at its top to load it anew. Touch events feed a gesture object
 * that yields a distance; on release, usePull either snaps back or runs onRefresh, then snaps
 * back. The phase goes from idle through pulling, perhaps refreshing, and snapping to idle again,
 * and PullArea hands phase and distance to the styles as an attribute and custom properties.
 */
import { RefreshCw } from "lucide-react";
import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from "react";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { isMobile } from "../../services/util/device.ts";
import { isPageEnlarged } from "../../services/util/viewport.ts";
import {
  createPullGesture,
  PULL_ANIMATION_MS,
  PULL_MIN_REFRESH_MS,
  PULL_REFRESHING_OFFSET,
  PULL_TRIGGER_DISTANCE,
} from "./pullGesture.ts";
import "./PullToRefresh.css";

interface PullToRefreshProps {
  /**
   * May return a promise; the refreshing phase lasts until it settles.
   */
  onRefresh: () => unknown;
  /**
   * When this turns false during a pull, the next move ends the gesture without a refresh.
   */
  isPullable?: boolean;
  children: ReactNode;
}

interface Pull {
  phase: "idle" | "pulling" | "snapping" | "refreshing";
  /** How far the content is pulled down, in pixels. */
  distance: number;
}

const AT_REST: Pull = { phase: "idle", distance: 0 };

/** On a phone or tablet the list is loaded anew when it is pulled down at its top. */
export function PullToRefresh({ children, ...props }: PullToRefreshProps) {
  // Decided once per mount. A change between the two forms would mount the children anew and lose
  // their state.
  const [isTouched] = useState(isMobile);
  return isTouched ? <PullArea {...props}>{children}</PullArea> : children;
}

function PullArea({ onRefresh, isPullable = true, children }: PullToRefreshProps) {
  const area = useRef<HTMLDivElement>(null);
  const { phase, distance } = usePull(area, { onRefresh, isPullable });
  const progress = Math.min(1, distance / PULL_TRIGGER_DISTANCE);
  // Halfway to the trigger the turn is 135 degrees. The opacity is full from 28 pixels on, so 14
  // pixels give 0.5.
  const style: CSSProperties & Record<`--${string}`, string | number> = {
    "--pull": `${distance}px`,
    "--pull-turn": `${270 * progress}deg`,
    "--pull-opacity": phase === "idle" ? 0 : Math.min(1, distance / 28),
  };
  return (
    <div ref={area} className="pull-area" data-phase={phase} style={style}>
      <div className="pull-indicator" data-full={progress === 1 || phase === "refreshing" || undefined}>
        <RefreshCw aria-hidden />
      </div>
      <div className="pull-content">{children}</div>
    </div>
  );
}

/** Every area around the touched element counts: in two columns the window never scrolls. */
function isAtTop(target: EventTarget | null): boolean {
  for (let element = target instanceof Element ? target : null; element; element = element.parentElement) {
    if (element.scrollTop > 0) return false;
  }
  // Browsers with elastic scrolling can report a negative position at the top.
  return window.scrollY <= 0;
}

function usePull(area: { current: HTMLElement | null }, options: Omit<PullToRefreshProps, "children">): Pull {
  const [pull, setPull] = useState(AT_REST);
  // The handlers ask for the options when an event comes, so they don't keep the callback of an
  // earlier drawing.
  const getOptions = useLatest(options);

  useEffect(() => {
    const element = area.current;
    if (!element) return;
    const ended = new AbortController();
    const gesture = createPullGesture();
    // The handlers decide by this copy, because the state they could close over would be that of
    // the drawing in which they were attached.
    let latest = AT_REST;
    let timer: ReturnType<typeof setTimeout> | undefined;

    function show(next: Pull) {
      latest = next;
      // A refresh can end after unmounting, when nothing may be drawn any more.
      if (!ended.signal.aborted) setPull(next);
    }
    function snapBack() {
      show({ phase: "snapping", distance: 0 });
      timer = setTimeout(() => show(AT_REST), PULL_ANIMATION_MS);
    }
    async function refresh() {
      show({ phase: "refreshing", distance: PULL_REFRESHING_OFFSET });
      // Started before onRefresh, so both times run side by side: a quick refresh is stretched to
      // the minimum, a slow one gets no extra wait.
      const shownLongEnough = new Promise((resolve) => setTimeout(resolve, PULL_MIN_REFRESH_MS));
      try {
        await getOptions().onRefresh();
      } catch (error) {
        console.error("PullToRefresh onRefresh error:", error);
      }
      await shownLongEnough;
      // The cleanup has cleared the timer by then; snapping back would set a new one.
      if (!ended.signal.aborted) snapBack();
    }
    function handleStart({ touches, target }: TouchEvent) {
      const [touch] = touches;
      if (touches.length > 1) {
        // They enlarge the page.
        gesture.end();
        if (latest.phase === "pulling") snapBack();
        return;
      }
      const isBusy = latest.phase === "refreshing" || latest.phase === "snapping";
      // The position counts only at the first touch. A gesture that begins further down the list
      // doesn't turn into a pull when it reaches the top.
      if (!touch || isBusy || !getOptions().isPullable || isPageEnlarged() || !isAtTop(target)) return;
      gesture.begin({ x: touch.clientX, y: touch.clientY });
    }
    function handleMove(event: TouchEvent) {
      const [touch] = event.touches;
      if (!getOptions().isPullable) return handleEnd();
      const distance = touch && gesture.move({ x: touch.clientX, y: touch.clientY });
      // No distance means that this movement is no pull, and the browser scrolls as usual.
      if (distance === undefined) return;
      // Once the browser has begun to scroll, its moves can't be cancelled any more.
      if (event.cancelable) event.preventDefault();
      show({ phase: "pulling", distance });
    }
    function handleEnd() {
      gesture.end();
      // Taps, and touches during a refresh, end here and leave the phase as it is.
      if (latest.phase !== "pulling") return;
      if (getOptions().isPullable && latest.distance >= PULL_TRIGGER_DISTANCE) void refresh();
      else snapBack();
    }
    const { signal } = ended;
    element.addEventListener("touchstart", handleStart, { passive: true, signal });
    // It can't be passive: preventDefault would have no effect, and the page would scroll along
    // with the pull.
    element.addEventListener("touchmove", handleMove, { passive: false, signal });
    element.addEventListener("touchend", handleEnd, { passive: true, signal });
    element.addEventListener("touchcancel", handleEnd, { passive: true, signal });
    return () => {
      // Removes all four listeners through the shared signal, and stops later drawings by show.
      ended.abort();
      clearTimeout(timer);
    };
  }, [area, getOptions]);

  return pull;
}
