import { html, render } from "lit-html";
import { isPostView } from "../dataHelpers.ts";
import { isNestedTooDeep, parseListAttribute } from "../plugins/listElements.ts";
import { getErrorMessage } from "../plugins/protocol.ts";
import { effect, ReactiveStore, Signal } from "../signals.ts";
import { postFeedTemplate } from "../templates/postFeed.ts";
import type { PluginRenderContext } from "../viewContext.ts";
import { Component } from "./component.ts";
import { Connection } from "./connection.ts";

class PostsFeedState extends ReactiveStore {
  $uris = new Signal.State<readonly string[]>([]);
  $emptyMessage = new Signal.State<string | null>(null);
  $loaded = new Signal.State(false);
  $error = new Signal.State<string | null>(null);
}

/** Posts that a plugin names, drawn like a feed. */
export class PluginPostsFeed extends Component {
  static observedAttributes = ["uris", "empty-message"];
  renderContext: PluginRenderContext | null = null;
  readonly #state = new PostsFeedState("plugin-posts-feed");
  readonly #connection = new Connection();
  /** What was asked for last. An element that is moved meanwhile doesn't ask again. */
  #requested: readonly string[] | null = null;

  connectedCallback(): void {
    if (!this.isConnected || isNestedTooDeep(this)) return;
    const context = this.renderContext;
    if (!context) throw new Error("plugin-posts-feed requires a renderContext property");
    this.#connection.add(effect(() => this.#draw(context)));
    this.#connection.add(effect(() => void this.#load(this.#state.$uris.get(), context)));
  }

  disconnectedCallback(): void {
    this.#connection.end();
  }

  attributeChangedCallback(name: string, before: string | null, after: string | null): void {
    if (before === after) return;
    if (name === "uris") this.#state.$uris.set(parseListAttribute(after));
    else this.#state.$emptyMessage.set(after);
  }

  /** Once there was a list it stays, and grows as further posts arrive. */
  async #load(uris: readonly string[], { dataLayer }: PluginRenderContext): Promise<void> {
    const { $error, $loaded } = this.#state;
    if (this.#requested === uris) return;
    this.#requested = uris;
    $error.set(null);
    try {
      await dataLayer.declarative.ensurePosts(uris);
      if (this.#requested === uris) $loaded.set(true);
    } catch (error) {
      if (this.#requested !== uris) return;
      this.#requested = null;
      $error.set(getErrorMessage(error));
    }
  }

  #draw({ dataLayer, isAuthenticated, pluginService, postInteractionHandler }: PluginRenderContext): void {
    const { $uris, $emptyMessage, $loaded, $error } = this.#state;
    const error = $error.get();
    if (error !== null) {
      render(html`<div class="posts-feed-error">${error}</div>`, this);
      return;
    }
    const { $hydratedPosts, $currentUser } = dataLayer.derived;
    const posts = $uris
      .get()
      .map((uri) => $hydratedPosts.get(uri))
      .filter(isPostView);
    const template = postFeedTemplate({
      feed: $loaded.get() ? { feed: posts.map((post) => ({ post })), cursor: null } : null,
      currentUser: $currentUser.get(),
      isAuthenticated,
      postInteractionHandler,
      pluginService,
      emptyMessage: $emptyMessage.get(),
    });
    render(template, this);
  }
}
PluginPostsFeed.register();
