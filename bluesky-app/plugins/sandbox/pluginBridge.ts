/*
 * Keeps at most one start or one running instance per plugin id, in #loads and #plugins, and moves
 * an id from the first to the second when its worker is ready. loadPlugin records a PluginLoad,
 * #run carries it out and cleans up, and #start fetches the files side by side, mounts styles and
 * fonts and then has the worker started. A load can be called off at any time; a later one for the
 * same id waits until the earlier has cleaned up. Messages from workers come in through
 * #messageHandlers and go to the registration targets and host methods added by name, which have
 * to be there before a plugin asks for them.
 */
import { notePluginsOnPage } from "../../core/pageLife/distressReloads.ts";
import { ComputedMap, SignalMap } from "../../core/signals.ts";
import { isDev, noop } from "../../core/utils.ts";
import type { PluginManifest, SourceProvider } from "../catalogue/sourceProvider.ts";
import type { PluginStylesLoader } from "../drawing/pluginStylesLoader.ts";
import { getErrorMessage, type HandlerId, type Outcome, type VirtualEvent } from "../protocol.ts";
import { readText } from "../readers.ts";
import { Logger } from "./logger.ts";
import {
  PluginInstance,
  type PluginMessage,
  type PluginMessageHandlers,
  type Undo,
} from "./pluginInstance.ts";
import { getSdkSource, PluginSdkError } from "./workerSource.ts";

export interface PluginRequest {
  id: string;
  version: string;
  repo: string | null;
}
/**
 * A plugin that ran already, or whose load was called off, is in neither list.
 */
export interface LoadedPlugins {
  loadedPlugins: PluginInstance[];
  erroredPlugins: { pluginId: string; version: string; error: unknown }[];
}
export interface LoadStatus {
  loading: boolean;
  error: unknown;
}

type PluginFiles = Pick<SourceProvider, "getManifest" | "getSource" | "getStyles" | "getFont">;
type PluginStyles = Pick<PluginStylesLoader, "mount" | "mountFonts" | "unmount">;
/**
 * The instance keeps the returned function and runs it at unload; null means that there is nothing
 * to take back.
 */
export type RegistrationHandler = (plugin: PluginInstance, message: PluginMessage) => Undo | null;
/**
 * Arguments arrive as the plugin sent them, hence `unknown`. The result may be a promise, and it
 * has to be something that can be copied to a worker.
 */
export type HostMethod = (plugin: PluginInstance, ...args: unknown[]) => unknown;

/** A load that was called off while it ran. */
class LoadCancelled extends Error {
  override name = "LoadCancelled";
}

/**
 * One request to start a plugin, and the means to call it off. The flag is for checks between
 * steps, the rejection for a wait already under way; cancel() sets both.
 */
