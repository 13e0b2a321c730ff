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
  let isRunning = false;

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
  async function run(): Promise<void> {
    if (isRunning) return;
    isRunning = true;
    for (const id of due) {
      // Each try can ask the user for a login that he has refused before.
      for (let waitMs = retryAfterMs; !(await bringOut(id).catch(() => false)); waitMs *= 2)
        await wait(waitMs);
      due.delete(id);
    }
    isRunning = false;
  }

  return {
    /** Those that an earlier page has left. */
    resume(messages: DmMessage[]): void {
      for (const { id, sendState, wrapped } of messages) if (wrapped && !sendState) due.add(id);
      void run();
    },
    async addLater(id: string): Promise<void> {
      await untilOnline(retryAfterMs);
      due.add(id);
      void run();
    },
  };
}
