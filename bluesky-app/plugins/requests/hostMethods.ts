/*
 * Builds the methods a plugin can call on the client and puts them on the bridge under their
 * names. A call comes in with the plugin's instance and one unread record; the wrapper in
 * `installHostMethods` checks that record, and the method then reads its fields and passes them to
 * a service. Methods are grouped by the services they need, and each group is made by a function
 * that closes over them. Fields are `unknown` throughout, so each value is read or checked here or
 * handed on as unknown. A thrown error or a rejected promise is how a method refuses.
 */
import { getFeedGeneratorProxyUrl } from "../../core/dataHelpers.ts";
import type { Router } from "../../core/router.ts";
import { untrack } from "../../core/signals.ts";
import { requireArg } from "../../core/utils.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { createPluginPageKey, type PluginContributions } from "../contributions/contributions.ts";
import type { PluginFeedFilters } from "../contributions/pluginFeedFilters.ts";
import type { PluginSlotDispatcher } from "../contributions/pluginSlotDispatcher.ts";
import { hidePluginModal, showPluginModal, updatePluginModal } from "../drawing/pluginModals.ts";
import type { PluginRenderer } from "../drawing/pluginRenderer.ts";
import type { PluginStylesLoader } from "../drawing/pluginStylesLoader.ts";
import { hidePluginToast, showPluginToast } from "../drawing/pluginToasts.ts";
import type { PluginBinaryCache } from "../installing/pluginCaches.ts";
import type { PluginLocalData } from "../installing/pluginLocalData.ts";
import type { PluginPreferencesManager } from "../installing/pluginPreferencesManager.ts";
import type { PluginPermissionsManager } from "../permissions/pluginPermissionsManager.ts";
import { takeEntryPress, wasPluginUsedLately } from "../pluginUses.ts";
import { isRecord, readText } from "../readers.ts";
import type { PluginBridge } from "../sandbox/pluginBridge.ts";
import type { PluginInstance } from "../sandbox/pluginInstance.ts";
import { type Fields, readFields, requireText } from "./hostArguments.ts";
import type { PluginRequests } from "./pluginRequests.ts";

export interface HostServices {
  isAuthenticated: boolean;
  dataLayer: DataLayer;
  router: Router;
  getRenderer(pluginId: string): PluginRenderer;
  contributions: PluginContributions;
  feedFilters: PluginFeedFilters;
  slotDispatcher: PluginSlotDispatcher;
  stylesLoader: PluginStylesLoader;
  prefManager: PluginPreferencesManager;
  permissionsManager: PluginPermissionsManager;
  localDataStore: PluginLocalData;
  binaryCache: PluginBinaryCache;
  pluginRequests: PluginRequests;
}

const INSTALLED_PLUGINS_PATH = "/plugins/installed";

/**
 * The instance comes from the bridge and the fields from the plugin, so the id in `plugin` is the
 * one to use for storage and permissions, never one found in `fields`.
 */
type HostMethod = (plugin: PluginInstance, fields: Fields) => unknown;
type HostMethods = Record<string, HostMethod>;

/** Plugins number their sheets, toasts and style snippets; the same number has to come back in events. */
const readId = (value: unknown): string | number => (typeof value === "number" ? value : readText(value));

/**
 * Falls back to the id when no installed entry is found. It reads a signal, so callers wrap it in
 * `untrack` to keep the name from becoming a dependency of whatever is running.
 */
const getPluginName = ({ prefManager }: HostServices, pluginId: string) =>
  prefManager.$installedPlugin.get(pluginId)?.name ?? pluginId;

