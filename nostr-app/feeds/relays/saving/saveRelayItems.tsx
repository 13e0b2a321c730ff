/*
 * Provides the rows for keeping relays somewhere: two kinds that switch a place on or off, and one
 * that creates a set. Each works out its text, state and action from the favourite relays context
 * and leaves the drawing to `SaveItem`. That picks the drawer or menu form by screen size and
 * sends each press through the login check. Urls must be normalised beforehand, since they are
 * compared as plain strings.
 */
import { Check, FolderPlus, type LucideIcon, Plus } from "lucide-react";
import { useFavoriteRelays } from "../../../providers/contexts/FavoriteRelaysContext.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import type { RelaySet } from "../../../services/relays/relaySet.ts";
import { DropdownMenuItem } from "../../../ui/DropdownMenuItems.tsx";
import { DrawerRow } from "../../../ui/overlays/DrawerRows.tsx";

interface SaveItemProps {
  icon: LucideIcon;
  text: string;
  /** For places where the relays can be kept; others are pressed once. */
  isOn?: boolean;
  /** Runs when somebody is logged in. */
  onPress: () => unknown;
}

/** A row of the drawer, or of the menu on a large screen. Both stay open, since relays may go to several places. */
function SaveItem({ icon: Icon, text, isOn, onPress }: SaveItemProps) {
  const { isSmallScreen } = useScreenSize();
  const { checkLogin } = useNostr();
  // A row without `isOn` gets no role of a checkbox. In the drawer the role is a plain "checkbox",
  // since "menuitemcheckbox" belongs inside a menu.
  const role = isOn === undefined ? undefined : isSmallScreen ? "checkbox" : "menuitemcheckbox";
  const look = {
    className: "save-relay-item",
    ...(role && { role, "aria-checked": isOn }),
    children: (
      <>
        <Icon aria-hidden />
        <span dir="auto">{text}</span>
      </>
    ),
  };
  const handlePress = () => void checkLogin(onPress);
  if (isSmallScreen) return <DrawerRow {...look} onClick={handlePress} />;
  return (
    <DropdownMenuItem
      {...look}
      onSelect={(event) => {
        // Keeps the menu open after a row with a state is pressed. The row for a new set has no
        // role and leaves the menu's default in place.
        if (role) event.preventDefault();
        handlePress();
      }}
    />
  );
}

interface RelaysProps {
  /** In the form in which relays are compared. */
  urls: string[];
}

export function FavoriteRelayToggleItem({ urls }: RelaysProps) {
  const t = useMessages();
  const { favoriteRelays, addFavoriteRelays, deleteFavoriteRelays } = useFavoriteRelays();
  // Relays that are only partly among the favourites count as off, so a press adds and doesn't
  // remove.
  const isOn = urls.every((url) => favoriteRelays.includes(url));
  return (
    <SaveItem
      icon={isOn ? Check : Plus}
      text={t(isOn ? "Unfavorite" : "Favorite")}
      isOn={isOn}
      onPress={() => (isOn ? deleteFavoriteRelays(urls) : addFavoriteRelays(urls))}
    />
  );
}

export function RelaySetToggleItem({ set, urls }: RelaysProps & { set: RelaySet }) {
  const { updateRelaySet } = useFavoriteRelays();
  const missingUrls = urls.filter((url) => !set.relayUrls.includes(url));
  const isOn = missingUrls.length === 0;
  // The whole list after the next press. With a and b in the set and b and c given, c is missing
  // and the result is a, b, c. Pressed again, b and c both go and a stays. The relays already
  // there keep their order.
  const relayUrls = isOn
    ? set.relayUrls.filter((url) => !urls.includes(url))
    : [...set.relayUrls, ...missingUrls];
  return (
    <SaveItem
      icon={isOn ? Check : Plus}
      text={set.name}
      isOn={isOn}
      onPress={() => updateRelaySet({ ...set, relayUrls })}
    />
  );
}

export function NewRelaySetItem({ urls }: RelaysProps) {
  const t = useMessages();
  const { createRelaySet } = useFavoriteRelays();
  // Runs after the login check, so the name isn't asked for before.
  async function handlePress() {
    const name = window.prompt(t("Enter a name for the new relay set"));
    // A cancelled prompt gives `null` and an empty one an empty string; neither creates a set.
    if (name) await createRelaySet(name, urls);
  }
  return <SaveItem icon={FolderPlus} text={t("Save to a new relay set")} onPress={handlePress} />;
}
