/*
 * Builds the page's "more" menu: opening and sharing the address, sorting, the actions open to a
 * curator or a member, and a switch between servers. It holds hardly any state of its own: sort,
 * sheets, leaving and the loading flag belong to the page and come in as props, so a press mostly
 * calls back to the page. The server switch either links straight to a known home address or
 * searches the user's own server for the collection's URL and goes to the id found there.
 */
import { MenuDivider, MenuHeader, MenuItem } from "@szhsin/react-menu";
import { clientApi } from "../../core/api/clients.ts";
import { safeHref } from "../../core/content/safeHref.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { prepareNavigation } from "../../core/kit/links/router.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import { MenuLink } from "../../core/kit/menus/MenuLink.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { tellFailure } from "../../core/kit/toasts/tellFailure.ts";
import { useLatestRun } from "../../core/kit/useLatestRun.ts";
import { hasComposer } from "../../core/shell/LazyCompose.tsx";
import { showCompose } from "../../core/shell/openComposer.ts";
import { supportsCollections } from "../../core/state/lists.ts";
import { getDomain, parseURL } from "../../core/util/domain.ts";
import type { LatestRun } from "../../core/util/latestRun.ts";
import { LeaveNote } from "./CollectionAccountActions.tsx";
import type { CollectionSheet } from "./CollectionPage.tsx";
import { COLLECTION_SORTS, type CollectionSort } from "./sortMembers.ts";
import type { describeCollection, LoadedCollection } from "./useCollection.ts";

/**
 * With 2 accounts the sort entries are disabled; with 3 they can be pressed.
 */
const MIN_TO_SORT = 3;

export interface CollectionMenuProps {
  /**
   * Undefined until the collection has arrived; the menu is drawn even then, with facts missing
   * too.
   */
  loaded: LoadedCollection | undefined;
  facts: ReturnType<typeof describeCollection> | undefined;
  instance: string;
  isLoading: boolean;
  /**
   * Writes the page's own load state, so a search started from this menu shows as loading on the
   * whole page and disables most entries here.
   */
  setLoading: (isLoading: boolean) => void;
  isHidden: boolean;
  sort: CollectionSort;
  setSort: (sort: CollectionSort) => void;
  /**
   * Picks the sheet the page opens; the menu renders none itself.
   */
  setSheet: (sheet: CollectionSheet) => void;
  leave: () => Promise<void>;
  isLeaving: boolean;
}

/** "a.example/@ann/collections/1", with the path in the background. */
function PrettyAddress({ address }: { address: string }) {
  const path = parseURL(address)?.pathname.replace(/\/$/, "");
  return (
    <span class="should-cloak">
      {getDomain(address) || address}
      {path && <span class="insignificant">{path}</span>}
    </span>
  );
}

export function CollectionMenu(props: CollectionMenuProps) {
  const { loaded, facts, isLoading, isHidden, sort, setSort, setSheet } = props;
  // Asked without an instance, so this concerns the user's current account and not the server
  // whose page is shown.
  const { authenticated } = clientApi();
  // The menu closes with the press; the page stays.
  const runs = useLatestRun();
  const collection = loaded?.collection;
  const href = safeHref(collection?.url);
  // Without a usable collection URL, copying, sharing and posting fall back to the address of the
  // open page. The external link has no such fallback and is left out.
  const address = href ?? location.href;
  // Counts items, not loaded accounts, and is 0 before loading, which keeps sorting disabled.
  const count = collection?.items?.length ?? 0;

  async function copy() {
    try {
      // Browsers offer no clipboard object outside secure contexts and may refuse the write. Both
      // cases throw inside this try and end in the failure notice.
      await navigator.clipboard.writeText(address);
      showToastNotice(t("Link copied"));
    } catch {
      showToastNotice(t("Unable to copy link"));
    }
  }

  return (
    <MoreMenu>
      {href && (
        <MenuItem href={href} target="_blank" rel="noopener noreferrer">
          <Icon icon="external" /> <PrettyAddress address={href} />
        </MenuItem>
      )}
      {authenticated && hasComposer() && (
        <MenuItem
          disabled={isLoading}
          onClick={() => showCompose({ draftStatus: { status: `\n\n${address}` } })}
        >
          <Icon icon="quill" /> <span>{t("Post collection")}</span>
        </MenuItem>
      )}
      <div class="menu-horizontal">
        <MenuItem disabled={isLoading} onClick={() => void copy()}>
          <Icon icon="link" /> <span>{t("Copy")}</span>
        </MenuItem>
        {"share" in navigator && (
          <MenuItem
            disabled={isLoading}
            onClick={() => void navigator.share({ url: address }).catch(() => {})}
          >
            <Icon icon="share" /> <span>{t("Share…")}</span>
          </MenuItem>
        )}
      </div>
      <MenuDivider />
      <MenuHeader>{t("Sort")}</MenuHeader>
      {COLLECTION_SORTS.map(([value, label]) => (
        <MenuItem
          key={value}
          type="radio"
          checked={sort === value}
          disabled={isLoading || isHidden || count < MIN_TO_SORT}
          onClick={() => setSort(value)}
        >
          {sort === value ? <Icon icon="check-circle" /> : <span class="empty-circle" />}{" "}
          <span>{t(label)}</span>
        </MenuItem>
      ))}
      {facts?.isCurator ? (
        <>
          <MenuDivider />
          <MenuItem disabled={isLoading} onClick={() => setSheet("edit")}>
            <Icon icon="pencil" /> <span>{t("Edit")}</span>
          </MenuItem>
          <MenuItem disabled={isLoading} onClick={() => setSheet("manage")}>
            <Icon icon="group" /> <span>{t("Manage accounts")}</span>
          </MenuItem>
        </>
      ) : (
        <>
          {(facts?.ownItem || (authenticated && facts?.isSameServer)) && <MenuDivider />}
          {facts?.ownItem && (
            <MenuConfirm
              subMenu
              disabled={isLoading || props.isLeaving}
              menuItemClassName="danger"
              confirmLabel={t("Remove me from this collection?")}
              menuFooter={<LeaveNote />}
              onClick={() => void props.leave()}
            >
              <span class="menu-row danger">
                <Icon icon="user-x" /> <span>{t("Remove me…")}</span>
              </span>
            </MenuConfirm>
          )}
          {authenticated && facts?.isSameServer && (
            <MenuItem className="danger" disabled={isLoading} onClick={() => setSheet("report")}>
              <Icon icon="flag" /> <span>{t("Report collection…")}</span>
            </MenuItem>
          )}
        </>
      )}
      <ServerSwitch {...props} runs={runs} />
    </MoreMenu>
  );
}

