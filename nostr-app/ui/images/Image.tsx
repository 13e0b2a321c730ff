/*
 * Draws a picture inside a box that can hold its size while nothing has loaded. The hook
 * useImageUrl supplies the address and the error state, and the load and error events of the img
 * element report back to it, which may bring another address. Until the picture has loaded, an
 * invisible-content sizer and a placeholder stand beside it; on an error, the failure element
 * takes the place of picture and placeholder.
 */
import { ImageOff } from "lucide-react";
import { type ComponentProps, type ReactNode, useEffect, useMemo, useState } from "react";
import type { ImetaInfo } from "../../services/events/imeta.ts";
import { joinClasses } from "../joinClasses.ts";
import { Skeleton } from "../Skeleton.tsx";
import { BlurhashImage, drawThumbHash } from "./hashPictures.tsx";
import { useImageUrl } from "./useImageUrl.ts";
import "./Image.css";

/**
 * How long the placeholder stays mounted, marked "data-leaving", after the picture has loaded.
 */
const PLACEHOLDER_LEAVES_MS = 600;

interface ImageProps extends Omit<ComponentProps<"div">, "children"> {
  image: ImetaInfo;
  alt?: string;
  /** For the picture and what stands in its place; the box around them takes `classNames.wrapper`. */
  className?: string;
  classNames?: { wrapper?: string; skeleton?: string; errorPlaceholder?: string };
  hideIfError?: boolean;
  /** An element, or the address of another picture. */
  errorPlaceholder?: ReactNode;
  /**
   * Gets the address that was really shown, which may be a fallback and not image.url.
   */
  onImageLoad?: (url: string) => void;
  /** Of pictures far below the view nothing is fetched. */
  loading?: "lazy";
}

/** A picture from the network, in its final size from the start when that is known. */
export function Image(props: ImageProps) {
  // A new address mounts a new LoadingImage. Without the key the next picture would count as
  // loaded already, and get no sizer or placeholder.
  return <LoadingImage key={props.image.url} {...props} />;
}

function LoadingImage({
  image,
  alt = "",
  className,
  classNames = {},
  hideIfError = false,
  errorPlaceholder = <ImageOff aria-hidden />,
  onImageLoad,
  loading,
  ref,
  ...props
}: ImageProps) {
  const { url, error, handleError, markSuccess } = useImageUrl(image.url, image.pubkey);
  const [isLoaded, setIsLoaded] = useState(false);
  const [isPlaceholderShown, setIsPlaceholderShown] = useState(true);
  // Neither loaded nor given up. A search for another address still counts as pending, because the
  // error is set only when it finds nothing.
  const isPending = !isLoaded && !error;
  const isReplaced = error && typeof errorPlaceholder === "string";

  useEffect(() => {
    if (!isLoaded) return;
    // Leaving the page within this time clears the timer through the cleanup below.
    const timer = setTimeout(() => setIsPlaceholderShown(false), PLACEHOLDER_LEAVES_MS);
    return () => clearTimeout(timer);
  }, [isLoaded]);

  function handleLoad() {
    setIsLoaded(true);
    markSuccess();
    onImageLoad?.(url ?? image.url);
  }

  // This must stay below the hooks, since React needs the same hooks in each drawing.
  if (hideIfError && error) return null;
  // One press is one event: only the box listens.
  const { id: _, ...attributes } = Object.fromEntries(
    Object.entries(props).filter(([name]) => !/^on[A-Z]/.test(name)),
  );
  return (
    <div ref={ref} {...props} className={joinClasses("image", classNames.wrapper)}>
      {!isLoaded && !isReplaced && <ImageSizer size={image.dim} className={className} />}
      {isPlaceholderShown && !error && (
        <div className="image-placeholder" data-leaving={!isPending || undefined}>
          <ImagePlaceholder image={image} className={className} skeletonClassName={classNames.skeleton} />
        </div>
      )}
      {error ? (
        <ImageFailure
          placeholder={errorPlaceholder}
          alt={alt}
          className={className}
          boxClassName={classNames.errorPlaceholder}
        />
      ) : (
        <img
          {...attributes}
          src={url}
          alt={alt}
          decoding="async"
          loading={loading}
          draggable={false}
          className={joinClasses("image-picture", className)}
          data-pending={isPending || undefined}
          onLoad={handleLoad}
          onError={handleError}
        />
      )}
    </div>
  );
}

/** Gives the box the proportions of the picture that is still to come, or that never came. */
function ImageSizer({ size, className }: { size: ImetaInfo["dim"]; className: string | undefined }) {
  if (!size) return null;
  // An SVG without content that has only a size, such as 200 by 80. It shares the class names of
  // the real picture, so the same style rules scale both alike.
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${size.width}" height="${size.height}"/>`;
  return (
    <img
      src={`data:image/svg+xml,${encodeURIComponent(drawing)}`}
      alt=""
      aria-hidden
      className={joinClasses("image-picture image-sizer", className)}
    />
  );
}

interface ImagePlaceholderProps {
  image: ImetaInfo;
  className: string | undefined;
  skeletonClassName: string | undefined;
}

function ImagePlaceholder({
  image: { thumbHash, blurHash },
  className,
  skeletonClassName,
}: ImagePlaceholderProps) {
  // Decoded again only when the array itself is another object, not at each drawing.
  const thumb = useMemo(() => thumbHash && drawThumbHash(thumbHash), [thumbHash]);
  // A thumbhash that can't be decoded gives undefined and falls through to the blurhash, then to
  // the skeleton.
  if (thumb) return <img src={thumb} alt="" className={joinClasses("image-hash", className)} />;
  if (blurHash) return <BlurhashImage blurHash={blurHash} className={className} />;
  return <Skeleton className={joinClasses(className, skeletonClassName)} />;
}

interface ImageFailureProps {
  placeholder: ReactNode;
  alt: string;
  className: string | undefined;
  boxClassName: string | undefined;
}

/**
 * With an element the alt text goes unused, so the element has to carry any description itself.
 */
function ImageFailure({ placeholder, alt, className, boxClassName }: ImageFailureProps) {
  return typeof placeholder === "string" ? (
    <img src={placeholder} alt={alt} loading="lazy" className={joinClasses("image-picture", className)} />
  ) : (
    <div className={joinClasses("image-error", className, boxClassName)}>{placeholder}</div>
  );
}
