import type { ReactNode } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import type { ImetaInfo } from "../../services/events/imeta.ts";
import { shortenText } from "../../services/util/shortenText.ts";
import { Image } from "../../ui/images/Image.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import "./KindCard.css";

/** Characters. More than there is room for. */
const MAX_LINE_LENGTH = 200;

interface KindCardProps {
  title: string;
  image?: ImetaInfo | undefined;
  /** A wide picture stands above the text, or beside it where there is room; a square one always beside it. */
  imageShape?: "wide" | "square";
  /** Shows the picture although the user wants none loaded. */
  mustLoad?: boolean;
  className?: string | undefined;
  children?: ReactNode;
}

/** A thing with a name and perhaps a picture: an article, a group, a show. */
export function KindCard({
  title,
  image,
  imageShape = "wide",
  mustLoad = false,
  className,
  children,
}: KindCardProps) {
  const { autoLoadMedia } = useContentPolicy();
  return (
    <div className={joinClasses("kind-card", className)} data-image={imageShape}>
      <div className="kind-card-body">
        {image && (mustLoad || autoLoadMedia) && (
          <Image
            image={image}
            hideIfError
            className="kind-card-picture"
            classNames={{ wrapper: "kind-card-image" }}
          />
        )}
        <div className="kind-card-text">
          <h3 className="kind-card-title" dir="auto">
            {shortenText(title)}
          </h3>
          {children}
        </div>
      </div>
    </div>
  );
}

/** What a thing says about itself, cut after some lines. */
export function KindCardSummary({ text, lines = 4 }: { text: string | undefined; lines?: number }) {
  if (!text?.trim()) return null;
  return (
    <p className="kind-card-summary" dir="auto" style={{ WebkitLineClamp: lines }}>
      {shortenText(text, lines * MAX_LINE_LENGTH)}
    </p>
  );
}
