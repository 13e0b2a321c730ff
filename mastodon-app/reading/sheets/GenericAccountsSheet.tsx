/*
 * Draws a sheet of accounts for one request, which brings a ready array, a fetch function for
 * pages, or both. The request is read from the shared state once, when the sheet opens. Its fetch
 * function is wrapped as a page source for a PagedList, whose phase and entries the component
 * subscribes to. The raw entries are merged by id before they are drawn, and the merged accounts
 * in turn start the lookup of relationships. A counter in the shared state, together with a list
 * id, asks an open sheet to load again from its first page.
 */
import type { ComponentChildren } from "preact";
import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from "preact/compat";
import { useSnapshot } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { useLocationChange } from "../../core/kit/links/useLocationChange.ts";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { fetchRelationships, type Relationship } from "../../core/kit/people/relationships.ts";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import type { AccountListRequest } from "../../core/state/sheetRequests.ts";
import { states } from "../../core/state/states.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { MoreButton } from "../lists/MoreButton.tsx";
import { type FetchedPage, PagedList } from "../lists/PagedList.ts";
import { StatusView } from "../post/StatusView.tsx";
import { type ListedAccount, mergeAccounts } from "./mergeAccounts.ts";
import "./sheets.css";
import { TryAgain } from "../../core/kit/TryAgain.tsx";

type FetchAccounts = NonNullable<AccountListRequest["fetchAccounts"]>;

export interface GenericAccountsSheetProps
  extends Pick<AccountListRequest, "instance" | "excludeRelationshipAttrs" | "postID"> {
  /** For an empty list */
  blankCopy?: ComponentChildren;
  onClose: () => void;
}

/** The pages of a list whose last one can come together with the word that it is the last. */
function createSource(fetchAccounts: FetchAccounts | undefined) {
  // A last page may bring accounts and `done` together. The accounts go out as an ordinary page,
  // and this flag lets the next call answer `done` without another request.
  let hasEnded = false;
  return async (isFirst: boolean): Promise<FetchedPage<ListedAccount>> => {
    // A reload begins the list anew, so the end found earlier must be forgotten, or a finished
    // list would answer its reload with nothing.
    if (isFirst) hasEnded = false;
    if (!fetchAccounts || hasEnded) return { done: true };
    const { value, done } = await fetchAccounts(isFirst);
    hasEnded = Boolean(done);
    // A page without a value counts as the end, whether or not `done` was set.
    return value ? { value } : { done: true };
  };
}

/** How the user stands to each, as far as the user's own server knows these accounts. */
function useRelationships(accounts: readonly ListedAccount[], isOwnServer: boolean) {
  const [known, setKnown] = useState<Record<string, Relationship>>({});
  // Ids already asked for. They sit in a ref because marking them must not cause a redraw.
  const asked = useRef(new Set<string>());
  useEffect(() => {
    // Accounts grow page by page: when 40 are known and 40 more arrive, the request carries just
    // the new ones.
    const unknown = accounts.filter(({ id }) => !asked.current.has(id));
    if (!isOwnServer || unknown.length === 0) return;
    // Marked before the answer is there, so that a page arriving in the meantime doesn't ask for
    // the same ids again.
    for (const { id } of unknown) asked.current.add(id);
    void fetchRelationships(unknown).then((found) => {
      // Added to what is known at that moment, since the answers for two pages may arrive in
      // either order.
      if (found) setKnown((before) => ({ ...before, ...found }));
    });
  }, [accounts, isOwnServer]);
  return known;
}

/** Accounts that belong together: who follows somebody, who liked a post, whom the user has muted. */
export function GenericAccountsSheet(props: GenericAccountsSheetProps) {
  // Read once and without subscribing: the open sheet keeps its request even when the state is
  // cleared or given another one.
  const [request] = useState(() => states.showGenericAccounts);
  return request ? <AccountList {...props} request={request} /> : null;
}

/**
 * Stands apart from GenericAccountsSheet so that its hooks run only when there is a request.
 */
