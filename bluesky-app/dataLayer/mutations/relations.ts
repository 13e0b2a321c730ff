import { untrack } from "../../core/signals.ts";
import { withTimeout } from "../../core/utils.ts";
import { isPassing, type RecordRef } from "../../network/api.ts";
import { isFakeUri } from "../patches.ts";
import { type MutationDeps, type OptimisticWrite, writeOptimistically } from "./deps.ts";

type Deps = Pick<MutationDeps, "api" | "queue" | "unanswered">;
type Uri = string | null | undefined;

/** What other devices have done is worth a moment; the press itself must not wait for a server that stands still. */
const NEWEST_PATIENCE_MS = 5000;

/** What the account has a record for: that it likes or reposts a post, follows or blocks somebody. */
export interface Relation {
  /** Names it; its writes run one after another. */
  key: string;
  /** Where the record is, as far as the store knows. */
  readStored: () => Uri;
  /** The view that is pressed can be newer than what is read from the store. */
  canViewBeNewer?: boolean;
  /** Asks for the record that other devices may have made since this page was loaded. */
  findNewest: FindNewest;
  /** Also before one is made. */
  looksFirst?: boolean;
  create: () => Promise<RecordRef>;
}

/**
 * Gives the record that is known when a press gets its turn. Where the view can be newer, only what was stored since the
 * press counts, or what other presses have made or left.
 */
function watchStored({ queue }: Deps, { key, readStored, canViewBeNewer }: Relation): () => Uri {
  const before = canViewBeNewer && !queue.isBusy(key) ? untrack(readStored) : null;
  return () => {
    const uri = readStored();
    return uri === before ? null : uri;
  };
}

/** Without an answer nobody knows whether `request` has arrived, and so whether the record at `uri` is there. */
async function rememberUnanswered<Answer>(
  { unanswered }: Deps,
  key: string,
  uri: string | null,
  request: () => Promise<Answer>,
): Promise<Answer> {
  try {
    const answer = await request();
    unanswered.delete(key);
    return answer;
  } catch (error) {
    if (isPassing(error)) unanswered.set(key, uri);
    throw error;
  }
}

type FindNewest = () => Promise<Uri>;

const askForNewest = (findNewest: FindNewest): Promise<Uri> =>
  withTimeout(findNewest, NEWEST_PATIENCE_MS).catch(() => null);

/** The record that another device has made since this page was loaded. An app view can also name one that has gone. */
export async function findMadeElsewhere(
  { api }: Pick<Deps, "api">,
  findNewest: FindNewest,
): Promise<RecordRef | null> {
  const uri = await askForNewest(findNewest);
  const found = uri && (await api.findRecord(uri));
  return found ? { uri: found.uri, cid: found.cid ?? "" } : null;
}

/**
 * Deletes the record, or the one that another device has put in its place: servers also call done what deleted nothing.
 * `remove` tells whether there was a record.
 */
export async function deleteNewest(
  uri: string,
  { remove, findNewest }: { remove: (uri: string) => Promise<boolean>; findNewest: FindNewest },
): Promise<void> {
  if (await remove(uri)) return;
  const newest = await askForNewest(findNewest);
  if (newest && newest !== uri) await remove(newest);
}

/** Makes the record unless it is there: two of one relation would need two removals. */
export function createRelation(
  deps: Deps,
  relation: Relation,
  { patch, store }: Pick<OptimisticWrite, "patch"> & { store: (record: RecordRef) => void },
): Promise<void> {
  const { unanswered } = deps;
  const { key, create, findNewest, looksFirst } = relation;
  const findStored = watchStored(deps, relation);
  const write = async () => {
    const known = findStored() ?? unanswered.get(key);
    if (known && !unanswered.has(key)) return;
    const find = known ? async () => known : looksFirst && findNewest;
    const found = find && (await findMadeElsewhere(deps, find));
    if (found) unanswered.delete(key);
    store(found || (await rememberUnanswered(deps, key, null, create)));
  };
  return writeOptimistically(deps, { key, patch, write });
}

/** Does nothing where there is no record. `shownUri` is what the pressed view says of it. */
export function deleteRelation(
  deps: Deps,
  relation: Relation,
  {
    patch,
    shownUri,
    remove,
    store,
  }: Pick<OptimisticWrite, "patch"> & {
    shownUri: Uri;
    remove: (uri: string) => Promise<boolean>;
    /** For the record that was known. */
    store: (uri: string) => void;
  },
): Promise<void> {
  const { unanswered } = deps;
  const { key, readStored, create, findNewest } = relation;
  const findStored = watchStored(deps, relation);
  const write = async () => {
    const shown = isFakeUri(shownUri) ? null : shownUri;
    const known = findStored() ?? shown ?? readStored() ?? unanswered.get(key);
    if (!known && !unanswered.has(key)) return;
    // Asked for once more, the record is found, or made, under the key that was chosen for it.
    const uri = known ?? (await create()).uri;
    await rememberUnanswered(deps, key, uri, () => deleteNewest(uri, { remove, findNewest }));
    store(uri);
  };
  return writeOptimistically(deps, { key, patch, write });
}
