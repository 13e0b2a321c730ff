import { useEffect, useMemo, useState } from "preact/hooks";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import type { ComposeAttachment } from "../form/fields.ts";

/** The address of a file of this device for as long as it is shown, else the server's. */
export function usePreview({ fileData, file, type, url }: ComposeAttachment): string | undefined {
  const made = useMemo(() => {
    const blob = fileData ? new Blob([fileData], { type }) : file;
    return blob && URL.createObjectURL(blob);
  }, [fileData, file, type]);
  useEffect(
    () => () => {
      if (made) URL.revokeObjectURL(made);
    },
    [made],
  );
  return made ?? url ?? undefined;
}

export interface MediaPreviewProps {
  kind: string;
  url: string | undefined;
  /** Shows what plays a film, too */
  isLarge?: boolean;
  onSize?: (width: number, height: number) => void;
}

export function MediaPreview({ kind, url, isLarge = false, onSize }: MediaPreviewProps) {
  const [brokenUrl, setBrokenUrl] = useState<string>();
  if (kind === "image") {
    // Phones take pictures that not every browser can show.
    if (url && url === brokenUrl) return <Icon icon="media" size="xl" />;
    return (
      <img
        src={url}
        alt=""
        onError={() => setBrokenUrl(url)}
        onLoad={({ currentTarget }) => onSize?.(currentTarget.naturalWidth, currentTarget.naturalHeight)}
      />
    );
  }
  if (kind === "video" || kind === "gifv") {
    return (
      <video
        src={url && `${url}#t=0.1`}
        muted
        playsInline
        preload="metadata"
        disablePictureInPicture
        controls={isLarge}
        onLoadedMetadata={({ currentTarget }) =>
          onSize?.(currentTarget.videoWidth, currentTarget.videoHeight)
        }
      />
    );
  }
  // biome-ignore lint/a11y/useMediaCaption: the user's own file, which has none
  return kind === "audio" ? <audio src={url} controls /> : null;
}
