/*
 * Gives the components below it two actions, which put an event into the user's bookmark list or
 * take it out. Both hand `changeOwnList` a function from the old tags to the new ones, which gives
 * undefined where the list already is as wanted. A failure is shown and not thrown, so the promise
 * doesn't tell callers whether it worked.
 */
import { BookmarkList } from "nostr-tools/kinds";
import { type ReactNode, useMemo } from "react";
import { lookupMessage } from "../i18n/lookupMessage.ts";
import { createBookmarkDraftEvent } from "../services/events/listDrafts.ts";
import { buildListTag, isListTagOf } from "../services/events/listedEvents.ts";
import { type Bookmarks, BookmarksContext } from "./contexts/BookmarksContext.ts";
import { useNostr } from "./contexts/NostrContext.ts";
import { useLatest } from "./hooks/useLatest.ts";
import { changeOwnList } from "./ownListChange.ts";
import { showFailure } from "./showFailure.ts";

export function BookmarksProvider({ children }: { children: ReactNode }) {
  const getNostr = useLatest(useNostr());
  const bookmarks = useMemo<Bookmarks>(() => {
    async function changeBookmarks(
      whatFailed: string,
      change: (tags: string[][]) => string[][] | undefined,
    ): Promise<void> {
      // Asked for at each call, so that `bookmarks` can stay one object while the account changes,
      // and users of the context aren't drawn again for it.
      const nostr = getNostr();
      try {
        await changeOwnList(nostr, {
          kind: BookmarkList,
          change,
          createDraft: createBookmarkDraftEvent,
          update: nostr.updateBookmarkListEvent,
        });
      } catch (error) {
        showFailure(lookupMessage(whatFailed), error);
      }
    }
    return {
      addBookmark: (event) =>
        changeBookmarks("Failed to add bookmark", (tags) =>
          tags.some(isListTagOf(event)) ? undefined : [...tags, buildListTag(event)],
        ),
      removeBookmark: (event) =>
        changeBookmarks("Failed to remove bookmark", (tags) => {
          const isThis = isListTagOf(event);
          // Takes out every tag that matches, so an event listed twice is gone after one removal.
          return tags.some(isThis) ? tags.filter((tag) => !isThis(tag)) : undefined;
        }),
    };
  }, [getNostr]);
  return <BookmarksContext value={bookmarks}>{children}</BookmarksContext>;
}
