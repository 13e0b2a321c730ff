import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import { compareEvents } from "../events/eventOrder.ts";

/** Two devices that both make up for the same loss must come to an end. */
const MAX_REPEATS = 2;

export interface ChangeSteps<T = unknown> {
  /**
   * Gets the newest version, or null when there is none. Gives a draft that keeps all that it does not mean to change,
   * or nothing when nothing is to change. Called again when another device has changed the same version.
   */
  change: (event: NostrEvent | null) => EventTemplate | undefined | Promise<EventTemplate | undefined>;
  /** Publishes the draft and stores what was published. */
  save: (draft: EventTemplate) => T | Promise<T>;
}

interface WrittenChange extends ChangeSteps {
  /** The version that it was made in. */
  base: NostrEvent | null;
  createdAt: number;
  /** Versions that were heard of before relays had this one: who wrote them can't have known it. */
  heardBefore: Set<string>;
  repeatCount: number;
}

type Version = Pick<NostrEvent, "tags" | "content">;
const describe = ({ tags, content }: Version): string => JSON.stringify([tags, content]);

/**
 * What this page has changed lately in one list, and which versions relays have told of meanwhile. The newest version
 * replaces all others: when two devices change the same one, the later list lacks what the other device has changed. So
 * whoever has overlooked a version makes his own changes once more, in that one. A newer version that lacks them but was
 * made by somebody who could know them is left as it is: they have been undone.
 */
export class SimultaneousChanges {
  readonly #heard = new Map<string, NostrEvent>();
  readonly #ownVersions = new Set<string>();
  #written: WrittenChange[] = [];

  /** Nothing that could be overlooked. */
  get isEmpty(): boolean {
    return this.#written.length === 0;
  }

  hear(event: NostrEvent): void {
    this.#heard.set(event.id, event);
  }

  /** Publishes what a change has made of its base. */
  async write<T>(
    draft: EventTemplate,
    change: ChangeSteps<T> & Pick<WrittenChange, "base" | "repeatCount">,
  ): Promise<T> {
    // Relays may send it back before they say that they have it.
    this.#ownVersions.add(describe(draft));
    const saved = await change.save(draft);
    const heardBefore = new Set(this.#heard.keys());
    this.#written.push({ ...change, createdAt: draft.created_at, heardBefore });
    return saved;
  }

  /** The newest version of other devices, and the changes to make in it once more; nothing when none was overlooked. */
  findOverlooked(): { newest: NostrEvent; changes: WrittenChange[] } | undefined {
    if (this.#written.length === 0) return undefined;
    const others = [...this.#heard.values()].filter((event) => !this.#ownVersions.has(describe(event)));
    const newest = others.sort(compareEvents).at(-1);
    const first = this.#written.findIndex(
      ({ base, createdAt, heardBefore, repeatCount }) =>
        repeatCount < MAX_REPEATS &&
        others.some(
          (event) =>
            (!base || compareEvents(event, base) > 0) &&
            (event.created_at <= createdAt || heardBefore.has(event.id)),
        ),
    );
    // Later changes were made in the version that lacks something.
    return newest && first >= 0 ? { newest, changes: this.#written.slice(first) } : undefined;
  }

  forget(changes: WrittenChange[]): void {
    this.#written = this.#written.filter((change) => !changes.includes(change));
  }
}
