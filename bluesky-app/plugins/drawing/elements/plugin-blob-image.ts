import { html, render } from "lit-html";
import { buildCdnUrl, CDN_PREFIXES } from "../../../core/dataHelpers.ts";
import { effect, ReactiveStore, Signal } from "../../../core/signals.ts";
import { isValidDid } from "../../../core/utils.ts";
import { Component } from "../../../ui/drawing/component.ts";
import { Connection } from "../../../ui/drawing/connection.ts";

const BLOB_CID = /^b[a-z2-7]{20,}$/;

class BlobImageState extends ReactiveStore {
  $did = new Signal.State<string | null>(null);
  $cid = new Signal.State<string | null>(null);
  $alt = new Signal.State<string | null>(null);
  $cdnPrefix = new Signal.State<string | null>(null);
  $failed = new Signal.State(false);
}

/** One image of somebody's repository. */
export class PluginBlobImage extends Component {
  static observedAttributes = ["did", "cid", "alt", "cdn-prefix"];
  readonly #state = new BlobImageState("plugin-blob-image");
  readonly #connection = new Connection();

  connectedCallback(): void {
    if (this.isConnected) this.#connection.add(effect(() => this.#draw()));
  }

  disconnectedCallback(): void {
    this.#connection.end();
  }

  attributeChangedCallback(name: string, before: string | null, after: string | null): void {
    if (before === after) return;
    const { $did, $cid, $alt, $cdnPrefix, $failed } = this.#state;
    if (name === "alt") {
      $alt.set(after);
      return;
    }
    $failed.set(false);
    const field = { did: $did, cid: $cid, "cdn-prefix": $cdnPrefix }[name];
    field?.set(after);
  }

  /** Only the image CDN is ever asked, and only for what can be an image there. */
  #findAddress(): string | null {
    const { $did, $cid, $cdnPrefix, $failed } = this.#state;
    const [did, cid, name] = [$did.get(), $cid.get(), $cdnPrefix.get()];
    const prefix = CDN_PREFIXES.find((known) => known === name);
    if ($failed.get() || !prefix || !isValidDid(did) || !cid || !BLOB_CID.test(cid)) return null;
    return buildCdnUrl(prefix, did, cid);
  }

  #draw(): void {
    const { $alt, $failed } = this.#state;
    const alt = $alt.get() ?? "";
    const address = this.#findAddress();
    // The picture before can fail after this one has taken its place.
    const fail = () => address === this.#findAddress() && $failed.set(true);
    const template = address
      ? html`<img class="blob-image" src=${address} alt=${alt} @error=${fail}>`
      : html`<span class="blob-image-fallback">${alt}</span>`;
    render(template, this);
  }
}
PluginBlobImage.register();
