import "../../ui/controls/app-icon.ts";
import "./elements/plugin-blob-image.ts";
import { ToggleSwitch } from "../../ui/controls/toggle-switch.ts";
import { recordPluginUse } from "../pluginUses.ts";
import { readText } from "../readers.ts";
import type { PluginBridge } from "../sandbox/pluginBridge.ts";
import { assertSafeSvgValue } from "./cssValues.ts";
import { patchEvents } from "./elementEvents.ts";
import { PluginPostsFeed } from "./elements/plugin-posts-feed.ts";
import { PluginProfilesList } from "./elements/plugin-profiles-list.ts";
import { ExternalLinkWarningModal } from "./externalLinkWarningModal.ts";
import { nameOwnerInUse } from "./fieldOwner.ts";
import type { PluginRenderContext } from "./renderContext.ts";
import {
  isAllowedAttr,
  isAllowedSvgAttr,
  isExternalHref,
  isSafeHref,
  type Namespace,
  resolveChildNamespace,
  resolveSvgTag,
  resolveTag,
} from "./treeRules.ts";
import {
  type ElementNode,
  EMPTY_SPAN,
  isEmptyNode,
  NormalizerState,
  normalizeNode,
  type TreeNode,
} from "./virtualTree.ts";

const SVG_NAMESPACE = "http://www.w3.org/2000/svg";
const SVG_MAX_PATH_LENGTH = 32 * 1024;
/** Writing to the console takes time too. */
const MAX_WARNINGS = 20;
const IMPORTANT = /\s*!\s*important\s*$/i;

type StyledElement = HTMLElement | SVGElement;

export interface RenderRoot {
  tree: TreeNode | null;
  el: Node | null;
  /** Draws a tree in the place of the last one, into the same nodes where that is possible. */
  render(tree: unknown): Node;
  /** The next tree is drawn afresh. */
  reset(): void;
}

export function applyStyle(style: CSSStyleDeclaration, property: string, value: string): void {
  const isImportant = IMPORTANT.test(value);
  style.setProperty(property, value.replace(IMPORTANT, ""), isImportant ? "important" : "");
}

/** A name with a free beginning can still be none that the document takes. */
function trySetAttribute(element: Element, name: string, value: unknown): boolean {
  try {
    element.setAttribute(name, readText(value));
    return true;
  } catch {
    return false;
  }
}

function warnBeforeLeaving(event: MouseEvent): void {
  const href = event.currentTarget instanceof Element && event.currentTarget.getAttribute("href");
  if (!href || !isExternalHref(href)) return;
  event.preventDefault();
  void ExternalLinkWarningModal.open({ href });
}

/** The switch only asks for its change; here the user's wish counts at once. */
function followRequest(event: Event): void {
  const toggle = event.currentTarget;
  if (!(toggle instanceof ToggleSwitch)) return;
  const requested: unknown = event instanceof CustomEvent ? event.detail?.checked : undefined;
  toggle.checked = typeof requested === "boolean" ? requested : !toggle.checked;
}

/** The names that controls have from their rows; one that the plugin gave is left alone. */
const namesFromRows = new WeakMap<Element, string>();

function nameControl(control: Element, name: string): void {
  const isSwitch = control instanceof ToggleSwitch;
  const attribute = isSwitch ? "label" : "aria-label";
  const current = control.getAttribute(attribute);
  if (current === name || (current !== null && current !== namesFromRows.get(control))) return;
  namesFromRows.set(control, name);
  control.setAttribute(attribute, name);
  // A switch reads its label only when it draws itself.
  if (isSwitch) control.querySelector('[role="switch"]')?.setAttribute("aria-label", name);
}

/** In a row of settings the name stands beside the control; for a screen reader it has to be the control's own. */
function nameSettingControls(drawn: Element): void {
  for (const row of drawn.querySelectorAll(".setting-item")) {
    const name = row.querySelector(".setting-item-name")?.textContent;
    if (!name) continue;
    for (const control of row.querySelectorAll(
      ".setting-item-control > :is(input, textarea, select, toggle-switch)",
    )) {
      nameControl(control, name);
    }
  }
}

/** Draws what one plugin describes, within the rules for all plugins. */
export class PluginRenderer {
  readonly #bridge: Pick<PluginBridge, "handleNodeEvent">;
  readonly #pluginId: string;
  readonly #renderContext: PluginRenderContext | null;
  /** As the user knows it. */
  pluginName: string;
  /** Elsewhere such a field could pass for the client's own question. */
  allowsPasswords = false;
  #warningCount = 0;

