/*
 * A custom element that asks the plugins registered under its name for content and shows their
 * answers side by side. Mounting starts an effect that follows the slot's registrations; that
 * effect and changed attributes both lead to #reconcile, which requests what is out of date and
 * then arranges the nodes. Answers may come at once or later, and a late one counts only while the
 * entry made for its request is still in #contents. The service must be set before the element is
 * mounted.
 */
import { effect } from "../../core/signals.ts";
import { isDev, isPromise, throttleByKey, WindowedCounter } from "../../core/utils.ts";
import type { SlotContext, SlotPlugins, SlotRegistration, SlotRenderRoot } from "../drawing/collaborators.ts";
import { Component } from "../drawing/component.ts";

const CONTEXT_PREFIX = "context-";
/**
 * The warning text below says "5s" in words, so both must change together.
 */
const MONITOR_WINDOW_MS = 5000;
const REPEAT_LIMIT = 5;

/**
 * The state of one plugin in one slot. Each request makes a new object, and its identity tells
 * whether an answer still belongs to the latest request.
 */
interface PluginContent {
  root: SlotRenderRoot | null;
  /** What the content was last asked for; the same is not asked twice. */
  version: number;
  contextKey: string;
  element: Node | null;
}

/**
 * Shared by all slots, and keyed by plugin and slot name, so a long list of posts does not repeat
 * one warning for each of them.
 */
const warnOfRepeats = throttleByKey((_key: string, message: string) => console.warn(message), {
  delay: MONITOR_WINDOW_MS,
});

/** Tells a plugin's author, on their own machine, that one place keeps asking for the same content. */
class RepeatRequestMonitor {
  readonly #counter = new WindowedCounter({ windowMs: MONITOR_WINDOW_MS, limit: REPEAT_LIMIT });

  record(pluginId: string, slotName: string, contextKey: string): void {
    const report = this.#counter.record(pluginId, contextKey);
    if (!report) return;
    warnOfRepeats(
      JSON.stringify([pluginId, slotName]),
      `[plugins] "${pluginId}" slot "${slotName}" was re-requested ${report.total} times in 5s by a single mounted slot, across ${report.distinct} contexts (latest: ${contextKey}). Look for a refreshSlot loop, or a context attribute that changes on every render.`,
    );
  }

  clear(): void {
    this.#counter.clear();
  }
}

/**
 * "post-uri" becomes "postUri". A hyphen before anything but a small letter stays.
 */
const kebabToCamel = (name: string) => name.replace(/-([a-z])/g, (_, letter: string) => letter.toUpperCase());

/** Puts the wanted nodes in place and touches no other, so that a field in use keeps its focus. */
function updateChildren(parent: Element, wanted: readonly Node[]): void {
  // Works on a copy, since childNodes is live and would shift while children are removed.
  for (const child of [...parent.childNodes]) if (!wanted.includes(child)) child.remove();
  // Walks along the children that stay. With A and C in place and A, B, C wanted, A matches, B
  // goes in before C, and C matches without being moved. At the end next is null and insertBefore
  // appends.
  let next = parent.firstChild;
  for (const node of wanted) {
    if (node === next) next = next.nextSibling;
    else parent.insertBefore(node, next);
  }
}

/** A place in the client where plugins add content, one after another. */
export class PluginSlot extends Component {
  /**
   * Only a change to one of these starts a new look at the contents. Other context attributes are
   * read along with them but start nothing themselves.
   */
  static observedAttributes = ["name", "context-uri", "context-did"];
  pluginService: SlotPlugins | null = null;
  readonly #contents = new Map<string, PluginContent>();
  readonly #monitor = isDev() ? new RepeatRequestMonitor() : null;
  #unsubscribe: (() => void) | null = null;

  connectedCallback(): void {
    // An element may be taken out again before this callback gets its turn.
    if (!this.isConnected) return;
    if (!this.pluginService) throw new Error("pluginService is required");
    this.#subscribe();
  }

  disconnectedCallback(): void {
    this.#unsubscribe?.();
    this.#unsubscribe = null;
    // Also makes answers still on their way come to nothing, since their entries are gone.
    this.#contents.clear();
    this.#monitor?.clear();
  }

