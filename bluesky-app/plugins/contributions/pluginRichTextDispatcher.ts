import {
  hydrateRichTextFacets,
  type NodeToken,
  type RichTextToken,
  validateRichTextTokens,
} from "../../core/richText/richTextHelpers.ts";
import { Signal, untrack } from "../../core/signals.ts";
import { AsyncValueCache, batchPerTick } from "../../core/utils.ts";
import type { RichTextContext, SlotRenderRoot } from "../../ui/drawing/collaborators.ts";
import type { TransformRequest } from "../protocol.ts";

const MAX_CACHED_POSTS = 500;
/** Far more than a post can hold; without an end the page would draw for minutes. */
const MAX_TOKENS = 1000;
const MAX_TEXT_LENGTH = 16 * 1024;

export interface RichTextTransform {
  pluginId: string;
  handlesFacetTypes: unknown;
  /** Given a batch, answers a list as long: each `value` the new tokens, or `error` a message. */
  invoke(batch: TransformRequest[]): Promise<unknown>;
}
interface TransformedText {
  text: string;
  tokens: RichTextToken[] | null;
}
/** Null when there is no such plugin to draw for. */
type GetRenderer = (pluginId: string) => { createRoot(): SlotRenderRoot } | null;

const isNodeToken = (token: RichTextToken): token is NodeToken =>
  token.type === "inline" || token.type === "block";

/**
 * A node belongs to the plugin that drew it, which gets its clicks. A plugin may hand on the nodes of others as
 * they were, and owns whatever else it returns.
 */
function stampNodeTokens(
  returned: readonly RichTextToken[],
  given: readonly RichTextToken[],
  pluginId: string,
): RichTextToken[] {
  const ownerAndNode = (owner: string | undefined, { node }: NodeToken) => JSON.stringify([owner, node]);
  const others = new Set(given.filter(isNodeToken).map((token) => ownerAndNode(token.pluginId, token)));
  return returned.map((token) => {
    if (!isNodeToken(token)) return token;
    const isHandedOn = others.has(ownerAndNode(token.pluginId, token));
    return { ...token, pluginId: isHandedOn ? token.pluginId : pluginId } as NodeToken;
  });
}

/** Lets plugins change the texts of posts: one after another, all texts of a screen in one message each. */
export class PluginRichTextDispatcher {
  readonly $version = new Signal.State(0);
  readonly #getRenderer: GetRenderer;
  readonly #transforms = new Set<RichTextTransform & { facetTypes: string[] }>();
  readonly #cache = new AsyncValueCache<string, TransformedText>(MAX_CACHED_POSTS);
  readonly #roots = new WeakMap<Element, WeakMap<NodeToken, SlotRenderRoot>>();
  readonly #transform = batchPerTick((requests: TransformRequest[]) => this._runTransforms(requests));

  constructor(getRenderer: GetRenderer) {
    this.#getRenderer = getRenderer;
  }

  register(transform: RichTextTransform): () => void {
    const { handlesFacetTypes } = transform;
    const facetTypes = Array.isArray(handlesFacetTypes)
      ? handlesFacetTypes.filter((type): type is string => typeof type === "string")
      : [];
    const entry = { ...transform, facetTypes };
    this.#transforms.add(entry);
    this.startAfresh();
    return () => {
      if (this.#transforms.delete(entry)) this.startAfresh();
    };
  }

  /** All texts are asked for again. */
  startAfresh(): void {
    this.#cache.invalidate();
    this.$version.set(untrack(() => this.$version.get()) + 1);
  }

  getClaimedFacetTypes(): Set<string> {
    return new Set([...this.#transforms].flatMap(({ facetTypes }) => facetTypes));
  }

  /** Null when no plugin has anything to say. */
  async transformTokens(
    tokens: readonly RichTextToken[],
    context: RichTextContext,
  ): Promise<RichTextToken[] | null> {
    if (this.#transforms.size === 0) return null;
    const { text } = context.source;
    let answer = await this.#request(tokens, context);
    // The run that was shared was for the words before an edit.
    if (answer.text !== text) answer = await this.#request(tokens, context);
    return answer.text === text ? answer.tokens : null;
  }

  #request(
    tokens: readonly RichTextToken[],
    context: RichTextContext,
  ): TransformedText | Promise<TransformedText> {
    const { text } = context.source;
    const key = `${context.uri}|${context.surface}`;
    const cached = this.#cache.peek(key);
    if (cached && cached.value.text !== text) this.#cache.delete(key);
    return this.#cache.request(key, async () => ({
      text,
      tokens: await this.#transform({ tokens, context }),
    }));
  }

  async _runTransforms(requests: TransformRequest[]): Promise<(RichTextToken[] | null)[]> {
    const version = untrack(() => this.$version.get());
    const current: RichTextToken[][] = requests.map(({ tokens }) => [...tokens]);
    for (const transform of [...this.#transforms]) {
      const { pluginId } = transform;
      let results: unknown;
      try {
        const batch = requests.map(({ context }, position) => ({ tokens: current[position] ?? [], context }));
        results = await transform.invoke(batch);
      } catch (error) {
        console.error("Plugin", pluginId, "rich text transform raised an exception", error);
        continue;
      }
      if (!Array.isArray(results)) continue;
      requests.forEach(({ tokens }, position) => {
        const changed = readResult(results[position], { pluginId, given: current[position] ?? [], tokens });
        if (changed) current[position] = changed;
      });
    }
    const isOutdated = untrack(() => this.$version.get()) !== version;
    return current.map((tokens) => (isOutdated ? null : tokens));
  }

  /** The same token in the same place keeps its nodes when the text is drawn again. */
  renderNodeToken(token: NodeToken, host: Element | null): Node | null {
    if (!token.pluginId || !token.node || !host) return null;
    const roots = this.#roots.get(host) ?? new WeakMap<NodeToken, SlotRenderRoot>();
    this.#roots.set(host, roots);
    const root = roots.get(token) ?? this.#getRenderer(token.pluginId)?.createRoot();
    if (!root) return null;
    roots.set(token, root);
    return root.render(token.node);
  }
}

const isTooMuch = (tokens: readonly RichTextToken[]) =>
  tokens.length > MAX_TOKENS ||
  tokens.reduce((length, token) => length + (token.type === "text" ? token.value.length : 0), 0) >
    MAX_TEXT_LENGTH;

/** Null when the plugin's answer for this text is of no use: the text stays as it was. */
function readResult(
  result: unknown,
  options: { pluginId: string; given: readonly RichTextToken[]; tokens: readonly RichTextToken[] },
): RichTextToken[] | null {
  const { pluginId, given, tokens } = options;
  if (typeof result !== "object" || result === null) return null;
  const { error, value } = result as { error?: unknown; value?: unknown };
  if (error) {
    console.error("Plugin", pluginId, "rich text transform failed:", error);
    return null;
  }
  if (!validateRichTextTokens(value) || isTooMuch(value)) {
    console.error("Plugin", pluginId, "rich text transform returned malformed tokens");
    return null;
  }
  try {
    return stampNodeTokens(hydrateRichTextFacets(value, tokens), given, pluginId);
  } catch (failure) {
    console.error("Plugin", pluginId, "rich text transform returned an unrecognized facet", failure);
    return null;
  }
}