function createModalMethods(services: HostServices): HostMethods {
  const { getRenderer } = services;
  // Shared by opening and updating, so both turn the same `modalId` into the same key. An absent
  // id becomes the text "undefined" through `readId`, so sheets without an id share one. Title and
  // content are passed on unread.
  const describe = ({ pluginId }: PluginInstance, { modalId, title, content }: Fields) => ({
    pluginRenderer: getRenderer(pluginId),
    pluginId,
    modalId: readId(modalId),
    title,
    content,
  });
  return {
    openModal: (plugin, fields) => {
      const options = describe(plugin, fields);
      // Sends back the id as `readId` left it: a plugin that opened sheet 3 gets the number 3, not
      // "3", and can find its own sheet again.
      const onDismiss = () => plugin.sendEvent("modalDismissed", { modalId: options.modalId });
      const pluginName = untrack(() => getPluginName(services, plugin.pluginId));
      showPluginModal({ ...options, pluginName, onDismiss });
    },
    updateModal: (plugin, fields) => updatePluginModal(describe(plugin, fields)),
    // Needs no renderer, so it doesn't go through `describe`, but it must read the id in the same
    // way to hit the sheet that was opened.
    closeModal: ({ pluginId }, { modalId }) => hidePluginModal({ pluginId, modalId: readId(modalId) }),
  };
}

function createDataMethods(
  { prefManager, localDataStore, binaryCache }: HostServices,
  bridge: PluginBridge,
): HostMethods {
  return {
    // Tells a start from a running plugin by identity: as long as the bridge doesn't give out this
    // very instance for the id, the plugin counts as starting and `fresh` is false. Comparing ids
    // wouldn't do, since an earlier instance can have the same one.
    loadData: (plugin) => {
      // A start has no time to ask the server.
      const isStarting = bridge.getInstance(plugin.pluginId) !== plugin;
      return prefManager.readSettingsForPlugin(plugin.pluginId, { fresh: !isStarting });
    },
    saveData: ({ pluginId }, { data }) => prefManager.writeSettingsForPlugin(pluginId, data),
    loadLocalData: ({ pluginId }) => localDataStore.get(pluginId),
    saveLocalData: ({ pluginId }, { data }) => localDataStore.set(pluginId, data),

    getBinaryCacheEntry: ({ pluginId }, fields) =>
      binaryCache.get(pluginId, requireText("getBinaryCacheEntry", "key", fields)),
    hasBinaryCacheEntry: ({ pluginId }, fields) =>
      binaryCache.has(pluginId, requireText("hasBinaryCacheEntry", "key", fields)),
    listBinaryCacheEntries: ({ pluginId }) => binaryCache.keys(pluginId),
    // The key is checked first, then that there is data, then its type, and nothing is written
    // before all three pass. A typed array is refused too, as it is a view and not an
    // `ArrayBuffer`; the plugin has to send its `buffer`.
    putBinaryCacheEntry: ({ pluginId }, fields) => {
      const key = requireText("putBinaryCacheEntry", "key", fields);
      const { data } = fields;
      requireArg("putBinaryCacheEntry", "data", data);
      if (!(data instanceof ArrayBuffer)) throw new Error("putBinaryCacheEntry data must be an ArrayBuffer");
      return binaryCache.put(pluginId, key, data);
    },
    // Waits for the deletion but answers nothing, so the cache's own result doesn't reach the
    // plugin. A failure still does.
    deleteBinaryCacheEntry: async ({ pluginId }, fields) => {
      await binaryCache.delete(pluginId, requireText("deleteBinaryCacheEntry", "key", fields));
    },
  };
}

