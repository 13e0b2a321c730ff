import type { VirtualEvent, VirtualEventType } from "../protocol.ts";
import { isAllowedEvent } from "./treeRules.ts";

/** Which of the plugin's functions an element's events go to, and which events it listens to at all. */
interface Bindings {
  handlerIds: Map<string, unknown>;
  listening: Set<string>;
}
const bindingsByElement = new WeakMap<Element, Bindings>();

/** Posts and people that a plugin shows can hold fields of other plugins. */
function isOwnField({ target, currentTarget }: Event): boolean {
  const findList = (element: unknown) =>
    element instanceof Element ? element.closest("plugin-posts-feed, plugin-profiles-list") : null;
  return findList(target) === findList(currentTarget instanceof Element && currentTarget.parentElement);
}

/** All that a plugin learns of what the user did. */
export function createVirtualEvent(event: Event): VirtualEvent {
  const target: VirtualEvent["target"] = {};
  const element = isOwnField(event) ? event.target : null;
  if (element && "value" in element && typeof element.value === "string") target.value = element.value;
  if (element && "checked" in element && typeof element.checked === "boolean")
    target.checked = element.checked;
  // Listeners are only ever attached for these.
  return { type: event.type as VirtualEventType, target };
}

interface PatchEventsOptions {
  before: ReadonlyMap<string, unknown>;
  after: ReadonlyMap<string, unknown>;
  warn: (text: string) => void;
  onEvent: (handlerId: number, event: VirtualEvent) => void;
}

/** An element never has more than one listener for an event; which function it calls is looked up when it happens. */
export function patchEvents(element: Element, { before, after, warn, onEvent }: PatchEventsOptions): void {
  if (before.size === 0 && after.size === 0) return;
  const bindings = bindingsByElement.get(element) ?? { handlerIds: new Map(), listening: new Set() };
  bindingsByElement.set(element, bindings);
  const { handlerIds, listening } = bindings;
  for (const name of before.keys()) if (!after.has(name)) handlerIds.delete(name);
  for (const [name, handlerId] of after) {
    if (!isAllowedEvent(name)) {
      warn(`tried to bind disallowed event "${name}"`);
      continue;
    }
    handlerIds.set(name, handlerId);
    if (listening.has(name)) continue;
    listening.add(name);
    element.addEventListener(name, (event) => {
      const current = handlerIds.get(name);
      if (typeof current === "number") onEvent(current, createVirtualEvent(event));
    });
  }
}