class PluginLoad {
  readonly plugin: PluginRequest;
  /**
   * Replaced as soon as #run has returned its promise.
   */
  result: Promise<PluginInstance | undefined> = Promise.resolve(undefined);
  isCancelled = false;
  /** Ends waits for files at once. */
  #rejectWaits: (reason: LoadCancelled) => void = noop;
  /**
   * The executor runs at once and writes to #rejectWaits, so that field has to be declared above
   * this one.
   */
  readonly #cancellation = new Promise<never>((_, reject) => {
    this.#rejectWaits = reject;
  });

  constructor(plugin: PluginRequest) {
    this.plugin = plugin;
    // A load may be cancelled while nothing waits on this promise; without a handler that would be
    // reported as an unhandled rejection.
    this.#cancellation.catch(noop);
  }

  cancel(): void {
    this.isCancelled = true;
    this.#rejectWaits(new LoadCancelled());
  }

  requireWanted(): void {
    if (this.isCancelled) throw new LoadCancelled();
  }

  /** Waits no longer than the load is wanted. */
  whileWanted<Result>(result: Promise<Result> | Result): Promise<Result> {
    // Ends only the waiting: the work behind `result` goes on and its outcome is dropped. A result
    // that is already there wins even over a cancellation, so callers check the flag again before
    // they act on it.
    return Promise.race([result, this.#cancellation]);
  }

  /** When the step fails, the cause goes into the log, and the load fails with words for the user. */
  async attempt<Result>(
    step: () => Promise<Result> | Result,
    { message, log }: { message: string; log: (cause: unknown) => void },
  ): Promise<Result> {
    // Checked before the step is called, because a step can take effect at once, such as mounting
    // styles for a plugin that nobody wants any more.
    this.requireWanted();
    try {
      // The await keeps a rejection inside this try; a step that throws straight away is caught as
      // well.
      return await this.whileWanted(step());
    } catch (cause) {
      // Being called off is no failure: it is neither logged nor put into words for the user.
      if (cause instanceof LoadCancelled) throw cause;
      log(cause);
      throw new Error(message, { cause });
    }
  }
}

/** Starts and ends plugins, and passes on what they and the client say to each other. */
export class PluginBridge {
  readonly $loading = new SignalMap<string, boolean>();
  readonly $pluginLoadingErrors = new SignalMap<string, unknown>();
  readonly $loadStatuses = new ComputedMap<string, LoadStatus>((pluginId) => ({
    loading: this.$loading.get(pluginId) ?? false,
    error: this.$pluginLoadingErrors.get(pluginId),
  }));
  readonly #files: PluginFiles;
  readonly #styles: PluginStyles;
  readonly #startInstance: typeof PluginInstance.loadFromSource;
  readonly #logger = new Logger("[plugins]", isDev() ? "info" : "warn");
  readonly #registrationTargets = new Map<string, RegistrationHandler>();
  readonly #hostMethods = new Map<string, HostMethod>();
  readonly #plugins = new Map<string, PluginInstance>();
  /**
   * Holds the newest load of each id. A cancelled one that was replaced lives on only as the
   * promise its successor waits for.
   */
  readonly #loads = new Map<string, PluginLoad>();
  readonly #messageHandlers: PluginMessageHandlers = {
    onRegister: (plugin, message) => this.#register(plugin, message),
    onHostCall: (plugin, message) => void this.#answerHostCall(plugin, message),
    onFlood: (plugin) => this.#stopFlood(plugin),
  };

  constructor(
    sourceProvider: PluginFiles,
    stylesLoader: PluginStyles,
    startInstance: typeof PluginInstance.loadFromSource = (...args) => PluginInstance.loadFromSource(...args),
  ) {
    this.#files = sourceProvider;
    this.#styles = stylesLoader;
    this.#startInstance = startInstance;
  }

  /**
   * A second handler for the same target replaces the first.
   */
  addRegistrationTarget(target: string, handler: RegistrationHandler): void {
    this.#registrationTargets.set(target, handler);
  }

  addHostMethod(method: string, handler: HostMethod): void {
    this.#hostMethods.set(method, handler);
  }

  /**
   * Still false while the plugin is loading.
   */
  isLoaded(pluginId: string): boolean {
    return this.#plugins.has(pluginId);
  }

  getInstance(pluginId: string): PluginInstance | null {
    return this.#plugins.get(pluginId) ?? null;
  }

  // Start and end

  /** All side by side; the lists are in the order in which the loads end. */
  async loadPlugins(requests: readonly PluginRequest[]): Promise<LoadedPlugins> {
    const result: LoadedPlugins = { loadedPlugins: [], erroredPlugins: [] };
    // Each request catches its own error, so one failure neither rejects the whole nor hides how
    // the others ended.
    await Promise.all(
      requests.map(async ({ id, version, repo }) => {
        try {
          const plugin = await this.loadPlugin(id, version, repo);
          if (plugin) result.loadedPlugins.push(plugin);
        } catch (error) {
          result.erroredPlugins.push({ pluginId: id, version, error });
        }
      }),
    );
    return result;
  }

  /** Resolves to nothing when the plugin runs already, or was unloaded before it had started. */
  async loadPlugin(
    pluginId: string,
    version: string,
    repo: string | null,
  ): Promise<PluginInstance | undefined> {
    if (this.isLoaded(pluginId)) return undefined;
    const current = this.#loads.get(pluginId);
    // Joins the load under way whatever version was asked for; to change the version, use
    // reloadPlugin, which cancels first.
    if (current && !current.isCancelled) return current.result;
    const load = new PluginLoad({ id: pluginId, version, repo });
    // At once, also when another one has to end first: this one can be called off as well.
    this.#loads.set(pluginId, load);
    // `current` can only be a cancelled load here. #run runs up to its first await before it
    // returns, so no other call gets in between.
    load.result = this.#run(load, current?.result);
    return load.result;
  }

  async #run(load: PluginLoad, cancelled?: Promise<unknown>): Promise<PluginInstance | undefined> {
    const { id } = load.plugin;
    this.$loading.set(id, true);
    this.$pluginLoadingErrors.delete(id);
    // The cancelled load unmounts the styles of this id when it ends. Starting earlier would let
    // it take away what this one has mounted.
    if (cancelled) await cancelled.catch(noop);
    try {
      const plugin = await this.#start(load);
      // The start of the worker isn't cut short by a cancellation, so an instance can still arrive
      // for a load that was called off. It has to be ended here, as nobody else holds it.
      if (load.isCancelled) {
        plugin.unload();
        throw new LoadCancelled();
      }
      // There is no await from here to the `finally`, so nobody can see the id in neither map.
      this.#plugins.set(id, plugin);
      this.#logger.info(`loaded "${id}" v${plugin.manifest.version}`);
      return plugin;
    } catch (error) {
      // Done however far the load came, since styles may be mounted by the time fonts or the
      // worker fail.
      this.#styles.unmount(id);
      // Goes by the flag and not by the kind of error: a worker that fails after the cancellation
      // is no news for the user either.
      if (load.isCancelled) return undefined;
      this.$pluginLoadingErrors.set(id, error);
      throw error;
    } finally {
      // After a cancellation a newer load may have taken this place. Its entry and its loading
      // state must stay.
      if (this.#loads.get(id) === load) {
        this.$loading.delete(id);
        this.#loads.delete(id);
      }
    }
  }

  async #start(load: PluginLoad): Promise<PluginInstance> {
    // A load that was cancelled while it waited for its predecessor stops here, before it asks for
    // any file.
    load.requireWanted();
    const { id, version, repo } = load.plugin;
    const logger = this.#logger;
    const logError = (what: string) => (cause: unknown) =>
      logger.error(`failed to load "${id}": ${what}`, cause);

    const files = this.#files;
    // The requests go out here, all three together; the steps below merely hand over the promises.
    const [manifestFile, sourceFile, stylesFile] = [
      files.getManifest(id, version, repo),
      files.getSource(id, version, repo),
      files.getStyles(id, version, repo),
    ];
    // Needed last, but on its way meanwhile.
    getSdkSource().catch(noop);
    // Whichever fails first ends the load; nobody waits for the others then.
    for (const file of [sourceFile, stylesFile]) file.catch(noop);
    // Awaited in a fixed order: if manifest and source are both missing, the user reads about the
    // manifest.
    const manifest = await load.attempt(() => manifestFile, {
      message: "Could not fetch plugin manifest",
      log: (cause) => logger.warn(`failed to load "${id}": invalid manifest`, cause),
    });
    const source = await load.attempt(() => sourceFile, {
      message: "Could not fetch plugin source",
      log: logError("could not fetch main.js"),
    });
    const styles = await load.attempt(() => stylesFile, {
      message: "Failed to load plugin styles",
      log: logError("could not fetch styles.css"),
    });
    // The last file may have won the race against a cancellation. From the next line on the load
    // leaves traces on the page, so it asks once more.
    load.requireWanted();
    notePluginsOnPage();
    // Null means that the plugin has no styles.
    if (styles !== null) {
      await load.attempt(() => this.#styles.mount(id, styles), {
        message: "Plugin styles failed validation",
        log: logError("invalid styles.css"),
      });
    }
    if (manifest.fonts?.length) {
      await this.#mountFonts(load, manifest.fonts, logError("could not load fonts"));
    }
    return this.#startWorker(load, manifest, source);
  }

  async #mountFonts(
    load: PluginLoad,
    fonts: NonNullable<PluginManifest["fonts"]>,
    log: (cause: unknown) => void,
  ): Promise<void> {
    const { id, version, repo } = load.plugin;
    const message = "Failed to load plugin fonts";
    const getFont = async (font: (typeof fonts)[number]) => ({
      ...font,
      blob: await this.#files.getFont(id, version, repo, font.file),
    });
    // Fonts are mounted only when every one has arrived; a single missing file fails the load with
    // none of them mounted.
    const descriptors = await load.attempt(() => Promise.all(fonts.map(getFont)), { message, log });
    await load.attempt(() => this.#styles.mountFonts(id, descriptors), { message, log });
  }

  /**
   * Doesn't use `attempt`, because a missing SDK and a failing plugin need different words, and
   * because the start itself must not be abandoned halfway.
   */
  async #startWorker(load: PluginLoad, manifest: PluginManifest, source: string): Promise<PluginInstance> {
    const { id } = load.plugin;
    try {
      // It can take long to come, and a load that is called off meanwhile starts no worker.
      await load.whileWanted(getSdkSource());
      load.requireWanted();
      // Deliberately not wrapped in whileWanted: a load that stopped waiting here would lose the
      // instance, and its worker would run on with nobody to end it.
      return await this.#startInstance(id, manifest, source, this.#messageHandlers);
    } catch (cause) {
      if (cause instanceof LoadCancelled) throw cause;
      if (cause instanceof PluginSdkError) {
        this.#logger.error(`could not load "${id}": plugin SDK unavailable`, cause);
        throw new Error("Plugin system failed to load", { cause });
      }
      this.#logger.error(`"${id}" failed during initialization:`, cause);
      throw new Error("Plugin failed during initialization", { cause });
    }
  }

  /** Also calls off a load that still runs, and resolves when nothing of it is left. */
  async unloadPlugin(pluginId: string): Promise<void> {
    const load = this.#loads.get(pluginId);
    if (load) {
      load.cancel();
      // Whoever asked for the load hears of a failure; here only the end matters. #run has cleaned
      // up by then, so #end isn't needed, and a newer load of the same id is left alone.
      await load.result.catch(noop);
      return;
    }
    this.#end(pluginId);
  }

  /** Ends whatever runs or starts and isn't among these. */
  unloadOthers(pluginIds: ReadonlySet<string>): void {
    // The keys are copied first, since unloadPlugin takes a running plugin out of the map during
    // the loop.
    for (const pluginId of [...this.#plugins.keys(), ...this.#loads.keys()])
      if (!pluginIds.has(pluginId)) void this.unloadPlugin(pluginId);
  }

  #end(pluginId: string): void {
    const plugin = this.#plugins.get(pluginId);
    // Comes before the check below, so that unloading a plugin that failed to load clears its
    // error as well.
    this.$pluginLoadingErrors.delete(pluginId);
    if (!plugin) return;
    // Taken out first: whatever the undo steps call finds the plugin gone already.
    this.#plugins.delete(pluginId);
    plugin.unload();
    this.#styles.unmount(pluginId);
  }

  /** Without a wait in between: what is asked for next, a newer version or the end, has to find this load. */
  reloadPlugin(pluginId: string, version: string, repo: string | null): Promise<PluginInstance | undefined> {
    // Without this, loadPlugin would join the load under way and its old version; without the #end
    // below, it would find the plugin running and do nothing.
    this.#loads.get(pluginId)?.cancel();
    this.#end(pluginId);
    return this.loadPlugin(pluginId, version, repo);
  }

  #stopFlood(plugin: PluginInstance): void {
    const { pluginId } = plugin;
    this.#logger.error(`"${pluginId}" was stopped: it never ceased to send messages`);
    // One that is still starting fails by this, and its load clears the rest.
    plugin.unload();
    // Not on record means still starting, or replaced by a newer instance whose state must not be
    // touched.
    if (this.getInstance(pluginId) !== plugin) return;
    this.#end(pluginId);
    // Has to follow #end, which deletes the error of this id.
    this.$pluginLoadingErrors.set(pluginId, new Error("Plugin was stopped because it slowed down the app"));
  }

  // What plugins say

  #register(plugin: PluginInstance, message: PluginMessage): Undo | null {
    const target = readText(message.target);
    const handler = this.#registrationTargets.get(target);
    if (!handler) {
      this.#logger.warn(`"${plugin.pluginId}" attempted to register unknown target "${target}"`);
      return null;
    }
    try {
      // When the handler throws, the plugin isn't told: the failure is logged and the registration
      // counts as one without an undo.
      return handler(plugin, message);
    } catch (error) {
      this.#logger.error(`"${plugin.pluginId}" could not register "${target}":`, error);
      return null;
    }
  }

  async #answerHostCall(plugin: PluginInstance, message: PluginMessage): Promise<void> {
    const { hostCallId } = message;
    const outcome = await this.#callHostMethod(plugin, message);
    // The method has run all the same; without a numeric id the plugin couldn't match an answer to
    // its call.
    if (typeof hostCallId !== "number") return;
    const answer = (answered: Outcome) =>
      plugin.worker.postMessage({ type: "hostResult", hostCallId, ...answered });
    try {
      answer(outcome);
    } catch (error) {
      // What can't be copied can't be sent, and the plugin would wait for ever.
      answer({ error: getErrorMessage(error) });
    }
  }

  async #callHostMethod(plugin: PluginInstance, message: PluginMessage): Promise<Outcome> {
    const { pluginId } = plugin;
    const method = readText(message.method);
    // Anything but an array counts as a call without arguments.
    const args = Array.isArray(message.args) ? message.args : [];
    const handler = this.#hostMethods.get(method);
    if (!handler) {
      this.#logger.warn(`"${pluginId}" called unknown host method "${method}"`);
      return { error: `unknown host method "${method}"` };
    }
    try {
      // The await brings a rejected promise into the same catch as a direct throw, so both reach
      // the plugin as an error.
      return { value: await handler(plugin, ...args) };
    } catch (error) {
      this.#logger.error(`"${pluginId}" host method "${method}" threw:`, error);
      return { error: getErrorMessage(error) };
    }
  }

  /** The user did something with an element that the plugin has drawn. */
  handleNodeEvent(pluginId: string, handlerId: HandlerId, event: VirtualEvent): void {
    const plugin = this.getInstance(pluginId);
    if (!plugin) {
      this.#logger.warn(`received event for unknown plugin "${pluginId}", handler "${handlerId}"`);
      return;
    }
    // Nobody waits for the handler's result. A rejection, such as the one for an unload in the
    // meantime, becomes a warning.
    plugin
      .call(handlerId, event)
      .catch((error: unknown) => this.#logger.warn(`"${pluginId}" event handler threw:`, error));
  }
}
