/*
 * Lists the people on a list, page by page, with a button beside each to take them off or put them
 * back. ListMembersSheet keeps one PagedList for as long as it is mounted and draws from its state
 * through useSyncExternalStore. Each ListMemberButton keeps its own state and never touches that
 * PagedList, so a removal changes the button and not the rows.
 */
import type { mastodon } from "masto";
import { useEffect, useRef, useState, useSyncExternalStore } from "preact/compat";
import { clientApi } from "../../core/api/clients.ts";
import { PlacePaginator } from "../../core/api/paginator.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { MenuConfirm } from "../../core/kit/menus/MenuConfirm.tsx";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { MoreButton } from "../lists/MoreButton.tsx";
import { PagedList } from "../lists/PagedList.ts";
import "../collections/collections.css";
import { TryAgain } from "../../core/kit/TryAgain.tsx";

type Account = mastodon.v1.Account;

export interface ListMembersSheetProps {
  listID: string;
  onClose?: () => void;
}

/** Who is on a list. */
export function ListMembersSheet({ listID, onClose }: ListMembersSheetProps) {
  // From here the button for more finds the sheet body around it, which it takes as its root.
  const ref = useRef<HTMLDivElement>(null);
  // Made in the initializer so that renders share one paginator; a new one each time would lose
  // the place reached and the entries loaded.
  const [list] = useState(() => {
    const { accounts } = clientApi().masto.v1.lists.$select(listID);
    const pages = new PlacePaginator(accounts.list.$raw, { limit: 40 });
    return new PagedList<Account>({ fetchItems: () => pages.next() });
  });
  const { phase, entries, hasMore, isPaused } = useSyncExternalStore(list.subscribe, list.getState);
  useEffect(() => void list.load(true), []);

  return (
    <Sheet id="list-manage-members-container" title={t("Manage members")} onClose={onClose}>
      <div ref={ref}>
        <ul class="collection-members">
          {entries.map((account) => (
            <li key={account.id}>
              <AccountBlock account={account} instance={clientApi().instance} />
              <ListMemberButton account={account} listID={listID} />
            </li>
          ))}
        </ul>
        {phase === "error" ? (
          <div class="ui-state" role="alert">
            <p>{t("Error loading accounts")}</p>
            <TryAgain onRetry={() => void list.retry()} />
          </div>
        ) : phase === "default" ? (
          hasMore ? (
            <MoreButton
              onWanted={() => void list.load()}
              isPaused={isPaused}
              root={ref.current?.closest<HTMLElement>(".sheet-body") ?? null}
            />
          ) : (
            entries.length === 0 && <p class="ui-state">{t("Nothing yet.")}</p>
          )
        ) : (
          <p class="ui-state">
            <Loader isAnswer />
          </p>
        )}
      </div>
    </Sheet>
  );
}

export interface ListMemberButtonProps {
  account: Account;
  listID: string;
}

/** Takes somebody off a list, and back. */
export function ListMemberButton({ account, listID }: ListMemberButtonProps) {
  const [state, setState] = useState<"default" | "loading">("default");
  // Somebody taken off keeps their row with the button turned to Add, so a mistake can be undone
  // while the sheet is open.
  const [isRemoved, setRemoved] = useState(false);
  const { lists, accounts: people } = clientApi().masto.v1;
  const { accounts } = lists.$select(listID);
  const who = { accountIds: [account.id] };

  // The isRemoved read here belongs to the render in which the click came, so even after the
  // waiting it still tells how things stood before the request.
  async function change(work: () => PromiseLike<unknown>) {
    setState("loading");
    try {
      await work();
      setRemoved(!isRemoved);
      setState("default");
    } catch {
      // Perhaps only the answer was lost.
      const holding = await Promise.resolve(people.$select(account.id).lists.list()).catch(() => undefined);
      // Say a removal went through but its answer was lost: the person's lists come back without
      // this one, isGone is true, and the button turns to Add as after a success. If those lists
      // can't be fetched either, the former state stands.
      const isGone = holding ? !holding.some(({ id }) => id === listID) : isRemoved;
      setRemoved(isGone);
      setState("default");
      // Nothing has changed as far as can be told, so the user hears that it failed. The wording
      // follows what was tried: adding when isRemoved, removing otherwise.
      if (isGone === isRemoved) {
        showToastNotice(isRemoved ? t("Unable to add to list.") : t("Unable to remove from list."));
      }
    }
  }
  // Confirmation is asked for while the person is still on the list; putting them back needs none.
  return (
    <MenuConfirm
      confirm={!isRemoved}
      align="end"
      menuItemClassName="danger"
      confirmLabel={
        <RichText
          text="Remove <0>@{0}</0> from list?"
          values={[account.username]}
          components={[<span class="bidi-isolate" />]}
        />
      }
      onClick={() => void change(() => (isRemoved ? accounts.create(who) : accounts.remove(who)))}
    >
      <button
        type="button"
        class={`btn plain small${isRemoved ? "" : " danger"}`}
        disabled={state === "loading"}
      >
        {isRemoved ? t("Add") : t("Remove…")}
      </button>
    </MenuConfirm>
  );
}
