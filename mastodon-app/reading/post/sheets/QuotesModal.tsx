/*
 * Lists the posts that quote a given one, page by page. A Paginator fetches, a PagedList holds the
 * entries and the phase, and the component redraws from that list's state. The first page loads on
 * mount, later ones when the user asks.
 */
import type { mastodon } from "masto";
import { useEffect, useState, useSyncExternalStore } from "preact/compat";
import { Paginator } from "../../../core/api/paginator.ts";
import { t } from "../../../core/i18n/t.ts";
import { Loader } from "../../../core/kit/Loader.tsx";
import { Sheet } from "../../../core/kit/sheets/Sheet.tsx";
import { TryAgain } from "../../../core/kit/TryAgain.tsx";
import { PagedList } from "../../lists/PagedList.ts";
import { quoteRequests } from "../quoteRequests.ts";
import type { QuoteSheetProps } from "./QuoteChainModal.tsx";
import { QuotedPosts } from "./QuotedPosts.tsx";

const PAGE_SIZE = 20;

/** The posts that quote a post. The server that the post was read from knows them. */
export function QuotesModal({ statusId, instance, onClose = () => {} }: QuoteSheetProps) {
  // Made in the initializer so that one list and one paginator last as long as the sheet. New ones
  // on each render would lose the place reached and the entries.
  const [list] = useState(() => {
    const { quotes } = quoteRequests(statusId, instance);
    const pages = new Paginator(quotes.list.$raw, { limit: PAGE_SIZE });
    return new PagedList<mastodon.v1.Status>({
      // The spread awaits the page before `hasMore` is read, so isLast tells of the page just
      // fetched. Swapping the two would report the state before it.
      fetchItems: async () => ({ ...(await pages.next()), isLast: !pages.hasMore }),
    });
  });
  // Both functions are passed on without their object, so PagedList has to keep them bound.
  const { phase, entries, hasMore } = useSyncExternalStore(list.subscribe, list.getState);
  useEffect(() => void list.load(true), []);

  // A failed later page leaves the loaded quotes in place and only changes the area below them.
  // The error is tested before the empty list, or a failed first load would claim that there are
  // no quotes.
  return (
    <Sheet id="quotes-modal" title={t("Quotes")} onClose={onClose}>
      {entries.length > 0 && <QuotedPosts posts={entries} instance={instance} showQuoteCount />}
      <div class="ui-state" role={phase === "error" ? "alert" : undefined}>
        {phase === "start" || phase === "loading" ? (
          <Loader isAnswer />
        ) : phase === "error" ? (
          <>
            {entries.length === 0 && <p>{t("Error loading quotes")}</p>}
            <TryAgain class="btn plain" onRetry={() => void list.load()}>
              {entries.length > 0 && t("Show more…")}
            </TryAgain>
          </>
        ) : entries.length === 0 ? (
          t("No quotes yet")
        ) : hasMore ? (
          <button type="button" class="btn plain" onClick={() => void list.load()}>
            {t("Show more…")}
          </button>
        ) : (
          t("The end.")
        )}
      </div>
    </Sheet>
  );
}
