import type { ComponentChildren } from "preact";
import { useRef } from "preact/hooks";
import { type ReactZoomPanPinchRef, TransformComponent, TransformWrapper } from "react-zoom-pan-pinch";

/** Below it, a swipe turns the page instead of moving the picture. */
const ZOOMED = 1.01;
/** Two taps within this time are a double press for the kit. */
const DOUBLE_TAP_MS = 200;
/** A slow phone tells of them so late. */
const LATEST_CLICK_MS = 1000;

/**
 * After taps browsers tell of a mouse, too. Its press would stop the picture while it still grows, and its double click could
 * take back what two quick taps have done.
 */
function useTaps() {
  const taps = useRef({ lastMs: 0, twoAtMs: 0 });
  const keepFromKit = (event: MouseEvent) => {
    if (Date.now() - taps.current.twoAtMs < LATEST_CLICK_MS) event.stopPropagation();
  };
  return {
    wrapperProps: {
      onTouchStartCapture() {
        const nowMs = Date.now();
        const wereTwo = nowMs - taps.current.lastMs < DOUBLE_TAP_MS;
        taps.current = wereTwo ? { lastMs: 0, twoAtMs: nowMs } : { lastMs: nowMs, twoAtMs: 0 };
      },
    },
    contentProps: { onMouseDown: keepFromKit, onDblClick: keepFromKit },
  };
}

interface ZoomFrameProps {
  disabled?: boolean;
  children: ComponentChildren;
}

/** Two fingers or a double press enlarge what it holds; enlarged, it follows the finger. */
export function ZoomFrame({ disabled = false, children }: ZoomFrameProps) {
  const isZoomed = useRef(false);
  const taps = useTaps();

  function follow({ state, instance }: ReactZoomPanPinchRef) {
    const isNowZoomed = state.scale > ZOOMED;
    if (isNowZoomed === isZoomed.current) return;
    isZoomed.current = isNowZoomed;
    const { wrapperComponent } = instance;
    if (wrapperComponent) {
      wrapperComponent.style.touchAction = isNowZoomed ? "" : "pan-x";
      // No swipe is that long: a finger that moves the picture closes nothing.
      if (isNowZoomed) wrapperComponent.dataset.swipeThreshold = "100000";
      else delete wrapperComponent.dataset.swipeThreshold;
    }
    instance.setup.panning.disabled = !isNowZoomed;
    instance.setup.trackPadPanning.disabled = !isNowZoomed;
  }

  return (
    <TransformWrapper
      disabled={disabled}
      smooth={false}
      centerZoomedOut
      doubleClick={{ mode: "toggle", step: 1 }}
      wheel={{ wheelDisabled: true }}
      panning={{ disabled: true, allowMiddleClickPan: false, allowRightClickPan: false }}
      trackPadPanning={{ disabled: true }}
      onTransform={follow}
    >
      <TransformComponent
        wrapperClass="media-zoom"
        wrapperStyle={{ touchAction: "pan-x", overflow: "visible" }}
        contentClass="media-zoom-content"
        {...taps}
      >
        {children as never}
      </TransformComponent>
    </TransformWrapper>
  );
}
