/*
 * Draws a collection page and owns the state shared by its menu, member list and sheets. The route
 * picks id and instance, useCollection supplies the data, and the facts derived from it decide
 * what a curator, a member or a visitor may see and do. Edits made in the sheets, and leaving, go
 * to the server first and then come back through change, which updates the loaded data without a
 * new load here. Sensitive collections keep faces and members hidden until a press, except from
 * their curator.
 */
import { useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { removeOnce } from "../../core/api/removeOnce.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { hasDate } from "../../core/kit/dates/niceDateTime.ts";
import { RelativeTime } from "../../core/kit/dates/RelativeTime.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { navigate, useParams } from "../../core/kit/links/router.tsx";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { EmojiText } from "../../core/kit/people/EmojiText.tsx";
import { NameText } from "../../core/kit/people/NameText.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { useOpened } from "../../core/kit/sheets/useOpened.ts";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import { getCurrentAccountID } from "../../core/storage/accounts.ts";
import { FailedLoad } from "../lists/FailedLoad.tsx";
import { PlainPage } from "../places/PlainPage.tsx";
import { CollectionAccountActions } from "./CollectionAccountActions.tsx";
import { CollectionAddEditSheet } from "./CollectionAddEditSheet.tsx";
import {
  CollectionManageAccountsSheet,
  type ManageAccountsHandle,
} from "./CollectionManageAccountsSheet.tsx";
import { CollectionMenu } from "./CollectionMenu.tsx";
import { ReportCollectionSheet } from "./ReportCollectionSheet.tsx";
import { type CollectionSort, sortMembers } from "./sortMembers.ts";
import { describeCollection, type LoadedCollection, useCollection } from "./useCollection.ts";
import "./collections.css";

/**
 * Time for the manage sheet to be mounted and fill its ref before the add sheet is opened on top
 * of it.
 */
const SECOND_SHEET_DELAY_MS = 400;
const MAX_FACES = 4;

/**
 * The value chooses the sheet drawn at the end of the page; anything but "edit" and "manage" falls
 * through to the report.
 */
export type CollectionSheet = "edit" | "manage" | "report";

/** One collection with its people. */
export function CollectionPage() {
  const { id = "", ...params } = useParams();
  // Passing the route's instance through clientApi settles which one is used, also when the
  // address names none.
  const { instance } = clientApi({ instance: params.instance });
  // The key makes another collection a new component. Going from 1 to 2 on the same server thus
  // resets sorting, the revealed state and any open sheet; without it, a sensitive collection
  // could appear already revealed.
  return <ShownCollection key={`${instance} ${id}`} id={id} instance={instance} />;
}

function ShownCollection({ id, instance }: { id: string; instance: string }) {
  const { loaded, state, error, setState, load, change, relationships } = useCollection(id, instance);
  const [sort, setSort] = useState<CollectionSort>("date_added");
  const [isRevealed, setRevealed] = useState(false);
  const [isLeaving, setLeaving] = useState(false);
  const { opened: sheet, open: setSheet, close: closeSheet } = useOpened<CollectionSheet>();
  // Null unless the manage sheet is mounted.
  const manager = useRef<ManageAccountsHandle>(null);
  // Derived anew on each render, so a change to the loaded data shows in the facts without further
  // syncing.
  const facts = loaded && describeCollection(loaded, instance);
  const collection = loaded?.collection;
  // A curator is never asked to reveal. For others the flag has to be set and the button not yet
  // pressed; while loading, the missing collection counts as not sensitive.
  const isHidden = Boolean(collection?.sensitive) && !facts?.isCurator && !isRevealed;
  // Also stands in for an empty name, as || treats "" like a missing one.
  const name = collection?.name || t("Collection");
  useTitle(facts?.curatorHandle ? `${name} — @${facts.curatorHandle}` : name, "/:instance?/c/:id");

  // Takes the user's own item out of the collection. Both the menu and the user's own row in the
  // list call it, so the guard and the running state live here rather than in either of them.
  async function leave() {
    const item = facts?.ownItem;
    // Nothing happens without an own item or while an earlier call is still running.
    if (!collection || !item || isLeaving) return;
    setLeaving(true);
    try {
      const { items } = clientApi({ instance }).masto.v1.collections.$select(collection.id);
      // A member revokes their own item, whereas the manage sheet uses remove, the curator's call.
      // No second callback is given here, so no newer item is looked for.
      await removeOnce(() => items.$select(item.id).revoke());
      // Only the items are replaced and the account list stays. Once the own item is gone, the
      // facts have to follow from the shortened list, which is why the item isn't tracked
      // separately.
      change({ items: collection.items.filter((one) => one.id !== item.id) });
      showToastNotice(t("Removed from collection"));
    } catch {
      showToastNotice(t("Unable to remove from collection"));
    }
    setLeaving(false);
  }

  return (
    <PlainPage
      id="collection-page"
      title={
        <span lang={collection?.language ?? undefined}>
          {state === "loading" && !collection ? "…" : name}
        </span>
      }
      isLoading={state === "loading"}
      headerStart={
        facts?.isCurator ? (
          <Link to={`/${instance}/a/${facts.curator?.id}/c`} class="icon-btn">
            <Icon icon="collections" size="l" alt={t("Collections")} />
          </Link>
        ) : (
          false
        )
      }
      headerEnd={
        <CollectionMenu
          {...{ loaded, facts, instance, sort, setSort, isHidden, setSheet, leave, isLeaving }}
          isLoading={state === "loading"}
          setLoading={(isLoading) => setState(isLoading ? "loading" : "default")}
        />
      }
    >
      {!loaded || !facts || !collection ? (
        state === "error" ? (
          <FailedLoad text={t("Unable to load collection.")} error={error} onRetry={() => void load()} />
        ) : (
          <p class="state">
            <Loader isAnswer />
          </p>
        )
      ) : (
        <div class="collection-page">
          {!isHidden && <Faces loaded={loaded} />}
          <CollectionHead loaded={loaded} instance={instance} />
          {isHidden ? (
            <p class="ui-state">
              <button type="button" class="btn" onClick={() => setRevealed(true)}>
                <Icon icon="eye-close" /> {t("Show content")}
              </button>
            </p>
          ) : (
            <ul class="collection-members members">
              {sortMembers(collection.items ?? [], loaded.accounts, sort).map((account) => (
                <li key={account.id}>
                  <AccountBlock
                    account={account}
                    instance={instance}
                    avatarSize="xxxl"
                    showActivity
                    showStats
                    relationship={relationships[account.id]}
                  />
                  {facts.isSameServer && clientApi().authenticated && (
                    <CollectionAccountActions
                      account={account}
                      instance={instance}
                      relationship={relationships[account.id]}
                      isSelf={account.id === getCurrentAccountID()}
                      isCurator={facts.isCurator}
                      onSelfRemove={leave}
                    />
                  )}
                </li>
              ))}
            </ul>
          )}
          {!isHidden && !collection.items?.length && (
            <div class="ui-state">
              <p>{t("No accounts in this collection yet.")}</p>
              {facts.isCurator && (
                <button
                  type="button"
                  class="btn"
                  onClick={() => {
                    // The sheet has to be asked for first, since the ref used by the timer is
                    // filled when it mounts. If it has been closed again before the delay is over,
                    // the ref is null and the call does nothing.
                    setSheet("manage");
                    setTimeout(() => manager.current?.openAddAccount(), SECOND_SHEET_DELAY_MS);
                  }}
                >
                  <Icon icon="plus" /> {t("Add account")}
                </button>
              )}
            </div>
          )}
          <CollectionFoot loaded={loaded} />
        </div>
      )}
      {loaded && sheet && (
        <ModalSheet onClose={closeSheet}>
          {sheet === "edit" ? (
            <CollectionAddEditSheet
              collection={loaded.collection}
              onClose={(result) => {
                // Closing comes first and tells whether the sheet was still open. A saved edit is
                // applied either way, but a deletion leads to the user's own collections only if
                // the sheet was open, so somebody who has already closed it isn't pulled away.
                const isOpen = closeSheet();
                if (result?.state === "success") change(result.collection);
                else if (result?.state === "deleted" && isOpen)
                  navigate(`/${instance}/a/${getCurrentAccountID()}/c`);
              }}
            />
          ) : sheet === "manage" ? (
            <CollectionManageAccountsSheet
              ref={manager}
              collection={loaded.collection}
              accounts={loaded.accounts}
              instance={instance}
              onClose={closeSheet}
              onDataChange={({ collectionItems, accounts }) =>
                change({ items: [...collectionItems] }, accounts)
              }
            />
          ) : (
            <ReportCollectionSheet
              collection={loaded.collection}
              domain={facts?.curator?.acct.split("@")[1]}
              onClose={closeSheet}
            />
          )}
        </ModalSheet>
      )}
    </PlainPage>
  );
}

/**
 * Purely decorative, hence hidden from screen readers: the same people are named in the list
 * below. The still avatar is preferred, with the animated one as fallback, and six accounts give
 * four faces.
 */
const Faces = ({ loaded: { accounts } }: { loaded: LoadedCollection }) => (
  <div class="collection-faces" aria-hidden="true">
    {accounts.slice(0, MAX_FACES).map(({ id, avatarStatic, avatar }) => (
      <img key={id} src={avatarStatic || avatar} alt="" loading="lazy" />
    ))}
  </div>
);

function CollectionHead({ loaded, instance }: { loaded: LoadedCollection; instance: string }) {
  const { collection } = loaded;
  // Works out the facts again from the same arguments as the page, so this part needs only loaded
  // and instance.
  const { curator, curatorHandle } = describeCollection(loaded, instance);
  // The field is checked at run time, so a server that sends no emojis gives plain text instead of
  // an error.
  const emojis = "emojis" in collection && Array.isArray(collection.emojis) ? collection.emojis : [];
  return (
    <header class="collection-meta">
      <h2 lang={collection.language ?? undefined} dir="auto">
        {collection.name}
      </h2>
      {collection.description && (
        <p lang={collection.language ?? undefined} dir="auto">
          <EmojiText text={collection.description} emojis={emojis} resolverURL={collection.url} />
        </p>
      )}
      {curator && (
        <small class="insignificant">
          <RichText
            text="<link><icon/> Collection</link> by <name/>"
            components={{
              link: <Link to={`/${instance}/a/${curator.id}/c`} />,
              icon: <Icon icon="collections" />,
              name: (
                <NameText
                  account={{ ...curator, acct: curatorHandle ?? curator.acct }}
                  instance={instance}
                  showAvatar
                />
              ),
            }}
          />
        </small>
      )}
    </header>
  );
}

/**
 * Sums up size, date and visibility, and draws nothing when there is nothing worth telling.
 */
function CollectionFoot({ loaded: { collection } }: { loaded: LoadedCollection }) {
  const { items, updatedAt, discoverable, sensitive } = collection;
  const isDated = hasDate(updatedAt);
  const count = items?.length ?? 0;
  // False is a real answer, "Unlisted", so the type is tested instead of the truth of the value;
  // null and undefined mean the server didn't say.
  const isDiscoverableKnown = typeof discoverable === "boolean";
  // One account, no date and no word on discoverability give no footer. A single account with
  // discoverable false still gets one, but without the count, which starts at two.
  if (count < 2 && !isDated && !isDiscoverableKnown) return null;
  return (
    <footer class="ui-state insignificant">
      <small>
        {count > 1 && (
          <>
            {t("{0, plural, one {# account} other {# accounts}}", [count])}
            <br />
          </>
        )}
        {isDated && (
          <RichText
            text="Last updated: <relativeTime/>"
            components={{ relativeTime: <RelativeTime datetime={updatedAt} format="micro" /> }}
          />
        )}
        {isDated && " · "}
        {discoverable === false ? t("Unlisted") : t("Public")}
        {sensitive && (
          <>
            <br />
            <Icon icon="alert" size="s" /> {t("Marked as sensitive")}
          </>
        )}
      </small>
    </footer>
  );
}
