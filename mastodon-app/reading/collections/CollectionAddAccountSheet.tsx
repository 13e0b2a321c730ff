/*
 * Searches for accounts and adds them to a collection one by one, without closing in between.
 * Typing or submitting leads to search, which fills the found accounts first and their
 * relationships after. From both, each render works out who can be added, puts those on top and
 * numbers the reasons for the rest as footnotes. Adding goes through add, which tells the parent
 * about the new item. Who counts as already added comes solely from existingAccountIds, so the
 * parent has to keep that set up to date.
 */
import type { mastodon } from "masto";
import { useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { getReason } from "../../core/api/getReason.ts";
import { type Message, msg, t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { fetchRelationships, type Relationship } from "../../core/kit/people/relationships.ts";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { TryAgain } from "../../core/kit/TryAgain.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { LatestRun } from "../../core/util/latestRun.ts";
import { type Availability, getCollectionFeatureAvailability } from "./availability.ts";
import type { CollectionItem } from "./CollectionManageAccountsSheet.tsx";

type Account = mastodon.v1.Account;

const TYPING_MS = 1000;
const NOBODY: ReadonlySet<string> = new Set();

/**
 * The type demands a text for each availability but "available", so a new kind of refusal does not
 * compile until it has one.
 */
const REASONS: Record<Exclude<Availability, "available">, Message> = {
  mustFollow: msg("These accounts review all follow requests. Followers can add them to collections."),
  disabled: msg(
    "These accounts may have opted out of discovery or be on a server that doesn't support collections.",
  ),
};

export interface CollectionAddAccountSheetProps {
  collectionId: string;
  instance: string;
  existingAccountIds?: ReadonlySet<string>;
  onAdded: (account: Account, item: CollectionItem) => void;
  onClose: () => void;
}

/** Finds people and puts them into a collection. */
export function CollectionAddAccountSheet({
  collectionId,
  instance,
  existingAccountIds = NOBODY,
  onAdded,
  onClose,
}: CollectionAddAccountSheetProps) {
  const [found, setFound] = useState<readonly Account[]>([]);
  const [relationships, setRelationships] = useState<Record<string, Relationship>>({});
  // "start" shows neither a loader nor "No accounts found.", since nothing has been searched yet.
  const [state, setState] = useState<"start" | "loading" | "default" | "error">("start");
  // A set and not a flag, so that several accounts can be on their way at the same time, each with
  // its own loader.
  const [adding, setAdding] = useState<ReadonlySet<string>>(new Set());
  const [runs] = useState(() => new LatestRun());
  const timer = useRef<ReturnType<typeof setTimeout>>();
  const { masto } = clientApi({ instance });
  const field = useRef<HTMLInputElement>(null);
  // The cleanup drops a search that is still waiting for its delay when the sheet goes away.
  useEffect(() => {
    field.current?.focus();
    return () => clearTimeout(timer.current);
  }, []);

  async function search(text: string) {
    // Submitting while the delay still runs would otherwise search for the same text a second
    // time.
    clearTimeout(timer.current);
    const q = text.trim();
    // Blank text leaves the earlier results standing and asks nothing.
    if (!q) return;
    setState("loading");
    try {
      const accounts = await runs.run(async () =>
        masto.v1.accounts.search.list({ q, limit: 30, resolve: true }),
      );
      // A run without an answer changes neither the rows nor the state. An empty array passes this
      // check and leads to "No accounts found."
      if (!accounts) return;
      setFound(accounts);
      // Set before the relationships are fetched, so the rows show without waiting for them. Order
      // and footnotes can therefore change once more when they arrive.
      setState("default");
      const known = await fetchRelationships(accounts, relationships);
      // Merged into the newest state and not into the copy from when the search began, so nothing
      // learned in between is lost.
      if (known) setRelationships((before) => ({ ...before, ...known }));
    } catch {
      setState("error");
    }
  }

  async function add(account: Account) {
    // One account can't be sent twice at a time, but others can be added meanwhile.
    if (adding.has(account.id)) return;
    setAdding((before) => new Set(before).add(account.id));
    const { username } = account;
    const collection = masto.v1.collections.$select(collectionId);
    /** When only the answer was lost, the account is in the collection already. */
    async function findItem(error: unknown) {
      // Asks for the current items. If the account is not among them, the first error is thrown
      // on, as it says why adding failed; if this request fails too, its own error is reported
      // instead.
      const { items } = (await collection.fetch()).collection;
      const item = items.find(({ accountId }) => accountId === account.id);
      if (!item) throw error;
      return item;
    }
    try {
      // findItem is the second argument of then, so it runs only when create fails. Whatever it
      // throws ends in the catch below, and an item it finds counts as a normal success.
      const item = await collection.items
        .create({ accountId: account.id })
        .then(({ collectionItem }) => collectionItem, findItem);
      onAdded(account, item);
      showToastNotice(t("@{username} added to collection", { username }));
    } catch (error) {
      // A collection that is full, say
      showToastNotice(getReason(error) ?? t("Unable to add account"));
    }
    // Runs after success and failure alike, so the button comes back for another try. It makes a
    // new set, because a changed old one would not cause a render.
    setAdding((before) => new Set([...before].filter((id) => id !== account.id)));
  }

  const rows = found.map((account) => ({
    account,
    availability: getCollectionFeatureAvailability(account, relationships[account.id]),
  }));
  const isAvailable = ({ availability }: (typeof rows)[number]) => availability === "available";
  // Filtering twice keeps the server's order within both groups.
  const ordered = [...rows.filter(isAvailable), ...rows.filter((row) => !isAvailable(row))];
  // Each reason once, in order of first appearance. Rows with "disabled", "mustFollow" and
  // "disabled" give two footnotes, and their marks read 1, 2 and 1.
  const reasons = [
    ...new Set(ordered.flatMap(({ availability }) => (availability === "available" ? [] : [availability]))),
  ];

  return (
    <Sheet
      id="collection-add-account-container"
      title={
        <form
          onSubmit={(event) => {
            event.preventDefault();
            void search(String(new FormData(event.currentTarget).get("q") ?? ""));
          }}
        >
          <input
            ref={field}
            type="search"
            name="q"
            required
            placeholder={t("Search accounts")}
            aria-label={t("Search accounts")}
            autocomplete="off"
            autocorrect="off"
            autocapitalize="off"
            spellcheck={false}
            dir="auto"
            onInput={({ currentTarget }) => {
              // Each input restarts the delay, so the search begins 1000 ms after the last one.
              // The value is read when the timer fires.
              clearTimeout(timer.current);
              timer.current = setTimeout(() => void search(currentTarget.value), TYPING_MS);
            }}
          />
        </form>
      }
      onClose={onClose}
    >
      {found.length > 0 ? (
        <>
          <ul class={`collection-members${state === "loading" ? " loading" : ""}`}>
            {ordered.map(({ account, availability }) => (
              <li key={account.id} class={availability === "available" ? undefined : "disabled"}>
                <AccountBlock
                  account={account}
                  instance={instance}
                  avatarSize="xxxl"
                  relationship={relationships[account.id]}
                  showStats
                  showActivity
                />
                {existingAccountIds.has(account.id) ? (
                  <button type="button" class="icon-btn" disabled>
                    <Icon icon="check-circle" size="l" alt={t("Added")} />
                  </button>
                ) : availability === "available" ? (
                  <button
                    type="button"
                    class="icon-btn"
                    disabled={adding.has(account.id)}
                    onClick={() => void add(account)}
                  >
                    {adding.has(account.id) ? (
                      <Loader abrupt />
                    ) : (
                      <Icon icon="plus" size="l" alt={t("Add")} />
                    )}
                  </button>
                ) : (
                  <span class="footnote-mark">{reasons.indexOf(availability) + 1}</span>
                )}
              </li>
            ))}
          </ul>
          {reasons.length > 0 && (
            <ol class="collection-footnotes insignificant">
              {reasons.map((reason) => (
                <li key={reason}>{t(REASONS[reason])}</li>
              ))}
            </ol>
          )}
        </>
      ) : (
        ["loading", "default"].includes(state) && (
          <p class="ui-state">{state === "loading" ? <Loader isAnswer /> : t("No accounts found.")}</p>
        )
      )}
      {state === "error" && (
        <div class="ui-state" role="alert">
          <p>{t("Error loading accounts")}</p>
          <TryAgain onRetry={() => void search(field.current?.value ?? "")} />
        </div>
      )}
    </Sheet>
  );
}
