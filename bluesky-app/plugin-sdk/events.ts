import type { ComposerAnswer, SerializedMenuItem } from "../plugins/protocol.ts";
import { Composer } from "./composer.ts";
import { Menu } from "./menu.ts";
import { addHandler, type Handler, post } from "./runtime.ts";

const eventListeners = new Map<string, Set<Handler>>();

/** The client hears of an event's first listener only, and calls all of them through it. */
export function addEventListener(event: string, listener: Handler): void {
  const listeners = eventListeners.get(event);
  if (listeners) {
    listeners.add(listener);
    return;
  }
  eventListeners.set(event, new Set([listener]));
  const handlerId = addHandler((...args: unknown[]) => dispatchEvent(event, args));
  post({ type: "register", target: "eventListener", event, handlerId });
}

async function dispatchEvent(
  event: string,
  args: unknown[],
): Promise<SerializedMenuItem[] | ComposerAnswer | null> {
  switch (event) {
    case "post-context-menu":
    case "profile-context-menu":
      return (await invokeListeners(event, new Menu(), args))._serialize();
    case "post-composer-open":
      return (await invokeListeners(event, new Composer(), args))._serialize();
    default:
      console.warn(`No dispatch case for plugin event "${event}".`);
      return null;
  }
}

/** Resolves to the builder with all that the listeners put into it, one after another. */
async function invokeListeners<Builder>(event: string, builder: Builder, args: unknown[]): Promise<Builder> {
  for (const listener of [...(eventListeners.get(event) ?? [])]) {
    try {
      await listener(builder, ...args);
    } catch (error) {
      console.error(`"${event}" listener threw:`, error);
    }
  }
  return builder;
}
