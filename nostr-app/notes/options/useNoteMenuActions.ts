import type { NostrEvent } from "nostr-tools/core";
import { useBookmarks } from "../../providers/contexts/BookmarksContext.ts";
import { useCurrentRelays } from "../../providers/contexts/CurrentRelaysContext.ts";
import { useFavoriteRelays } from "../../providers/contexts/FavoriteRelaysContext.ts";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { usePinList } from "../../providers/contexts/PinListContext.ts";
import { getNoteActions, type NoteAction, type NoteActionDeps } from "./noteActions.ts";
import { getRepublishActions } from "./republishActions.tsx";

/** What the user can do with a note now. */
export function useNoteMenuActions(
  event: NostrEvent,
  openDialog: NoteActionDeps["openDialog"],
): NoteAction[] {
  const nostr = useNostr();
  const { relayUrls } = useCurrentRelays();
  const { relaySets, favoriteRelays } = useFavoriteRelays();
  const relays = { relaySets, relayUrls: [...relayUrls, ...favoriteRelays] };
  return getNoteActions(event, {
    nostr,
    muteList: useMuteList(),
    bookmarks: useBookmarks(),
    pinList: usePinList(),
    republishActions: getRepublishActions(event, relays, event.pubkey === nostr.pubkey),
    openDialog,
  });
}
