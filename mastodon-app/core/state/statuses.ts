import type { mastodon } from "masto";
import { deepFreeze } from "../util/deepFreeze.ts";
import { isSameValue } from "../util/isSameValue.ts";
import { type QuoteEntry, type StoredStatus, states } from "./states.ts";

type Status = mastodon.v1.Status;

/** Threading and links can wait until the post is on screen. */
const FOLLOW_UP_DELAY_MS = 100;

/** The key of a post in `states`. Other servers have posts with the same id. */
export function statusKey(id: string | null | undefined, instance?: string | null): string | undefined {
  if (!id) return undefined;
  return instance ? `${instance}/${id}` : id;
}

export function getStatus(id: string | null | undefined, instance?: string | null): StoredStatus | undefined {
  const key = statusKey(id, instance);
  return key ? states.statuses[key] : undefined;
}

export interface SaveOptions {
  /** Whether it replaces a copy that is there. */
  override?: boolean;
  skipThreading?: boolean;
  skipUnfurling?: boolean;
  /** Stores it before the function returns, for posts that are drawn in the same step. */
  sync?: boolean;
}

interface PendingStatus {
  post: StoredStatus;
  instance?: string;
  override: boolean;
}

let pending: PendingStatus[] = [];

/**
 * Stores a post with all that it boosts and quotes; the only way for posts into `states`. They can't be changed
 * afterwards.
 */
export function saveStatus(post: StoredStatus | null | undefined, options?: SaveOptions): void;
export function saveStatus(
  post: StoredStatus | null | undefined,
  instance: string | null | undefined,
  options?: SaveOptions,
): void;
export function saveStatus(
  post: StoredStatus | null | undefined,
  target?: string | SaveOptions | null,
  options: SaveOptions = typeof target === "object" && target ? target : {},
): void {
  if (!post) return;
  const instance = typeof target === "string" ? target : undefined;
  const { override = true, skipThreading = false, skipUnfurling = false, sync = false } = options;
  const stored = getStatus(post.id, instance);
  const marked = stored?._pinned && !post._pinned ? { ...post, _pinned: true } : post;
  if (stored && (!override || isSameValue(marked, stored))) return;

  if (sync) storeStatus({ post: marked, instance, override });
  else {
    if (pending.length === 0) queueMicrotask(storePending);
    pending.push({ post: marked, instance, override });
  }

  if (skipThreading && skipUnfurling) return;
  setTimeout(() => {
    // Without a network these modules may be out of reach; the post stays as it is.
    void followUp(post.reblog ?? post, instance, { skipThreading, skipUnfurling }).catch(() => {});
  }, FOLLOW_UP_DELAY_MS);
}

/** Changes members of a stored post, such as "favourited" when somebody has pressed the heart. */
export function updateStatus(id: string, instance: string | undefined, changes: Partial<StoredStatus>): void {
  const key = statusKey(id, instance);
  const stored = key && states.statuses[key];
  if (stored) states.statuses[key] = deepFreeze({ ...stored, ...changes });
}

function storePending(): void {
  const batch = pending;
  pending = [];
  for (const status of batch) storeStatus(status);
}

function storeStatus({ post, instance, override }: PendingStatus): void {
  storeEntry(post, instance, override);
  if (post.reblog) storeEntry(post.reblog, instance, override);
  const shown = post.reblog ?? post;
  const key = statusKey(shown.id, instance);
  const quote = readQuote(shown, instance, override);
  if (!key || !quote) return;
  // Links found in the text may stand behind it.
  if (!isSameValue(states.statusQuotes[key]?.[0], quote)) states.statusQuotes[key] = [quote];
}

function storeEntry(post: StoredStatus, instance: string | undefined, override: boolean): void {
  const key = statusKey(post.id, instance);
  const stored = key && states.statuses[key];
  if (!key || (stored && !override)) return;
  states.statuses[key] = deepFreeze(post);
  const quotes = states.statusQuotes[key];
  // What its links led to belongs to the text before an edit.
  if (quotes && stored && stored.content !== post.content) {
    states.statusQuotes[key] = quotes.filter((quote) => quote?.native);
  }
}

/** Stores the post that another one quotes, and gives what to remember of the quote. */
function readQuote(
  post: StoredStatus,
  instance: string | undefined,
  override: boolean,
): QuoteEntry | undefined {
  const { quote } = post;
  if (!quote) return undefined;
  const quoted = getQuotedStatus(post);
  const state = "state" in quote ? quote.state : undefined;
  if (!quoted) return state && { state, native: true };
  storeEntry(quoted, instance, override);
  const { id, account } = quoted;
  const url = `/${instance ? `${instance}/` : ""}s/${id}`;
  return { id, instance, url, native: true, ...(state && { state, account }) };
}

/** Some servers send the quoted post itself as the quote. */
export function getQuotedStatus({ quote }: StoredStatus): Status | undefined {
  if (!quote) return undefined;
  if (isStatus(quote)) return quote;
  return ("quotedStatus" in quote && quote.quotedStatus) || undefined;
}

function isStatus(quote: object): quote is Status {
  return "id" in quote;
}

/** Modules that have come. Even to ask for one again takes time, with every post of a page. */
const later: {
  threads?: typeof import("./threads.ts");
  links?: typeof import("../links/unfurlStatusLinks.ts");
} = {};

/** Nobody waits for these, so they aren't part of what loads at the start. */
async function followUp(
  post: StoredStatus,
  instance: string | undefined,
  { skipThreading, skipUnfurling }: SaveOptions,
): Promise<void> {
  if (!skipThreading) {
    later.threads ??= await import("./threads.ts");
    later.threads.threadifyStatusQueued(post, instance);
  }
  if (!skipUnfurling) {
    later.links ??= await import("../links/unfurlStatusLinks.ts");
    const { unfurlStatusLinks } = later.links;
    unfurlStatusLinks(post, instance);
    const quoted = getQuotedStatus(post);
    if (quoted?.content) unfurlStatusLinks(quoted, instance, post);
  }
}