function createViewMethods(services: HostServices): HostMethods {
  const { router, getRenderer, contributions, slotDispatcher, stylesLoader } = services;
  const { $settingTabs, $pages } = contributions;
  return {
    // Only a literal `true` resets; a text such as "true" refreshes without a reset. A plugin
    // without a setting tab is passed over quietly.
    refreshSettingTab: ({ pluginId }, { reset }) =>
      untrack(() => $settingTabs.get(pluginId))?.customContent.refresh({ reset: reset === true }),
    openPage: async ({ pluginId }, fields) => {
      const pageId = requireText("openPage", "pageId", fields);
      // Taken before the check below and on whatever page the user is, so a press is spent even if
      // the call is then refused. Were it taken later, an old press could open a page long after
      // it was made. The use itself lasts under 5000 ms: pressed at 1000, a call at 5999 passes
      // and one at 6000 doesn't.
      const isEntryPressed = takeEntryPress(pluginId);
      // Whoever switches a plugin off must not be led away from there, unless by a press of its entry.
      if (!wasPluginUsedLately(pluginId) || (location.pathname === INSTALLED_PLUGINS_PATH && !isEntryPressed))
        throw new Error("A page opens only after the user has done something with the plugin");
      // Both parts are encoded, so an id like "a/b" stays one segment, "a%2Fb". The plugin's
      // answer waits for the navigation.
      await router.go(`/plugin/${encodeURIComponent(pluginId)}/pages/${encodeURIComponent(pageId)}`);
    },
    refreshPage: ({ pluginId }, fields) => {
      // Page keys join the plugin's id and the page's, as in "p:notes", so two plugins can use the
      // same page id without refreshing each other's page.
      const key = createPluginPageKey(pluginId, requireText("refreshPage", "pageId", fields));
      untrack(() => $pages.get(key))?.customContent.refresh({ reset: fields.reset === true });
    },
    refreshSlot: ({ pluginId }, { name, keys }) => slotDispatcher.refresh(pluginId, readText(name), keys),

    applyStyleSnippet: ({ pluginId }, { snippetId, cssText }) =>
      stylesLoader.mountSnippet(pluginId, readId(snippetId), readText(cssText)),
    removeStyleSnippet: ({ pluginId }, { snippetId }) =>
      stylesLoader.unmountSnippet(pluginId, readId(snippetId)),

    // `timeout` is left out entirely unless it is a number, so the toast's own default isn't
    // overridden by undefined. A 0 is a number and does go through.
    showToast: ({ pluginId }, { toastId, element, timeout }) =>
      showPluginToast({
        pluginRenderer: getRenderer(pluginId),
        pluginId,
        pluginName: untrack(() => getPluginName(services, pluginId)),
        toastId: readId(toastId),
        element,
        ...(typeof timeout === "number" ? { timeout } : {}),
      }),
    hideToast: ({ pluginId }, { toastId }) => hidePluginToast({ pluginId, toastId: readId(toastId) }),
  };
}

function createNetworkMethods({ permissionsManager, pluginRequests }: HostServices): HostMethods {
  return {
    // Permissions are looked up at each call and not kept, so the request is made with those the
    // manager gives at that moment. `init` goes on unread.
    fetch: ({ pluginId }, { url, init }) =>
      pluginRequests.pluginFetch(permissionsManager.getPermissionsForPlugin(pluginId), readText(url), init),
    requestFetchPermission: ({ pluginId }, { url }) =>
      permissionsManager.requestFetchPermission(pluginId, readText(url)),
    getUserGrantedFetchOrigins: ({ pluginId }) => permissionsManager.getUserGrantedFetchOrigins(pluginId),
  };
}

