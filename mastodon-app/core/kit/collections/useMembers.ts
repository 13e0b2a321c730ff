/*
 * Gives a component the accounts behind a list of ids from the shared `states.accounts` and asks
 * the server for those that the store lacks. What the server sends is written into the store and
 * not handed back: the subscriptions to those entries redraw the component, which then builds its
 * map anew from the store.
 */
import type { mastodon } from "masto";
import { useEffect, useReducer, useState } from "preact/hooks";
import { clientApi } from "../../api/clients.ts";
import { accountKey } from "../../state/accountKey.ts";
import { subscribeEntry } from "../../state/entries.ts";
import { states } from "../../state/states.ts";

type Account = mastodon.v1.Account;

async function fetchMembers(ids: string[], instance: string | undefined): Promise<void> {
  try {
    const accounts = await clientApi({ instance }).masto.v1.accounts.fetch({ id: ids });
    for (const account of accounts) states.accounts[accountKey(account.id, instance)] = account;
  } catch {
    // The card does without their faces.
  }
}

/** Accounts of one server by their id, as far as they are known. The others are asked for, each once a card. */
export function useMembers(ids: readonly string[], instance?: string): Map<string, Account> {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  // One set for the component's whole life, changed in place without a redraw. An id stays in it
  // even if its request fails, so a redraw doesn't ask again.
  const [asked] = useState(() => new Set<string>());
  const wanted = [...new Set(ids)].filter(Boolean);
  // Callers may pass a new array at each render; as a string, equal ids leave the effect alone.
  const list = wanted.join(",");

  useEffect(() => {
    const listed = list.split(",").filter(Boolean);
    const stops = listed.map((id) =>
      subscribeEntry(states.accounts, accountKey(id, instance), () => redraw(undefined)),
    );
    const missing = listed.filter((id) => !states.accounts[accountKey(id, instance)] && !asked.has(id));
    for (const id of missing) asked.add(id);
    if (missing.length > 0) fetchMembers(missing, instance);
    return () => {
      for (const stop of stops) stop();
    };
  }, [list, instance, asked]);

  // Keeps the order of `ids`, without repeats, and leaves out whoever isn't in the store yet.
  const known = wanted.flatMap((id): [string, Account][] => {
    const account = states.accounts[accountKey(id, instance)];
    return account ? [[id, account]] : [];
  });
  return new Map(known);
}
