/*
 * Counts the calls of each slot within a time window and, when the counter gives a report, warns
 * on the console with advice that depends on the slot's cacheKey.
 */
import { WindowedCounter } from "../../core/utils.ts";
import type { SlotContext } from "../../ui/drawing/collaborators.ts";
import { type CacheKey, serializeFields } from "./slotKeys.ts";

/**
 * The warning below says "5s" in plain text, so the two have to be changed together.
 */
const WINDOW_MS = 5000;
const CALL_LIMIT = 100;

function invocationAdvice(cacheKey: CacheKey): string {
  if (!cacheKey) return "Declare a cacheKey so instances sharing a projection share one invocation.";
  if (cacheKey.length === 0)
    return "Its empty cacheKey means one cached entry serves every instance, so something is invalidating it repeatedly.";
  return `Its cacheKey (${cacheKey.join(", ")}) may be too specific to share results.`;
}

/** Tells a plugin's author, on their own machine, that a slot is asked for its content too often. */
export class SlotInvocationMonitor {
  readonly #counter = new WindowedCounter({ windowMs: WINDOW_MS, limit: CALL_LIMIT });

  record(call: {
    slotId: string;
    pluginId: string;
    name: string;
    cacheKey: CacheKey;
    payload: SlotContext;
  }): void {
    // Calls are grouped by slot; the serialized payload tells contexts apart, whatever the order
    // of their fields.
    const report = this.#counter.record(call.slotId, serializeFields(call.payload));
    if (!report) return;
    console.warn(
      `[plugins] "${call.pluginId}" slot "${call.name}" ran ${report.total} times in 5s across ${report.distinct} contexts. ${invocationAdvice(call.cacheKey)}`,
    );
  }
}