  attributeChangedCallback(name: string, before: string | null, after: string | null): void {
    // #unsubscribe doubles as the sign of being mounted, so attributes set beforehand wait for
    // connectedCallback.
    if (!this.#unsubscribe || before === after) return;
    if (name === "name") this.#subscribe();
    else this.#reconcile();
  }

  #subscribe(): void {
    this.#unsubscribe?.();
    // Entries made under another slot name say nothing about this one.
    this.#contents.clear();
    this.#unsubscribe = effect(() => {
      const name = this.getAttribute("name");
      // The value is not used; reading it ties the effect to this slot name, so that a change
      // there runs it again.
      if (name) this.pluginService?.$slots.get(name);
      this.#reconcile();
    });
  }

  /** `context-uri` gives the field `uri`, `context-post-uri` the field `postUri`. */
  #readContext(): SlotContext {
    const context: SlotContext = {};
    for (const { name, value } of this.attributes) {
      if (!name.startsWith(CONTEXT_PREFIX)) continue;
      context[kebabToCamel(name.slice(CONTEXT_PREFIX.length))] = value;
    }
    return context;
  }

  #reconcile(): void {
    const name = this.getAttribute("name");
    if (!name || !this.pluginService) return;
    const context = this.#readContext();
    const registrations = this.pluginService.getSlotRegistrations(name);
    for (const pluginId of this.#contents.keys()) {
      if (!registrations.some((registration) => registration.pluginId === pluginId))
        this.#contents.delete(pluginId);
    }
    for (const registration of registrations) this.#requestContent(name, registration, context);
    this.#showContents(name);
  }

  #requestContent(name: string, registration: SlotRegistration, context: SlotContext): void {
    const { pluginId } = registration;
    const version = registration.versionFor(context);
    const contextKey = registration.contextKeyFor(context);
    const before = this.#contents.get(pluginId);
    // Also holds while an answer is pending or after it failed: a plugin is asked again only when
    // its version or the context changes.
    if (before?.version === version && before.contextKey === contextKey) return;
    this.#monitor?.record(pluginId, name, contextKey);
    // Content made for another context must not stand beside this one while the answer is on its way.
    const kept = before?.contextKey === contextKey ? before : null;
    const content: PluginContent = {
      root: kept?.root ?? null,
      element: kept?.element ?? null,
      version,
      contextKey,
    };
    this.#contents.set(pluginId, content);
    const logFailure = (error: unknown) =>
      console.error(`Plugin "${pluginId}" slot "${name}" failed:`, error);
    try {
      const answer = registration.request(context);
      if (!isPromise(answer)) {
        // The caller, #reconcile, places the node right after, so an answer that is already known
        // shows without a gap.
        this.#draw(pluginId, content, answer);
        return;
      }
      answer
        .catch((error: unknown) => {
          logFailure(error);
          // A failure counts as an empty answer, which also removes content kept from before.
          return null;
        })
        .then((tree) => {
          // If the context went from ann to bob to eve, bob's answer finds eve's entry here and is
          // dropped.
          if (this.#contents.get(pluginId) !== content) return;
          this.#draw(pluginId, content, tree);
          this.#showContents(name);
        });
    } catch (error) {
      logFailure(error);
      this.#draw(pluginId, content, null);
    }
  }

  /**
   * An empty answer takes the element away but keeps the root, so a later tree is drawn into the
   * same one. A plugin without a renderer shows nothing.
   */
  #draw(pluginId: string, content: PluginContent, tree: unknown): void {
    if (tree === null || tree === undefined) {
      content.element = null;
      return;
    }
    content.root ??= this.pluginService?.getRenderer(pluginId)?.createRoot() ?? null;
    content.element = content.root?.render(tree) ?? null;
  }

  /** In the order in which the plugins stand now; some may have come since the answer was asked for. */
  #showContents(name: string): void {
    const registrations = this.pluginService?.getSlotRegistrations(name) ?? [];
    // Plugins that have no element yet give an empty array, which flatMap drops.
    const elements = registrations.flatMap(({ pluginId }) => this.#contents.get(pluginId)?.element ?? []);
    updateChildren(this, elements);
  }
}
PluginSlot.register();
