type Listener<Data> = (data: Data) => unknown;

/**
 * A copy: a listener that is added during an emission is not called by it. No private method, since stores
 * are emitters behind a proxy, which has no private members.
 */
function listenersOf<Events extends object, Name extends keyof Events>(
  emitter: EventEmitter<Events>,
  name: Name,
): Listener<Events[Name]>[] {
  return [...(emitter.__eventListeners.get(name) ?? [])] as Listener<Events[Name]>[];
}

/** Named events, delivered at once to their listeners in the order in which these were added. */
export class EventEmitter<Events extends object = Record<string, unknown>> {
  __eventListeners = new Map<keyof Events, Listener<never>[]>();

  on<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): void {
    const listeners = this.__eventListeners.get(name);
    if (listeners) listeners.push(listener);
    else this.__eventListeners.set(name, [listener]);
  }

  off<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): void {
    const listeners = this.__eventListeners.get(name);
    const position = listeners?.indexOf(listener) ?? -1;
    if (!listeners || position === -1) return;
    listeners.splice(position, 1);
    if (listeners.length === 0) this.__eventListeners.delete(name);
  }

  emit<Name extends keyof Events>(
    name: Name,
    ...[data]: undefined extends Events[Name] ? [data?: Events[Name]] : [data: Events[Name]]
  ): void {
    for (const listener of listenersOf(this, name)) listener(data as Events[Name]);
  }

  /** Completes when every listener has; fails as soon as one fails. */
  async emitAsync<Name extends keyof Events>(
    name: Name,
    ...[data]: undefined extends Events[Name] ? [data?: Events[Name]] : [data: Events[Name]]
  ): Promise<void> {
    await Promise.all(listenersOf(this, name).map((listener) => listener(data as Events[Name])));
  }

  removeAllListeners(name?: keyof Events | ""): void {
    if (name) this.__eventListeners.delete(name);
    else this.__eventListeners.clear();
  }
}

/** The listener methods of the platform's event targets over an emitter, without capture or bubbling. */
class EmitterEventTarget {
  ee = new EventEmitter<Record<string, Event>>();

  addEventListener(type: string, listener: (event: Event) => void): void {
    this.ee.on(type, listener);
  }

  removeEventListener(type: string, listener: (event: Event) => void): void {
    this.ee.off(type, listener);
  }

  dispatchEvent(event: Event): void {
    this.ee.emit(event.type, event);
  }
}

export { EmitterEventTarget as EventTarget };
