/*
 * Holds plain maps, sets and lists whose reads subscribe the running computed cell or effect and
 * whose writes wake it. The data itself sits in an ordinary Map, Set or array; beside it,
 * `KeyedPulses` keeps valueless cells that reads touch and writes fire. A write changes the data
 * first and then notifies, whether or not anything differs from before. `ComputedMap` works
 * without pulses: it keeps one computed cell for each key and leaves invalidation to what the
 * compute function reads.
 */
import { Computed, State, subtle } from "./cells.ts";

type PulseCell = State<null>;

/** A cell without a value of its own: every write notifies its readers. */
function createPulse(debugName: string): PulseCell {
  // Setting null over null would count as no change under the default comparison, and nobody would
  // be told.
  const pulse: PulseCell = new State<null>(null, { equals: () => false });
  pulse.__debugName = debugName;
  return pulse;
}

/** One pulse for the whole collection and one for each key that was ever asked for; these outlive their keys. */
class KeyedPulses<Key> {
  #whole: PulseCell | null = null;
  readonly #byKey = new Map<Key, PulseCell>();
  readonly #name: () => string;

  /** Cells are made when they are first read: by then the collection has the name that its store gave it. */
  constructor(name: () => string) {
    this.#name = name;
  }

  readWhole(): void {
    // Made on the first read; until then a write finds no cell here and skips it.
    this.#whole ??= createPulse(this.#name());
    this.#whole.get();
  }

  read(key: Key): void {
    let pulse = this.#byKey.get(key);
    // A key that the collection lacks gets a pulse too, so that a reader who found nothing hears
    // when it is added.
    if (!pulse) {
      pulse = createPulse(`${this.#name()}[${String(key)}]`);
      this.#byKey.set(key, pulse);
    }
    pulse.get();
  }

  notify(key: Key): void {
    // Readers of size or iteration hear of every key, while readers of other keys stay asleep:
    // after `set("a", 1)` a reader of "b" does not rerun.
    this.#byKey.get(key)?.set(null);
    this.#whole?.set(null);
  }

  notifyAll(): void {
    // Goes by the pulses, not by the collection's keys, because `clear` has already emptied the
    // collection when it calls this.
    for (const pulse of this.#byKey.values()) pulse.set(null);
    this.#whole?.set(null);
  }
}

/** A map in which reading one key subscribes to that key alone; size and iteration subscribe to the whole. */
export class SignalMap<Key, Value> {
  __debugName = "<SignalMap>";
  readonly #entries: Map<Key, Value>;
  readonly #pulses = new KeyedPulses<Key>(() => this.__debugName);

  constructor(entries?: Iterable<readonly [Key, Value]> | null) {
    this.#entries = new Map(entries);
  }

  get(key: Key): NonNullable<Value> | null {
    this.#pulses.read(key);
    // A stored undefined also comes back as null; `has` tells it from a missing key.
    return this.#entries.get(key) ?? null;
  }

  has(key: Key): boolean {
    this.#pulses.read(key);
    return this.#entries.has(key);
  }

  get size(): number {
    this.#pulses.readWhole();
    return this.#entries.size;
  }

  keys(): MapIterator<Key> {
    // The subscription is taken when the iterator is made, not as it advances.
    this.#pulses.readWhole();
    return this.#entries.keys();
  }

  values(): MapIterator<Value> {
    this.#pulses.readWhole();
    return this.#entries.values();
  }

  entries(): MapIterator<[Key, Value]> {
    this.#pulses.readWhole();
    return this.#entries.entries();
  }

  [Symbol.iterator](): MapIterator<[Key, Value]> {
    return this.entries();
  }

  forEach(callback: (value: Value, key: Key) => void, thisArg?: unknown): void {
    for (const [key, value] of this.entries()) callback.call(thisArg, value, key);
  }

  set(key: Key, value: Value): void {
    this.#entries.set(key, value);
    this.#pulses.notify(key);
  }

  delete(key: Key): boolean {
    // The result reports whether the key was there, but readers are notified either way.
    const wasPresent = this.#entries.delete(key);
    this.#pulses.notify(key);
    return wasPresent;
  }

  clear(): void {
    this.#entries.clear();
    this.#pulses.notifyAll();
  }
}

/** A set in which asking for one value subscribes to that value alone. */
export class SignalSet<Value> {
  __debugName = "<SignalSet>";
  readonly #values: Set<Value>;
  readonly #pulses = new KeyedPulses<Value>(() => this.__debugName);

  constructor(values?: Iterable<Value> | null) {
    this.#values = new Set(values);
  }

  has(value: Value): boolean {
    this.#pulses.read(value);
    return this.#values.has(value);
  }

