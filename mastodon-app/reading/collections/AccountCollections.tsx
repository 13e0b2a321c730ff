/*
 * Shows the collections that an account curates or, with "ic" in the query, those that feature the
 * user. AccountCollections settles whose list it is from the route and hands over to Collections,
 * which keeps one PagedList for as long as it is mounted. That list pulls its pages through the
 * function from createPages, and its state decides between rows, loader, error and empty text. The
 * account itself loads separately through useAccount, so the title can change after the rows have
 * come. A new collection made in the sheet leads to its own page or reloads the list.
 */
import { useEffect, useState, useSyncExternalStore } from "preact/compat";
import { clientApi } from "../../core/api/clients.ts";
import { isMissing } from "../../core/api/isMissing.ts";
import { Paginator } from "../../core/api/paginator.ts";
import { t } from "../../core/i18n/t.ts";
import { CollectionCard } from "../../core/kit/collections/CollectionCard.tsx";
import { GuardedRow } from "../../core/kit/GuardedRow.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { Navigate } from "../../core/kit/links/Navigate.tsx";
import { navigate, useParams, useSearchParams } from "../../core/kit/links/router.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { useOpened } from "../../core/kit/sheets/useOpened.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import { accountKey } from "../../core/state/accountKey.ts";
import { supportsCollections } from "../../core/state/lists.ts";
import { states } from "../../core/state/states.ts";
import { getCurrentAccountID } from "../../core/storage/accounts.ts";
import { toUnicode } from "../../core/util/domain.ts";
import { opensElsewhere } from "../../core/util/opensElsewhere.ts";
import { BelievedAccount } from "../accounts/BelievedAccount.tsx";
import { useAccount } from "../accounts/useAccount.ts";
import { FailedLoad } from "../lists/FailedLoad.tsx";
import { type FetchedPage, PagedList } from "../lists/PagedList.ts";
import { PlainPage } from "../places/PlainPage.tsx";
import { type Collection, CollectionAddEditSheet } from "./CollectionAddEditSheet.tsx";
import "./collections.css";
import { TryAgain } from "../../core/kit/TryAgain.tsx";

const PAGE_SIZE = 80;

/**
 * Returns a fetcher that remembers its paginator between calls: each call takes the next page, and
 * a call for the first page starts over. Two lists must not share one fetcher, or they would take
 * pages from each other.
 */
function createPages(id: string, instance: string, isFeaturing: boolean) {
  const account = clientApi({ instance }).masto.v1.accounts.$select(id);
  const { list } = isFeaturing ? account.inCollections : account.collections;
  const open = () => new Paginator(list.$raw, { limit: PAGE_SIZE });
  let pages = open();
  return async (isFirst: boolean): Promise<FetchedPage<Collection>> => {
    // Without a new paginator a reload would go on behind the last page read instead of starting
    // at the top.
    if (isFirst) pages = open();
    const { done, value } = await pages.next();
    // A finished paginator may give no value, which becomes an empty page. isLast comes from the
    // paginator and not from the number of items, so a page with fewer than 80 does not by itself
    // end the list.
    return { done, value: (value?.collections ?? []) as Collection[], isLast: !pages.hasMore };
  };
}

/** The collections that somebody curates, or those that the user is in. */
export function AccountCollections() {
  // The id is taken out by itself so that params keeps the rest of the route, of which the
  // instance is used.
  const { id = "", ...params } = useParams();
  const [search] = useSearchParams();
  const { instance } = clientApi({ instance: params.instance });
  const isFeaturing = search.has("ic");
  // Both parts are compared, since an id has meaning only on its own server: id 5 on another
  // instance is somebody else.
  const isOwn = id === getCurrentAccountID() && instance === clientApi().instance;
  // The featuring list is shown for the user's own account only, so for others the address falls
  // back to their plain list.
  if (isFeaturing && !isOwn) return <Navigate to={`/${instance}/a/${id}/c`} />;
  return (
    <BelievedAccount
      key={`${instance} ${id} ${isFeaturing}`}
      id={id}
      instance={instance}
      title={t("Collections")}
      path="/c"
    >
      <Collections {...{ id, instance, isFeaturing, isOwn }} />
    </BelievedAccount>
  );
}

/**
 * All four are fixed for one mount: the key in AccountCollections changes with id, instance and
 * isFeaturing, and isOwn follows from the first two.
 */
interface CollectionsProps {
  id: string;
  instance: string;
  isFeaturing: boolean;
  isOwn: boolean;
}