  constructor(
    bridge: Pick<PluginBridge, "handleNodeEvent">,
    pluginId: string,
    renderContext: PluginRenderContext | null = null,
  ) {
    this.#bridge = bridge;
    this.#pluginId = pluginId;
    this.pluginName = pluginId;
    this.#renderContext = renderContext;
  }

  createRoot(): RenderRoot {
    const root: RenderRoot = {
      tree: null,
      el: null,
      render: (rawTree) => {
        this.#warningCount = 0;
        const tree = this._normalize(rawTree);
        if (root.el && root.tree && this._sameKind(root.tree, tree, "html")) {
          this._patch(root.el, root.tree, tree);
        } else {
          root.el = this._create(tree, "html");
        }
        root.tree = tree;
        if (root.el instanceof Element) nameSettingControls(root.el);
        return root.el;
      },
      reset: () => {
        root.tree = null;
        root.el = null;
      },
    };
    return root;
  }

  isEmptyNode(node: unknown): boolean {
    return isEmptyNode(node);
  }

  _normalize(rawTree: unknown): TreeNode {
    const state = new NormalizerState();
    const tree = normalizeNode(rawTree, state) ?? EMPTY_SPAN;
    this._reportIssues(state);
    return tree;
  }

  _reportIssues(state: NormalizerState): void {
    const summary = state.summarize();
    if (summary && this.#pluginId) console.warn(`[plugins] "${this.#pluginId}" had ${summary}`);
  }

  readonly #warn = (text: string) => {
    if (this.#warningCount++ < MAX_WARNINGS) console.warn(`[plugins] "${this.#pluginId}" ${text}`);
  };

  _create(node: TreeNode, parentNamespace: Namespace): Node {
    if (node.type === "text") return document.createTextNode(node.value);
    if (resolveChildNamespace(parentNamespace, node) === "svg") return this._createSvg(node);
    const element = this.#createHtmlElement(resolveTag(node.tag, this.#warn));
    const tag = element.localName;
    for (const [name, value] of node.attrs) this.#setAttr(element, name, value, tag);
    for (const [property, value] of node.styles) applyStyle(element.style, property, value);
    this._patchEvents(element, new Map(), node.events);
    for (const child of node.children) element.append(this._create(child, "html"));
    return element;
  }

  #createHtmlElement(tag: string): HTMLElement {
    const element = document.createElement(tag === "plugin-icon" ? "app-icon" : tag);
    // These show what the client knows, so they need its services.
    if (element instanceof PluginPostsFeed || element instanceof PluginProfilesList) {
      element.renderContext = this.#renderContext;
    } else if (tag === "a") {
      element.setAttribute("target", "_blank");
      element.setAttribute("rel", "noopener noreferrer");
      element.addEventListener("click", warnBeforeLeaving);
    } else if (tag === "toggle-switch") {
      element.addEventListener("change", followRequest);
    } else if (tag === "input" || tag === "textarea") {
      nameOwnerInUse(element, { pluginId: this.#pluginId, pluginName: this.pluginName });
    }
    return element;
  }

  /** An address that is not allowed takes the one from before away too. */
  #setAttr(element: HTMLElement, name: string, value: unknown, tag?: string): void {
    const refuse = () =>
      this.#warn(`tried to set disallowed attribute "${name}"${tag === undefined ? "" : ` on <${tag}>`}`);
    const asksForPassword = name === "type" && readText(value).trim().toLowerCase() === "password";
    if (!isAllowedAttr(name, element.localName) || (asksForPassword && !this.allowsPasswords)) {
      refuse();
    } else if (name === "href" && !isSafeHref(value)) {
      this.#warn(`tried to set unsafe href "${readText(value)}"`);
      element.removeAttribute("href");
    } else if (!trySetAttribute(element, name, value)) {
      refuse();
    }
  }

  _createSvg(node: ElementNode): SVGElement {
    const element = document.createElementNS(SVG_NAMESPACE, resolveSvgTag(node.tag, this.#warn));
    for (const [name, value] of node.attrs) this._setSvgAttr(element, name, value);
    for (const [property, value] of node.styles) applyStyle(element.style, property, value);
    for (const child of node.children) element.append(this._create(child, "svg"));
    return element;
  }

  _setSvgAttr(element: SVGElement, name: string, value: unknown): void {
    const refuse = () =>
      this.#warn(`tried to set disallowed SVG attribute "${name}" on <${element.localName}>`);
    if (!isAllowedSvgAttr(name)) {
      refuse();
      return;
    }
    if ((name === "d" || name === "points") && readText(value).length > SVG_MAX_PATH_LENGTH) {
      this.#warn(`SVG "${name}" attribute exceeds max length; dropped`);
      return;
    }
    try {
      assertSafeSvgValue(name, value);
    } catch {
      this.#warn(`tried to set unsafe SVG "${name}" value`);
      return;
    }
    if (!trySetAttribute(element, name, value)) refuse();
  }

  /** Whether the node that was drawn for the old one can go on as the new one. */
  _sameKind(before: TreeNode, after: TreeNode, parentNamespace: Namespace): boolean {
    if (before.type === "text" || after.type === "text") return before.type === after.type;
    const namespace = resolveChildNamespace(parentNamespace, after);
    if (resolveChildNamespace(parentNamespace, before) !== namespace) return false;
    const resolve = namespace === "svg" ? resolveSvgTag : resolveTag;
    return resolve(before.tag) === resolve(after.tag);
  }

  _patch(drawn: Node, before: TreeNode, after: TreeNode): void {
    if (before.type === "text" || after.type === "text") {
      if (after.type === "text" && drawn.nodeValue !== after.value) drawn.nodeValue = after.value;
    } else if (drawn instanceof SVGElement) {
      this._patchSvg(drawn, before, after);
    } else if (drawn instanceof HTMLElement) {
      this.#patchHtml(drawn, before, after);
    }
  }

  #patchHtml(element: HTMLElement, before: ElementNode, after: ElementNode): void {
    for (const name of before.attrs.keys()) {
      if (!after.attrs.has(name) && isAllowedAttr(name, element.localName)) element.removeAttribute(name);
    }
    const isInUse = document.activeElement === element;
    for (const [name, value] of after.attrs) {
      // What the user is editing stays as it is.
      if (isInUse && (name === "value" || name === "checked")) continue;
      if (!isUnchanged(name, before.attrs, value)) this.#setAttr(element, name, value);
    }
    patchStyles(element, before, after);
    this._patchEvents(element, before.events, after.events);
    this._patchChildren(element, before.children, after.children, "html");
  }

  _patchSvg(element: SVGElement, before: ElementNode, after: ElementNode): void {
    for (const name of before.attrs.keys()) {
      if (!after.attrs.has(name) && isAllowedSvgAttr(name)) element.removeAttribute(name);
    }
    for (const [name, value] of after.attrs) {
      if (!isUnchanged(name, before.attrs, value)) this._setSvgAttr(element, name, value);
    }
    patchStyles(element, before, after);
    this._patchChildren(element, before.children, after.children, "svg");
  }

  /** Children have no names: each is compared with what stood in its position. */
  _patchChildren(
    parent: Element,
    before: readonly TreeNode[],
    after: readonly TreeNode[],
    namespace: Namespace,
  ): void {
    const drawn = [...parent.childNodes];
    const count = Math.max(before.length, after.length);
    for (let position = 0; position < count; position++) {
      const [oldChild, newChild, node] = [before[position], after[position], drawn[position]];
      if (!newChild) node?.remove();
      else if (!oldChild || !node) parent.append(this._create(newChild, namespace));
      else if (this._sameKind(oldChild, newChild, namespace)) this._patch(node, oldChild, newChild);
      else node.replaceWith(this._create(newChild, namespace));
    }
  }

  _patchEvents(
    element: Element,
    before: ReadonlyMap<string, unknown>,
    after: ReadonlyMap<string, unknown>,
  ): void {
    const onEvent: Parameters<typeof patchEvents>[1]["onEvent"] = (handlerId, event) => {
      recordPluginUse(this.#pluginId);
      this.#bridge.handleNodeEvent(this.#pluginId, handlerId, event);
    };
    patchEvents(element, { before, after, warn: this.#warn, onEvent });
  }
}

function isUnchanged(name: string, before: ReadonlyMap<string, unknown>, value: unknown): boolean {
  return before.has(name) && readText(before.get(name)) === readText(value);
}

function patchStyles(element: StyledElement, before: ElementNode, after: ElementNode): void {
  for (const property of before.styles.keys()) {
    if (!after.styles.has(property)) element.style.removeProperty(property);
  }
  for (const [property, value] of after.styles) {
    if (before.styles.get(property) !== value) applyStyle(element.style, property, value);
  }
}
