import { useState } from "react";
import { UserItemSkeleton } from "../../accounts/people/UserItemSkeleton.tsx";
import { UserItem } from "../../notes/people/UserItem.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { dulmereService } from "../../services/singletons.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { ListEntry } from "../../ui/lists/ListEntry.tsx";
import { useInfiniteScroll } from "../../ui/lists/useInfiniteScroll.ts";
import "../../ui/lists/listEnd.css";
import "../lists/PubkeyList.css";

const PROFILE_SEARCH_SHOW_STEP = 20;
const PROFILE_SEARCH_PAGE_SIZE = 50;

/** The people whose name or address fits a text. */
export const ProfileSearchResults = ({ search }: { search: string }) => (
  <FoundPeople key={search} search={search} />
);

/** What is found for another text belongs to another list. */
function FoundPeople({ search }: { search: string }) {
  const t = useMessages();
  const [pubkeys, setPubkeys] = useState<string[]>([]);

  async function loadMore(): Promise<boolean> {
    const found = await dulmereService.searchUsers(search, PROFILE_SEARCH_PAGE_SIZE, pubkeys.length);
    const all = new Set([...pubkeys, ...found.map(({ pubkey }) => pubkey)]);
    setPubkeys([...all]);
    // The service may begin anew instead of coming to an end.
    return found.length === PROFILE_SEARCH_PAGE_SIZE && all.size > pubkeys.length;
  }
  const list = useInfiniteScroll({
    items: pubkeys,
    showCount: PROFILE_SEARCH_SHOW_STEP,
    onLoadMore: loadMore,
  });
  return (
    <div className="pubkey-list">
      {list.visibleItems.map((pubkey) => (
        <ListEntry key={pubkey} name={pubkey}>
          <UserItem userId={pubkey} />
        </ListEntry>
      ))}
      <div ref={list.bottomRef} />
      {list.shouldShowLoadingIndicator && <UserItemSkeleton />}
      {!list.shouldShowLoadingIndicator && list.failed && (
        <div className="list-end" role="alert">
          <p>{t("Try again later or check your connection")}</p>
          <Button variant="secondary" onClick={list.retryLoadMore}>
            {t("Retry")}
          </Button>
        </div>
      )}
      {!list.shouldShowLoadingIndicator && !list.failed && pubkeys.length === 0 && (
        <p className="list-end">{t("n users", { count: 0 })}</p>
      )}
    </div>
  );
}
