import { Image as ImageIcon, ExternalLink as LinkIcon } from "lucide-react";
import { Direction } from "radix-ui";
import { useRef } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { shortenText } from "../../services/util/shortenText.ts";
import { shortenUrl } from "../../services/util/url.ts";
import { isInsecureUrl, toHttpUrl } from "../../services/util/urlTests.ts";
import { Image } from "../../ui/images/Image.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { useIsNear } from "../../ui/lists/useIsNear.ts";
import { Skeleton } from "../../ui/Skeleton.tsx";
import { useWebMetadata } from "./useWebMetadata.ts";
import "./WebPreview.css";

const SHOWN_URL_LENGTH = 72;

interface WebPreviewProps {
  url: string;
  className?: string;
  /** Shows it although the user wants no previews, or no media. */
  mustLoad?: boolean;
  /** For pages that name no picture. */
  fallbackImage?: string;
}

/** A web page as a card: where it lies, what it is called and how it looks. */
export function WebPreview({ url, mustLoad = false, ...props }: WebPreviewProps) {
  const { autoLoadMedia } = useContentPolicy();
  const { showLinkPreviews, allowInsecureConnection } = useUserPreferences();
  const href = toHttpUrl(url);
  const isWanted = mustLoad || (showLinkPreviews && autoLoadMedia);
  if (!href || !isWanted || (isInsecureUrl(url) && !allowInsecureConnection)) return null;
  return <PreviewCard key={url} url={url} href={href} {...props} />;
}

type PreviewCardProps = Omit<WebPreviewProps, "mustLoad"> & { href: string };

function PreviewCard({ url, href, className, fallbackImage }: PreviewCardProps) {
  const card = useRef<HTMLAnchorElement>(null);
  const isNear = useIsNear(card);
  const { metadata, isLoading } = useWebMetadata(url, isNear);
  const isPending = !isNear || isLoading;

  const host = new URL(href).hostname.replace(/^www\./, "");
  const shownUrl = shortenUrl(url, SHOWN_URL_LENGTH);
  const title = metadata.title || host || shownUrl;
  const imageUrl = metadata.image || fallbackImage;
  return (
    <div className={joinClasses("web-preview", className)} dir={Direction.useDirection()}>
      <a
        ref={card}
        href={href}
        target="_blank"
        rel="noreferrer noopener"
        title={url}
        className="web-preview-card"
        onClick={(event) => event.stopPropagation()}
      >
        <span className="web-preview-picture">
          {isPending && <Skeleton className="web-preview-image" />}
          {!isPending && imageUrl && (
            <Image
              image={{ url: imageUrl }}
              alt={title}
              className="web-preview-image"
              classNames={{ wrapper: "web-preview-image" }}
              errorPlaceholder={<ImageIcon aria-hidden />}
            />
          )}
          {!isPending && !imageUrl && <ImageIcon aria-hidden />}
        </span>
        <span className="web-preview-text">
          <span className="web-preview-host" dir="ltr">
            <span>{host || shownUrl}</span>
            <LinkIcon aria-hidden />
          </span>
          {isPending ? (
            <>
              <Skeleton className="web-preview-line" />
              <Skeleton className="web-preview-line web-preview-description" />
            </>
          ) : (
            <>
              <span className="web-preview-title" dir="auto">
                {shortenText(title)}
              </span>
              <span className="web-preview-description" dir="auto">
                {shortenText(metadata.description || shownUrl)}
              </span>
            </>
          )}
        </span>
      </a>
    </div>
  );
}
