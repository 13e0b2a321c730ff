import { SignalMap, SignalSet, untrack } from "../../core/signals.ts";
import { noop } from "../../core/utils.ts";
import type { PluginMenuItem, SlotRenderRoot } from "../../ui/drawing/collaborators.ts";
import { PluginHandler, type RunningPlugin } from "../pluginHandler.ts";
import { recordEntryPress } from "../pluginUses.ts";
import { isRecord, readHandlerId, readOptionalText, readText } from "../readers.ts";
import { CustomContent } from "./customContent.ts";
import type { PluginRichTextDispatcher } from "./pluginRichTextDispatcher.ts";
import type { PluginSlotDispatcher } from "./pluginSlotDispatcher.ts";

/**
 * Of these each one costs something with every page of a feed, every post or every drawing, and a plugin that never
 * stops adding them would stop the client.
 */
const COSTLY_TARGETS: readonly string[] = ["sidebarItem", "feedFilter", "richTextTransform"];
const MOST_OF_A_KIND = 20;

/** Plugins change a text one after another; one that never answers would keep the others from it for good. */
const FIRST_TRANSFORM_LIMIT_MS = 15_000;

/** Page ids are part of an address. */
const PAGE_ID_PATTERN = /^[a-z0-9-]+$/;

export interface SettingTab {
  pluginId: string;
  name: string | null;
  customContent: CustomContent;
}
export interface PluginPage {
  pluginId: string;
  pageId: string;
  title: string | null;
  customContent: CustomContent;
}
/** The undo of a registration; null when it was refused. */
type Undo = (() => void) | null;
type Message = Record<string, unknown>;
type RegistrationHandler = (plugin: RunningPlugin, message: Message) => Undo;
export interface RegistrationTargets {
  addRegistrationTarget(target: string, handler: RegistrationHandler): void;
}

export type GetRenderer = (pluginId: string) => { createRoot(): SlotRenderRoot } | null;

export const createPluginPageKey = (pluginId: string, pageId: string): string => `${pluginId}:${pageId}`;

/** An icon of the client's own by its name, or what the plugin drew; null when that can't be drawn. */
export function createIconElement(
  icon: unknown,
  { pluginId, getRenderer }: { pluginId: string; getRenderer: GetRenderer },
): Element | null {
  if (typeof icon === "string" && icon) {
    const element = document.createElement("app-icon");
    element.setAttribute("icon", icon);
    return element;
  }
  if (!isRecord(icon)) return null;
  try {
    const element = getRenderer(pluginId)?.createRoot().render(icon);
    if (!(element instanceof Element)) return null;
    // The frame keeps it in its place: the sidebar stands beside every page, also where plugins are switched off.
    const frame = document.createElement("span");
    frame.className = "plugin-icon plugin-frame";
    frame.append(element);
    return frame;
  } catch (error) {
    console.warn(`Plugin ${pluginId} icon render failed:`, error);
    return null;
  }
}

/** Refuses what a plugin registers beyond the limit. */
function limited(target: string, register: RegistrationHandler): RegistrationHandler {
  const counts = new WeakMap<RunningPlugin, number>();
  return (plugin, message) => {
    const count = (counts.get(plugin) ?? 0) + 1;
    counts.set(plugin, count);
    if (count <= MOST_OF_A_KIND) return register(plugin, message);
    if (count === MOST_OF_A_KIND + 1)
      console.warn(`[plugins] "${plugin.pluginId}" may register "${target}" ${MOST_OF_A_KIND} times at most`);
    return null;
  };
}

/** Removes an entry only while it is the one that was put there. */
function removeOwn<Key, Value>(map: SignalMap<Key, Value>, key: Key, value: Value): void {
  if (untrack(() => map.get(key)) === value) map.delete(key);
}

/** All that running plugins add to the client. Everything goes with its plugin. */
export class PluginContributions {
  readonly sidebarItems = new SignalSet<PluginMenuItem>();
  /** By event, then by plugin. */
  readonly eventListeners = new Map<string, Map<string, PluginHandler>>();
  readonly feedFilters = new SignalSet<PluginHandler>();
  readonly $settingTabs = new SignalMap<string, SettingTab>();
  readonly $pages = new SignalMap<string, PluginPage>();
  readonly #getRenderer: GetRenderer;
  readonly #richTextDispatcher: PluginRichTextDispatcher;
  readonly #slotDispatcher: PluginSlotDispatcher;

  constructor({
    getRenderer,
    richTextDispatcher,
    slotDispatcher,
  }: {
    getRenderer: GetRenderer;
    richTextDispatcher: PluginRichTextDispatcher;
    slotDispatcher: PluginSlotDispatcher;
  }) {
    this.#getRenderer = getRenderer;
    this.#richTextDispatcher = richTextDispatcher;
    this.#slotDispatcher = slotDispatcher;
  }

