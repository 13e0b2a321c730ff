/*
 * Carries out what the user asks for on the screen of installed plugins and reports the outcome in
 * toasts. Actions on the whole list are guarded by one boolean signal each, actions on a single
 * plugin by a set of ids for each kind. The mark is set before the plugin service is called and
 * taken away once the call has settled, so the screen can read from these signals what is busy.
 */
import { showToast } from "../../core/page/toasts.ts";
import { ReactiveStore, Signal, SignalSet, untrack } from "../../core/signals.ts";
import { explainFailure } from "../../network/api.ts";
import {
  PermissionsDeclinedError,
  type PluginInfo,
  type PluginService,
} from "../../plugins/pluginService.ts";
import { confirmUninstall } from "./pluginParts.ts";

const succeed = (message: string) => showToast(message, { style: "success" });
/**
 * The error itself goes to the console, and the user sees the message alone.
 */
const fail = (message: string, error: unknown) => {
  console.error(message, error);
  showToast(message, { style: "error" });
};

/**
 * Gives "1 update", but "0 updates" and "3 updates".
 */
const count = (number: number, noun: string) => `${number} ${noun}${number === 1 ? "" : "s"}`;

/** What the user does on the screen of installed plugins, and which of it is still under way. */
export class InstalledPluginActions extends ReactiveStore {
  /**
   * An id stays in its set for as long as that action runs on the plugin. With a set for each
   * kind, a row can tell which action keeps it busy.
   */
  $uninstallingIds = new SignalSet<string>();
  $enablingIds = new SignalSet<string>();
  $disablingIds = new SignalSet<string>();
  $updatingIds = new SignalSet<string>();
  $reloading = new Signal.State(false);
  $checkingForUpdates = new Signal.State(false);
  $updatingAll = new Signal.State(false);
  readonly #pluginService: PluginService;

  constructor(pluginService: PluginService) {
    super("installedPluginsView");
    this.#pluginService = pluginService;
  }

  /** Runs an action unless one of its kind is under way. */
  async #runOnce(mark: Signal.State<boolean>, run: () => Promise<void>): Promise<void> {
    // A call that comes too early resolves at once; it neither waits for the running action nor
    // queues behind it.
    if (untrack(() => mark.get())) return;
    mark.set(true);
    try {
      await run();
    } finally {
      // Runs after a failure too, since a mark left behind would block the action for as long as
      // this object lives.
      mark.set(false);
    }
  }

  /** A row takes no input while it is busy, but a second press can come before that is drawn. */
  async #runFor(ids: SignalSet<string>, { id }: PluginInfo, run: () => Promise<void>): Promise<void> {
    // Looks only at its own kind: an id in the set for updating doesn't stop a removal here. The
    // row does that by going inert.
    if (untrack(() => ids.has(id))) return;
    ids.add(id);
    try {
      await run();
    } finally {
      ids.delete(id);
    }
  }

  checkForUpdates(): Promise<void> {
    return this.#runOnce(this.$checkingForUpdates, async () => {
      try {
        // The result's size is the number of updates found.
        const { size } = await this.#pluginService.checkForUpdates();
        if (size === 0) succeed("All plugins are up to date");
        else showToast(`${count(size, "update")} available`);
      } catch (error) {
        fail("Failed to check for updates", error);
      }
    });
  }

  updateAll(): Promise<void> {
    return this.#runOnce(this.$updatingAll, async () => {
      // With three updated and one failed the toast reads "Updated 3, failed 1" in the error
      // style. With two updated and none failed it reads "Updated 2 plugins".
      const { updated, failed } = await this.#pluginService.updateAllPlugins();
      if (failed.length > 0)
        showToast(`Updated ${updated.length}, failed ${failed.length}`, { style: "error" });
      else succeed(`Updated ${count(updated.length, "plugin")}`);
    });
  }

  reload(): Promise<void> {
    return this.#runOnce(this.$reloading, async () => {
      try {
        await this.#pluginService.reloadPlugins();
        showToast("Reloaded plugins");
      } catch (error) {
        fail("Failed to reload plugins", error);
      }
    });
  }

  update(plugin: PluginInfo): Promise<void> {
    return this.#runFor(this.$updatingIds, plugin, async () => {
      try {
        const result = await this.#pluginService.updatePlugin(plugin.id);
        // No toast appears when the service gives no result or one that isn't marked as updated.
        if (result?.updated) succeed(`Updated ${plugin.name} to v${result.version}`);
      } catch (error) {
        // Declined permissions are the user's decision, so they pass without a message.
        if (!(error instanceof PermissionsDeclinedError)) fail(`Failed to update ${plugin.name}`, error);
      }
    });
  }

  toggle(plugin: PluginInfo): Promise<void> {
    // Goes by the plugin as its row was drawn, so the direction is the one the user saw on the
    // switch.
    return plugin.enabled ? this.#disable(plugin) : this.#enable(plugin);
  }

  #enable(plugin: PluginInfo): Promise<void> {
    return this.#runFor(this.$enablingIds, plugin, async () => {
      try {
        await this.#pluginService.enablePlugin(plugin.id);
        succeed(`Enabled ${plugin.name}`);
      } catch (error) {
        const reason = explainFailure(error, "");
        // The dash appears only with a reason: "Error when loading Foo - Timed out", or else just
        // "Error when loading Foo".
        fail(`Error when loading ${plugin.name}${reason && ` - ${reason}`}`, error);
      }
    });
  }

  #disable(plugin: PluginInfo): Promise<void> {
    return this.#runFor(this.$disablingIds, plugin, async () => {
      try {
        await this.#pluginService.disablePlugin(plugin.id);
        showToast(`Disabled ${plugin.name}`);
      } catch (error) {
        fail(`Failed to disable ${plugin.name}`, error);
      }
    });
  }

  async uninstall(plugin: PluginInfo): Promise<void> {
    // Asked before the id is marked, so the row isn't busy while the question is open and a
    // refusal leaves nothing to clear.
    if (!(await confirmUninstall(plugin.name))) return;
    await this.#runFor(this.$uninstallingIds, plugin, async () => {
      try {
        await this.#pluginService.uninstallPlugin(plugin.id);
        showToast(`Uninstalled ${plugin.name}`);
      } catch (error) {
        fail(`Failed to uninstall ${plugin.name}`, error);
      }
    });
  }
}
