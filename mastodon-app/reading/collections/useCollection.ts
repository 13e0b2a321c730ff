import type { mastodon } from "masto";
import { useEffect, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { readHandle } from "../../core/kit/people/handle.ts";
import { fetchRelationships, type Relationship } from "../../core/kit/people/relationships.ts";
import { getCurrentAccountID } from "../../core/storage/accounts.ts";
import { parseURL } from "../../core/util/domain.ts";

export interface LoadedCollection {
  collection: mastodon.v1.Collection;
  accounts: readonly mastodon.v1.Account[];
}

/** The server that a collection lives on, and its id there. */
export function findHome(address: string | null | undefined): { host: string; id?: string } | undefined {
  const url = parseURL(address);
  const [, id] = url?.pathname.match(/\/collections\/([^/]+)/) ?? [];
  return url ? { host: url.host, id } : undefined;
}

/** What the page of a collection must know about who looks at it. */
export function describeCollection({ collection, accounts }: LoadedCollection, instance: string) {
  const me = getCurrentAccountID();
  const isSameServer = clientApi().instance === instance;
  const curator = accounts.find(({ id }) => id === collection.accountId);
  const home = findHome(collection.url);
  const host = parseURL(curator?.url)?.host ?? home?.host ?? instance;
  const handle = curator && (curator.acct.includes("@") ? curator.acct : `${curator.acct}@${host}`);
  return {
    curator,
    home,
    isSameServer,
    /** "ann@a.example" */
    curatorHandle: handle && readHandle(handle).title,
    isCurator: isSameServer && Boolean(me) && curator?.id === me,
    ownItem: isSameServer ? collection.items?.find(({ accountId }) => me && accountId === me) : undefined,
  };
}

export function useCollection(id: string, instance: string) {
  const [loaded, setLoaded] = useState<LoadedCollection>();
  const [state, setState] = useState<"loading" | "default" | "error">("loading");
  const [error, setError] = useState<unknown>();
  const [relationships, setRelationships] = useState<Readonly<Record<string, Relationship>>>({});

  async function load() {
    setState("loading");
    try {
      const { collection, accounts } = await clientApi({ instance }).masto.v1.collections.$select(id).fetch();
      if (!collection) throw new TypeError("The answer holds no collection");
      setLoaded({ collection, accounts: accounts ?? [] });
      setState("default");
    } catch (reason) {
      setError(reason);
      setState("error");
    }
  }
  useEffect(() => void load(), []);

  const accounts = loaded?.accounts;
  useEffect(() => {
    const current = clientApi();
    if (!accounts || !current.authenticated || current.instance !== instance) return;
    void fetchRelationships(accounts, relationships).then(
      (found) => found && setRelationships((before) => ({ ...before, ...found })),
    );
  }, [accounts]);

  /** Changes what the server has confirmed. An answer that leaves the members out doesn't empty the page. */
  const change = (collection: Partial<mastodon.v1.Collection>, members = loaded?.accounts) =>
    setLoaded(
      (before) =>
        before && {
          accounts: members ?? before.accounts,
          collection: {
            ...before.collection,
            ...collection,
            items: collection.items ?? before.collection.items,
          },
        },
    );
  return { loaded, state, error, setState, load, change, relationships };
}
