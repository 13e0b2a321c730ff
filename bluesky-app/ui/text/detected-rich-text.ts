import { render } from "lit-html";
import { getUnresolvedFacetsFromText, resolveFacets } from "../../core/richText/facetHelpers.ts";
import { effect, ReactiveStore, Signal } from "../../core/signals.ts";
import type { Facet } from "../../core/wire.ts";
import type { IdentityResolver } from "../../network/atproto.ts";
import { Component } from "../drawing/component.ts";
import { Connection } from "../drawing/connection.ts";
import { richTextTemplate } from "./richText.ts";

type UnresolvedFacets = ReturnType<typeof getUnresolvedFacetsFromText>;

class DetectedRichTextState extends ReactiveStore {
  readonly $text: Signal.State<string>;
  readonly $truncateUrls: Signal.State<boolean>;
  readonly $resolvedFacets = new Signal.State<Facet[] | null>(null);
  readonly $unresolvedFacets: Signal.Computed<UnresolvedFacets>;

  constructor(text: string, truncateUrls: boolean) {
    super("detected-rich-text");
    this.$text = new Signal.State(text);
    this.$truncateUrls = new Signal.State(truncateUrls);
    this.$unresolvedFacets = new Signal.Computed(() => getUnresolvedFacetsFromText(this.$text.get()));
  }
}

const isMention = (facet: { features: readonly { $type: string }[] }) =>
  facet.features[0]?.$type === "app.bsky.richtext.facet#mention";

/** Plain text with the links, tags and mentions that stand in it; without a resolver mentions stay plain. */
export class DetectedRichText extends Component {
  static observedAttributes = ["text", "truncate-urls"];
  identityResolver: IdentityResolver | null = null;
  #state: DetectedRichTextState | null = null;
  #connection = new Connection();

  connectedCallback(): void {
    if (this.#state || !this.isConnected) return;
    const state = new DetectedRichTextState(
      this.getAttribute("text") ?? "",
      this.hasAttribute("truncate-urls"),
    );
    this.#state = state;
    this.#connection.add(effect(() => this.#resolve(state)));
    this.#connection.add(effect(() => this.#render(state)));
  }

  disconnectedCallback(): void {
    this.#connection.end();
    this.#state = null;
  }

  attributeChangedCallback(name: string, before: string | null, after: string | null): void {
    if (!this.#state || before === after) return;
    if (name === "text") {
      this.#state.$resolvedFacets.set(null);
      this.#state.$text.set(after ?? "");
    } else {
      this.#state.$truncateUrls.set(after !== null);
    }
  }

  #resolve(state: DetectedRichTextState): void {
    if (!this.identityResolver) return;
    const unresolved = state.$unresolvedFacets.get();
    resolveFacets(unresolved, this.identityResolver).then(
      (facets) => {
        if (state.$unresolvedFacets.get() === unresolved) state.$resolvedFacets.set(facets);
      },
      (error: unknown) => console.warn("[detected-rich-text] could not resolve mentions", error),
    );
  }

  #render(state: DetectedRichTextState): void {
    const facets: readonly (Facet | UnresolvedFacets[number])[] =
      state.$resolvedFacets.get() ?? state.$unresolvedFacets.get();
    const shown = this.identityResolver ? facets : facets.filter((facet) => !isMention(facet));
    render(
      richTextTemplate({
        text: state.$text.get(),
        facets: shown as Facet[],
        truncateUrls: state.$truncateUrls.get(),
      }),
      this,
    );
  }
}
DetectedRichText.register();
