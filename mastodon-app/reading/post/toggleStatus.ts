import { MastoHttpError } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { getStatus, saveStatus, updateStatus } from "../../core/state/statuses.ts";
import { askUntilKnown } from "../../core/util/askUntilKnown.ts";
import { holdChange } from "./holdChange.ts";

export type Mark = "reblogged" | "favourited" | "bookmarked";

const COUNTS = { reblogged: "reblogsCount", favourited: "favouritesCount", bookmarked: undefined } as const;

/** What the user wants a mark to be; the last press counts. */
interface Wish {
  isSet: boolean;
  /** Lets the post show again what the server says. */
  giveUp: (error: unknown) => void;
}

interface Pending {
  wishes: Map<Mark, Wish>;
  /** What the server last said of a mark, or what it was before the first press. */
  known: Map<Mark, boolean>;
  /** Marks whose last answer was lost. */
  unsure: Set<Mark>;
  settled: Promise<void>;
}

/** By post. Its requests go out one after the other, or the answer that comes last would win. */
const pending = new Map<string, Pending>();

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

/** What was asked may arrive after all: the post shows what the server holds as soon as that can be read. */
function readLater(id: string, instance: string): void {
  askUntilKnown(async () => {
    const found = await clientApi({ instance }).masto.v1.statuses.$select(id).fetch();
    // What is asked for by now will have an answer of its own.
    if (!pending.has(`${instance}/${id}`)) saveStatus(found, instance, { sync: true });
  });
}

/** Sends until the server holds the last wish for each mark, however often somebody presses meanwhile. */
async function settle(id: string, instance: string, { wishes, known, unsure }: Pending): Promise<void> {
  let answer: StoredStatus | undefined;
  for (;;) {
    const next = [...wishes].find(([mark, { isSet }]) => unsure.has(mark) || known.get(mark) !== isSet);
    if (!next) break;
    const [mark, wish] = next;
    try {
      answer = await send(id, instance, mark, wish.isSet);
      known.set(mark, wish.isSet);
      unsure.delete(mark);
    } catch (error) {
      // What was asked may have been done although nobody heard of it.
      if (!(error instanceof MastoHttpError)) {
        unsure.add(mark);
        const found = await clientApi({ instance })
          .masto.v1.statuses.$select(id)
          .fetch()
          .catch(() => undefined);
        if (found) {
          answer = found;
          known.set(mark, Boolean(found[mark]));
          unsure.delete(mark);
        }
      }
      const isDone = !unsure.has(mark) && known.get(mark) === wish.isSet;
      // Somebody has pressed again meanwhile: that wish decides.
      if (isDone || wishes.get(mark) !== wish) continue;
      if (unsure.delete(mark)) readLater(id, instance);
      wishes.delete(mark);
      wish.giveUp(error);
      setMark(id, instance, mark, known.get(mark) ?? false);
    }
  }
  pending.delete(`${instance}/${id}`);
  if (answer) saveStatus(answer, instance, { sync: true });
}

/**
 * Boosts, likes or bookmarks a stored post, or takes that back. It shows at once; the result says whether the server
 * holds what was asked for, and is false for a press that a later one has overtaken.
 * @param onFailure gets the reason when the mark is taken back.
 */
export async function toggleStatus(
  id: string,
  instance: string,
  mark: Mark,
  onFailure: (error: unknown) => void = () => {},
): Promise<boolean> {
  const wasSet = Boolean(getStatus(id, instance)?.[mark]);
  const isSet = !wasSet;
  const letGo = holdChange(id, instance, mark, () => setMark(id, instance, mark, isSet));
  const wish: Wish = {
    isSet,
    giveUp(error) {
      letGo();
      onFailure(error);
    },
  };
  const key = `${instance}/${id}`;
  const running = pending.get(key);
  const mine = running ?? {
    wishes: new Map(),
    known: new Map(),
    unsure: new Set(),
    settled: Promise.resolve(),
  };
  if (!mine.known.has(mark)) mine.known.set(mark, wasSet);
  mine.wishes.set(mark, wish);
  if (!running) {
    pending.set(key, mine);
    mine.settled = settle(id, instance, mine);
  }
  await mine.settled;
  return mine.wishes.get(mark) === wish && mine.known.get(mark) === wish.isSet;
}
