import { useState } from "preact/hooks";
import type { Banner } from "./banner.ts";
import { getCornerColors } from "./cornerColors.ts";

interface AccountBannerProps {
  banner: Banner;
  /** The colours of its corners, from the upper left to the lower right; empty for a picture that can't be read */
  onColors: (colors: readonly string[]) => void;
}

interface Try {
  url: string | undefined;
  isReadable: boolean;
}

/** How to fetch the picture, best first: so that its colours can be read, else at all. */
function listTries({ url, staticUrl }: Banner): Try[] {
  const tries = [
    { url, isReadable: true },
    { url: staticUrl, isReadable: true },
    { url, isReadable: false },
    { url: staticUrl, isReadable: false },
  ];
  return tries.filter((one) => one.url);
}

const MIN_SECONDS = 10;
const MAX_SECONDS = 120;
const PIXELS_PER_SECOND = 25;

/** The picture at the head of an account. Gone when no server gives it. */
export function AccountBanner({ banner, onColors }: AccountBannerProps) {
  const [step, setStep] = useState(0);
  const [isLoaded, setLoaded] = useState(false);
  const current = listTries(banner)[step];
  if (!current) return null;

  function handleLoad({ currentTarget: image }: { currentTarget: HTMLImageElement }) {
    setLoaded(true);
    const seconds = Math.max(image.width, image.height) / PIXELS_PER_SECOND;
    image.style.setProperty("--anim-duration", `${Math.min(Math.max(seconds, MIN_SECONDS), MAX_SECONDS)}s`);
    try {
      onColors(getCornerColors(image));
    } catch {
      // Its server lets nobody read it.
      onColors([]);
    }
  }

  return (
    <img
      // The mode must stand before the address; a change of it would load the picture twice.
      key={step}
      class={`header-banner${banner.isAvatar ? " header-is-avatar" : ""}${isLoaded ? " loaded" : ""}`}
      crossOrigin={current.isReadable ? "anonymous" : undefined}
      src={current.url}
      alt={banner.description ?? ""}
      onError={() => setStep(step + 1)}
      onLoad={handleLoad}
    />
  );
}
