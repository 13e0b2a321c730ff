import type { NostrEvent } from "nostr-tools/core";
import { createContext } from "react";
import { useProvided } from "./useProvided.ts";

/** Changes of the user's bookmark list. They tell of their failures themselves. */
export interface Bookmarks {
  addBookmark: (event: NostrEvent) => Promise<void>;
  removeBookmark: (event: NostrEvent) => Promise<void>;
}

export const BookmarksContext = createContext<Bookmarks | undefined>(undefined);

export const useBookmarks = () =>
  useProvided(BookmarksContext, "useBookmarks must be used within a BookmarksProvider");
