/*
 * Draws a button that puts a note on the account's bookmark list or takes it off. Whether it is on
 * is read from the list event, so its look follows that event and not the click.
 */
import { Bookmark } from "lucide-react";
import { useBookmarks } from "../../providers/contexts/BookmarksContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useIsRunning } from "../../providers/hooks/useIsRunning.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { isListTagOf } from "../../services/events/listedEvents.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { runOnce } from "../../services/util/singleRuns.ts";
import { useStuff } from "../stats/useStuffStats.ts";
import { StatsButton } from "./StatsButton.tsx";

export function BookmarkButton({ stuff }: { stuff: Stuff }) {
  const t = useMessages();
  const { pubkey, bookmarkListEvent, checkLogin } = useNostr();
  const { addBookmark, removeBookmark } = useBookmarks();
  const { event, stuffKey } = useStuff(stuff);
  // Account and thing together: buttons for the same note share the busy state, and other notes
  // stay free.
  const runName = `bookmark ${pubkey} ${stuffKey}`;
  const isBusy = useIsRunning(runName);
  // Comes after the hooks, which React needs in the same order at each render.
  if (!pubkey) return null;

  // A thing outside the network has no event: it counts as not bookmarked, and the button is
  // disabled.
  const isBookmarked = event !== undefined && (bookmarkListEvent?.tags.some(isListTagOf(event)) ?? false);
  const change = isBookmarked ? removeBookmark : addBookmark;
  return (
    <StatsButton
      title={t(isBookmarked ? "Remove bookmark" : "Bookmark")}
      icon={<Bookmark aria-hidden className={isBookmarked ? "stats-filled" : ""} />}
      isOn={isBookmarked}
      isBusy={isBusy}
      disabled={!event || isBusy}
      onClick={() => event && checkLogin(() => runOnce(runName, () => change(event)))}
    />
  );
}
