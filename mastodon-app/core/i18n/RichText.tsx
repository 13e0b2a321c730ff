import { type ComponentChildren, cloneElement, createElement, Fragment, isValidElement } from "preact";
import { findMessage } from "../../locales/catalogs.ts";
import { fillMessage } from "./fillMessage.ts";
import type { Written } from "./t.ts";

type Elements = Readonly<Record<string, ComponentChildren>>;

export interface RichTextProps<Text extends string> {
  text: Written<Text>;
  /** Texts, numbers or elements by name, or as a list for the arguments {0}, {1}, … */
  values?: Elements | readonly ComponentChildren[];
  /** The elements that the tags of the text stand for, by name, or as a list for <0>, <1>, … */
  components?: Elements | readonly ComponentChildren[];
}

/**
 * A text with elements in it: `<RichText text="Posts by <0>{name}</0>" values={{ name }} components={[<b />]} />`.
 */
export function RichText<Text extends string>({ text, values, components = {} }: RichTextProps<Text>) {
  const { filled, fill } = fillMessage<ComponentChildren>(findMessage(text), values);
  return group(drawTags(filled, new Map(Object.entries(components)), fill));
}

const TAG = /<([a-zA-Z0-9]+)>([\s\S]*?)<\/\1>|<([a-zA-Z0-9]+)\/>/g;

function drawTags(
  text: string,
  components: Map<string, ComponentChildren>,
  fill: (piece: string) => ComponentChildren[],
): ComponentChildren[] {
  const drawn: ComponentChildren[] = [];
  let end = 0;
  for (const { 0: tag, 1: key, 2: content, 3: emptyKey = "", index } of text.matchAll(TAG)) {
    const children = content ? drawTags(content, components, fill) : [];
    drawn.push(...fill(text.slice(end, index)), drawTag(key ?? emptyKey, components, children));
    end = index + tag.length;
  }
  return [...drawn, ...fill(text.slice(end))];
}

const EMPTY_ELEMENTS = new Set<unknown>(["br", "hr", "img", "input", "wbr"]);

function drawTag(key: string, components: Map<string, ComponentChildren>, children: ComponentChildren[]) {
  const given = components.get(key);
  const element = isValidElement(given) ? given : given && group([given]);
  if (!element || (children.length > 0 && EMPTY_ELEMENTS.has(element.type))) {
    console.error(`No element for the text in <${key}>`);
    return group(children);
  }
  return cloneElement(element, {}, ...children);
}

function group(children: ComponentChildren[]) {
  return createElement(Fragment, {}, ...children);
}
