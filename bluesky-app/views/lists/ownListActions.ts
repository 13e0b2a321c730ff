/*
 * Builds the handlers with which the maker of a list adds people, edits it or deletes it. The
 * dialogs for the first two open inside the page's main element and are skipped when that is
 * missing. Changes to the members are gathered into one delayed reload of the feed, whose timer
 * belongs to a single opening of the dialog.
 */
import { isModerationList } from "../../core/dataHelpers.ts";
import { linkToProfile } from "../../core/navigation.ts";
import type { ListView } from "../../core/wire.ts";
import type { ScreenCall } from "../../viewContext.ts";
import type { PagePresence } from "../shared/pagePresence.ts";
import type { UserScroll } from "../shared/userScroll.ts";
import { openListEditor, openMemberManager } from "./dialogs.ts";
import { type ListLoader, logFailure } from "./loading.ts";

const FEED_RELOAD_DELAY_MS = 1000;

interface Dependencies {
  call: ScreenCall;
  loader: ListLoader;
  presence: PagePresence;
  /** Whoever reads further down keeps the posts that are there. */
  userScroll: UserScroll;
}

/** What the maker of a list can do with it. */
export function createOwnListActions({ call, loader, presence, userScroll }: Dependencies) {
  const { root, router, context } = call;
  const { dataLayer, interactionHandlers } = context;

  function handleAddPeople(list: ListView): void {
    const main = root.querySelector("main");
    if (!main) return;
    let timer: ReturnType<typeof setTimeout> | null = null;
    const reloadFeed = () => {
      // Cleared first, so that onClose can tell a reload that is still due from one that has run.
      // The scroll check is repeated because the reader may have scrolled during the delay.
      timer = null;
      if (!userScroll.userHasScrolled) loader.loadFeedPage({ reload: true }).catch(logFailure);
    };
    void openMemberManager(main, list, {
      dataLayer,
      onChange: () => {
        if (isModerationList(list) || userScroll.userHasScrolled) return;
        // A further change starts the wait anew: changes at 0 and 600 ms lead to one reload at
        // 1600 ms.
        if (timer !== null) clearTimeout(timer);
        timer = setTimeout(reloadFeed, FEED_RELOAD_DELAY_MS);
      },
      onClose: () => {
        if (timer === null) return;
        // Nobody else will fetch the posts of those who were added last.
        clearTimeout(timer);
        reloadFeed();
      },
    });
  }

  function handleEditList(list: ListView): void {
    const main = root.querySelector("main");
    if (main) void openListEditor(main, list, dataLayer);
  }

  async function handleDeleteList(list: ListView): Promise<void> {
    const isDeleted = await interactionHandlers.listInteractionHandler.handleDeleteList(list);
    // Without a deletion, or once the reader has left, there is no page to go back from.
    if (!isDeleted || !presence.isPresent) return;
    router.back({ fallbackRoute: list.creator ? linkToProfile(list.creator) : "/" });
  }

  return { handleAddPeople, handleEditList, handleDeleteList };
}
