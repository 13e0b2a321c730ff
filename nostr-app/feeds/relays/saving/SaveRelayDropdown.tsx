/*
 * Draws a star button that opens a list of places where the given relays can be kept: the
 * favourites, each relay set and a new set. The urls are normalised once and then used both for
 * the state of the star and for the rows. The same rows go into a drawer on a small screen and
 * into a dropdown menu on a large one, and one open state serves both.
 */
import { Star } from "lucide-react";
import { type MouseEvent, useMemo, useState } from "react";
import { useFavoriteRelays } from "../../../providers/contexts/FavoriteRelaysContext.ts";
import { useScreenSize } from "../../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { normalizeUrl } from "../../../services/util/url.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { DropdownMenuLabel, DropdownMenuSeparator } from "../../../ui/DropdownMenuItems.tsx";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "../../../ui/menus/DropdownMenu.tsx";
import { Drawer, DrawerContent, DrawerTitle, DrawerTrigger } from "../../../ui/overlays/Drawer.tsx";
import { DrawerRows } from "../../../ui/overlays/DrawerRows.tsx";
import { FavoriteRelayToggleItem, NewRelaySetItem, RelaySetToggleItem } from "./saveRelayItems.tsx";
import "./SaveRelayDropdown.css";

interface SaveRelayDropdownProps {
  /** One relay or several, which are saved together. */
  urls: string[];
  /** For title bars. */
  bigButton?: boolean;
}

/**
 * React events bubble through the component tree, even out of overlays that are drawn elsewhere in
 * the page. Without this, a click on the star or in the list would also reach a clickable parent.
 */
const stopPropagation = (event: MouseEvent) => event.stopPropagation();

/** Keeps relays among the favourites or in a relay set. The star is full when they are kept already. */
export function SaveRelayDropdown({ urls, bigButton = false }: SaveRelayDropdownProps) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const { favoriteRelays, relaySets } = useFavoriteRelays();
  const [isOpen, setIsOpen] = useState(false);
  // Callers may pass a new array with the same urls in each render. As text, equal lists are
  // equal, so the memo below holds.
  const key = JSON.stringify(urls);
  const normalizedUrls = useMemo(() => {
    // Read back from the key instead of from `urls`, so that the key is the one dependency.
    const given: string[] = JSON.parse(key);
    // Drops urls for which `normalizeUrl` gives an empty string. If none is left, the button is
    // disabled.
    return given.map(normalizeUrl).filter(Boolean);
  }, [key]);
  // The check of the length is needed because `every` is true for an empty list, which would fill
  // the star for no relay at all.
  const isKeptIn = (list: string[]) =>
    normalizedUrls.length > 0 && normalizedUrls.every((url) => list.includes(url));
  // One place must hold all the relays. With a and b given, a among the favourites and b in a set,
  // the star stays empty.
  const isSaved = isKeptIn(favoriteRelays) || relaySets.some(({ relayUrls }) => isKeptIn(relayUrls));

  const title = `${t("Save to")} ...`;
  const button = (
    <Button
      variant="ghost"
      size={bigButton ? "titlebar-icon" : "icon"}
      className="save-relay-button"
      aria-label={title}
      data-saved={isSaved || undefined}
      disabled={normalizedUrls.length === 0}
      onClick={stopPropagation}
    >
      <Star aria-hidden />
    </Button>
  );
  const favorites = <FavoriteRelayToggleItem urls={normalizedUrls} />;
  const sets = relaySets.map((set) => <RelaySetToggleItem key={set.id} set={set} urls={normalizedUrls} />);
  const newSet = <NewRelaySetItem urls={normalizedUrls} />;

  // The trigger takes over the button through `asChild`, so the button's own click handler must
  // stay limited to stopping the event.
  if (isSmallScreen)
    return (
      <Drawer open={isOpen} onOpenChange={setIsOpen}>
        <DrawerTrigger asChild>{button}</DrawerTrigger>
        <DrawerContent title={title} onClick={stopPropagation}>
          <DrawerTitle className="save-relay-title">{title}</DrawerTitle>
          <DrawerRows>
            {favorites}
            {sets}
            <hr className="save-relay-rule" />
            {newSet}
          </DrawerRows>
        </DrawerContent>
      </Drawer>
    );
  return (
    <DropdownMenu open={isOpen} onOpenChange={setIsOpen}>
      <DropdownMenuTrigger asChild>{button}</DropdownMenuTrigger>
      <DropdownMenuContent align="end" onClick={stopPropagation}>
        <DropdownMenuLabel>{title}</DropdownMenuLabel>
        {favorites}
        {sets}
        <DropdownMenuSeparator />
        {newSet}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
