/*
 * Lists the profiles that an account features, with how each of them stands to the user. The
 * accounts are loaded first and drawn as soon as they are there; an effect then fetches their
 * relationships, which fill in later. The same effect brings the section into view after a short
 * delay.
 */
import type { mastodon } from "masto";
import { useEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { t } from "../../core/i18n/t.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { fetchRelationships, type Relationship } from "../../core/kit/people/relationships.ts";
import { EmptyState } from "../lists/EmptyState.tsx";
import { useLoaded } from "../lists/useLoaded.ts";

const PAGE_SIZE = 80;
/**
 * A list of 10 keeps its plain form; with 11 it gets the "expanded" class.
 */
const EXPANDED_FROM = 11;
const SCROLL_DELAY_MS = 300;

export interface EndorsementsProps {
  /** The account's id on the user's server */
  accountID: string;
  username: string;
  /** Shown only once somebody stands in it */
  onlyOpenIfHasEndorsements: boolean;
}

/** The profiles that an account features on its own. */
export function Endorsements({ accountID, username, onlyOpenIfHasEndorsements }: EndorsementsProps) {
  const ref = useRef<HTMLElement>(null);
  const [relationships, setRelationships] = useState<Record<string, Relationship>>({});
  // A server without the feature isn't asked at all. It gives an empty list, so the section shows
  // its empty text or stays hidden, but no error.
  const {
    value: accounts,
    state,
    reload,
  } = useLoaded<readonly mastodon.v1.Account[]>(
    async () =>
      supportsFeature("@mastodon/endorsements")
        ? clientApi().masto.v1.accounts.$select(accountID).endorsements.list({ limit: PAGE_SIZE })
        : [],
    [],
    accountID,
  );

  useEffect(() => {
    if (accounts.length === 0) return;
    // Until this answers, or if it brings nothing, the blocks are drawn without a relationship.
    void fetchRelationships(accounts).then((found) => {
      if (found) setRelationships(found);
    });
    const timer = setTimeout(
      () => ref.current?.scrollIntoView({ behavior: "smooth", block: "nearest" }),
      SCROLL_DELAY_MS,
    );
    // Cancels the scrolling when the list changes or the section goes away within the 300
    // milliseconds.
    return () => clearTimeout(timer);
  }, [accounts]);

  // This also hides loading and failure, since the list is empty then too. It has to stand below
  // the hooks, which must run in the same order at each drawing.
  if (onlyOpenIfHasEndorsements && accounts.length === 0) return null;
  return (
    <section ref={ref} class="endorsements">
      <h3>{t("Profiles featured by @{0}", [username])}</h3>
      {state === "loading" ? (
        <Loader isAnswer />
      ) : accounts.length > 0 ? (
        <ul class={accounts.length >= EXPANDED_FROM ? "expanded" : undefined}>
          {accounts.map((account) => (
            <li key={account.id}>
              <AccountBlock
                account={account}
                instance={clientApi().instance}
                avatarSize="xxl"
                showStats
                relationship={relationships[account.id]}
              />
            </li>
          ))}
        </ul>
      ) : (
        <EmptyState
          state={state}
          reload={reload}
          emptyText={t("No featured profiles.")}
          errorText={t("Error loading accounts")}
        />
      )}
    </section>
  );
}