/** What a plugin does in the user's name: only for an account, and only with the user's consent. */
function createAccountMethods({ isAuthenticated, dataLayer, permissionsManager }: HostServices): HostMethods {
  const { mutations, declarative, dataStore } = dataLayer;
  // Throws instead of answering, so it must stand before the first effect of a method. Sign-in is
  // checked first: without an account, the permission isn't even looked at.
  const requirePermission = (plugin: PluginInstance, action: "mute" | "block" | "feedFeedback") => {
    if (!isAuthenticated) throw new Error("Not signed in");
    permissionsManager.requireActionPermission(plugin, action);
  };
  /** Feedback goes to the service that made the feed, with what that service said about the post. */
  const readFeedback = (method: string, plugin: PluginInstance, fields: Fields) => {
    requirePermission(plugin, "feedFeedback");
    const postUri = requireText(method, "postUri", fields);
    const feedUri = requireText(method, "feedUri", fields);
    // Reads both stores without subscribing to them. A feed or post that isn't stored yields null
    // for its context instead of an error, so feedback can still be sent for it.
    return untrack(() => {
      const item = dataStore.$feeds.get(feedUri)?.feed.find(({ post }) => post.uri === postUri);
      const proxyUrl = getFeedGeneratorProxyUrl(dataStore.$feedGenerators.get(feedUri));
      // A tuple in the order of the mutations' parameters, since both callers spread it. `as
      // const` keeps the four positions typed one by one.
      return [postUri, feedUri, item?.feedContext ?? null, proxyUrl] as const;
    });
  };
  return {
    // Permission, then did, then the profile, then the change: a plugin without consent can't even
    // cause a profile to be loaded. Anything but a literal `false` mutes, so `mute: 0` mutes as
    // well.
    muteActor: async (plugin, fields) => {
      requirePermission(plugin, "mute");
      const profile = await declarative.ensureProfile(requireText("muteActor", "did", fields));
      await (fields.mute === false ? mutations.unmuteProfile(profile) : mutations.muteProfile(profile));
    },
    // Follows the same order and the same rule for `block` as muting does: leaving the field out
    // blocks.
    blockActor: async (plugin, fields) => {
      requirePermission(plugin, "block");
      const profile = await declarative.ensureProfile(requireText("blockActor", "did", fields));
      await (fields.block === false ? mutations.unblockProfile(profile) : mutations.blockProfile(profile));
    },
    showLessLikeThis: (plugin, fields) =>
      mutations.sendShowLessInteraction(...readFeedback("showLessLikeThis", plugin, fields)),
    showMoreLikeThis: (plugin, fields) =>
      mutations.sendShowMoreInteraction(...readFeedback("showMoreLikeThis", plugin, fields)),
  };
}

/** These work without any fields; all others fail when a plugin leaves them out. */
const CALLED_WITHOUT_FIELDS = new Set([
  "loadData",
  "loadLocalData",
  "listBinaryCacheEntries",
  "refreshSettingTab",
  "openPage",
  "refreshPage",
  "getUserGrantedFetchOrigins",
]);

/** What plugins may ask of the client. The calling plugin's own id decides what a method touches. */
export function installHostMethods(bridge: PluginBridge, services: HostServices): void {
  // The groups are merged by name, so a name used in two of them would silently keep the later
  // one.
  const methods = {
    ...createModalMethods(services),
    ...createDataMethods(services, bridge),
    ...createViewMethods(services),
    ...createNetworkMethods(services),
    ...createAccountMethods(services),
  };
  for (const [name, method] of Object.entries(methods)) {
    // The one way in for all the methods above, which is why they can destructure `fields` without
    // a check of their own.
    bridge.addHostMethod(name, (plugin: PluginInstance, fields: unknown) => {
      // A missing record is an error unless the name is in the set. `saveData` without fields
      // would otherwise store undefined over what is there, whereas `openPage` may pass because it
      // complains about its pageId itself.
      if (!isRecord(fields) && !CALLED_WITHOUT_FIELDS.has(name))
        throw new Error(`${name} requires an object of arguments`);
      // An absent record, or a value that is none, becomes `{}` here, so each field of it reads as
      // undefined.
      return method(plugin, readFields(fields));
    });
  }
  // The one method that takes a bare value. It answers before the feeds are judged.
  bridge.addHostMethod("refreshFeedFilters", (_plugin: PluginInstance, feedURI: unknown) => {
    // The promise isn't returned, so the plugin has its answer while the work goes on. That leaves
    // nobody else to handle a rejection, so it is caught and logged here. Anything but a text
    // counts as null.
    services.feedFilters
      .requestRefresh(typeof feedURI === "string" ? feedURI : null)
      .catch((error: unknown) => console.error("Could not refresh the feed filters", error));
  });
}
