/*
 * Shows an account's posts as a page or a column, with its details, filters and menu.
 * AccountStatuses settles the id and the server, and BelievedAccount decides whether the page
 * inside it is drawn. AccountPage then loads the account, and AccountPosts draws the timeline with
 * the fetchers from createAccountPosts. Filters live in the address on a page and in component
 * state in a column; as JSON they are the key that renews both the fetchers and the timeline.
 */
import type { mastodon } from "masto";
import { useEffect, useMemo, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { isPixelfed } from "../../core/api/instance.ts";
import { supportsSearchFromMe } from "../../core/api/supportsSearchFromMe.ts";
import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { useParams, useSearchParams } from "../../core/kit/links/router.tsx";
import { EmojiText } from "../../core/kit/people/EmojiText.tsx";
import { shortenName } from "../../core/kit/people/shortenName.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import type { ColumnProps } from "../../core/start/screens.ts";
import { states } from "../../core/state/states.ts";
import { isCurrentAccount } from "../../core/storage/accounts.ts";
import { FailedLoad } from "../lists/FailedLoad.tsx";
import { AccountInfo } from "../people/AccountInfo.tsx";
import { PlainPage } from "../places/PlainPage.tsx";
import { SearchGaps } from "../search/SearchGaps.tsx";
import { Timeline } from "../timeline/Timeline.tsx";
import { AccountFilterBar, nameMonth } from "./AccountFilterBar.tsx";
import { AccountMenu } from "./AccountMenu.tsx";
import { AccountMetadataBox } from "./AccountMetadataBox.tsx";
import { type AccountFilters, readFilters } from "./accountFilters.ts";
import { createAccountPosts, getHandle } from "./accountPosts.ts";
import { BelievedAccount } from "./BelievedAccount.tsx";
import { useAccount } from "./useAccount.ts";
import "./accounts.css";
import { askUntilKnown } from "../../core/util/askUntilKnown.ts";
import { toUnicode } from "../../core/util/domain.ts";

/**
 * A column starts with replies shown, a page without. These sets are also what the filter bar's
 * reset returns to.
 */
const COLUMN_FILTERS: AccountFilters = { replies: "1" };
const PAGE_FILTERS: AccountFilters = {};

/** Everything that one account has posted. */
export function AccountStatuses({ columnMode, id: columnID }: ColumnProps) {
  const params = useParams();
  const id = (columnMode ? columnID : params.id) ?? "";
  // A column names no server and gets the one clientApi falls back on, while a page takes the one
  // in its address.
  const { instance } = clientApi({ instance: columnMode ? undefined : params.instance });
  // Ids repeat between servers.
  return (
    <BelievedAccount key={`${id}@${instance}`} id={id} instance={instance} title={t("Posts")}>
      <AccountPage id={id} instance={instance} isColumn={Boolean(columnMode)} />
    </BelievedAccount>
  );
}

interface AccountPageProps {
  id: string;
  instance: string;
  /**
   * Decides where the filters are kept, which details stand above the posts and whether months can
   * be chosen.
   */
  isColumn: boolean;
}

/** By what its posts can be narrowed down. What can't be read is left out for the time being. */
function useAccountFacts(id: string, instance: string) {
  const [tags, setTags] = useState<readonly mastodon.v1.FeaturedTag[]>([]);
  const [hasMonths, setHasMonths] = useState(false);
  // Empty dependencies suffice here and below: AccountStatuses keys the tree by id and server, so
  // another account mounts everything anew.
  useEffect(() => {
    const { featuredTags } = clientApi({ instance }).masto.v1.accounts.$select(id);
    // What askUntilKnown returns becomes the effect's cleanup. Tags stay empty on Pixelfed, where
    // the filter bar isn't drawn either.
    return isPixelfed() ? undefined : askUntilKnown(async () => setTags(await featuredTags.list()));
  }, []);
  useEffect(() => {
    const { instance: ownInstance, authenticated } = clientApi();
    // Months are found by searching as the signed-in user, so they are offered on the user's
    // current server only, and there only if it supports such a search.
    return instance === ownInstance && authenticated
      ? askUntilKnown(async () => setHasMonths(await supportsSearchFromMe(instance)))
      : undefined;
  }, []);
  return { tags, hasMonths };
}

function getTitle(
  account: mastodon.v1.Account | undefined,
  { tagged, media, month }: AccountFilters,
): string {
  if (!account) return t("Account posts");
  // A leading @ is removed first, so that the handle never begins with two.
  const handle = `@${toUnicode(account.acct).replace(/^@/, "")}`;
  const accountDisplay = account.displayName ? `${account.displayName} (${handle})` : handle;
  if (tagged && media)
    return t("Media posts tagged #{tagged} by {accountDisplay}", { tagged, accountDisplay });
  if (tagged) return t("Posts tagged #{tagged} by {accountDisplay}", { tagged, accountDisplay });
  if (month) {
    return t("Posts in {monthYear} by {accountDisplay}", { monthYear: nameMonth(month), accountDisplay });
  }
  return media ? t("Media posts by {accountDisplay}", { accountDisplay }) : accountDisplay;
}

interface PossibleGapsProps {
  account: mastodon.v1.Account;
  /** Its posts were searched for. */
  isMonth: boolean;
}

/** Why there may be more posts than a server shows of somebody: few or none don't mean that they are silent. */
function PossibleGaps({ account: { acct, url }, isMonth }: PossibleGapsProps) {
  // Posts of a month come from a search, so the limits of searching are explained, even for an
  // account of this very server.
  if (isMonth) {
    return (
      <p class="ui-state insignificant possible-gaps">
        <SearchGaps />
      </p>
    );
  }
  // A name without a domain belongs to the server being read, so there is no other server to point
  // to.
  if (!acct.includes("@")) return null;
  return (
    <p class="ui-state insignificant possible-gaps">
      {t("This account is on another server, which may have more posts.")}{" "}
      {safeHref(url) && (
        <a class="text-link" href={safeHref(url)} target="_blank" rel="noopener">
          {t("Go to original profile page")}
        </a>
      )}
    </p>
  );
}

/** Without the account there is one message, and one way to ask for all again. */
function AccountPage(props: AccountPageProps) {
  const { value: account, state, error, reload } = useAccount(props.id, props.instance);
  // An account that is at hand outweighs an error. While it is still loading, the posts are drawn
  // without it, since fetching them takes no more than the id.
  if (account || state !== "error") return <AccountPosts {...props} account={account} />;
  return (
    <PlainPage id="account-statuses-page" title={t("Posts")}>
      <FailedLoad text={t("Unable to load account.")} error={error} onRetry={reload} />
    </PlainPage>
  );
}

interface AccountPostsProps extends AccountPageProps {
  /** Absent until it has come */
  account: mastodon.v1.Account | undefined;
}

function AccountPosts({ id, instance, isColumn, account }: AccountPostsProps) {
  const [search, setSearch] = useSearchParams();
  const [columnFilters, setColumnFilters] = useState(COLUMN_FILTERS);
  // Both hooks above run in either case, as hooks must, and the unused one is ignored here.
  const filters = isColumn ? columnFilters : readFilters(search);
  // On a page readFilters runs at each draw, so the filters are compared by their text, such as
  // {"media":"1"}, and not as objects.
  const key = JSON.stringify(filters);
  // On the own server its people are known by their bare name.
  const mention =
    account && (instance === clientApi().instance ? account.acct : getHandle(account, instance));
  const { tags, hasMonths } = useAccountFacts(id, instance);
  const { settings } = useSnapshot(states);
  // The key is enough as a dependency: id and instance stay the same for as long as this component
  // is mounted.
  const posts = useMemo(() => createAccountPosts({ id, instance, filters, isColumn }), [key]);
  useTitle(getTitle(account, filters), "/:instance?/a/:id");

  // For the user's own account new posts are checked for, while the boosts carousel, the closing
  // note and the prepared mention are left out.
  const isSelf = isCurrentAccount(id, instance);
  // Undefined until the account has come, which lets the timeline's title fall back to "Posts".
  const handle = account && `@${toUnicode(account.acct)}`;
  return (
    <Timeline
      id="account-statuses"
      instance={instance}
      title={handle ?? t("Posts")}
      titleComponent={
        account && (
          <h1 dir="auto">
            <EmojiText
              text={shortenName(account.displayName) || account.username}
              emojis={account.emojis}
              resolverURL={account.url}
            />
            <small class="bidi-isolate">{handle}</small>
          </h1>
        )
      }
      emptyText={t("Nothing to see here yet.")}
      // Until then the page itself tells of a failure.
      errorText={account && t("Unable to load posts")}
      fetchItems={posts.fetchItems}
      checkForUpdates={isSelf ? posts.checkForUpdates : undefined}
      isOwn={isSelf}
      belongsToOne
      useItemID
      view={filters.media || isPixelfed() ? "media" : undefined}
      boostsCarousel={settings.boostsCarousel && !isSelf}
      refresh={key}
      clearWhenRefresh
      timelineStart={
        <>
          {isColumn ? (
            <AccountMetadataBox account={account} instance={instance} />
          ) : (
            <AccountInfo standalone showEndorsements account={account ?? id} instance={instance} />
          )}
          {!isPixelfed() && (
            <AccountFilterBar
              filters={filters}
              onChange={(next) => (isColumn ? setColumnFilters(next) : setSearch({ ...next }))}
              defaults={isColumn ? COLUMN_FILTERS : PAGE_FILTERS}
              tags={tags}
              account={account}
              isSelf={isSelf}
              hasMonths={hasMonths && !isColumn}
            />
          )}
        </>
      }
      endNote={account && !isSelf && <PossibleGaps account={account} isMonth={Boolean(filters.month)} />}
      headerEnd={
        <>
          {/* What the compose button begins a post with */}
          {account && !isSelf && (
            <data class="compose-data" value={JSON.stringify({ draftStatus: { status: `@${mention} ` } })} />
          )}
          <AccountMenu account={account} instance={instance} />
        </>
      }
    />
  );
}