  get size(): number {
    this.#pulses.readWhole();
    return this.#values.size;
  }

  keys(): SetIterator<Value> {
    return this.values();
  }

  values(): SetIterator<Value> {
    this.#pulses.readWhole();
    return this.#values.values();
  }

  entries(): SetIterator<[Value, Value]> {
    this.#pulses.readWhole();
    return this.#values.entries();
  }

  [Symbol.iterator](): SetIterator<Value> {
    return this.values();
  }

  forEach(callback: (value: Value, sameValue: Value) => void, thisArg?: unknown): void {
    for (const value of this.values()) callback.call(thisArg, value, value);
  }

  add(value: Value): this {
    this.#values.add(value);
    this.#pulses.notify(value);
    return this;
  }

  delete(value: Value): boolean {
    const wasPresent = this.#values.delete(value);
    this.#pulses.notify(value);
    return wasPresent;
  }

  clear(): void {
    this.#values.clear();
    this.#pulses.notifyAll();
  }
}

/** A list with one subscription for all of it. */
export class SignalArray<Value> {
  __debugName = "<SignalArray>";
  #values: Value[];
  /**
   * With `never` as its key type, this only ever uses the pulse for the whole.
   */
  readonly #pulses = new KeyedPulses<never>(() => this.__debugName);

  constructor(values: Iterable<Value> = []) {
    this.#values = [...values];
  }

  #read(): Value[] {
    this.#pulses.readWhole();
    return this.#values;
  }

  /**
   * Changes touch `#values` directly and not through `#read`, which keeps a writer from
   * subscribing to the list that it writes. If `change` throws, the notification is skipped.
   */
  #write<Result>(change: () => Result): Result {
    const result = change();
    this.#pulses.notifyAll();
    return result;
  }

  get length(): number {
    return this.#read().length;
  }
  at(index: number): Value | undefined {
    return this.#read().at(index);
  }
  indexOf(value: Value, fromIndex?: number): number {
    return this.#read().indexOf(value, fromIndex);
  }
  includes(value: Value, fromIndex?: number): boolean {
    return this.#read().includes(value, fromIndex);
  }
  slice(start?: number, end?: number): Value[] {
    return this.#read().slice(start, end);
  }
  map<Result>(fn: (value: Value, index: number) => Result, thisArg?: unknown): Result[] {
    return this.#read().map(fn, thisArg);
  }
  filter(fn: (value: Value, index: number) => boolean, thisArg?: unknown): Value[] {
    return this.#read().filter(fn, thisArg);
  }
  forEach(callback: (value: Value, index: number) => void, thisArg?: unknown): void {
    this.#read().forEach(callback, thisArg);
  }
  [Symbol.iterator](): ArrayIterator<Value> {
    return this.#read()[Symbol.iterator]();
  }

  set(index: number, value: Value): void {
    this.#write(() => {
      this.#values[index] = value;
    });
  }
  push(...values: Value[]): number {
    return this.#write(() => this.#values.push(...values));
  }
  pop(): Value | undefined {
    return this.#write(() => this.#values.pop());
  }
  /**
   * Passing undefined on to the built-in `splice` would delete nothing, so a missing count becomes
   * the full length, which the built-in cuts to what is left: for four values, `splice(2)` passes
   * 4 and removes 2.
   */
  splice(start: number, deleteCount: number = this.#values.length, ...items: Value[]): Value[] {
    return this.#write(() => this.#values.splice(start, deleteCount, ...items));
  }
  replace(values: Iterable<Value>): void {
    this.#write(() => {
      this.#values = [...values];
    });
  }
  clear(): void {
    this.replace([]);
  }
}

/** One memoised value a key, computed when it is first asked for. */
export class ComputedMap<Key, Value> {
  __debugName = "<ComputedMap>";
  readonly map = new Map<Key, Computed<Value>>();
  readonly computeFn: (key: Key) => Value;

  constructor(computeFn: (key: Key) => Value) {
    this.computeFn = computeFn;
  }

  get(key: Key): Value {
    let cell = this.map.get(key);
    if (!cell) {
      // What `computeFn` reads here subscribes this key's cell alone, so a change reruns only the
      // keys that depend on it.
      cell = new Computed(() => this.computeFn(key));
      cell.__debugName = `${this.__debugName}[${String(key)}]`;
      this.map.set(key, cell);
    }
    return cell.get();
  }

  /** Whether an effect that runs now draws on this value. */
  isFollowed(key: Key): boolean {
    // Looks the cell up without making one, so asking never computes anything, and a key not yet
    // read gives false.
    const cell = this.map.get(key);
    return cell !== undefined && subtle.hasSinks(cell);
  }
}
