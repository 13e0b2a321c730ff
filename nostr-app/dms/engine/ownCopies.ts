import type { EventSigner } from "../../services/client/signer.ts";
import type { DmMessage } from "../../services/database/records.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";
import type { Engine } from "./engineState.ts";
import type { SavedMessages } from "./messages.ts";

/** Who looks for new messages goes back three days, and wraps are dated up to two days before they are made. */
export const WRAPS_LAST_MS = 12 * 3_600_000;

export interface OwnCopiesDeps extends Pick<Engine, "state" | "retryAfterMs"> {
  client: Pick<Engine["client"], "signer">;
  database: Pick<Engine["database"], "getDmMessageById">;
  forgetWrapped: SavedMessages["forgetWrapped"];
  publish: PublishOwnCopy;
}

type PublishOwnCopy = (message: DmMessage, signer: EventSigner | undefined) => Promise<boolean>;

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/**
 * Messages that have arrived while the account's own relays took none of them: its other devices would never show what
 * it has written.
 */
export function createOwnCopies(deps: OwnCopiesDeps) {
  const { client, database, state, retryAfterMs, forgetWrapped, publish } = deps;
  const due = new Set<string>();
  let turn: Promise<unknown> = Promise.resolve();

  /** False when it must be tried again. */
  async function bringOut(id: string): Promise<boolean> {
    const message = await database.getDmMessageById(id);
    if (!message?.wrapped || message.sendState || message.senderPubkey !== state.account) return true;
    const isOld = Date.now() - message.wrapped.madeAtMs >= WRAPS_LAST_MS;
    if (!isOld && !(await publish(message, client.signer))) return false;
    await forgetWrapped(id);
    return true;
  }

  /** One after another: relays that had enough of events must not get all at once. */
  function tryInTurn(id: string): Promise<boolean> {
    const attempt = turn.then(() => bringOut(id)).catch(() => false);
    turn = attempt;
    return attempt;
  }

  /** What relays always refuse, for its size for instance, holds up nothing else while it waits. */
  async function keepTrying(id: string): Promise<void> {
    if (due.has(id)) return;
    due.add(id);
    // Each try can ask the user for a login that he has refused before.
    for (let waitMs = retryAfterMs; !(await tryInTurn(id)); waitMs *= 2) await wait(waitMs);
    due.delete(id);
  }

  return {
    /** Those that an earlier page has left. */
    resume(messages: DmMessage[]): void {
      for (const { id, sendState, wrapped } of messages) if (wrapped && !sendState) void keepTrying(id);
    },
    async addLater(id: string): Promise<void> {
      await untilOnline(retryAfterMs);
      await keepTrying(id);
    },
  };
}
