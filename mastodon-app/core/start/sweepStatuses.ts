import { clientApi } from "../api/clients.ts";
import { states } from "../state/states.ts";
import { statusKey } from "../state/statuses.ts";
import { isRecord } from "../util/isRecord.ts";
import "./idle.ts";

const SWEEP_INTERVAL_MS = 900_000;

/** Frees a page that stays open for days from the posts that nothing shows any more. */
export function startSweeps(): void {
  setInterval(() => void sweepStatuses(), SWEEP_INTERVAL_MS);
}

/**
 * Lets go of stored posts, unless they are on screen or in the notifications or the user has acted on them, for as long
 * as nobody touches the page.
 */
export async function sweepStatuses(): Promise<void> {
  if (!globalThis.__IDLE__) return;
  const shown = listShownKeys();
  const notified = listNotifiedKeys();
  for (const key of Object.keys(states.statuses)) {
    await giveWay();
    if (!globalThis.__IDLE__) return;
    // New posts come on screen by themselves meanwhile.
    if (shown.has(key) || notified.has(key) || states.actedPosts[key] || isShown(key)) continue;
    delete states.statuses[key];
    delete states.statusQuotes[key];
    const [link] =
      Object.entries(states.unfurledLinks).find(([, to]) => to && statusKey(to.id, to.instance) === key) ??
      [];
    if (link) delete states.unfurledLinks[link];
  }
}

/** Elements name the posts that they show, separated by blanks. */
function listShownKeys(): Set<string> {
  const elements = document.querySelectorAll<HTMLElement>("[data-state-post-id], [data-state-post-ids]");
  const keys = [...elements].flatMap(({ dataset }) =>
    `${dataset.statePostId ?? ""} ${dataset.statePostIds ?? ""}`.split(/\s+/),
  );
  return new Set(keys);
}

function isShown(key: string): boolean {
  const value = `"${CSS.escape(key)}"`;
  return document.querySelector(`[data-state-post-id~=${value}], [data-state-post-ids~=${value}]`) !== null;
}

function listNotifiedKeys(): Set<string | undefined> {
  const { instance } = clientApi();
  return new Set(
    states.notifications.map((notification) => {
      const status = "status" in notification ? notification.status : undefined;
      return isRecord(status) && typeof status.id === "string" ? statusKey(status.id, instance) : undefined;
    }),
  );
}

/** Lets the page answer to keys and touches first. A message comes sooner than a timer. */
function giveWay(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
