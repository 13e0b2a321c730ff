import { ComputedMap, ReactiveStore, Signal } from "../../core/signals.ts";
import { wait } from "../../core/utils.ts";
import type { InstalledPlugin } from "../../core/wire.ts";
import type { Preferences } from "../../dataLayer/preferences.ts";
import type { PreferencesProvider } from "../../dataLayer/preferencesProvider.ts";
import { Permissions } from "../permissions/permissions.ts";

type ChangeEntry = (plugin: InstalledPlugin) => InstalledPlugin;
interface WaitingSave {
  data: unknown;
  end: Promise<void>;
}

/** The preferences as the account's server has them. */
interface News {
  /** What this page knew when it asked */
  known: Preferences;
  askedAtMs: number;
  answer: Promise<Preferences>;
}

/**
 * The account's plugins and their synced data, which are part of the account's preferences. Every change is made to
 * the list as it is when the change's turn comes, so that changes at one time don't undo each other.
 */
export class PluginPreferencesManager extends ReactiveStore {
  /** Empty until the preferences have loaded, like the two below. */
  readonly $installedPlugins: Signal.Computed<InstalledPlugin[]>;
  readonly $enabledPlugins: Signal.Computed<InstalledPlugin[]>;
  readonly $installedPlugin: ComputedMap<string, InstalledPlugin | null>;
  readonly #preferencesProvider: PreferencesProvider;
  /** By plugin; gone when its turn has come. */
  readonly #waitingSaves = new Map<string, WaitingSave>();
  /** By plugin, when its latest saves were asked for */
  readonly #saveTimes = new Map<string, number[]>();
  #lastNews: News | null = null;

  constructor(preferencesProvider: PreferencesProvider) {
    super("pluginPreferencesManager");
    this.#preferencesProvider = preferencesProvider;
    this.$installedPlugins = new Signal.Computed(
      () => preferencesProvider.$preferences.get()?.getInstalledPlugins() ?? [],
    );
    this.$enabledPlugins = new Signal.Computed(() => selectEnabled(this.$installedPlugins.get()));
    this.$installedPlugin = new ComputedMap((pluginId) => findPlugin(this.$installedPlugins.get(), pluginId));
  }

