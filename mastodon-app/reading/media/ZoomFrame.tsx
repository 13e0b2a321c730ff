import type { ComponentChildren } from "preact";
import { useRef } from "preact/hooks";
import { type ReactZoomPanPinchRef, TransformComponent, TransformWrapper } from "react-zoom-pan-pinch";

/** Below it, a swipe turns the page instead of moving the picture. */
const ZOOMED = 1.01;

interface ZoomFrameProps {
  disabled?: boolean;
  children: ComponentChildren;
}

/** Two fingers or a double press enlarge what it holds; enlarged, it follows the finger. */
export function ZoomFrame({ disabled = false, children }: ZoomFrameProps) {
  const isZoomed = useRef(false);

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
      >
        {children as never}
      </TransformComponent>
    </TransformWrapper>
  );
}
