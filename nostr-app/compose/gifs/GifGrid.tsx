/*
 * Lays GIFs out in columns of about the same height and asks for more as the end of the list comes
 * near. The grid hands a picked GIF to its parent, while the heart on a cell goes straight to the
 * collection service. An invisible marker after the columns watches the scrolling list and calls
 * for the next page, for as long as the parent passes a handler for it.
 */
import { Heart } from "lucide-react";
import { useEffect, useEffectEvent, useRef } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { gifCollectionService } from "../../services/gifs/gifCollectionService.ts";
import type { GifItem } from "../../services/gifs/klipyService.ts";
import { allowOwnScrolling } from "../../ui/menus/menuScrolling.ts";
import "./GifGrid.css";

const LOADING_MARGIN = "120px";

/** Each into the column that is the lowest so far. */
export function arrangeInColumns(items: GifItem[], columnCount: number): GifItem[][] {
  const columns = Array.from({ length: columnCount }, () => ({ height: 0, items: [] as GifItem[] }));
  for (const item of items) {
    const lowest = columns.reduce((a, b) => (b.height < a.height ? b : a));
    lowest.items.push(item);
    lowest.height += item.width && item.height ? item.height / item.width : 1;
  }
  return columns.map((column) => column.items);
}

interface GifGridProps {
  items: GifItem[];
  favoriteIds: Set<string>;
  columnCount: number;
  emptyMessage?: string;
  loading?: boolean;
  onPick: (gif: GifItem) => void;
  onLoadMore?: (() => void) | undefined;
}

export function GifGrid(props: GifGridProps) {
  const { items, favoriteIds, columnCount, emptyMessage, loading = false, onPick, onLoadMore } = props;
  const t = useMessages();
  // While the first page loads the list is empty too, but then the loading line shows and not this
  // message.
  if (items.length === 0 && !loading) {
    return <p className="gif-grid-empty">{emptyMessage ?? t("No GIFs found")}</p>;
  }
  return (
    <div ref={allowOwnScrolling} className="gif-grid">
      <div className="gif-columns">
        {arrangeInColumns(items, columnCount).map((column, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a column is nothing but its place
          <div key={index}>
            {column.map((gif) => (
              <GifCell key={gif.id} gif={gif} isFavorite={favoriteIds.has(gif.id)} onPick={onPick} />
            ))}
          </div>
        ))}
      </div>
      {loading && <p className="gif-grid-loading">{t("Loading...")}</p>}
      {/* Made anew for each page: one that stays in view tells nothing more. */}
      {onLoadMore && <EndMarker key={items.length} onReach={onLoadMore} />}
    </div>
  );
}

function EndMarker({ onReach }: { onReach: () => void }) {
  const marker = useRef<HTMLDivElement>(null);
  // The observer is set up once, yet calls the onReach of the latest render. An older one would
  // work with an outdated list.
  const reach = useEffectEvent(onReach);
  useEffect(() => {
    // The marker has to be a direct child of the element that scrolls, since its parent serves as
    // the observer's root.
    const list = marker.current?.parentElement;
    if (!marker.current || !list) return;
    let isNear = false;
    const look = () => {
      if (isNear) reach();
    };
    const observer = new IntersectionObserver(
      (entries) => {
        // Several changes can arrive in one call, and the last one is the current state. It is
        // kept for the scroll listener, which may call again and again; the guard against loading
        // twice is in useRemoteGifs.
        isNear = entries.at(-1)?.isIntersecting ?? false;
        look();
      },
      { root: list, rootMargin: LOADING_MARGIN },
    );
    observer.observe(marker.current);
    // After a failure somebody who scrolls on at the end tries again.
    list.addEventListener("scroll", look, { passive: true });
    return () => {
      observer.disconnect();
      list.removeEventListener("scroll", look);
    };
  }, []);
  return <div ref={marker} className="gif-grid-end" />;
}

interface GifCellProps {
  gif: GifItem;
  isFavorite: boolean;
  onPick: (gif: GifItem) => void;
}

/**
 * The box takes its shape from the stated size before the image is there, so nothing shifts when
 * it loads, and falls back to the same square that arrangeInColumns counts with. The heart lies
 * beside the picking button and not in it, so pressing it doesn't pick the GIF.
 */
function GifCell({ gif, isFavorite, onPick }: GifCellProps) {
  const t = useMessages();
  const { description, url, width, height, isAd = false } = gif;
  const favoriteLabel = t(isFavorite ? "Remove from favorites" : "Add to favorites");
  return (
    <div className="gif-cell" style={{ aspectRatio: width && height ? `${width} / ${height}` : "1" }}>
      <button
        type="button"
        title={description || undefined}
        aria-label={description ? undefined : t("GIF")}
        onClick={() => onPick(gif)}
      >
        <img src={url} alt={description} loading="lazy" decoding="async" draggable={false} />
      </button>
      {isAd && <span className="gif-ad">{t("Ad")}</span>}
      <button
        type="button"
        className="gif-favorite"
        title={favoriteLabel}
        aria-label={favoriteLabel}
        aria-pressed={isFavorite}
        onClick={() => gifCollectionService.toggleFavorite(gif)}
      >
        <Heart aria-hidden />
      </button>
    </div>
  );
}
