import type { HTMLAttributes } from "preact";
import { memo } from "preact/compat";
import { useState } from "preact/hooks";
import { REDUCED_MOTION } from "../../content/customEmoji.ts";
import { getKnownAlpha, isPlaceholder, sampleAlpha } from "./avatarAlpha.ts";
import "./Avatar.css";

const SIZES: Record<string, number> = { s: 16, m: 20, l: 24, xl: 32, xxl: 50, xxxl: 64 };

export type AvatarSize = "s" | "m" | "l" | "xl" | "xxl" | "xxxl" | number;

export interface AvatarProps extends Omit<HTMLAttributes<HTMLPictureElement>, "size"> {
  url?: string | null;
  /** For readers who want no motion */
  staticUrl?: string | null;
  size?: AvatarSize;
  alt?: string;
  /** For accounts that are no person */
  squircle?: boolean;
}

interface AvatarImageProps {
  address: string;
  pixels: number;
  alt: string;
}

function AvatarImage({ address, pixels, alt }: AvatarImageProps) {
  // Read once: a change of this attribute loads the picture again.
  const [isReadable] = useState(() => getKnownAlpha(address) === undefined && !isPlaceholder(address));

  function handleError({ currentTarget: image }: { currentTarget: HTMLImageElement }) {
    if (!image.crossOrigin) return;
    image.removeAttribute("crossorigin");
    image.src = address;
  }

  async function handleLoad({ currentTarget: image }: { currentTarget: HTMLImageElement }) {
    const picture = image.parentElement;
    if (!picture) return;
    picture.dataset.loaded = "true";
    if (getKnownAlpha(address) !== undefined || isPlaceholder(address)) return;
    if (await sampleAlpha(image, address)) picture.classList.add("has-alpha");
  }

  return (
    <img
      crossOrigin={isReadable ? "anonymous" : undefined}
      alt={alt}
      width={pixels}
      height={pixels}
      loading="lazy"
      decoding="async"
      fetchPriority="low"
      onError={handleError}
      onLoad={handleLoad}
      src={address}
    />
  );
}

/** The picture of an account. Its place has the right size before it comes, and keeps it when it doesn't. */
export const Avatar = memo(
  ({
    url,
    staticUrl,
    size = "m",
    alt = "",
    squircle,
    class: className,
    style,
    ...attributes
  }: AvatarProps) => {
    const address = url || staticUrl;
    const pixels = typeof size === "number" ? size : (SIZES[size] ?? 20);
    const names = [
      "avatar",
      squircle && "squircle",
      address && getKnownAlpha(address) && "has-alpha",
      className,
    ];
    return (
      <picture
        // Another picture starts anew, or it would wear this one's marks.
        key={address}
        {...attributes}
        class={names.filter(Boolean).join(" ")}
        style={{ width: `${pixels}px`, height: `${pixels}px`, ...(typeof style === "object" ? style : {}) }}
        title={alt || undefined}
      >
        {url && staticUrl && <source srcset={staticUrl} media={REDUCED_MOTION} />}
        {address && <AvatarImage address={address} pixels={pixels} alt={alt} />}
      </picture>
    );
  },
);
