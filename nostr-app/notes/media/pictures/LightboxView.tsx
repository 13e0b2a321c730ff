import type { SyntheticEvent } from "react";
import Kit from "yet-another-react-lightbox";
import Download from "yet-another-react-lightbox/plugins/download";
import Zoom from "yet-another-react-lightbox/plugins/zoom";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { useSaveImage } from "./useSaveImage.ts";
import "yet-another-react-lightbox/styles.css";
import "./LightboxView.css";

const PLUGINS = [Zoom, Download];
const NO_ARROWS = { buttonPrev: () => null, buttonNext: () => null };
const CAROUSEL = { finite: true };
const CONTROLLER = { closeOnBackdropClick: true, closeOnPullUp: true, closeOnPullDown: true };

const keepInside = (event: SyntheticEvent) => event.stopPropagation();
/** What lies around a picture in the client's own tree, a card or a drawer, hears nothing of what happens here. */
const CONTAINER = {
  onClick: keepInside,
  onPointerDown: keepInside,
  onPointerUp: keepInside,
  onMouseDown: keepInside,
  onTouchStart: keepInside,
  onTouchMove: keepInside,
  onTouchEnd: keepInside,
  onKeyDown: keepInside,
};

interface LightboxViewProps {
  /** Addresses. */
  slides: readonly string[];
  /** What they show, as far as somebody has said it. */
  descriptions: readonly (string | undefined)[];
  index: number;
  onIndexChange: (index: number) => void;
  onClose: () => void;
}

/** Pictures over the whole screen, to swipe through, enlarge and save. */
export function LightboxView({ slides, descriptions, index, onIndexChange, onClose }: LightboxViewProps) {
  const t = useMessages();
  const save = useSaveImage(slides[index], true);
  return (
    <Kit
      open
      close={onClose}
      index={index}
      slides={slides.map((src, place) => ({ src, alt: descriptions[place] ?? "" }))}
      on={{ view: (view) => onIndexChange(view.index) }}
      plugins={PLUGINS}
      download={{ download: ({ saveAs }) => void save(saveAs) }}
      labels={{
        Download: t("Save"),
        Close: t("Close"),
        Previous: t("Previous slide"),
        Next: t("Next slide"),
        "Zoom in": t("Zoom in"),
        "Zoom out": t("Zoom out"),
        Lightbox: t("Pictures"),
        "Photo gallery": t("Pictures"),
      }}
      carousel={CAROUSEL}
      controller={CONTROLLER}
      render={slides.length > 1 ? {} : NO_ARROWS}
      portal={{ container: CONTAINER }}
      // Where the window always keeps its scroll bar, nothing must make room for one that goes.
      noScroll={{ disabled: document.documentElement.style.overflowY === "scroll" }}
    />
  );
}
