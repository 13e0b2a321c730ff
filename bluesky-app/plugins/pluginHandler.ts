import { noop, TimeoutError, withTimeout } from "../utils.ts";

/** One start of a plugin, as far as its contributions need it. */
export interface RunningPlugin {
  readonly pluginId: string;
  call(handlerId: number, ...args: unknown[]): Promise<unknown>;
}

/** A function inside a plugin that the client calls. */
export class PluginHandler {
  readonly plugin: RunningPlugin;
  readonly #handlerId: number;
  #isOverdue = false;

  constructor(plugin: RunningPlugin, handlerId: number) {
    this.plugin = plugin;
    this.#handlerId = handlerId;
  }

  get pluginId(): string {
    return this.plugin.pluginId;
  }

  call(...args: unknown[]): Promise<unknown> {
    return this.plugin.call(this.#handlerId, ...args);
  }

  /**
   * For answers that somebody waits for. A plugin that has let the limit pass is not waited for again until it has
   * answered, so that one that hangs costs the user no more than one wait.
   */
  async callWithin(limitMs: number, ...args: unknown[]): Promise<unknown> {
    if (this.#isOverdue) throw new TimeoutError("Has not answered an earlier call yet");
    const answer = this.call(...args);
    try {
      return await withTimeout(() => answer, limitMs);
    } catch (error) {
      if (error instanceof TimeoutError) {
        this.#isOverdue = true;
        answer.catch(noop).finally(() => {
          this.#isOverdue = false;
        });
      }
      throw error;
    }
  }
}