  installTargets(bridge: RegistrationTargets): void {
    const targets: Record<string, RegistrationHandler> = {
      sidebarItem: (plugin, message) => this.#addSidebarItem(plugin, message),
      eventListener: (plugin, message) => this.#addEventListener(plugin, message),
      settingTab: (plugin, message) => this.#setSettingTab(plugin, message),
      page: (plugin, message) => this.#setPage(plugin, message),
      feedFilter: (plugin, message) => this.#addFeedFilter(plugin, message),
      richTextTransform: (plugin, message) => this.#addRichTextTransform(plugin, message),
      slot: (plugin, message) => this.#addSlot(plugin, message),
    };
    for (const [target, register] of Object.entries(targets))
      bridge.addRegistrationTarget(
        target,
        COSTLY_TARGETS.includes(target) ? limited(target, register) : register,
      );
  }

  #addRichTextTransform(plugin: RunningPlugin, { handlerId, handlesFacetTypes }: Message): Undo {
    const handler = new PluginHandler(plugin, readHandlerId(handlerId));
    const dispatcher = this.#richTextDispatcher;
    let limitMs = FIRST_TRANSFORM_LIMIT_MS;
    const invoke: PluginHandler["call"] = async (batch) => {
      const { overdueAnswer } = handler;
      try {
        return await handler.callWithin(limitMs, batch);
      } catch (error) {
        if (handler.overdueAnswer && handler.overdueAnswer !== overdueAnswer) {
          // Once it has answered it gets all texts again, and more time: one that is always slow is not asked without end.
          limitMs *= 2;
          void handler.overdueAnswer.then(() => dispatcher.startAfresh());
        }
        throw error;
      }
    };
    return dispatcher.register({ pluginId: plugin.pluginId, handlesFacetTypes, invoke });
  }

  #addSlot(plugin: RunningPlugin, message: Message): Undo {
    const handler = new PluginHandler(plugin, readHandlerId(message.handlerId));
    return this.#slotDispatcher.register({
      pluginId: plugin.pluginId,
      name: readText(message.name),
      cacheKey: message.cacheKey,
      batch: message.batch === true,
      invoke: (payload) => handler.call(payload),
    });
  }

  #addSidebarItem(plugin: RunningPlugin, { icon, title, handlerId }: Message): Undo {
    const { pluginId } = plugin;
    const handler = new PluginHandler(plugin, readHandlerId(handlerId));
    const item: PluginMenuItem = {
      pluginId,
      title: readOptionalText(title) ?? "",
      iconElement: createIconElement(icon, { pluginId, getRenderer: this.#getRenderer }),
      invoke: () => {
        recordEntryPress(pluginId);
        return handler
          .call()
          .catch((error: unknown) => console.error(`Plugin ${pluginId} sidebar item failed:`, error));
      },
    };
    this.sidebarItems.add(item);
    return () => this.sidebarItems.delete(item);
  }

  #addEventListener(plugin: RunningPlugin, message: Message): Undo {
    const event = readText(message.event);
    const listeners = this.eventListeners.get(event) ?? new Map<string, PluginHandler>();
    this.eventListeners.set(event, listeners);
    listeners.set(plugin.pluginId, new PluginHandler(plugin, readHandlerId(message.handlerId)));
    return () => listeners.delete(plugin.pluginId);
  }

  #addFeedFilter(plugin: RunningPlugin, { handlerId }: Message): Undo {
    const filter = new PluginHandler(plugin, readHandlerId(handlerId));
    // One that is still starting may not know yet what to hide.
    plugin.whenReady.then(() => this.feedFilters.add(filter), noop);
    return () => this.feedFilters.delete(filter);
  }

  #setSettingTab(plugin: RunningPlugin, { name, displayHandlerId }: Message): Undo {
    const { pluginId } = plugin;
    const customContent = new CustomContent(new PluginHandler(plugin, readHandlerId(displayHandlerId)));
    const tab = { pluginId, name: readOptionalText(name), customContent };
    this.$settingTabs.set(pluginId, tab);
    return () => removeOwn(this.$settingTabs, pluginId, tab);
  }

  #setPage(plugin: RunningPlugin, { id, title, displayHandlerId }: Message): Undo {
    const { pluginId } = plugin;
    if (typeof id !== "string" || !PAGE_ID_PATTERN.test(id)) {
      console.warn(`[plugins] "${pluginId}" tried to register a page with an invalid id:`, id);
      return null;
    }
    const customContent = new CustomContent(new PluginHandler(plugin, readHandlerId(displayHandlerId)));
    const page = { pluginId, pageId: id, title: readOptionalText(title), customContent };
    const key = createPluginPageKey(pluginId, id);
    this.$pages.set(key, page);
    return () => removeOwn(this.$pages, key, page);
  }
}
