/*
 * Shows on how many relays a note was seen and leads to the page of each. The list is a snapshot
 * for notes of others and follows the client service for the user's own. Without any relay the
 * button is disabled and has no menu. Otherwise the relays stand in a menu or, on a small screen,
 * in a drawer.
 */
import { Radio } from "lucide-react";
import { type ReactElement, useCallback, useState, useSyncExternalStore } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { toRelay } from "../../services/links.ts";
import { clientService } from "../../services/singletons.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { simplifyUrl } from "../../services/util/urlTests.ts";
import { DropdownMenuItem, DropdownMenuLabel, DropdownMenuSeparator } from "../../ui/DropdownMenuItems.tsx";
import { RelayIcon } from "../../ui/images/RelayIcon.tsx";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "../../ui/menus/DropdownMenu.tsx";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { Drawer, DrawerContent, DrawerTrigger } from "../../ui/overlays/Drawer.tsx";
import { DrawerRow, DrawerRows } from "../../ui/overlays/DrawerRows.tsx";
import { StatsButton } from "./StatsButton.tsx";

/** Closing the drawer goes a step back in the browser's history, which must not take the new page with it. */
const DRAWER_CLOSES_MS = 50;

/** Where the note was seen when it came on view. The user's own new one goes from relay to relay meanwhile. */
function useSeenRelays(stuff: Stuff): string[] {
  const { pubkey } = useNostr();
  const id = typeof stuff === "string" ? undefined : stuff.id;
  const isOwn = typeof stuff !== "string" && stuff.pubkey === pubkey;
  // One string instead of a list, because useSyncExternalStore compares snapshots by identity: a
  // new array at each read would make it render without end. A space can separate the addresses,
  // as a URL contains none.
  const read = () => (id === undefined ? "" : clientService.getSeenEventRelayUrls(id).join(" "));
  // Read once at the first render, so the count under other people's notes doesn't change while
  // they are being read.
  const [first] = useState(read);
  // React subscribes anew whenever it gets another function, so this one must stay the same
  // between renders. For notes of others it listens to nothing and returns an empty unsubscriber.
  const listen = useCallback(
    (listener: () => void) => (isOwn && id !== undefined ? clientService.listenSeen(id, listener) : () => {}),
    [isOwn, id],
  );
  const urls = useSyncExternalStore(listen, isOwn ? read : () => first);
  // Splitting an empty string gives a list with one empty string, which would count as a relay.
  return urls ? urls.split(" ") : [];
}

/** The relays from which the note came, as ways to their pages. */
export function SeenOnButton({ stuff }: { stuff: Stuff }) {
  const t = useMessages();
  const relayUrls = useSeenRelays(stuff);
  // Zero becomes an empty text, for which StatsButton shows no number and leaves it out of its
  // label too.
  const button = (
    <StatsButton
      title={t("Seen on")}
      icon={<Radio aria-hidden />}
      count={relayUrls.length || ""}
      disabled={relayUrls.length === 0}
    />
  );
  return relayUrls.length === 0 ? button : <RelayChoice relayUrls={relayUrls}>{button}</RelayChoice>;
}

function RelayChoice({ relayUrls, children }: { relayUrls: string[]; children: ReactElement }) {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const { push } = useSecondaryPage();
  const [isDrawerOpen, setIsDrawerOpen] = useState(false);

  // The order matters: first the drawer closes and takes its step back, then the new page is
  // pushed.
  function handleDrawerChoice(url: string) {
    setIsDrawerOpen(false);
    setTimeout(() => push(toRelay(url)), DRAWER_CLOSES_MS);
  }

  if (isSmallScreen) {
    return (
      <Drawer open={isDrawerOpen} onOpenChange={setIsDrawerOpen}>
        <DrawerTrigger asChild>{children}</DrawerTrigger>
        <DrawerContent title={t("Seen on")}>
          <DrawerRows>
            {relayUrls.map((url) => (
              <DrawerRow key={url} onClick={() => handleDrawerChoice(url)}>
                <RelayIcon url={url} />
                <span>{simplifyUrl(url)}</span>
              </DrawerRow>
            ))}
          </DrawerRows>
        </DrawerContent>
      </Drawer>
    );
  }
  // There is no drawer to close here, so a choice pushes its page without delay.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>{children}</DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuLabel>{t("Seen on")}</DropdownMenuLabel>
        <DropdownMenuSeparator />
        {relayUrls.map((url) => (
          <DropdownMenuItem key={url} onSelect={() => push(toRelay(url))}>
            <RelayIcon url={url} />
            {simplifyUrl(url)}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
