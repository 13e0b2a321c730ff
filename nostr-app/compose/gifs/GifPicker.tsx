/*
 * Shows the GIF picker: recent and favorite GIFs from the user's collection, popular ones and
 * search hits from the service. View and query together decide whether the grid gets local records
 * or remote pages, and the hook for the remote ones is told to stay idle while local ones show. A
 * pick is added to the recent ones before the caller gets it. If the service isn't enabled, a
 * notice takes the place of all this.
 */
import { useAtomValue } from "jotai";
import { Clock, Heart, Search, TrendingUp } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { GIF_NOTICE_KEY } from "../../i18n/chosenKeys.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { GifRecord } from "../../services/database/records.ts";
import {
  favoriteGifsAtom,
  gifCollectionService,
  recentGifsAtom,
} from "../../services/gifs/gifCollectionService.ts";
import { type GifItem, klipyService } from "../../services/gifs/klipyService.ts";
import { PickerSearchHeader, PickerTab, PickerTabs } from "../emoji/PickerHeader.tsx";
import { GifGrid } from "./GifGrid.tsx";
import { useRemoteGifs } from "./useRemoteGifs.ts";
import "./GifPicker.css";

type View = "recent" | "trending" | "favorites";

/**
 * Keys for the message catalogue, translated where they are shown.
 */
const EMPTY_MESSAGES: Record<View, string> = {
  recent: "No recent GIFs yet",
  trending: "No GIFs found",
  favorites: "No favorite GIFs yet",
};

/**
 * Makes a stored record fit for the grid. The id stands in for the slug, and isAd is left out, so
 * these show no ad label.
 */
const toItem = ({ id, description, url, width, height }: GifRecord): GifItem => ({
  id,
  slug: id,
  description,
  url,
  width,
  height,
});

interface GifPickerProps {
  onGifClick: (gif: GifItem) => void;
}

/**
 * The check stands outside of EnabledGifPicker, so that its hooks neither read the collection nor
 * ask for GIFs while the service is off.
 */
export function GifPicker({ onGifClick }: GifPickerProps) {
  const t = useMessages();
  return klipyService.isEnabled() ? (
    <EnabledGifPicker onGifClick={onGifClick} />
  ) : (
    <p className="gif-grid-empty">{t(GIF_NOTICE_KEY)}</p>
  );
}

function EnabledGifPicker({ onGifClick }: GifPickerProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const favorites = useAtomValue(favoriteGifsAtom);
  const recents = useAtomValue(recentGifsAtom);
  const favoriteIds = useMemo(() => new Set(favorites.map(({ id }) => id)), [favorites]);
  /** None until the user has chosen one. */
  const [chosenView, setView] = useState<View>();
  // Decides the first view and is deliberately apart from recents. Somebody who opens the picker
  // without recent GIFs sees the popular ones, and still does after the first pick has made
  // recents non-empty.
  const [hadRecents, setHadRecents] = useState(recents.length > 0);
  /** None while the tabs show. */
  const [query, setQuery] = useState<string>();

  useEffect(() => {
    // What is picked later must not change the view.
    gifCollectionService.hydrate().then(() => setHadRecents(gifCollectionService.getRecents().length > 0));
  }, []);

  // The user's own choice goes first and outlasts a search, so the way back leads to the same
  // view.
  const view = chosenView ?? (hadRecents ? "recent" : "trending");
  const isRemote = query !== undefined || view === "trending";
  // Passes on three kinds of value. With the popular view and no search it is null, with " cat "
  // in the field it is "cat", and with a blank field it is an empty string, which finds nothing.
  // For local views it is undefined.
  const remote = useRemoteGifs(isRemote ? (query?.trim() ?? null) : undefined);
  const local = view === "favorites" ? favorites : recents;

  // A failure goes before the rest, as an empty list says nothing about the cause then. A blank
  // search field invites to type instead of claiming that nothing was found.
  function getEmptyMessage(): string {
    if (remote.hasFailed) return t("Failed to load GIFs");
    if (query === undefined) return t(EMPTY_MESSAGES[view]);
    return t(query.trim() ? "No GIFs found" : "Type to search GIFs");
  }
  // Added to the collection first, since the caller may close the picker.
  function handlePick(gif: GifItem) {
    gifCollectionService.addRecent(gif);
    onGifClick(gif);
  }

  return (
    <div className="gif-picker">
      {query === undefined ? (
        <GifPickerTabs activeTabId={view} onChange={setView} onSearchClick={() => setQuery("")} />
      ) : (
        <PickerSearchHeader
          value={query}
          onChange={setQuery}
          placeholder={t("Search GIFs")}
          autoFocus
          onBack={() => setQuery(undefined)}
        />
      )}
      <GifGrid
        key={query === undefined ? view : "search"}
        items={isRemote ? remote.items : local.map(toItem)}
        favoriteIds={favoriteIds}
        columnCount={isSmallScreen ? 2 : 3}
        emptyMessage={getEmptyMessage()}
        loading={isRemote && remote.isLoading}
        onPick={handlePick}
        onLoadMore={isRemote ? remote.loadMore : undefined}
      />
      <span className="gif-source">{t("Powered by KLIPY")}</span>
    </div>
  );
}

interface GifPickerTabsProps {
  activeTabId: View;
  onChange: (view: View) => void;
  onSearchClick: () => void;
}

function GifPickerTabs({ activeTabId, onChange, onSearchClick }: GifPickerTabsProps) {
  const t = useMessages();
  // With as const each id keeps its literal type and fits View. The list is made in here because
  // the titles need the translation.
  const views = [
    { id: "recent", title: t("Recent"), Icon: Clock },
    { id: "trending", title: t("Trending"), Icon: TrendingUp },
    { id: "favorites", title: t("Favorites"), Icon: Heart },
  ] as const;
  return (
    <PickerTabs>
      <PickerTab title={t("Search GIFs")} onClick={onSearchClick}>
        <Search aria-hidden />
      </PickerTab>
      {views.map(({ id, title, Icon }) => (
        <PickerTab key={id} title={title} isActive={activeTabId === id} onClick={() => onChange(id)}>
          <Icon aria-hidden />
        </PickerTab>
      ))}
    </PickerTabs>
  );
}
