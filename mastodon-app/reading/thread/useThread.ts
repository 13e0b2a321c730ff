import { useEffect, useMemo, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import type { Api } from "../../core/api/clients.ts";
import { useEditHistory } from "../../core/kit/editHistory.ts";
import { isFromBarred } from "../../core/state/barredPeople.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { getStatus, saveStatus, statusKey } from "../../core/state/statuses.ts";
import { useBarrings } from "../../core/state/useBarrings.ts";
import { LatestRun } from "../../core/util/latestRun.ts";
import { type BuiltThread, buildThread, filterByVersion, type ThreadContext } from "./buildThread.ts";
import { joinAnswers, keepBranch } from "./keepBranch.ts";
import { retry } from "./retry.ts";
import { threadMemory } from "./threadMemory.ts";

const HERO_RETRIES = 4;
const CONTEXT_RETRIES = 8;
const REFRESH_AFTER_MS = 60_000;
const HERO_TIMEOUT_MS = 15_000;

type Phase = "loading" | "default" | "error";

interface Fetched {
  hero: StoredStatus;
  context: ThreadContext;
}

export interface LoadedThread {
  phase: Phase;
  /** Why nothing could be loaded */
  error?: unknown;
  thread: BuiltThread;
  /** The list is so old that it is worth loading again. */
  isOld: boolean;
  reload: () => void;
}

const reload = () => {
  states.reloadStatusPage++;
};

async function forgetContext({ instance }: Api, id: string): Promise<void> {
  const cache = await globalThis.caches?.open("api");
  await cache?.delete(`https://${instance}/api/v1/statuses/${id}/context`, { ignoreVary: true });
}

/** A server of another kind can send posts that hold nothing to draw. */
const readPosts = (posts: readonly StoredStatus[] | undefined) =>
  (posts ?? []).filter((post) => post?.id && post.account?.id);

function savePosts({ ancestors, descendants }: ThreadContext, instance: string, override: boolean): void {
  for (const post of ancestors) saveStatus(post, instance, { sync: true, skipThreading: true, override });
  for (const post of descendants) saveStatus(post, instance, { sync: true, override });
}

/** Now that the posts above are known this takes no requests of its own. */
function numberThread(hero: StoredStatus, instance: string): void {
  import("../../core/state/threads.ts").then(
    ({ threadifyStatusQueued }) => threadifyStatusQueued(hero, instance),
    () => {},
  );
}

function leaveOutBarred({ ancestors, descendants }: ThreadContext): ThreadContext {
  const isWanted = (post: StoredStatus) => !isFromBarred(post);
  return { ancestors: ancestors.filter(isWanted), descendants: descendants.filter(isWanted) };
}

interface Load {
  id: string;
  api: Api;
  /** The post too, and nothing from a cache */
  isAnew: boolean;
  isWanted: () => boolean;
}

/** Fetches a post, unless it is known, and side by side with it all around it. */
async function loadThread({ id, api, isAnew, isWanted }: Load): Promise<Fetched | undefined> {
  const { instance, masto } = api;
  if (isAnew) await forgetContext(api, id).catch(() => {});
  const post = masto.v1.statuses.$select(id);
  const coming = retry(() => post.context.fetch(), CONTEXT_RETRIES, isWanted);
  // Looked at below, when the post is there.
  coming.catch(() => {});
  if (isAnew || !getStatus(id, instance)) {
    const fetchHero = () =>
      post.fetch(undefined, { requestInit: { signal: AbortSignal.timeout(HERO_TIMEOUT_MS) } });
    const found = await retry(fetchHero, HERO_RETRIES, isWanted);
    if (!isWanted()) return undefined;
    saveStatus(found, instance, { sync: true });
  }
  const { ancestors, descendants } = await coming;
  const hero = getStatus(id, instance);
  if (!hero || !isWanted()) return undefined;
  const context = keepBranch(hero, {
    ancestors: readPosts(ancestors),
    descendants: joinAnswers(hero, readPosts(descendants)),
  });
  savePosts(context, instance, true);
  numberThread(hero, instance);
  return { hero, context };
}

/** A post with all around it: what is known at once, the rest as it comes. */
export function useThread(id: string, api: Api): LoadedThread {
  const { instance } = api;
  const key = statusKey(id, instance);
  const { reloadStatusPage } = useSnapshot(states);
  const runs = useMemo(() => new LatestRun(), [key]);
  // Both belong to one post: the next one begins with nothing.
  const [settled, setSettled] = useState<{ key?: string; phase: Phase; error?: unknown }>({
    phase: "loading",
  });
  const [loaded, setLoaded] = useState<{ key?: string; fetched: Fetched }>();
  const [isOld, setIsOld] = useState(false);
  const barrings = useBarrings();
  const { editHistoryMode, editHistoryRef, editedAtIndex = 0 } = useEditHistory();
  const phase = settled.key === key ? settled.phase : "loading";
  const fetched = loaded?.key === key ? loaded?.fetched : undefined;

  useEffect(() => () => runs.close(), [runs]);

  const lastReload = useRef(reloadStatusPage);
  useEffect(() => {
    const isAnew = reloadStatusPage > lastReload.current;
    lastReload.current = reloadStatusPage;
    let isOpen = true;
    setSettled({ key, phase: "loading" });
    setIsOld(false);
    runs
      .run(() => loadThread({ id, api, isAnew, isWanted: () => isOpen }))
      .then(
        (found) => {
          if (!found) return;
          setLoaded({ key, fetched: found });
          setSettled({ key, phase: "default" });
        },
        (error: unknown) => setSettled({ key, phase: "error", error }),
      );
    const timer = setTimeout(() => setIsOld(true), REFRESH_AFTER_MS);
    return () => {
      isOpen = false;
      clearTimeout(timer);
    };
  }, [key, reloadStatusPage]);

  const thread = useMemo((): BuiltThread => {
    if (!fetched) {
      const kept = getStatus(id, instance) && threadMemory.entries.get(id);
      return kept ?? { entries: [{ id, kind: "hero", weight: 0 }], ownCount: 0, descendantsCount: 0 };
    }
    const { hero } = fetched;
    const context = leaveOutBarred(fetched.context);
    const versions = (editHistoryMode && editHistoryRef?.current) || [];
    if (versions.length === 0) return buildThread(hero, context);
    // What no version showed for a while may have been dropped; what the user did since then stays.
    savePosts(context, instance, false);
    const descendants = filterByVersion(context.descendants, versions, editedAtIndex);
    return { ...buildThread(hero, { ...context, descendants }), hasLostReplies: false };
  }, [key, fetched, barrings, editHistoryMode, editedAtIndex]);

  useEffect(() => {
    if (fetched && !editHistoryMode) threadMemory.entries.set(id, thread);
  }, [thread]);

  return { phase, error: settled.error, thread, isOld, reload };
}
