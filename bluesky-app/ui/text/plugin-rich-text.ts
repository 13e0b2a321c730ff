import { render } from "lit-html";
import {
  type RichTextToken,
  tokenizeRichText,
  tokensHaveFacetType,
} from "../../core/richText/richTextHelpers.ts";
import { effect, ReactiveStore, Signal } from "../../core/signals.ts";
import { shallowEquals } from "../../core/utils.ts";
import type { Facet } from "../../core/wire.ts";
import type { RichTextContext, RichTextPlugins } from "../drawing/collaborators.ts";
import { Component } from "../drawing/component.ts";
import { Connection } from "../drawing/connection.ts";
import { richTextTokensTemplate } from "./richText.ts";

type PlaceContext = Omit<RichTextContext, "source" | "numberOfLines">;

class PluginRichTextState extends ReactiveStore {
  $text = new Signal.State("");
  $facets = new Signal.State<readonly Facet[] | null>(null);
  $transformContext = new Signal.State<PlaceContext | null>(null, { equals: shallowEquals });
  $truncateUrls = new Signal.State(false);
}

/** The text of a post, drawn at once and drawn again when plugins have changed it. */
export class PluginRichText extends Component {
  static observedAttributes = ["truncate-urls"];
  /** How long text that a plugin is about to replace may stay unseen. */
  static placeholderFallbackMs = 500;
  pluginService: RichTextPlugins | null = null;
  readonly #state = new PluginRichTextState("plugin-rich-text");
  readonly #connection = new Connection();
  #request: Promise<RichTextToken[] | null> | null = null;
  #fallbackTimer: ReturnType<typeof setTimeout> | undefined;

  set text(text: string | null | undefined) {
    this.#state.$text.set(text ?? "");
  }
  set facets(facets: readonly Facet[] | null | undefined) {
    this.#state.$facets.set(facets ?? null);
  }
  set transformContext(context: PlaceContext | null | undefined) {
    this.#state.$transformContext.set(context ?? null);
  }

  connectedCallback(): void {
    if (!this.isConnected) return;
    const plugins = this.pluginService;
    if (!plugins) throw new Error("pluginService is required");
    this.#state.$truncateUrls.set(this.hasAttribute("truncate-urls"));
    this.#connection.add(effect(() => this.#renderContent(plugins)));
  }

  disconnectedCallback(): void {
    this.#connection.end();
    this.#request = null;
    clearTimeout(this.#fallbackTimer);
  }

  attributeChangedCallback(): void {
    this.#state.$truncateUrls.set(this.hasAttribute("truncate-urls"));
  }

  #renderContent(plugins: RichTextPlugins): void {
    const text = this.#state.$text.get();
    const facets = this.#state.$facets.get() ?? [];
    const context = this.#state.$transformContext.get();
    const truncateUrls = this.#state.$truncateUrls.get();
    plugins.$richTextTransformsVersion.get();
    clearTimeout(this.#fallbackTimer);
    const draw = (
      tokens: readonly RichTextToken[],
      placeholderFacetTypes: ReadonlySet<string> | null = null,
    ) =>
      render(
        richTextTokensTemplate({
          tokens,
          truncateUrls,
          placeholderFacetTypes,
          renderNodeToken: (token) => plugins.renderRichTextNodeToken(token, this),
        }),
        this,
      );

    const baseTokens = tokenizeRichText({ text, facets });
    if (!context) {
      this.#request = null;
      draw(baseTokens);
      return;
    }
    const request = plugins.transformRichTextTokens(baseTokens, {
      numberOfLines: null,
      ...context,
      source: { text, facets },
    });
    this.#request = request;
    const isCurrent = () => this.#request === request;
    const claimedTypes = plugins.getClaimedFacetTypes();
    const hidesText = tokensHaveFacetType(baseTokens, claimedTypes);
    draw(baseTokens, claimedTypes);
    if (hidesText) {
      this.#fallbackTimer = setTimeout(() => {
        if (isCurrent()) draw(baseTokens);
      }, PluginRichText.placeholderFallbackMs);
    }
    request.then(
      (tokens) => {
        if (!isCurrent()) return;
        clearTimeout(this.#fallbackTimer);
        if (tokens) draw(tokens);
        else if (hidesText) draw(baseTokens);
      },
      (error: unknown) => console.error("Rich text transform request failed", error),
    );
  }
}
PluginRichText.register();
