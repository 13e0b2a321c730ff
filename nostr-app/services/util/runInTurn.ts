const turns = new Map<string, Promise<unknown>>();

/**
 * Gives the result of `step`. Steps of one name run one after another, also across tabs where the browser has locks.
 * Each step must end by itself, and must not wait for another one of its own name.
 */
export function runInTurn<T>(name: string, step: () => Promise<T>): Promise<T> {
  // Plain http has no locks: there each tab has a queue of its own.
  const { locks } = globalThis.navigator ?? {};
  const run = () => (locks ? locks.request(`corvane:${name}`, step) : step());
  const turn = (turns.get(name) ?? Promise.resolve()).then(run, run);
  turns.set(name, turn);
  const forget = () => {
    if (turns.get(name) === turn) turns.delete(name);
  };
  turn.then(forget, forget);
  return turn;
}
