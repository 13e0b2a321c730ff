/*
 * Draws a tile in place of media that are held back and hands the click to its parent, which
 * decides what is revealed.
 */
import { Image } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import "./FileTile.css";

interface ClickToLoadMediaButtonProps {
  kind: "image" | "media";
  isOwn: boolean;
  onClick: () => void;
}

/** Stands for media that don't load by themselves. */
export function ClickToLoadMediaButton({ kind, isOwn, onClick }: ClickToLoadMediaButtonProps) {
  const t = useMessages();
  return (
    <button
      type="button"
      className="file-tile"
      data-own={isOwn || undefined}
      onClick={(event) => {
        // Keeps the click from also reaching handlers on the elements around the tile.
        event.stopPropagation();
        onClick();
      }}
    >
      <span>
        <Image aria-hidden />
      </span>
      <b>{t(kind === "image" ? "Click to load image" : "Click to load media")}</b>
    </button>
  );
}
