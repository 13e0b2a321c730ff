import { effect, Signal } from "../../core/signals.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { Component } from "../../ui/drawing/component.ts";
import { Connection } from "../../ui/drawing/connection.ts";

/** An element of the side column. It begins anew each time it comes into the page. */
export abstract class SidePane extends Component {
  dataLayer: DataLayer | null = null;
  readonly #connection = new Connection();
  /** Takes a new value whenever an attribute changes, so that what is drawn then is followed like everything else. */
  readonly #$attributeChange = new Signal.State({});
  #isInitialized = false;

  /** Makes the signals anew: nothing is left of an earlier stay in the page. */
  protected abstract prepare(): void;
  /** Called again whenever a signal changes that it reads. */
  protected abstract draw(dataLayer: DataLayer): void;
  /** Asks for what the pane shows, once it is drawn. */
  protected load?(): Promise<void>;

  connectedCallback(): void {
    if (this.#isInitialized || !this.isConnected) return;
    const { dataLayer } = this;
    if (!dataLayer) throw new Error(`${this.localName} requires a dataLayer property`);
    this.#isInitialized = true;
    this.prepare();
    this.#connection.add(
      effect(() => {
        this.#$attributeChange.get();
        this.draw(dataLayer);
      }),
    );
    void this.load?.();
  }

  disconnectedCallback(): void {
    this.#connection.end();
    this.#isInitialized = false;
  }

  attributeChangedCallback(): void {
    this.#$attributeChange.set({});
  }
}
