import { html, nothing, render } from "lit-html";
import { effect, ReactiveStore, Signal, untrack } from "../../../core/signals.ts";
import { Component } from "../../../ui/drawing/component.ts";
import { Connection } from "../../../ui/drawing/connection.ts";
import type { CustomContent } from "../../contributions/customContent.ts";
import type { PluginService } from "../../pluginService.ts";
import { getErrorMessage } from "../../protocol.ts";

const ANSWER_PATIENCE_MS = 10_000;

type RenderRoot = ReturnType<NonNullable<ReturnType<PluginService["getRenderer"]>>["createRoot"]>;

class CustomContentState extends ReactiveStore {
  $customContent = new Signal.State<CustomContent | null>(null);
  /** Null until the plugin has answered; its element is null when there is nothing to show. */
  $result = new Signal.State<{ element: Node | null } | null>(null);
  $error = new Signal.State<string | null>(null);
}

/** A page or settings tab, drawn by its plugin and drawn again when the plugin asks for it. */
export class PluginCustomContent extends Component {
  pluginService: Pick<PluginService, "getRenderer"> | null = null;
  /** In a plugin's settings, where its own keys are entered */
  allowsPasswords = false;
  readonly #state = new CustomContentState("plugin-custom-content");
  readonly #connection = new Connection();
  #root: RenderRoot | null = null;
  #request: symbol | null = null;
  #patience: ReturnType<typeof setTimeout> | undefined;
  /** The last request to draw afresh that was followed; it doesn't count again when the element is moved. */
  #followedReset: object | null = null;

  get customContent(): CustomContent | null {
    return untrack(() => this.#state.$customContent.get());
  }
  set customContent(customContent: CustomContent | null) {
    if (customContent === this.customContent) return;
    const { $customContent, $result, $error } = this.#state;
    this.#request = null;
    this.#root = null;
    $result.set(null);
    $error.set(null);
    $customContent.set(customContent);
  }

  connectedCallback(): void {
    if (!this.isConnected) return;
    if (!this.pluginService) throw new Error("plugin-custom-content requires a pluginService property");
    this.#connection.add(effect(() => this.#draw()));
    this.#connection.add(
      effect(() => {
        const customContent = this.#state.$customContent.get();
        if (!customContent) return;
        const refresh = customContent.$refresh.get();
        const isReset = refresh?.reset === true && refresh !== this.#followedReset;
        if (isReset) this.#followedReset = refresh;
        void this.load(customContent, isReset);
      }),
    );
  }

  disconnectedCallback(): void {
    clearTimeout(this.#patience);
    this.#connection.end();
  }

  #draw(): void {
    const { $result, $error } = this.#state;
    const error = $error.get();
    const result = $result.get();
    if (error !== null) {
      render(html`<p class="error-message">${error}</p>`, this);
    } else if (!result) {
      const spinner = html`<div class="loading-spinner spinner" role="status" aria-label="Loading"></div>`;
      render(html`<div class="plugins-loading-state loading">${spinner}</div>`, this);
    } else {
      render(result.element ?? nothing, this);
    }
  }

  /** What stands there stays until the plugin has answered. */
  async load(customContent: CustomContent, reset: boolean): Promise<void> {
    const { $result, $error } = this.#state;
    if (reset) this.#root?.reset();
    const request = Symbol();
    this.#request = request;
    clearTimeout(this.#patience);
    this.#patience = setTimeout(() => {
      const isWaiting = this.#request === request && !$result.get() && $error.get() === null;
      // A late answer still takes the place of these words.
      if (isWaiting) $error.set("The plugin isn't answering.");
    }, ANSWER_PATIENCE_MS);
    try {
      const tree = await customContent.display();
      if (this.#request !== request) return;
      const element = this.renderContent(customContent, tree);
      $error.set(null);
      $result.set({ element });
    } catch (error) {
      if (this.#request === request) $error.set(getErrorMessage(error));
    }
  }

  renderContent({ pluginId }: CustomContent, tree: unknown): Node | null {
    if (tree === null || tree === undefined) return null;
    if (!this.#root) {
      const renderer = this.pluginService?.getRenderer(pluginId) ?? null;
      if (renderer) renderer.allowsPasswords = this.allowsPasswords;
      this.#root = renderer?.createRoot() ?? null;
    }
    return this.#root?.render(tree) ?? null;
  }
}
PluginCustomContent.register();
