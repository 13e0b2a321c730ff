import type { mastodon } from "masto";
import type { ComponentChildren } from "preact";
import { useEffect, useErrorBoundary, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { getNewestAccount } from "../../core/api/newestAccounts.ts";
import { enhanceContent } from "../../core/content/enhanceContent.ts";
import { handleContentLinks } from "../../core/content/handleContentLinks.ts";
import { safeHref } from "../../core/content/safeHref.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { LongWait } from "../../core/kit/LongWait.tsx";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { EmojiText } from "../../core/kit/people/EmojiText.tsx";
import { getFamiliarFollowers } from "../../core/kit/people/relationships.ts";
import { useOpened } from "../../core/kit/sheets/useOpened.ts";
import { useLoggedIn } from "../../core/start/loggedIn.ts";
import { accountKey } from "../../core/state/accountKey.ts";
import { states } from "../../core/state/states.ts";
import { isCurrentAccount, saveAccounts } from "../../core/storage/accounts.ts";
import { LatestRun } from "../../core/util/latestRun.ts";
import { fetchAccount } from "../accounts/accountPosts.ts";
import { isHearsay } from "../accounts/accountSource.ts";
import { AccountBanner } from "./AccountBanner.tsx";
import { AccountCounts } from "./AccountCounts.tsx";
import { AccountMenuBlock } from "./AccountMenuBlock.tsx";
import { getBanner, type PicturedAccount } from "./banner.ts";
import { EditProfileSheet, type ProfileResult } from "./EditProfileSheet.tsx";
import { EmailSubscriptionForm } from "./EmailSubscriptionForm.tsx";
import { Endorsements } from "./Endorsements.tsx";
import { PostingStatsBox } from "./PostingStatsBox.tsx";
import { fetchPostingStats, type PostingStats } from "./postingStats.ts";
import { type EndorsementsPanel, RelatedActions } from "./RelatedActions.tsx";
import type { KnownRelationship } from "./useRelatedAccount.ts";
import "./people.css";
import { TryAgain } from "../../core/kit/TryAgain.tsx";

/** The kit's types leave out some of what newer servers tell. */
type Account = PicturedAccount & { emailSubscriptions?: boolean };

export interface AccountInfoProps {
  /** The account, or its name or address */
  account: Account | string;
  /** Finds an account that was only named */
  fetchAccount?: () => Promise<Account>;
  /** The server that it was read from */
  instance: string;
  /** At the head of the account's page */
  standalone?: boolean;
  showEndorsements?: boolean;
}

const FAMILIAR_SHOWN = 3;

/** One account: who it is, what it says of itself, and what can be done to it. */
export function AccountInfo({ account, fetchAccount, ...props }: AccountInfoProps) {
  const { instance } = props;
  const [found, setFound] = useState<Account | null>(
    typeof account === "string" ? null : getNewestAccount(account, instance),
  );
  const [ownCopy, setOwnCopy] = useState<Account>();
  const [hasFailed, setFailed] = useState(false);
  const [runs] = useState(() => new LatestRun());
  // A damaged profile leaves the rest of its page alone.
  const [damage, forgetDamage] = useErrorBoundary((thrown) => console.error("[account]", thrown));

  function show(info: Account) {
    states.accounts[accountKey(info.id, instance)] = info;
    setFound(info);
    setFailed(false);
  }

  async function load() {
    if (damage) forgetDamage();
    if (typeof account !== "string" || !fetchAccount) return;
    setFailed(false);
    try {
      const info = await runs.run(fetchAccount);
      if (info) show(info);
    } catch {
      setFailed(true);
    }
  }
  useEffect(() => {
    if (typeof account === "string") void load();
    else show(getNewestAccount(account, instance));
  }, [account]);

  if (damage || hasFailed) return <FailedAccount account={account} onRetry={() => void load()} />;
  if (!found) return <AccountSkeleton standalone={props.standalone} />;
  if (ownCopy) return <AccountInfo {...props} account={ownCopy} instance={clientApi().instance} />;
  return (
    <KnownAccountInfo
      key={accountKey(found.id, instance)}
      {...props}
      info={found}
      onChange={show}
      onOwnCopy={setOwnCopy}
    />
  );
}

/** Names whom it was about, whose page can still be opened outside. A damaged account would be no better a second time. */
function FailedAccount({ account, onRetry }: { account: Account | string; onRetry: () => void }) {
  const isNamed = typeof account === "string";
  const address = safeHref(isNamed ? account : account.url);
  return (
    <div class="ui-state" role="alert">
      <p>{t("Unable to load account.")}</p>
      <p>
        {address ? (
          <a href={address} target="_blank" rel="noopener noreferrer">
            {isNamed ? account : t("Go to account page")}
          </a>
        ) : (
          isNamed && <code>{account}</code>
        )}
      </p>
      {isNamed && <TryAgain onRetry={onRetry} />}
    </div>
  );
}

/** On a phone the compose button will lie over its end, where the page of a profile has its main button at first. */
function ActionsFooter({ standalone, children }: { standalone?: boolean; children: ComponentChildren }) {
  const isShared = useLoggedIn() && standalone;
  return <footer class={isShared ? "beside-compose-button" : undefined}>{children}</footer>;
}

const AccountSkeleton = ({ standalone }: { standalone?: boolean }) => (
  <div class="account-info skeleton" aria-busy="true">
    <LongWait />
    <AccountBlock skeleton avatarSize="xxxl" />
    <p>██████████ ███████████</p>
    <p>████████ ██████████████</p>
    <dl class="profile-fields">
      <div>
        <dt>██</dt>
        <dd>███████</dd>
      </div>
      <div>
        <dt>████</dt>
        <dd>█████</dd>
      </div>
    </dl>
    <p class="account-counts">
      <span>██ ██████</span>
      <span>██ ██████</span>
      <span>██ █████</span>
    </p>
    <ActionsFooter standalone={standalone}>
      <div class="related-buttons">
        <button type="button" class="icon-btn" disabled>
          <Icon icon="more" size="l" alt={t("More")} />
        </button>
      </div>
    </ActionsFooter>
  </div>
);

/** The signed-in user's own record follows what their server says of them. */
function useOwnRecord(info: Account, instance: string, isSelf: boolean) {
  useEffect(() => {
    const { id, username, acct, avatar, avatarStatic, url } = info;
    if (!isSelf || !id || !username || !acct || !avatar || !avatarStatic || !url) return;
    void saveAccounts((accounts) => {
      const known = accounts.find((one) => one.info.id === id && one.instanceURL === instance);
      const isSame = known && JSON.stringify({ ...known.info, ...info }) === JSON.stringify(known.info);
      if (!known || isSame) return accounts;
      return accounts.map((one) => (one === known ? { ...one, info: { ...one.info, ...info } } : one));
    });
  }, [info, isSelf]);
}

interface KnownAccountInfoProps extends Omit<AccountInfoProps, "account" | "fetchAccount"> {
  info: Account;
  /** The user has changed their profile. */
  onChange: (info: Account) => void;
  /** The user's own server knows better who it is. */
  onOwnCopy: (info: Account) => void;
}

function KnownAccountInfo(props: KnownAccountInfoProps) {
  const { info, instance, standalone, showEndorsements, onChange, onOwnCopy } = props;
  const root = useRef<HTMLDivElement>(null);
  const [familiar, setFamiliar] = useState<readonly mastodon.v1.Account[]>([]);
  const [ownId, setOwnId] = useState<string>();
  const editor = useOpened<true>();
  const [panel, setPanel] = useState<EndorsementsPanel>(false);
  const posting = usePostingStats(info, instance);
  const isSelf = isCurrentAccount(info.id, instance);
  const isOwnServer = instance === clientApi().instance;
  const route = `/${instance}/a/${info.id}`;
  const banner = getBanner(info);
  useOwnRecord(info, instance, isSelf);

  function handleRelationship({ relationship, currentID, account }: KnownRelationship) {
    // How the user stands to somebody never stands beside what a stranger's server makes of them.
    if (!standalone && isHearsay(info, instance)) return onOwnCopy(account);
    setOwnId(currentID);
    if (relationship.following) return;
    if (!standalone && info.statusesCount > 0) void posting.load();
    getFamiliarFollowers(currentID).then(
      ([answer]) => setFamiliar(answer?.accounts.slice(0, FAMILIAR_SHOWN) ?? []),
      () => {},
    );
  }

  async function handleEdited(result?: ProfileResult) {
    editor.close();
    if (result?.state !== "success") return;
    const fresh =
      result.account ??
      (await Promise.resolve(clientApi({ instance }).masto.v1.accounts.verifyCredentials()).catch(
        () => null,
      ));
    if (fresh?.id !== info.id) return;
    onChange(fresh);
    // The account's page would go on with what it read before.
    fetchAccount.cache.clear();
  }

  function paintCorners(colors: readonly string[]) {
    for (const corner of [1, 2, 3, 4]) {
      root.current?.style.setProperty(`--header-color-${corner}`, colors[corner - 1] ?? null);
    }
  }

  // The user's own server is asked, where an id of another one would mean somebody else.
  const endorsedId = isOwnServer ? info.id : ownId;
  return (
    <>
      <div ref={root} class={`account-info${standalone ? " standalone" : ""}`}>
        <AccountBanner key={banner.url} banner={banner} onColors={paintCorners} />
        <header>
          {standalone ? (
            <AccountMenuBlock
              info={info}
              instance={instance}
              isSelf={isSelf}
              onEdit={() => editor.open(true)}
            />
          ) : (
            <AccountBlock
              account={info}
              instance={instance}
              avatarSize="xxxl"
              avatarDescription={info.avatarDescription ?? undefined}
              internal
            />
          )}
        </header>
        {info.moved && (
          <div class="account-moved">
            <p>
              <RichText
                text="<0>{displayName}</0> has indicated that their new account is now:"
                values={{ displayName: info.displayName || info.username }}
                components={[<b key="name" dir="auto" />]}
              />
            </p>
            <AccountBlock account={info.moved} instance={instance} />
          </div>
        )}
        <AccountTags info={info} />
        <AccountWords info={info} />
        <AccountCounts
          info={info}
          instance={instance}
          to={standalone ? undefined : route}
          familiar={familiar}
        />
        {(posting.stats || !info.moved) && <Posting {...posting} to={standalone ? undefined : route} />}
        <ActionsFooter standalone={standalone}>
          <RelatedActions
            info={info}
            instance={instance}
            standalone={standalone}
            canEndorse={endorsedId !== undefined}
            showEndorsements={showEndorsements}
            renderEndorsements={panel}
            setRenderEndorsements={setPanel}
            onRelationshipChange={handleRelationship}
            setShowEditProfile={() => editor.open(true)}
          />
        </ActionsFooter>
        {panel && endorsedId && (
          <Endorsements
            accountID={endorsedId}
            username={info.username}
            onlyOpenIfHasEndorsements={panel === "onlyOpenIfHasEndorsements"}
          />
        )}
      </div>
      {info.emailSubscriptions && !info.moved && !isSelf && (
        <EmailSubscriptionForm accountId={info.id} instance={instance} />
      )}
      {editor.opened && <EditProfileSheet onClose={(result) => void handleEdited(result)} />}
    </>
  );
}

function AccountTags({ info: { memorial, bot, group } }: { info: Account }) {
  if (!memorial && !bot && !group) return null;
  return (
    <p class="account-tags">
      {memorial && <span class="tag">{t("In Memoriam")}</span>}
      {bot && (
        <span class="tag">
          <Icon icon="bot" /> {t("Automated")}
        </span>
      )}
      {group && (
        <span class="tag">
          <Icon icon="group" /> {t("Group")}
        </span>
      )}
    </p>
  );
}

/** What the account says of itself. */
function AccountWords({ info }: { info: Account }) {
  const { note = "", emojis, fields = [] } = info;
  // Whom and what it names is looked up where the user can answer.
  const { instance } = clientApi();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the links in it are pressed, by keyboard too
    // biome-ignore lint/a11y/useKeyWithClickEvents: a link's Enter is a click
    <div class="account-words" onClick={handleContentLinks({ instance })}>
      <div class="note" dir="auto" dangerouslySetInnerHTML={{ __html: enhanceContent(note, { emojis }) }} />
      {fields.length > 0 && (
        <dl class="profile-fields">
          {fields.map(({ name, value, verifiedAt }, index) => (
            <div key={`${name} ${index}`} class={verifiedAt ? "profile-verified" : undefined} dir="auto">
              <dt>
                <EmojiText text={name} emojis={emojis} />{" "}
                {verifiedAt && <Icon icon="check-circle" size="s" alt={t("Verified")} />}
              </dt>
              <dd dangerouslySetInnerHTML={{ __html: enhanceContent(value, { emojis }) }} />
            </div>
          ))}
        </dl>
      )}
    </div>
  );
}

interface PostingState {
  stats: PostingStats | undefined;
  isLoading: boolean;
  load: () => Promise<void>;
}

function usePostingStats({ id }: Account, instance: string): PostingState {
  const [stats, setStats] = useState<PostingStats>();
  const [isLoading, setLoading] = useState(false);
  return {
    stats,
    isLoading,
    async load() {
      setLoading(true);
      try {
        setStats(await fetchPostingStats(id, instance));
      } catch {
        // The button stays, to ask again.
      } finally {
        setLoading(false);
      }
    },
  };
}

function Posting({ stats, isLoading, load, to }: PostingState & { to?: string }) {
  if (stats) return <PostingStatsBox stats={stats} to={to} />;
  return (
    <button
      type="button"
      class={`btn plain small posting-button${isLoading ? " loading" : ""}`}
      disabled={isLoading}
      onClick={() => void load()}
    >
      <Icon icon="chart" /> {t("View post stats")}
    </button>
  );
}