  async getInstalledPlugins(): Promise<InstalledPlugin[]> {
    return (await this.#preferencesProvider.requirePreferences()).getInstalledPlugins();
  }
  async getEnabledPlugins(): Promise<InstalledPlugin[]> {
    return selectEnabled(await this.getInstalledPlugins());
  }
  async getInstalledPlugin(pluginId: string): Promise<InstalledPlugin | null> {
    return findPlugin(await this.getInstalledPlugins(), pluginId);
  }

  #change(change: (plugins: InstalledPlugin[]) => InstalledPlugin[]): Promise<void> {
    return this.#preferencesProvider.changePreferences((preferences) =>
      preferences.setInstalledPlugins(change(preferences.getInstalledPlugins())),
    );
  }

  /** Fails, and changes nothing, when one of the plugins isn't installed. */
  #updateEntries(pluginIds: ReadonlySet<string>, change: ChangeEntry): Promise<void> {
    return this.#change((plugins) => {
      for (const pluginId of pluginIds) {
        if (!findPlugin(plugins, pluginId))
          throw new Error(`Tried to update preference for uninstalled plugin: ${pluginId}`);
      }
      return plugins.map((plugin) => (pluginIds.has(plugin.id) ? change(plugin) : plugin));
    });
  }

  setInstalledPlugins(plugins: InstalledPlugin[]): Promise<void> {
    return this.#change(() => plugins);
  }
  /** Gives false when the plugin is there: from another device, or from an earlier try whose answer got lost. */
  async addInstalledPlugin(plugin: InstalledPlugin): Promise<boolean> {
    let isNew = true;
    await this.#change((plugins) => {
      isNew = !findPlugin(plugins, plugin.id);
      return isNew ? [...plugins, plugin] : plugins;
    });
    return isNew;
  }
  /** With what it has stored: nobody could ask for that any more. */
  removeInstalledPlugin(pluginId: string): Promise<void> {
    return this.#preferencesProvider.changePreferences((preferences) =>
      preferences
        .setInstalledPlugins(preferences.getInstalledPlugins().filter(({ id }) => id !== pluginId))
        .clearPluginSettings(pluginId),
    );
  }
  updateInstalledPlugin(pluginId: string, change: ChangeEntry): Promise<void> {
    return this.#updateEntries(new Set([pluginId]), change);
  }
  setPluginEnabled(pluginId: string): Promise<void> {
    return this.updateInstalledPlugin(pluginId, (plugin) => ({ ...plugin, enabled: true }));
  }
  setPluginDisabled(pluginId: string): Promise<void> {
    return this.setPluginsDisabled([pluginId]);
  }
  async setPluginsDisabled(pluginIds: readonly string[]): Promise<void> {
    if (pluginIds.length === 0) return;
    await this.#updateEntries(new Set(pluginIds), (plugin) => ({ ...plugin, enabled: false }));
  }

  // Addresses that the user has let a plugin reach

  getUserGrantedFetchOrigins(pluginId: string): string[] {
    return Permissions.normalizeFetchOrigins(this.$installedPlugin.get(pluginId)?.userGrantedFetchOrigins);
  }
  addUserGrantedFetchOrigin(pluginId: string, origin: string): Promise<void> {
    return this.#changeOrigins(pluginId, (origins) =>
      origins.includes(origin) ? origins : [...origins, origin],
    );
  }
  removeUserGrantedFetchOrigin(pluginId: string, origin: string): Promise<void> {
    return this.#changeOrigins(pluginId, (origins) => origins.filter((granted) => granted !== origin));
  }
  #changeOrigins(pluginId: string, change: (origins: string[]) => string[]): Promise<void> {
    return this.updateInstalledPlugin(pluginId, (plugin) => ({
      ...plugin,
      userGrantedFetchOrigins: change(Permissions.normalizeFetchOrigins(plugin.userGrantedFetchOrigins)),
    }));
  }

  // What plugins store

  /** Null when the plugin has stored nothing. `fresh` sees what other tabs and devices have stored meanwhile. */
  async readSettingsForPlugin(
    pluginId: string,
    { fresh = false }: { fresh?: boolean } = {},
  ): Promise<unknown> {
    const known = await this.#preferencesProvider.requirePreferences();
    const preferences = fresh ? await this.#askForNews(known) : known;
    return preferences.getPluginSettings(pluginId);
  }

  /** Badges read their plugin's settings by the hundred, so one question serves all plugins for some seconds. */
  #askForNews(known: Preferences): Promise<Preferences> {
    const askedAtMs = performance.now();
    // What this page has saved since is newer than any earlier answer.
    const last = this.#lastNews?.known === known ? this.#lastNews : null;
    if (last && askedAtMs - last.askedAtMs < NEWS_LIFETIME_MS) return last.answer;
    const answer = this.#preferencesProvider
      .requirePreferences({ fresh: true })
      .catch(() => last?.answer ?? known);
    this.#lastNews = { known, askedAtMs, answer };
    return answer;
  }

  /**
   * What is saved while an earlier save still waits takes its place. A plugin that saves without end would otherwise
   * hold up everything that the user changes, switching it off included.
   */
  writeSettingsForPlugin(pluginId: string, data: unknown): Promise<void> {
    const waiting = this.#waitingSaves.get(pluginId);
    if (waiting) {
      waiting.data = data;
      return waiting.end;
    }
    const save: WaitingSave = { data, end: Promise.resolve() };
    const stopWaiting = () => {
      if (this.#waitingSaves.get(pluginId) === save) this.#waitingSaves.delete(pluginId);
    };
    this.#waitingSaves.set(pluginId, save);
    const write = () =>
      this.#preferencesProvider.changePreferences((preferences) => {
        stopWaiting();
        // Uninstalled meanwhile: nobody would ever clear this.
        if (!findPlugin(preferences.getInstalledPlugins(), pluginId)) return preferences;
        const changed = preferences.setPluginSettings(pluginId, save.data);
        const size = changed.getPluginSettingsSize();
        if (size > MAX_SETTINGS_BYTES && size > preferences.getPluginSettingsSize())
          throw new Error("The settings of all plugins together are too large");
        return changed;
      });
    const end = this.#hasSavedOften(pluginId) ? wait(SAVE_PAUSE_MS).then(write) : write();
    save.end = end.finally(stopWaiting);
    return save.end;
  }

  #hasSavedOften(pluginId: string): boolean {
    const now = performance.now();
    const isRecent = (time: number) => now - time < SAVES_WINDOW_MS;
    const times = [...(this.#saveTimes.get(pluginId) ?? []).filter(isRecent), now];
    this.#saveTimes.set(pluginId, times);
    return times.length > SAVES_WITHOUT_PAUSE;
  }
}

const NEWS_LIFETIME_MS = 5000;

/** Servers count what an account asks, and would refuse the user's own changes after some minutes of endless saves. */
const SAVES_WINDOW_MS = 300_000;
const SAVES_WITHOUT_PAUSE = 100;
const SAVE_PAUSE_MS = 3000;

/** Servers refuse preferences of twice this size, also those that the user sets. */
const MAX_SETTINGS_BYTES = 75_000;

const selectEnabled = (plugins: InstalledPlugin[]) => plugins.filter(({ enabled }) => enabled === true);
const findPlugin = (plugins: readonly InstalledPlugin[], pluginId: string) =>
  plugins.find(({ id }) => id === pluginId) ?? null;
