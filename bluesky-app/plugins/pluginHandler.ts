import { noop, TimeoutError, withTimeout } from "../core/utils.ts";

/** One start of a plugin, as far as its contributions need it. */
export interface RunningPlugin {
  readonly pluginId: string;
  /** Fails when it never gets that far. */
  readonly whenReady: Promise<void>;
  call(handlerId: number, ...args: unknown[]): Promise<unknown>;
}

/** A function inside a plugin that the client calls. */
export class PluginHandler {
  readonly plugin: RunningPlugin;
  readonly #handlerId: number;
  /** Settles with the answer that was waited for in vain; null when there is none. */
  overdueAnswer: Promise<unknown> | null = null;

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
    if (this.overdueAnswer) throw new TimeoutError("Has not answered an earlier call yet");
    const answer = this.call(...args);
    try {
      return await withTimeout(() => answer, limitMs);
    } catch (error) {
      if (error instanceof TimeoutError) {
        this.overdueAnswer = answer.catch(noop).finally(() => {
          this.overdueAnswer = null;
        });
      }
      throw error;
    }
  }
}
