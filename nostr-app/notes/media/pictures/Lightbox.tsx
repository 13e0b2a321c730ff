/*
 * Opens the large view, whose code is loaded on demand and then kept for the whole page. While
 * that code is on its way nothing is drawn, yet the entry for Back and the listener for Escape are
 * already in place. If loading fails, the user gets a message and the lightbox closes itself
 * through onClose.
 */
import { type ComponentProps, type ComponentType, useEffect, useState } from "react";
import { lookupMessage } from "../../../i18n/lookupMessage.ts";
import { useLatest } from "../../../providers/hooks/useLatest.ts";
import { toast } from "../../../providers/toast.ts";
import type { ImetaInfo } from "../../../services/events/imeta.ts";
import { fetchCode } from "../../../services/util/fetchCode.ts";
import { useModalEntry } from "../../../ui/overlays/useModalEntry.ts";
import type { LightboxView } from "./LightboxView.tsx";
import { useSlides } from "./slides.ts";

type View = ComponentType<ComponentProps<typeof LightboxView>>;
let loadedView: View | undefined;

/** Call when somebody is about to open a picture: then it opens at the press. */
export async function loadLightbox(): Promise<View> {
  // A failed load leaves the variable unset, so the next call tries again.
  loadedView ??= (await fetchCode(() => import("./LightboxView.tsx"))).LightboxView;
  return loadedView;
}

interface LightboxProps {
  images: readonly ImetaInfo[];
  /** Of the picture on view. */
  index: number;
  onIndexChange: (index: number) => void;
  onClose: () => void;
}

/** Shows pictures large. Back and Escape close it before anything below. */
export function Lightbox({ images, index, onIndexChange, onClose }: LightboxProps) {
  const slides = useSlides(images, index);
  // Wrapped in a function, since React would call a bare component as the initializer. Code loaded
  // earlier shows at the first render.
  const [View, setView] = useState(() => loadedView);
  // Callers pass a new onClose at each render; read through this, it doesn't restart the effects
  // below.
  const getClose = useLatest(onClose);
  useModalEntry(true, onClose, { reportsRemoval: false });

  useEffect(() => {
    let isWanted = true;
    loadLightbox().then(
      (view) => isWanted && setView(() => view),
      (error: unknown) => {
        // Closed in the meantime: a message would come out of nowhere.
        if (!isWanted) return;
        console.error("Failed to load the picture view:", error);
        toast.error(lookupMessage("Try again later or check your connection"));
        getClose()();
      },
    );
    return () => {
      isWanted = false;
    };
  }, [getClose]);

  useEffect(() => {
    // First of all listeners: a dialog below would take the key as its own.
    const handleKey = (event: KeyboardEvent) => {
      if (event.key !== "Escape") return;
      event.stopPropagation();
      getClose()();
    };
    window.addEventListener("keydown", handleKey, { capture: true });
    // The capture flag must match the one given above, or the listener would stay.
    return () => window.removeEventListener("keydown", handleKey, { capture: true });
  }, [getClose]);

  return (
    View && (
      <View
        slides={slides}
        descriptions={images.map(({ alt }) => alt)}
        index={index}
        onIndexChange={onIndexChange}
        onClose={onClose}
      />
    )
  );
}
