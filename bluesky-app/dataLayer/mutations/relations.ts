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
  /** Asks for a record that another device may have made since this page was loaded. */
  findNewest?: () => Promise<Uri>;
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

/** Makes the record unless it is there: two of one relation would need two removals. */
export function createRelation(
  deps: Deps,
  relation: Relation,
  { patch, store }: Pick<OptimisticWrite, "patch"> & { store: (record: RecordRef) => void },
): Promise<void> {
  const { api, unanswered } = deps;
  const { key, create, findNewest } = relation;
  const findStored = watchStored(deps, relation);
  const write = async () => {
    const known = findStored() ?? unanswered.get(key);
    if (known && !unanswered.has(key)) return;
    const uri =
      known ?? (findNewest && (await withTimeout(findNewest, NEWEST_PATIENCE_MS).catch(() => null)));
    const found = uri && (await api.findRecord(uri));
    if (found) {
      unanswered.delete(key);
      store({ uri: found.uri, cid: found.cid ?? "" });
    } else {
      store(await rememberUnanswered(deps, key, null, create));
    }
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
  }: Pick<OptimisticWrite, "patch"> & { shownUri: Uri; remove: (uri: string) => Promise<void> },
): Promise<void> {
  const { unanswered } = deps;
  const { key, readStored, create } = relation;
  const findStored = watchStored(deps, relation);
  const write = async () => {
    const shown = isFakeUri(shownUri) ? null : shownUri;
    const known = findStored() ?? shown ?? readStored() ?? unanswered.get(key);
    if (!known && !unanswered.has(key)) return;
    // Asked for once more, the record is found, or made, under the key that was chosen for it.
    const uri = known ?? (await create()).uri;
    await rememberUnanswered(deps, key, uri, () => remove(uri));
  };
  return writeOptimistically(deps, { key, patch, write });
}
