import { clientApi } from "../api/clients.ts";
import { waitForRateLimit } from "../api/rateLimits.ts";
import { memoizeAsync } from "../util/memoize.ts";
import { serialThrottle } from "../util/serialThrottle.ts";
import { wait } from "../util/wait.ts";
import { type StoredStatus, states } from "./states.ts";
import { getStatus, saveStatus, statusKey } from "./statuses.ts";

const MAX_FETCHES = 4;
const FETCH_PAUSE_MS = 500;
const FETCH_TIMEOUT_MS = 10_000;

/** The walk that ends last. Each can take several requests, and lists are full of people who answer themselves. */
let lastWalk: Promise<void> = Promise.resolve();

const walkInTurn = serialThrottle((post: StoredStatus, instance?: string) => {
  lastWalk = lastWalk.then(async () => {
    await waitForRateLimit(clientApi({ instance }).instance);
    await threadifyStatus(post, instance);
  });
}, 100);

/** `threadifyStatus` once the threads before have been seen to. */
export function threadifyStatusQueued(post: StoredStatus, instance?: string): void {
  if (isSelfReply(post)) walkInTurn(post, instance);
}

/** Numbers the posts that one author has strung together, from the first down to this one. */
export async function threadifyStatus(post: StoredStatus, target?: string): Promise<void> {
  const { instance } = clientApi({ instance: target });
  const chain = await readChain(post, instance).catch(() => []);
  if (chain.length < 2) return;
  for (const [position, { id }] of chain.entries()) {
    const key = statusKey(id, instance);
    if (key) states.statusThreadNumber[key] = position + 1;
  }
}

async function readChain(last: StoredStatus, instance: string): Promise<StoredStatus[]> {
  const chain = [last];
  let fetches = 0;
  for (let post = last; isSelfReply(post); ) {
    const stored = getStatus(post.inReplyToId, instance);
    if (!stored && ++fetches > MAX_FETCHES) throw new Error("Too many fetches for thread");
    const parent = stored ?? (await fetchParent(post.inReplyToId, instance, fetches));
    // Nothing keeps a server from sending posts that answer each other in a circle.
    if (chain.some(({ id }) => id === parent.id)) throw new Error("Thread without a beginning");
    chain.unshift(parent);
    post = parent;
  }
  return chain;
}

async function fetchParent(id: string, instance: string, fetches: number): Promise<StoredStatus> {
  await wait(FETCH_PAUSE_MS * fetches);
  const parent = await fetchStatus(id, instance);
  saveStatus(parent, instance, { skipThreading: true });
  return parent;
}

const fetchStatus = memoizeAsync((id: string, instance: string) => {
  const requestInit = { signal: AbortSignal.timeout(FETCH_TIMEOUT_MS) };
  return clientApi({ instance }).masto.v1.statuses.$select(id).fetch(undefined, { requestInit });
});

function isSelfReply(post: StoredStatus): post is StoredStatus & { inReplyToId: string } {
  return Boolean(post.inReplyToId) && post.inReplyToAccountId === post.account.id;
}
