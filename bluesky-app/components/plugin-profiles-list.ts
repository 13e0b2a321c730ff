/*
 * Draws profile rows for the account ids in an attribute and keeps them up to date. Attribute
 * changes are parsed into signals; one effect loads the profiles for the current ids, the other
 * draws from those signals and the data layer's derived profiles. Both start when the element is
 * connected and are handed to the connection that disconnecting ends. The render context has to be
 * set before that, or connecting throws.
 */
import { html, render } from "lit-html";
import { isNestedTooDeep, parseListAttribute } from "../plugins/listElements.ts";
import { getErrorMessage } from "../plugins/protocol.ts";
import { effect, ReactiveStore, Signal } from "../signals.ts";
import { profileFeedTemplate } from "../templates/profileFeed.ts";
import type { PluginRenderContext } from "../viewContext.ts";
import { Component } from "./component.ts";
import { Connection } from "./connection.ts";

class ProfilesListState extends ReactiveStore {
  $dids = new Signal.State<readonly string[]>([]);
  $emptyMessage = new Signal.State<string | null>(null);
  $loaded = new Signal.State(false);
  $error = new Signal.State<string | null>(null);
}

/** Accounts that a plugin names. */
export class PluginProfilesList extends Component {
  static observedAttributes = ["dids", "empty-message"];
  renderContext: PluginRenderContext | null = null;
  readonly #state = new ProfilesListState("plugin-profiles-list");
  readonly #connection = new Connection();
  /** What was asked for last. An element that is moved meanwhile doesn't ask again. */
  #requested: readonly string[] | null = null;

  connectedCallback(): void {
    if (!this.isConnected || isNestedTooDeep(this)) return;
    const context = this.renderContext;
    if (!context) throw new Error("plugin-profiles-list requires a renderContext property");
    this.#connection.add(effect(() => void this.#load(this.#state.$dids.get(), context)));
    this.#connection.add(effect(() => this.#draw(context)));
  }

  disconnectedCallback(): void {
    this.#connection.end();
  }

  attributeChangedCallback(name: string, before: string | null, after: string | null): void {
    if (before === after) return;
    if (name === "dids") this.#state.$dids.set(parseListAttribute(after));
    else this.#state.$emptyMessage.set(after);
  }

  async #load(dids: readonly string[], { dataLayer }: PluginRenderContext): Promise<void> {
    const { $error, $loaded } = this.#state;
    // Lists are compared by identity, not content. Connecting again runs the effect with the same
    // array, which is already asked for, so nothing is sent twice.
    if (this.#requested === dids) return;
    this.#requested = dids;
    $error.set(null);
    // An empty list needs no request and counts as loaded at once, so the empty message can show
    // instead of skeletons.
    $loaded.set(dids.length === 0);
    if (dids.length === 0) return;
    try {
      await dataLayer.declarative.ensureProfiles(dids);
      // An answer for a list that has been replaced meanwhile is dropped here, as is its error
      // below.
      if (this.#requested === dids) $loaded.set(true);
    } catch (error) {
      if (this.#requested !== dids) return;
      // Forgetting the failed list lets the same one be asked for again when the element is next
      // connected.
      this.#requested = null;
      $error.set(getErrorMessage(error));
    }
  }

  #draw({ dataLayer, pluginService }: PluginRenderContext): void {
    const { $dids, $emptyMessage, $loaded, $error } = this.#state;
    const error = $error.get();
    if (error !== null) {
      render(html`<div class="profile-list-error">${error}</div>`, this);
      return;
    }
    const { $hydratedDetailedProfiles, $hydratedProfiles } = dataLayer.derived;
    const dids = $dids.get();
    // Until loading ends, profiles is null and there are as many skeletons as ids. Afterwards an
    // id found in neither map yields an empty array, which flatMap drops: three ids with one
    // unknown give two rows.
    const template = profileFeedTemplate({
      profiles: $loaded.get()
        ? dids.flatMap((did) => $hydratedDetailedProfiles.get(did) ?? $hydratedProfiles.get(did) ?? [])
        : null,
      skeletonCount: dids.length,
      emptyMessage: $emptyMessage.get(),
      pluginService,
      rightItemTemplate: null,
    });
    render(template, this);
  }
}
PluginProfilesList.register();