/** Leads to the same collection where it lives, or where the user does. */
function ServerSwitch({
  loaded,
  facts,
  instance,
  isLoading,
  setLoading,
  runs,
}: CollectionMenuProps & { runs: LatestRun }) {
  // This client is bound to the user's current account, so the search below runs on the user's
  // server even when the page shows another one.
  const { masto, authenticated, instance: currentInstance } = clientApi();
  const { home, isSameServer } = facts ?? {};
  // Nothing is offered to somebody logged out, before loading, or when isSameServer is set and
  // there is no home id or the page is already on the home host. With home "b.example" and id "7",
  // a page on "a.example" gets a link to /b.example/c/7, and the page on "b.example" gets none.
  // When isSameServer isn't set, the search entry is shown instead.
  if (!authenticated || !loaded || (isSameServer && (!home?.id || home.host === instance))) return null;

  async function findHere() {
    setLoading(true);
    // Called before the search is awaited; the function it returns does the opening once the id is
    // known.
    const openFound = prepareNavigation();
    try {
      // The check for loaded above doesn't narrow the type inside this hoisted function, hence the
      // optional access.
      const q = loaded?.collection.url ?? "";
      // With resolve, the server may fetch a URL it doesn't know yet, which is how a collection
      // from elsewhere gets an id here. One result is enough, as the query is an exact address.
      const found = await runs.run(async () => masto.v2.search.list({ q, resolve: true, limit: 1 }));
      // A run without a result ends quietly: no navigation, no notice, and the loading flag is
      // left as it is.
      if (!found) return;
      // The answer is checked at run time because a server may not send collections at all. A
      // missing or malformed field becomes an empty list and is treated like a search without
      // hits.
      const [collection] =
        "collections" in found && Array.isArray(found.collections) ? found.collections : [];
      // Thrown rather than returned, so that it takes the same way as a failed request: a notice,
      // then the loading flag is cleared.
      if (!collection) throw new Error("No results");
      // The id comes from the search answer, because ids differ between servers and the one in
      // loaded would lead elsewhere.
      openFound(`/${currentInstance}/c/${collection.id}`);
    } catch (error) {
      tellFailure(error);
    }
    setLoading(false);
  }
  return (
    <>
      <MenuDivider />
      <MenuHeader>{t("Experimental")}</MenuHeader>
      {isSameServer ? (
        <MenuLink to={`/${home?.host}/c/${home?.id}`}>
          <Icon icon="transfer" />{" "}
          <span>{t("Switch to collection's server ({serverDomain})", { serverDomain: home?.host })}</span>
        </MenuLink>
      ) : (
        <MenuItem disabled={isLoading || !supportsCollections()} onClick={() => void findHere()}>
          <Icon icon="transfer" />{" "}
          <span>
            <RichText
              text="Switch to my server (<0>{currentInstance}</0>)"
              values={{ currentInstance }}
              components={[<b key="0" />]}
            />
          </span>
        </MenuItem>
      )}
    </>
  );
}
