import { BoundedMap } from "../../core/utils.ts";
import type { SlotContext } from "../../ui/drawing/collaborators.ts";
import { matchesKeys, type SlotMatcher, serializeFields } from "./slotKeys.ts";

const MAX_REMEMBERED_CONTEXTS = 600;

let drawnVersions = 0;
/** Never the same number twice, so that a plugin that is loaded again does not meet its old versions. */
const drawVersion = () => drawnVersions++;

/** Tells each place that shows a slot whether its content is still the newest. */
export class SlotVersions {
  #baseVersion = drawVersion();
  #hasForgotten = false;
  readonly #contexts = new BoundedMap<string, { context: SlotContext; version: number }>(
    MAX_REMEMBERED_CONTEXTS,
    {
      policy: "lru",
      onEvict: () => {
        this.#hasForgotten = true;
      },
    },
  );

  versionFor(context: SlotContext): number {
    const key = serializeFields(context);
    const known = this.#contexts.get(key);
    if (known) return known.version;
    this.#contexts.set(key, { context, version: this.#baseVersion });
    return this.#baseVersion;
  }

  /** A context that was forgotten cannot be matched, so then all of them change. */
  invalidate(matchers: readonly SlotMatcher[] | null): void {
    if (!matchers || this.#hasForgotten) {
      this.#baseVersion = drawVersion();
      this.#contexts.clear();
      this.#hasForgotten = false;
      return;
    }
    for (const entry of this.#contexts.values()) {
      if (matchesKeys(entry.context, matchers)) entry.version = drawVersion();
    }
  }
}
