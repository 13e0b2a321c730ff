import { Signal } from "../../core/signals.ts";
import type { PluginHandler } from "../pluginHandler.ts";

export interface RefreshOptions {
  /** Draws afresh, without what the user typed or switched. */
  reset?: boolean;
}

/** A page or a settings tab that its plugin draws when asked. */
export class CustomContent {
  readonly pluginId: string;
  readonly $refresh = new Signal.State<Required<RefreshOptions> | null>(null);
  readonly #handler: PluginHandler;

  constructor(handler: PluginHandler) {
    this.pluginId = handler.pluginId;
    this.#handler = handler;
  }

  /** An element tree, or null for nothing. */
  display(): Promise<unknown> {
    return this.#handler.call();
  }

  refresh({ reset = false }: RefreshOptions = {}): void {
    this.$refresh.set({ reset });
  }
}
