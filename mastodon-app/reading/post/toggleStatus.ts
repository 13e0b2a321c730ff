import { MastoHttpError } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { getStatus, saveStatus, updateStatus } from "../../core/state/statuses.ts";

export type Mark = "reblogged" | "favourited" | "bookmarked";

const COUNTS = { reblogged: "reblogsCount", favourited: "favouritesCount", bookmarked: undefined } as const;

/** Requests for one post go out one after the other, or the answer that comes last would win. */
const queues = new Map<string, { last: Promise<unknown>; waiting: number }>();

function send(id: string, instance: string, mark: Mark, isSet: boolean) {
  const post = clientApi({ instance }).masto.v1.statuses.$select(id);
  if (mark === "reblogged") return isSet ? post.reblog() : post.unreblog();
  if (mark === "favourited") return isSet ? post.favourite() : post.unfavourite();
  return isSet ? post.bookmark() : post.unbookmark();
}

function setMark(id: string, instance: string, mark: Mark, isSet: boolean): void {
  const stored = getStatus(id, instance);
  if (!stored || Boolean(stored[mark]) === isSet) return;
  const count = COUNTS[mark];
  const change = isSet ? 1 : -1;
  updateStatus(id, instance, {
    [mark]: isSet,
    ...(count && { [count]: Math.max(0, (stored[count] ?? 0) + change) }),
  });
}

/**
 * Boosts, likes or bookmarks a stored post, or takes that back. It shows at once; the result says whether the server
 * holds what was asked for.
 */
export async function toggleStatus(id: string, instance: string, mark: Mark): Promise<boolean> {
  const isSet = !getStatus(id, instance)?.[mark];
  const key = `${instance}/${id}`;
  const queue = queues.get(key) ?? { last: Promise.resolve(), waiting: 0 };
  queues.set(key, queue);
  queue.waiting++;
  setMark(id, instance, mark, isSet);

  const run = queue.last.then(async () => {
    try {
      const answer: StoredStatus = await send(id, instance, mark, isSet);
      if (queue.waiting === 1) saveStatus(answer, instance, { sync: true });
      return true;
    } catch (error) {
      // Somebody has pressed again meanwhile: that request decides.
      if (queue.waiting > 1) return false;
      if (error instanceof MastoHttpError) {
        setMark(id, instance, mark, !isSet);
        return false;
      }
      return await askServer(id, instance, mark, isSet);
    } finally {
      queue.waiting--;
      if (queue.waiting === 0) queues.delete(key);
    }
  });
  queue.last = run;
  return run;
}

/** The answer was lost: what was asked may have been done all the same. */
async function askServer(id: string, instance: string, mark: Mark, isSet: boolean): Promise<boolean> {
  try {
    const post = await clientApi({ instance }).masto.v1.statuses.$select(id).fetch();
    saveStatus(post, instance, { sync: true });
    return Boolean(post[mark]) === isSet;
  } catch {
    setMark(id, instance, mark, !isSet);
    return false;
  }
}
