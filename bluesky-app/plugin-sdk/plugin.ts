import { noop } from "../core/utils/device.ts";
import { type FeedFilterArguments, type FeedVerdicts, getErrorMessage } from "../plugins/protocol.ts";
import type { SlotContext } from "../ui/drawing/collaborators.ts";
import { App } from "./app.ts";
import {
  answerSlotBatch,
  answerTransformBatch,
  type Drawing,
  type SlotCallback,
  serializeDrawing,
  type TransformCallback,
} from "./contributions.ts";
import { addHandler, hostCall, post } from "./runtime.ts";
import type { PluginSettingTab } from "./settings.ts";
import { type PluginIcon, serializeIcon, VirtualEl } from "./virtualEl.ts";

const isText = (value: unknown): value is string => typeof value === "string";

/** A worker runs one plugin, whichever class asks first. */
let isRegistered = false;

async function start(plugin: Plugin): Promise<void> {
  try {
    plugin.app.currentUser = await hostCall("getCurrentUser");
    await plugin.onload();
  } catch (failure) {
    post({ type: "ready", error: getErrorMessage(failure) });
    return;
  }
  post({ type: "ready" });
}

/** What every plugin extends. `onload` adds the plugin's parts to the client; they go when it is unloaded. */
export class Plugin {
  readonly app = new App();

  addSidebarItem(icon: PluginIcon | null, title: string, callback: () => unknown = noop): void {
    const handlerId = addHandler(callback);
    post({ type: "register", target: "sidebarItem", icon: serializeIcon(icon), title, handlerId });
  }

  /** What `saveData` last kept, in the account and so on every device; null before. */
  loadData() {
    return hostCall("loadData");
  }

  saveData(data: unknown) {
    return hostCall("saveData", { data });
  }

  /** What `saveLocalData` last kept on this device; null before. */
  loadLocalData() {
    return hostCall("loadLocalData");
  }

  saveLocalData(data: unknown) {
    return hostCall("saveLocalData", { data });
  }

  addSettingTab(tab: PluginSettingTab): void {
    tab.plugin = this;
    const displayHandlerId = addHandler(() => {
      tab.containerEl = new VirtualEl("div");
      tab.display();
      return tab.containerEl._serialize();
    });
    post({ type: "register", target: "settingTab", name: tab.name ?? null, displayHandlerId });
  }

  /** The callback answers `false` for the URI of every post to hide. */
  addFeedFilter(
    callback: (...args: FeedFilterArguments) => FeedVerdicts | Promise<FeedVerdicts> = () => ({}),
  ): void {
    post({ type: "register", target: "feedFilter", handlerId: addHandler(callback) });
  }

  /** `handlesFacetTypes`: what the client shall not show before the plugin has answered. */
  registerRichTextTransform(
    callback: TransformCallback = (tokens) => tokens,
    { handlesFacetTypes }: { handlesFacetTypes?: readonly string[] } = {},
  ): void {
    post({
      type: "register",
      target: "richTextTransform",
      handlerId: addHandler(answerTransformBatch(callback)),
      handlesFacetTypes: Array.isArray(handlesFacetTypes) ? handlesFacetTypes.filter(isText) : [],
    });
  }

  /**
   * `cacheKey` names the fields that the content depends on. The callback gets only those, once for each set of their
   * values, until `refreshSlot`; without it, the whole context every time.
   */
  registerSlot(
    name: string,
    callback: SlotCallback = () => null,
    { cacheKey }: { cacheKey?: readonly string[] | null } = {},
  ): void {
    post({
      type: "register",
      target: "slot",
      name,
      handlerId: addHandler(answerSlotBatch(name, callback)),
      cacheKey: Array.isArray(cacheKey) ? cacheKey.filter(isText) : null,
      batch: true,
    });
  }

  /** The id is part of the page's address: small letters, digits and hyphens. */
  registerPage({
    id,
    title = null,
    display = () => null,
  }: {
    id: string;
    title?: string | null;
    display?: () => Drawing | Promise<Drawing>;
  }): void {
    const displayHandlerId = addHandler(async () => serializeDrawing(await display(), `Page "${id}"`));
    post({ type: "register", target: "page", id, title, displayHandlerId });
  }

  openPage(pageId: string) {
    return hostCall("openPage", { pageId });
  }

  refreshPage(pageId: string, { reset = false }: { reset?: boolean } = {}) {
    return hostCall("refreshPage", { pageId, reset });
  }

  /** `keys`: only where the context has these values. */
  refreshSlot(name: string, { keys = null }: { keys?: SlotContext[] | null } = {}) {
    return hostCall("refreshSlot", { name, keys });
  }

  onload(): unknown {
    return undefined;
  }

  onunload(): void {}

  /** Starts the plugin. A constructor that fails fails here, in the open. */
  static register(): void {
    if (isRegistered) return;
    isRegistered = true;
    start(new this());
  }
}
