import { goOnAfterLeaving } from "./leftPage.ts";

const turns = new Map<string, Promise<unknown>>();
const getLockName = (name: string) => `corvane:${name}`;

/**
 * Whoever comes back to a page finds it as it was left, but Safari has taken its locks away: each request fails, whether
 * its step has begun or not. The lock is then asked for again, and a step that has begun goes on.
 */
function runLocked<T>(locks: LockManager, name: string, step: () => Promise<T>): Promise<T> {
  let running: Promise<T> | undefined;
  let hasFailed = false;
  const begin = () => {
    running ??= step().catch((error: unknown) => {
      hasFailed = true;
      throw error;
    });
    return running;
  };
  return goOnAfterLeaving(
    () => locks.request(getLockName(name), begin),
    () => hasFailed,
  );
}

/**
 * Gives the result of `step`. Steps of one name run one after another, also across tabs where the browser has locks.
 * Each step must end by itself, and must not wait for another one of its own name.
 */
export function runInTurn<T>(name: string, step: () => Promise<T>): Promise<T> {
  // Plain http has no locks: there each tab has a queue of its own.
  const { locks } = globalThis.navigator ?? {};
  const run = () => (locks ? runLocked(locks, name, step) : step());
  const turn = (turns.get(name) ?? Promise.resolve()).then(run, run);
  turns.set(name, turn);
  const forget = () => {
    if (turns.get(name) === turn) turns.delete(name);
  };
  turn.then(forget, forget);
  return turn;
}

/** Whether a step of that name is running, here or in another tab. */
export async function isTurnTaken(name: string): Promise<boolean> {
  const { locks } = globalThis.navigator ?? {};
  if (!locks) return turns.has(name);
  const { held = [] } = await locks.query();
  return held.some((lock) => lock.name === getLockName(name));
}
