import { useEffect, useMemo, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { type Api, clientApi } from "../../core/api/clients.ts";
import { useEditHistory } from "../../core/kit/EditHistoryProvider.tsx";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { getStatus, saveStatus } from "../../core/state/statuses.ts";
import { LatestRun } from "../../core/util/latestRun.ts";
import { wait } from "../../core/util/wait.ts";
import { type BuiltThread, buildThread, filterByVersion, type ThreadContext } from "./buildThread.ts";
import { threadMemory } from "./threadMemory.ts";

const PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 10_000;
const HERO_RETRIES = 4;
const CONTEXT_RETRIES = 8;
const REFRESH_AFTER_MS = 60_000;

async function retry<Result>(
  work: () => PromiseLike<Result>,
  retries: number,
  isWanted: () => boolean,
): Promise<Result> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await work();
    } catch (error) {
      // A post that the server doesn't have won't come.
      const isFinal =
        typeof error === "object" &&
        error !== null &&
        "statusCode" in error &&
        Number(error.statusCode) < 500;
      if (isFinal || attempt >= retries || !isWanted()) throw error;
      await wait(Math.min(PAUSE_MS * 2 ** attempt, LONGEST_PAUSE_MS));
    }
  }
}

async function forgetContext({ instance }: Api, id: string): Promise<void> {
  const cache = await globalThis.caches?.open("api");
  await cache?.delete(`https://${instance}/api/v1/statuses/${id}/context`, { ignoreVary: true });
}

export interface LoadedThread {
  phase: "loading" | "default" | "error";
  thread: BuiltThread;
  /** The list is so old that it is worth loading again. */
  isOld: boolean;
  reload: () => void;
}

/** A post with all around it: what is known at once, the rest as it comes. */
export function useThread(id: string, api: Api): LoadedThread {
  const { instance, masto } = api;
  const { reloadStatusPage } = useSnapshot(states);
  const runs = useMemo(() => new LatestRun(), [id, instance]);
  const [phase, setPhase] = useState<LoadedThread["phase"]>("loading");
  const [isOld, setIsOld] = useState(false);
  const [fetched, setFetched] = useState<{ hero: StoredStatus; context: ThreadContext }>();
  const { editHistoryMode, editHistoryRef, editedAtIndex = 0 } = useEditHistory();
  const loads = useRef(0);

  useEffect(() => () => runs.close(), [runs]);

  useEffect(() => {
    const isReload = loads.current++ > 0;
    let isWanted = true;
    async function load() {
      if (isReload) await forgetContext(api, id).catch(() => {});
      const post = masto.v1.statuses.$select(id);
      const isOpen = () => isWanted;
      const coming = retry(() => post.context.fetch(), CONTEXT_RETRIES, isOpen);
      // Looked at below, when the post is there.
      coming.catch(() => {});
      if (isReload || !getStatus(id, instance)) {
        const found = await retry(() => post.fetch(), HERO_RETRIES, isOpen);
        if (!isWanted) return undefined;
        saveStatus(found, instance, { sync: true });
      }
      const hero = getStatus(id, instance);
      const context = await coming;
      if (!hero || !isWanted) return undefined;
      for (const ancestor of context.ancestors)
        saveStatus(ancestor, instance, { sync: true, skipThreading: true });
      for (const reply of context.descendants) saveStatus(reply, instance, { sync: true });
      return { hero, context };
    }
    setPhase("loading");
    setIsOld(false);
    runs.run(load).then(
      (result) => {
        if (!result) return;
        setFetched(result);
        setPhase("default");
      },
      () => setPhase("error"),
    );
    const timer = setTimeout(() => setIsOld(true), REFRESH_AFTER_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [id, instance, reloadStatusPage]);

  const thread = useMemo((): BuiltThread => {
    if (!fetched) {
      const hero = getStatus(id, instance);
      const kept = hero && threadMemory.entries.get(id);
      return kept ?? { entries: [{ id, kind: "hero", weight: 0 }], ownCount: 0, descendantsCount: 0 };
    }
    const { hero, context } = fetched;
    const versions = (editHistoryMode && editHistoryRef?.current) || [];
    const descendants =
      versions.length > 0
        ? filterByVersion(context.descendants, versions, editedAtIndex)
        : context.descendants;
    return buildThread(hero, { ...context, descendants });
  }, [fetched, editHistoryMode, editedAtIndex]);

  useEffect(() => {
    if (fetched) threadMemory.entries.set(id, thread);
  }, [thread]);

  return {
    phase,
    thread,
    isOld,
    reload() {
      states.reloadStatusPage++;
    },
  };
}

/** The address of a post on another server, as that server numbers it. */
export async function findOnOwnServer(url: string | null | undefined): Promise<StoredStatus | undefined> {
  if (!url) return undefined;
  const { masto } = clientApi();
  const { statuses } = await masto.v2.search.list({ q: url, type: "statuses", resolve: true, limit: 1 });
  return statuses[0];
}
