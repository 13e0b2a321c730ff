/*
 * Keeps a list of records for each slot name, at most one per plugin, and answers requests for
 * their content. A request is narrowed to the declared cacheKey, looked up in the record's own
 * cache and, if unknown, counted in development and sent to the plugin, perhaps in a batch with
 * others. A refresh drops matching answers, moves on their versions and sets the list again, so
 * that readers of the map learn of it.
 */
import { SignalMap, untrack } from "../../core/signals.ts";
import { AsyncValueCache, batchPerTick, isDev } from "../../core/utils.ts";
import type { SlotContext, SlotRegistration } from "../../ui/drawing/collaborators.ts";
import { readText } from "../readers.ts";
import {
  type CacheKey,
  createSlotId,
  deserializeFields,
  matchesKeys,
  projectContext,
  serializeFields,
  validateRefreshKeys,
} from "./slotKeys.ts";
import { SlotInvocationMonitor } from "./slotMonitor.ts";
import { SlotVersions } from "./slotVersions.ts";

const MAX_CACHED_CONTENTS = 200;

export interface SlotOptions {
  pluginId: string;
  name: string;
  cacheKey?: unknown;
  /** The plugin takes a list of contexts and answers a list. */
  batch?: boolean;
  invoke(payload: unknown): Promise<unknown>;
}
interface SlotRecord extends SlotRegistration {
  cacheKey: CacheKey;
  invalidate(keys: ReturnType<typeof validateRefreshKeys>): void;
}

/**
 * An error is returned, not thrown, so that one failed item doesn't take the rest of the batch
 * with it. A missing item or value becomes null.
 */
function readBatchItem(item: unknown): unknown {
  const { value, error } = (item ?? {}) as { value?: unknown; error?: unknown };
  if (error === null || error === undefined) return value ?? null;
  return error instanceof Error ? error : new Error(readText(error));
}

async function batchedInvoke({ pluginId, invoke }: SlotOptions, payloads: SlotContext[]): Promise<unknown[]> {
  const results = await invoke(payloads);
  // Answers are matched to payloads by position, so a list of another length can't be assigned and
  // fails as a whole.
  if (!Array.isArray(results) || results.length !== payloads.length)
    throw new Error(`Plugin "${pluginId}" returned a malformed slot batch result`);
  return results.map(readBatchItem);
}

/** Knows which plugins have content for which places, and asks them once for what several places show. */
export class PluginSlotDispatcher {
  readonly $slots = new SignalMap<string, readonly SlotRecord[]>();
  readonly #monitor = isDev() ? new SlotInvocationMonitor() : null;

  /** Null when the plugin already has content for this place. */
  register(options: SlotOptions): (() => void) | null {
    const { pluginId, name } = options;
    if (this.getRegistrations(name).some((record) => record.pluginId === pluginId)) {
      console.warn(`"${pluginId}" is already registered for slot "${name}"; ignoring duplicate registration`);
      return null;
    }
    const record = this.#createRecord(options);
    this.#setRecords(name, [...this.getRegistrations(name), record]);
    // Compares the record itself, so calling this twice, or after the plugin has registered anew,
    // removes nothing else.
    return () =>
      this.#setRecords(
        name,
        this.getRegistrations(name).filter((other) => other !== record),
      );
  }

  #setRecords(name: string, records: readonly SlotRecord[]): void {
    if (records.length > 0) this.$slots.set(name, records);
    else this.$slots.delete(name);
  }

  #createRecord(options: SlotOptions): SlotRecord {
    const { pluginId, name } = options;
    // Fields that aren't strings are dropped. Null means that nothing is cached, while an empty
    // list means one entry for all contexts.
    const cacheKey = Array.isArray(options.cacheKey)
      ? options.cacheKey.filter((field): field is string => typeof field === "string")
      : null;
    const invoke = options.batch
      ? batchPerTick((payloads: SlotContext[]) => batchedInvoke(options, payloads))
      : (payload: SlotContext) => options.invoke(payload);
    const call = (payload: SlotContext) => {
      // Sits behind the cache and before the batching, so it counts each context that is really
      // asked for, not each message.
      this.#monitor?.record({ slotId: createSlotId(pluginId, name), pluginId, name, cacheKey, payload });
      return invoke(payload);
    };
    const versions = new SlotVersions();
    const contents = new AsyncValueCache<string, unknown>(MAX_CACHED_CONTENTS);
    // With the cacheKey ["did"], { did: "ann", uri: "1" } becomes [["did","ann"]], the same text
    // as for any other uri.
    const contextKeyFor = (context: SlotContext) =>
      serializeFields(cacheKey ? projectContext(context, cacheKey) : context);
    return {
      pluginId,
      cacheKey,
      versionFor: (context) => versions.versionFor(context),
      contextKeyFor,
      // The plugin is given only the fields that form the key, so its answer can't depend on a
      // field the cache ignores.
      request: (context) =>
        cacheKey
          ? contents.request(contextKeyFor(context), async () => call(projectContext(context, cacheKey)))
          : call(context),
      invalidate: (keys) => {
        // The cached keys are read back into fields to be matched; null keys drop everything.
        contents.invalidate((text) => !keys || matchesKeys(deserializeFields(text), keys));
        versions.invalidate(keys);
      },
    };
  }

  /**
   * The read is untracked, so callers don't come to depend on the map, and the copy can be changed
   * freely.
   */
  getRegistrations(name: string): SlotRecord[] {
    return [...(untrack(() => this.$slots.get(name)) ?? [])];
  }

  /** Drops what the plugin said for a place: all of it, or what the keys match. */
  refresh(pluginId: string, name: string, keys: unknown): void {
    const records = this.getRegistrations(name);
    const record = records.find((candidate) => candidate.pluginId === pluginId);
    if (!record) return;
    try {
      record.invalidate(validateRefreshKeys(keys, { pluginId, name, cacheKey: record.cacheKey }));
    } catch (error) {
      console.warn(error instanceof Error ? error.message : error);
      return;
    }
    // The records are the same but the array is new, and by now their versions have moved on.
    this.#setRecords(name, records);
  }
}
