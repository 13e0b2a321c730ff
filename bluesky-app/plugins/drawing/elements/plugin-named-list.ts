import { html, render } from "lit-html";
import { effect, ReactiveStore, Signal } from "../../../core/signals.ts";
import { explainFailure, isPassing, waitToAskAgain } from "../../../network/api.ts";
import { describeOutage } from "../../../ui/controls/loadError.ts";
import { Component } from "../../../ui/drawing/component.ts";
import { Connection } from "../../../ui/drawing/connection.ts";
import type { PluginRenderContext } from "../renderContext.ts";
import { isNestedTooDeep, parseListAttribute } from "./listElements.ts";

export class NamedListState extends ReactiveStore {
  $emptyMessage = new Signal.State<string | null>(null);
  $loaded = new Signal.State(false);
  $error = new Signal.State<unknown>(null);
}

/** A list of things of the network that a plugin names in an attribute. */
export abstract class PluginNamedList extends Component {
  renderContext: PluginRenderContext | null = null;
  protected abstract readonly state: NamedListState;
  /** From the attribute of that name. */
  protected abstract readonly $names: Signal.State<readonly string[]>;
  protected abstract readonly errorClass: string;
  readonly #connection = new Connection();
  /** What was asked for last. An element that is moved meanwhile doesn't ask again. */
  #requested: readonly string[] | null = null;

  protected abstract load(names: readonly string[], context: PluginRenderContext): Promise<unknown>;
  /** `failure` says why the list, or the rest of it, is missing. */
  protected abstract listTemplate(context: PluginRenderContext, failure: unknown): unknown;

  connectedCallback(): void {
    if (!this.isConnected || isNestedTooDeep(this)) return;
    const context = this.renderContext;
    if (!context) throw new Error(`${this.localName} requires a renderContext property`);
    this.#connection.add(effect(() => void this.#load(this.$names.get(), context)));
    this.#connection.add(effect(() => this.#draw(context)));
  }

  disconnectedCallback(): void {
    this.#connection.end();
  }

  attributeChangedCallback(name: string, before: string | null, after: string | null): void {
    if (before === after) return;
    if (name === "empty-message") this.state.$emptyMessage.set(after);
    else this.$names.set(parseListAttribute(after));
  }

  async #load(names: readonly string[], context: PluginRenderContext): Promise<void> {
    const { $error, $loaded } = this.state;
    const isWanted = () => this.#requested === names;
    if (isWanted()) return;
    this.#requested = names;
    $error.set(null);
    while (isWanted()) {
      try {
        await this.load(names, context);
        if (!isWanted()) return;
        $error.set(null);
        $loaded.set(true);
        return;
      } catch (error) {
        if (!isWanted()) return;
        $error.set(error);
        if (isPassing(error) && this.isConnected) await waitToAskAgain(error);
        else this.#requested = null;
      }
    }
  }

  #draw(context: PluginRenderContext): void {
    const error = this.state.$error.get();
    const explain = () => explainFailure(error, describeOutage(error) ?? "This list could not be loaded.");
    const failure = error ? html`<div class=${this.errorClass} role="alert">${explain()}</div>` : undefined;
    render(this.listTemplate(context, failure), this);
  }
}