function Collections({ id, instance, isFeaturing, isOwn }: CollectionsProps) {
  const { value: account, state, reload } = useAccount(id, instance);
  const { opened: isCreating, open: setCreating, close } = useOpened<true>();
  // The initializer runs once per mount, so the list does not follow later changes of the props.
  // The key on BelievedAccount makes up for this by mounting everything anew for another account
  // or another tab.
  const [list] = useState(
    () => new PagedList<Collection>({ fetchItems: createPages(id, instance, isFeaturing) }),
  );
  const { phase, error, entries, hasMore } = useSyncExternalStore(list.subscribe, list.getState);

  // Loads the first page once after mounting. The void keeps the promise from being returned, as
  // an effect may only return a cleanup function.
  useEffect(() => void list.load(true), []);
  // The account and the list are separate requests and either can fail alone, so the account is
  // only asked for again when it failed too.
  function retry() {
    void list.retry();
    if (state === "error") reload();
  }

  // An older server has the account, but no collections.
  const isUnsupported = phase === "error" && isMissing(error) && account !== undefined;
  const acct = account && toUnicode(account.acct);
  // False until the account is there, so the title stays plain "Collections" rather than naming an
  // undefined user.
  const isOther = Boolean(account) && !isOwn;
  const title = isFeaturing
    ? t("Collections featuring you")
    : isOther
      ? t("Collections by {username}", { username: acct?.includes("@") ? acct : `@${acct}` })
      : t("Collections");
  useTitle(title, "/:instance?/a/:id/c");
  const route = `/${instance}/a/${id}`;

  return (
    <PlainPage
      id="account-collections-page"
      title={
        <>
          {t("Collections")}
          {isOther && (
            <small>
              <Link
                to={route}
                onClick={(event) => {
                  // Such clicks are left to the browser as on a plain link. Others stay on this
                  // page and set states.showAccount instead of following the route.
                  if (opensElsewhere(event)) return;
                  event.preventDefault();
                  if (account) states.showAccount = { account, instance };
                }}
              >
                @{acct}
              </Link>
            </small>
          )}
        </>
      }
      headerStart={isOwn ? undefined : false}
      isLoading={phase === "loading"}
      headerEnd={
        isOwn &&
        !isFeaturing &&
        supportsCollections() && (
          <button type="button" class="icon-btn" onClick={() => setCreating(true)}>
            <Icon icon="plus" size="l" alt={t("New collection")} />
          </button>
        )
      }
    >
      {isOwn && (
        <nav class="filter-bar">
          <Icon icon="collections" size="l" />
          <Link to={`${route}/c`} aria-current={!isFeaturing || undefined}>
            {t("Created by you")}
          </Link>
          <Link to={`${route}/c?ic=1`} aria-current={isFeaturing || undefined}>
            {t("Featuring you")}
          </Link>
        </nav>
      )}
      {entries.length > 0 ? (
        <>
          <ul class="collection-list">
            {entries.map((collection) => (
              <GuardedRow key={collection.id}>
                {() => (
                  <li>
                    <CollectionCard
                      collection={collection}
                      instance={instance}
                      size="l"
                      showMeta={!isFeaturing}
                      creatorAccount={states.accounts[accountKey(collection.accountId, instance)]}
                    />
                  </li>
                )}
              </GuardedRow>
            ))}
          </ul>
          <footer class="ui-state">
            {phase === "loading" ? (
              <Loader isAnswer />
            ) : phase === "error" ? (
              <TryAgain class="btn plain" onRetry={retry}>
                {t("Show more…")}
              </TryAgain>
            ) : (
              hasMore && (
                <button type="button" class="btn plain" onClick={() => void list.load()}>
                  {t("Show more…")}
                </button>
              )
            )}
            {entries.length > 1 && (
              <small class="insignificant">
                {t("{0, plural, one {# collection} other {# collections}}", [entries.length])}
              </small>
            )}
          </footer>
        </>
      ) : phase === "error" && !isUnsupported ? (
        <FailedLoad text={t("Unable to load collections.")} error={error} onRetry={retry} />
      ) : (
        <p class="state">
          {phase === "default" || isUnsupported ? (
            isFeaturing ? (
              t("No collections featuring you yet.")
            ) : (
              t("No collections yet.")
            )
          ) : (
            <Loader isAnswer />
          )}
        </p>
      )}
      {isCreating && (
        <ModalSheet onClose={() => void close()}>
          <CollectionAddEditSheet
            onClose={(result) => {
              // Closing comes first for each outcome. Its answer tells whether the sheet was still
              // open when the result came: if so, the user is taken to the new collection; if it
              // had been closed in the meantime, nobody is moved away and the list is reloaded
              // from the top to include it.
              const isOpen = close();
              if (result?.state !== "success") return;
              if (isOpen) navigate(`/${instance}/c/${result.collection.id}`);
              else void list.load(true);
            }}
          />
        </ModalSheet>
      )}
    </PlainPage>
  );
}
