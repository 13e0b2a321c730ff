/*
 * Shows a collection's members and lets them be removed or added, keeping its own copy of the
 * lists while open. A removal goes to the server first; a success or an addition then passes
 * through one function that updates the ref, the state and the parent together. The ref matters
 * because requests may overlap, and a handler's captured state may be older than the last change.
 * Relationships are loaded separately and merged in as the account list changes.
 */
import type { mastodon } from "masto";
import { forwardRef } from "preact/compat";
import { useEffect, useImperativeHandle, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { removeOnce } from "../../core/api/removeOnce.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { fetchRelationships, type Relationship } from "../../core/kit/people/relationships.ts";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { CollectionAddAccountSheet } from "./CollectionAddAccountSheet.tsx";

type Account = mastodon.v1.Account;
export type CollectionItem = mastodon.v1.CollectionItem;

export interface MembersChange {
  collectionItems: readonly CollectionItem[];
  accounts: readonly Account[];
}

export interface ManageAccountsHandle {
  /**
   * Lets the parent open the second sheet through a ref; the ref is filled only while this sheet
   * is mounted.
   */
  openAddAccount(): void;
}

export interface CollectionManageAccountsSheetProps {
  collection: mastodon.v1.Collection;
  /** The members as far as the server told of them */
  accounts: readonly Account[];
  instance: string;
  onClose: () => void;
  /**
   * Gets both complete lists after each change, not just the difference.
   */
  onDataChange: (change: MembersChange) => void;
}

/** Who is in a collection, for its curator. */
export const CollectionManageAccountsSheet = forwardRef<
  ManageAccountsHandle,
  CollectionManageAccountsSheetProps
>(({ collection, accounts, instance, onClose, onDataChange }, ref) => {
  // The props only seed this state. Later changes to them don't reach a mounted sheet, which
  // reports its own changes through onDataChange instead.
  const [members, setMembers] = useState<MembersChange>({
    collectionItems: collection.items ?? [],
    accounts,
  });
  // Two can be removed at the same time: each change starts from the newest list.
  const newest = useRef(members);
  // Item ids, not account ids, with a removal under way; several may be in here at once, each
  // disabling its own button.
  const [removing, setRemoving] = useState<ReadonlySet<string>>(new Set());
  const [relationships, setRelationships] = useState<Record<string, Relationship>>({});
  const [isAdding, setAdding] = useState(false);
  useImperativeHandle(ref, () => ({ openAddAccount: () => setAdding(true) }));

  // Depends on the account array's identity. An addition makes a new array and so asks again,
  // while a removal keeps the same array and doesn't. Relationships are left out of the
  // dependencies, so merging the answer doesn't start another round.
  useEffect(() => {
    void fetchRelationships(members.accounts, relationships).then(
      (found) => found && setRelationships((before) => ({ ...before, ...found })),
    );
  }, [members.accounts]);

  // The ref is written at once, before any render. If removals of items 4 and 5 overlap, the
  // second to finish filters a list that already lacks the first; reading the rendered state could
  // bring that one back.
  function change(next: MembersChange) {
    newest.current = next;
    setMembers(next);
    onDataChange(next);
  }

  const markRemoving = (id: string, isRemoving: boolean) =>
    setRemoving((before) => {
      // A copy is needed: handing back the same Set would count as no change, and the button
      // wouldn't be drawn anew.
      const next = new Set(before);
      if (isRemoving) next.add(id);
      else next.delete(id);
      return next;
    });

  async function remove(item: CollectionItem, username: string) {
    if (removing.has(item.id)) return;
    markRemoving(item.id, true);
    try {
      const stored = clientApi({ instance }).masto.v1.collections.$select(collection.id);
      const removeItem = ({ id }: { id: string }) => stored.items.$select(id).remove();
      // The first callback deletes the item shown; the second finds the account's present item by
      // account id. If the sheet shows item 4 but the account now sits in item 5, the second
      // deletes item 5. If the account has no item any more, it resolves without a request and the
      // removal counts as done.
      await removeOnce(
        () => removeItem(item),
        async () => {
          const { items = [] } = (await stored.fetch()).collection;
          const anew = items.find(({ accountId }) => accountId === item.accountId);
          if (anew) await removeItem(anew);
        },
      );
      const { collectionItems } = newest.current;
      // Filters by the id that was shown, even if the server's item had another, since this list
      // still holds the old one. The account itself stays in accounts; without an item it is no
      // longer drawn.
      change({ ...newest.current, collectionItems: collectionItems.filter(({ id }) => id !== item.id) });
      showToastNotice(t("@{username} removed from collection", { username }));
    } catch {
      showToastNotice(t("Unable to remove account"));
    }
    // Reached after success and failure alike, so a failed removal can be tried again.
    markRemoving(item.id, false);
  }

  const byId = new Map(members.accounts.map((account) => [account.id, account]));
  return (
    <Sheet id="collection-manage-accounts-container" title={t("Manage accounts")} onClose={onClose}>
      <ul class="collection-members">
        {members.collectionItems.map((item) => {
          const account = byId.get(item.accountId);
          // An item whose account wasn't delivered gets no row, yet it stays in collectionItems
          // and is passed on with each change.
          if (!account) return null;
          const { username } = account;
          return (
            <li key={item.id}>
              <AccountBlock account={account} instance={instance} relationship={relationships[account.id]} />
              {item.state === "pending" && <span class="tag">{t("Pending")}</span>}
              <MenuConfirm
                align="end"
                menuItemClassName="danger"
                confirmLabel={
                  <RichText
                    text="Remove <0>{username}</0> from this collection?"
                    values={{ username: `@${username}` }}
                    components={[<bdi key="0" />]}
                  />
                }
                onClick={() => void remove(item, username)}
              >
                <button type="button" class="btn plain small danger" disabled={removing.has(item.id)}>
                  {t("Remove…")} {removing.has(item.id) && <Loader abrupt />}
                </button>
              </MenuConfirm>
            </li>
          );
        })}
      </ul>
      <button type="button" class="btn plain" onClick={() => setAdding(true)}>
        <Icon icon="plus" /> {t("Add account")}
      </button>
      {isAdding && (
        <ModalSheet onClose={() => setAdding(false)}>
          <CollectionAddAccountSheet
            collectionId={collection.id}
            instance={instance}
            existingAccountIds={new Set(members.collectionItems.map(({ accountId }) => accountId))}
            onAdded={(account, item) => {
              // Read from the ref, as a removal may have finished while the add sheet was open. An
              // account already known is replaced by the fresh copy, so its id occurs once in the
              // list.
              const { collectionItems, accounts: known } = newest.current;
              change({
                collectionItems: [...collectionItems, item],
                accounts: [...known.filter(({ id }) => id !== account.id), account],
              });
            }}
            onClose={() => setAdding(false)}
          />
        </ModalSheet>
      )}
    </Sheet>
  );
});
