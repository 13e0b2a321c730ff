import { wait } from "../util/wait.ts";

const LOOK_AGAIN_MS = 1000;
/** Pages without posts, or with a line that never brings them. */
const LONGEST_WAIT_MS = 30_000;

/** Waits so long, and until posts are on screen: what is fetched in advance must not hold them up. */
export async function afterFirstPosts(shortestWaitMs: number): Promise<void> {
  await wait(shortestWaitMs);
  for (let waitedMs = shortestWaitMs; waitedMs < LONGEST_WAIT_MS; waitedMs += LOOK_AGAIN_MS) {
    if (document.querySelector("[data-state-post-id], [data-state-post-ids]")) return;
    await wait(LOOK_AGAIN_MS);
  }
}
