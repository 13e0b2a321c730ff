/*
 * Keeps a tree of elements and texts in the plugin's worker and turns it into plain objects that
 * can be posted to the client. Methods that change an element return it for chaining, while the
 * `create` methods return the new child. Functions can't be copied into a message, so an event
 * handler is stored with the runtime and the tree carries only its number.
 */
import type {
  Icon,
  SerializedElement,
  SerializedText,
  VirtualEvent,
  VirtualEventType,
} from "../plugins/protocol.ts";
import {
  BlobImageComponent,
  IconComponent,
  PostsFeedComponent,
  ProfilesListComponent,
} from "./hostComponents.ts";
import { addHandler } from "./runtime.ts";

export type EventHandler = (event: VirtualEvent) => unknown;
/** The name of one of the client's icons, or an element to draw. */
export type PluginIcon = string | VirtualEl;

export interface ElementOptions {
  text?: unknown;
  cls?: string | readonly string[];
  attr?: Record<string, unknown>;
}

/**
 * Null and undefined become the empty text; other values keep their usual form, so 0 gives "0" and
 * false gives "false".
 */
const toText = (value: unknown): string => String(value ?? "");

export class VirtualText {
  value: string;

  constructor(value?: unknown) {
    this.value = toText(value);
  }

  _serialize(): SerializedText {
    return { type: "text", value: this.value };
  }
}

/**
 * An element that the client draws for the plugin. A change shows when the tree is sent again, by a refresh of the
 * page, tab or slot, or by `update` of the modal.
 */
export class VirtualEl {
  readonly tag: string;
  readonly attrs: Record<string, unknown> = {};
  readonly styles: Record<string, string> = {};
  readonly children: (VirtualEl | VirtualText)[] = [];
  /**
   * One number for each kind of event, so a second handler for the same kind replaces the first.
   */
  readonly events: Partial<Record<VirtualEventType, number>> = {};

  constructor(tag: string) {
    this.tag = tag;
  }

  setStyle(name: string, value?: unknown): this {
    this.styles[String(name)] = toText(value);
    return this;
  }

  onClick(handler: EventHandler): this {
    return this.#listen("click", handler);
  }

  onChange(handler: EventHandler): this {
    return this.#listen("change", handler);
  }

  onInput(handler: EventHandler): this {
    return this.#listen("input", handler);
  }

  #listen(type: VirtualEventType, handler: EventHandler): this {
    // The replaced handler stays in the runtime's map, so a drawing that the client still shows
    // can go on calling it.
    this.events[type] = addHandler(handler);
    return this;
  }

  /**
   * Drops all children, elements included. An empty text then adds nothing, whereas
   * `appendText("")` adds an empty text node.
   */
  setText(text?: unknown): this {
    this.empty();
    return toText(text) ? this.appendText(text) : this;
  }

  empty(): this {
    // Shortens the same array, since the field is readonly. Attributes, styles and handlers stay.
    this.children.length = 0;
    return this;
  }

  appendChild(child: VirtualEl | VirtualText): this {
    // Plugins may run without type checks. A wrong child would otherwise fail only later, in
    // `_serialize`, far from the call that added it.
    if (!(child instanceof VirtualEl || child instanceof VirtualText)) {
      throw new TypeError("appendChild expects a VirtualEl or VirtualText instance");
    }
    this.children.push(child);
    return this;
  }

  appendText(value?: unknown): this {
    this.createText(value);
    return this;
  }

  createText(value?: unknown): VirtualText {
    const text = new VirtualText(value);
    this.children.push(text);
    return text;
  }

  addClass(cls: string): this {
    const { class: old } = this.attrs;
    // Classes are joined as they come, without removing doubles: "a" and then "a b" give "a a b".
    this.attrs.class = old ? `${old} ${cls}` : cls;
    return this;
  }

  setAttr(name: string, value: unknown = ""): this {
    // The value is kept as it is, not turned into text, so it has to be something that a message
    // can carry.
    this.attrs[name] = value;
    return this;
  }

  createEl(tag: string, options: ElementOptions = {}, callback?: (child: VirtualEl) => void): VirtualEl {
    const { text, cls, attr } = options;
    const child = new VirtualEl(tag).setText(text);
    // An empty string or an empty list sets no `class` at all.
    if (cls?.length) child.attrs.class = typeof cls === "string" ? cls : cls.join(" ");
    // Comes after `cls`, so a `class` in `attr` replaces it. A missing `attr` is ignored by
    // `Object.assign`.
    Object.assign(child.attrs, attr);
    // The child is in the tree before the callback runs, and stays there if the callback throws.
    this.children.push(child);
    if (typeof callback === "function") callback(child);
    return child;
  }

  createDiv(options?: ElementOptions, callback?: (child: VirtualEl) => void): VirtualEl {
    return this.createEl("div", options, callback);
  }

  createSpan(options?: ElementOptions, callback?: (child: VirtualEl) => void): VirtualEl {
    return this.createEl("span", options, callback);
  }

  createProfilesList(callback?: (list: ProfilesListComponent) => void): ProfilesListComponent {
    return build(new ProfilesListComponent(this), callback);
  }

  createPostsFeed(callback?: (feed: PostsFeedComponent) => void): PostsFeedComponent {
    return build(new PostsFeedComponent(this), callback);
  }

  createIcon(callback?: (icon: IconComponent) => void): IconComponent {
    return build(new IconComponent(this), callback);
  }

  createBlobImage(callback?: (image: BlobImageComponent) => void): BlobImageComponent {
    return build(new BlobImageComponent(this), callback);
  }

  _serialize(): SerializedElement {
    // The attributes and events are handed over without a copy, so later changes show in the
    // result until it is posted.
    const { tag, attrs, styles, events } = this;
    return {
      type: "element",
      tag,
      attrs,
      ...(Object.keys(styles).length > 0 ? { styles } : {}),
      events,
      children: this.children.map((child) => child._serialize()),
    };
  }
}

function build<Component>(component: Component, callback?: (component: Component) => void): Component {
  if (typeof callback === "function") callback(component);
  return component;
}

/**
 * An icon's name, or null for no icon, passes through unchanged.
 */
export function serializeIcon<Other>(icon: VirtualEl | Other): Icon | Exclude<Other, VirtualEl> {
  return icon instanceof VirtualEl ? icon._serialize() : (icon as Exclude<Other, VirtualEl>);
}