function AccountList({
  request,
  instance,
  excludeRelationshipAttrs = [],
  postID,
  blankCopy,
  onClose,
}: GenericAccountsSheetProps & { request: AccountListRequest }) {
  const { id: name, heading, accounts: given = [], fetchAccounts, showReactions } = request;
  const ref = useRef<HTMLDivElement>(null);
  const { reloadGenericAccounts } = useSnapshot(states);
  // The counter as it stood at the opening. Reloads that were asked for earlier are not meant for
  // this sheet.
  const [firstCount] = useState(states.reloadGenericAccounts.counter);
  const { instance: ownInstance } = clientApi();
  // Made once, so that redraws keep the pages. Without a fetch function the list begins in
  // "default" with the given accounts and needs no load; with one, "start" makes the effect below
  // fetch the first page.
  const [list] = useState(
    () =>
      new PagedList<ListedAccount>(
        { fetchItems: createSource(fetchAccounts) },
        { phase: fetchAccounts ? "start" : "default", entries: given, hasMore: false },
      ),
  );
  const { phase, entries, hasMore, isPaused } = useSyncExternalStore(list.subscribe, list.getState);
  // Besides sparing work, the memo keeps the same array between redraws, and the effect in
  // useRelationships depends on that identity.
  const accounts = useMemo(() => mergeAccounts(entries), [entries]);
  const relationships = useRelationships(accounts, !instance || instance === ownInstance);
  useLocationChange(onClose);

  const { counter } = reloadGenericAccounts;
  useEffect(() => {
    // If the sheet opened at counter 4, a change to 5 reloads it, provided the id in the state is
    // this list's own. A list without an id is never reloaded this way.
    const isForThis = counter !== firstCount && name && states.reloadGenericAccounts.id === name;
    if (fetchAccounts && (list.getState().phase === "start" || isForThis)) void list.load(true);
  }, [counter]);

  // "start" counts as loading, or the text for an empty list would show before the effect has
  // begun the first load.
  const isLoading = phase === "start" || phase === "loading";
  const isOwnServer = !instance || instance === ownInstance;
  const author = states.statuses[postID ?? ""]?.account;
  // An `acct` with "@" belongs to another server, whose followers and likes the user's server may
  // know only in part.
  const mayLackPeople = isOwnServer && (request.isAboutRemote || author?.acct.includes("@"));
  return (
    <Sheet id="generic-accounts-container" title={heading || t("Accounts")} onClose={onClose}>
      <div ref={ref}>
        {postID && <ListedPost postID={postID} instance={instance ?? ownInstance} />}
        {accounts.length > 0 ? (
          <>
            <ul class="listed-accounts">
              {accounts.map((account) => (
                <li key={account.id}>
                  {showReactions && <Reactions types={account._types} />}
                  <AccountBlock
                    account={account}
                    instance={instance}
                    showStats
                    excludeRelationshipAttrs={excludeRelationshipAttrs}
                    {...(isOwnServer && { relationship: relationships[account.id] ?? null })}
                  />
                </li>
              ))}
            </ul>
            {isLoading ? (
              <p class="ui-state">
                <Loader isAnswer />
              </p>
            ) : phase === "error" ? (
              // Not asked again when it comes into view: a server that fails would be asked without end.
              <div class="ui-state" role="alert">
                <p>{t("Error loading accounts")}</p>
                <TryAgain class="btn plain block" onRetry={() => void list.retry()}>
                  {t("Show more…")}
                </TryAgain>
              </div>
            ) : hasMore ? (
              <MoreButton
                key={entries.length}
                onWanted={() => void list.load()}
                isPaused={isPaused}
                root={ref.current?.closest<HTMLElement>(".sheet-body") ?? null}
              />
            ) : (
              <p class="ui-state insignificant">{t("The end.")}</p>
            )}
          </>
        ) : isLoading ? (
          <p class="ui-state">
            <Loader isAnswer />
          </p>
        ) : phase === "error" ? (
          <div class="ui-state" role="alert">
            <p>{t("Error loading accounts")}</p>
            <TryAgain onRetry={() => void list.retry()} />
          </div>
        ) : (
          <p class="ui-state insignificant">{blankCopy || t("Nothing to show")}</p>
        )}
        {mayLackPeople && phase === "default" && !hasMore && !blankCopy && (
          <p class="ui-state insignificant">
            {t("Some people may be missing: your server doesn't know of everybody on other servers.")}
          </p>
        )}
      </div>
    </Sheet>
  );
}

/** The post that the accounts have to do with */
function ListedPost({ postID, instance }: { postID: string; instance: string }) {
  const post = useEntry(states.statuses, postID);
  if (!post) return null;
  return (
    <Link class="accounts-post" to={`/${instance}/s/${post.id}`}>
      <StatusView status={post} instance={instance} size="s" readOnly />
    </Link>
  );
}

const Reactions = ({ types = [] }: { types?: readonly string[] }) => (
  <span class="accounts-reactions">
    {types.includes("reblog") && <Icon icon="rocket" class="reblog-icon" alt={t("Boosted")} />}
    {types.includes("favourite") && <Icon icon="heart" class="favourite-icon" alt={t("Liked")} />}
  </span>
);
