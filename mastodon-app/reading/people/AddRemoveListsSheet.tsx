import type { mastodon } from "masto";
import { useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { ModalSheet } from "../../core/kit/sheets/ModalSheet.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { useOpened } from "../../core/kit/sheets/useOpened.ts";
import { fetchLists, getLists } from "../../core/state/lists.ts";
import { EmptyState } from "../lists/EmptyState.tsx";
import { useLoaded } from "../lists/useLoaded.ts";
import { ListAddEditSheet } from "../places/ListAddEditSheet.tsx";
import "./people.css";

type List = mastodon.v1.List;

interface Memberships {
  lists: readonly List[];
  /** Those that hold the account; unknown when they could not be read */
  memberIds: ReadonlySet<string> | null;
}

export interface AddRemoveListsSheetProps {
  /** The account's id on the user's server */
  accountID: string;
  onClose: () => void;
}

/** On which of the user's lists an account is. */
export function AddRemoveListsSheet({ accountID, onClose }: AddRemoveListsSheetProps) {
  const { opened: isCreating, open, close } = useOpened<true>();
  const [isChanging, setChanging] = useState(false);
  const { accounts, lists: resource } = clientApi().masto.v1;
  const { value, state, reload } = useLoaded<Memberships>(
    async () => {
      // Shown even when it isn't known who is on them.
      const [known, holding] = await Promise.all([
        getLists(),
        Promise.resolve(accounts.$select(accountID).lists.list()).catch(() => null),
      ]);
      // None known can also mean that nobody has answered.
      const lists = known.length > 0 ? known : await fetchLists();
      return { lists, memberIds: holding && new Set(holding.map(({ id }) => id)) };
    },
    { lists: [], memberIds: null },
    accountID,
  );
  const { lists, memberIds } = value;
  const isBusy = isChanging || state === "loading";

  async function toggle(id: string, isMember: boolean) {
    setChanging(true);
    const members = resource.$select(id).accounts;
    const who = { accountIds: [accountID] };
    try {
      await (isMember ? members.remove(who) : members.create(who));
    } catch {
      // Perhaps only the answer was lost, or another device was first.
      const holding = await Promise.resolve(accounts.$select(accountID).lists.list()).catch(() => undefined);
      const isDone = holding && holding.some((list) => list.id === id) !== isMember;
      if (!isDone) alert(isMember ? t("Unable to remove from list.") : t("Unable to add to list."));
    }
    setChanging(false);
    reload();
  }

  return (
    <Sheet id="list-add-remove-container" title={t("Add/Remove from Lists")} onClose={onClose}>
      {lists.length > 0 ? (
        <>
          <ul class="list-memberships">
            {lists.map(({ id, title }) => {
              const isMember = Boolean(memberIds?.has(id));
              return (
                <li key={id}>
                  <button
                    type="button"
                    class="btn plain"
                    aria-pressed={isMember}
                    disabled={isBusy || !memberIds}
                    onClick={() => void toggle(id, isMember)}
                  >
                    <Icon icon="check-circle" /> <span dir="auto">{title}</span>
                  </button>
                </li>
              );
            })}
          </ul>
          {!memberIds && !isBusy && (
            <EmptyState state="error" reload={reload} emptyText="" errorText={t("Unable to load lists.")} />
          )}
        </>
      ) : (
        <EmptyState
          state={state}
          reload={reload}
          emptyText={t("No lists.")}
          errorText={t("Unable to load lists.")}
        />
      )}
      <button
        type="button"
        class="btn plain"
        disabled={isBusy || state === "error"}
        onClick={() => open(true)}
      >
        <Icon icon="plus" /> {t("New list")}
      </button>
      {isCreating && (
        <ModalSheet onClose={close}>
          <ListAddEditSheet
            onClose={(result) => {
              close();
              if (result?.state === "success") reload();
            }}
          />
        </ModalSheet>
      )}
    </Sheet>
  );
}
