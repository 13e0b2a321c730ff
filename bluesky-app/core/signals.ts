/** The reactive core: cells, effects, keyed collections and the stores that hold them. */
export * as Signal from "./signals/cells.ts";
export { untrack } from "./signals/cells.ts";
export { ComputedMap, SignalArray, SignalMap, SignalSet } from "./signals/collections.ts";
export { type EffectOptions, effect } from "./signals/effect.ts";
export { PersistedReactiveStore, ReactiveStore } from "./signals/stores.ts";
export { silenceTriggerLogs } from "./signals/triggerLog.ts";
